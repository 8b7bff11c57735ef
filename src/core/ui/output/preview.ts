import type { PrintRequest } from '../../host'
import { inPixels, paperSize } from '../../output/pages'
import { type Html, html } from '../../values/html'
import { breakPapers, roomIn } from './breaks'
import { paperLooks } from './paper'

/** By the id of the box that shows it. */
const previews = new Map<string, string>()

/** A box on the screen that shows papers as they will be printed, as large as there is room for them. */
export function preview(id: string, papers: readonly Html[], request: PrintRequest): Html {
  const height = inPixels(paperSize(request)[1])
  previews.set(id, html`<div class="preview" data-height="${height}">${[...papers]}</div>`.text)
  return html`<div class="pv" id="${id}" data-own></div>`
}

const filled = new WeakMap<Element, string>()
const sizes = new ResizeObserver(boxes => {
  for (const { target } of boxes) fitPreview(target as HTMLElement)
})

/** The box has a root of its own, where nothing of the window's looks reaches the papers. */
async function fill(box: HTMLElement) {
  const markup = previews.get(box.id) ?? ''
  // What nobody sees can't be measured: it is filled when it is drawn again.
  if (filled.get(box) === markup || !box.clientWidth) return
  filled.set(box, markup)
  const root = box.shadowRoot ?? box.attachShadow({ mode: 'open' })
  const looks = new CSSStyleSheet()
  looks.replaceSync(paperLooks.join('\n'))
  root.adoptedStyleSheets = [looks]
  root.innerHTML = markup
  const { fonts } = document
  // Measuring the papers asks for the fonts they need.
  await fonts.ready
  // In a dialog that still swings in, everything has another size.
  const moves = box.closest('dialog')?.getAnimations() ?? []
  await Promise.allSettled(moves.map(({ finished }) => finished))
  const pages = root.querySelector<HTMLElement>('.preview')
  if (pages && filled.get(box) === markup) {
    // However large the user has the window, pages are measured as they will be printed.
    pages.style.zoom = String(1 / box.currentCSSZoom)
    breakPapers(root, Number(pages.dataset.height))
  }
  fitPreview(box)
  sizes.observe(box)
}

/** Makes the pages smaller as a picture: laid out anew, lines would not become thinner, and rows would lose their place. */
function fitPreview(box: HTMLElement) {
  const pages = box.shadowRoot?.querySelector<HTMLElement>('.preview')
  if (!pages) return
  const { style } = pages
  const zoom = box.currentCSSZoom
  Object.assign(style, { zoom: String(1 / zoom), width: '', height: '' })
  const { offsetWidth: width, offsetHeight: height } = pages
  const scale = zoom * Math.min(1, roomIn(box) / width)
  style.transform = `scale(${scale})`
  // What it no longer needs is free.
  Object.assign(style, { width: `${width * scale}px`, height: `${height * scale}px` })
}

let waiting: ReturnType<typeof setTimeout> | undefined

/** Fills the boxes that are on the page. To lay papers out takes longer than a key: what is being typed may wait. */
function fillAll(mayWait = false) {
  const isTyping = mayWait && document.activeElement?.matches('input, textarea')
  for (const box of document.querySelectorAll<HTMLElement>('.pv'))
    if (isTyping && box.shadowRoot) waiting = setTimeout(fillAll, 120)
    else fill(box)
}

export function showPreviews() {
  clearTimeout(waiting)
  fillAll(true)
}
