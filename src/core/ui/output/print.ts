import { Refusal } from '../../access/access'
import { isDesktop, type PrintRequest } from '../../host'
import { paperSize } from '../../output/pages'
import { inSteps } from '../../saving/steps'
import { type Html, raw } from '../../values/html'
import { keepColumns } from './breaks'
import { openPapers } from './paper'

/**
 * Prints papers, and nothing of the program around them. paper.css tells what they can be made of. `rows` are those of a
 * table that is too long to be laid out at once: in its place on the paper, it has only the rows that need most room.
 */
export async function printHTML(
  papers: Html,
  title: string,
  request: PrintRequest = {},
  rows: readonly Html[] = [],
): Promise<'desktop' | 'browser'> {
  const { frame, page } = await openPapers([papers], title, request)
  fitPages(page, request)
  await fillTable(page, rows)
  // Some browsers go on reading it after the dialog has closed.
  setTimeout(() => frame.remove(), 60_000)
  const { title: name } = document
  try {
    // The browser calls the file or print job by it.
    document.title = title
    frame.contentWindow?.print()
  } catch {
    throw new Refusal('Printing is blocked here – use Download PDF')
  } finally {
    document.title = name
  }
  return isDesktop() ? 'desktop' : 'browser'
}

/** The pages that papers take, each as a paper of its own. */
export async function pagesOf(papers: readonly Html[], request: PrintRequest): Promise<Html[]> {
  const { frame, page } = await openPapers(papers, '', request)
  const pages = [...page.querySelectorAll('main > .paper')].map(({ outerHTML }) => raw(outerHTML))
  frame.remove()
  return pages
}

const PIECE = 100

/** Fills a long table while the user goes on. Only the printer sees it: to lay it out for the screen would take long. */
export async function fillTable(page: Document, rows: readonly Html[]) {
  const table = page.querySelector('table')
  if (!table || !rows.length) return
  keepColumns(table)
  table.classList.add('long')
  const [body] = table.tBodies
  body?.replaceChildren()
  for await (const at of inSteps(rows.keys())) {
    if (at % PIECE) continue
    const piece = rows.slice(at, at + PIECE).map(({ text }) => text)
    body?.insertAdjacentHTML('beforeend', piece.join(''))
  }
}

/** Makes the pages as large as the paper, and what is too wide for it smaller. */
export function fitPages(page: Document, request: PrintRequest) {
  const [width, height] = paperSize(request)
  const sizes = [...page.querySelectorAll('main')].map((main, at) => {
    fitWidth(main, page.documentElement.clientWidth)
    const length = Number.isFinite(height) ? `${height}mm` : `${Math.ceil(main.getBoundingClientRect().height) + 1}px`
    // Each has pages of its own, as long as it takes.
    main.style.setProperty('page', `paper${at}`)
    return `@page paper${at} { size: ${width}mm ${length}; margin: 0 }`
  })
  const rules = document.createElement('style')
  rules.textContent = sizes.join('\n')
  page.body.prepend(rules)
}

function fitWidth(main: HTMLElement, most: number) {
  // Lines don't become thinner than a pixel, so the first try may still be too wide.
  for (let tries = 0, zoom = 1; tries < 3; tries++) {
    const { width } = main.getBoundingClientRect()
    if (width <= most) break
    zoom *= most / width
    main.style.zoom = String(zoom)
  }
}
