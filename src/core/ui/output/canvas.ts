import { Refusal } from '../../access/access'
import type { PrintRequest } from '../../host'
import { type PaperMap, paperSize, partPaper, type Strip } from '../../output/pages'
import type { Html } from '../../values/html'
import { openPapers } from './paper'
import { fillTable } from './print'

export const NO_MEMORY = 'This browser has not enough memory for the PDF – print it instead'

/** Dots for each pixel of a screen: fine enough to print. */
const FINE = 2

interface Page {
  /** Of the whole paper. */
  picture: HTMLImageElement
  width: number
  height: number
  /** What of it stands on this page, from top to bottom. */
  strips: readonly Strip[]
}

/** Writes on a page that is drawn already. The unit is a millimetre. */
export type Stamp = (context: CanvasRenderingContext2D, page: number, pages: number) => void

interface CanvasRequest extends PrintRequest {
  /** Dots for each pixel, where the usual ones aren't fine enough: for the bars of a barcode. */
  fine?: number
  /** Those of a table that is too long to be laid out at once, as for `printHTML`. */
  rows?: readonly Html[]
}

/** Draws papers page by page. */
export async function* htmlToCanvasPages(papers: readonly Html[], request: CanvasRequest = {}, stamp?: Stamp) {
  const { fine = FINE } = request
  const pages = await layOut(papers, request)
  for (const [at, { picture, width, height, strips }] of pages.entries()) {
    const canvas = document.createElement('canvas')
    canvas.width = Math.round(width * fine)
    canvas.height = Math.round(height * fine)
    const context = canvas.getContext('2d')
    if (!context) throw new Refusal(NO_MEMORY)
    context.fillStyle = '#fff'
    context.fillRect(0, 0, canvas.width, canvas.height)
    context.scale(fine, fine)
    let top = 0
    for (const [from, to] of strips) {
      context.drawImage(picture, 0, from, width, to - from, 0, top, width, to - from)
      top += to - from
    }
    const unit = width / paperSize(request)[0]
    context.scale(unit, unit)
    stamp?.(context, at + 1, pages.length)
    yield canvas
  }
}

async function layOut(papers: readonly Html[], request: CanvasRequest): Promise<Page[]> {
  const { snapdom } = await import('@zumer/snapdom')
  const [width, height] = paperSize(request)
  const pages: Page[] = []
  for (const markup of papers) {
    // Each has its own, so that two at once don't mix their pages.
    const { frame, page } = await openPapers([markup], '', request)
    try {
      await fillTable(page, request.rows ?? [])
      page.querySelector('table.long')?.classList.remove('long')
      const own = page.querySelectorAll<HTMLElement>('main > .paper')
      for (const paper of own.length ? own : page.querySelectorAll('main')) {
        // Its page is drawn so much larger instead.
        paper.style.zoom = ''
        const map = measure(paper)
        const picture = await (await snapdom(paper, { fast: false, reconcile: true })).toSvg()
        // Its fonts arrive a moment after the picture itself.
        await new Promise(done => setTimeout(done))
        const page = { picture, width: paper.offsetWidth, height: map.height }
        if (Number.isFinite(height)) page.height = (page.width * height) / width
        pages.push(...partPaper(map, page.height).map(strips => ({ ...page, strips })))
      }
    } finally {
      frame.remove()
    }
  }
  return pages
}

/** What would look lost at the end of a page. */
const NEED_NEXT = 'h1, h2, h3, h4, thead, tbody:has(+ tfoot) > tr:last-child'

function measure(paper: HTMLElement): PaperMap {
  const { paddingTop, paddingBottom } = getComputedStyle(paper)
  const { top } = paper.getBoundingClientRect()
  const place = (element: Element) => {
    const box = element.getBoundingClientRect()
    return { from: box.top - top, to: box.bottom - top }
  }
  const blocks = [...paper.querySelectorAll(':scope > *, :scope > :not(table) > *, tr, [data-sec]')]
  return {
    height: place(paper).to,
    above: Number.parseFloat(paddingTop),
    below: Number.parseFloat(paddingBottom),
    ends: blocks
      .filter(block => !block.closest(NEED_NEXT) && getComputedStyle(block).position !== 'absolute')
      .map(block => place(block).to)
      .sort((a, b) => a - b),
    heads: [...paper.querySelectorAll('table')].flatMap(table =>
      table.tHead ? [{ ...place(table.tHead), end: place(table).to }] : [],
    ),
  }
}
