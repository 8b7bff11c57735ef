import type { PDFDocument } from '@cantoo/pdf-lib'
import { Refusal } from '../../access/access'
import type { DesktopBridge, PrintRequest } from '../../host'
import { paperSize } from '../../output/pages'
import { today } from '../../values/dates'
import { type Html, html } from '../../values/html'
import { fdate } from '../state'
import { htmlToCanvasPages, NO_MEMORY, type Stamp } from './canvas'
import { openPapers } from './paper'
import { fillTable, fitPages } from './print'

export interface PdfRequest extends PrintRequest {
  /** Dots for each pixel, where a browser draws pictures of the pages. */
  fine?: number
  /** Numbers the pages, and writes today's date beside the number. */
  pageNums?: boolean
  /** Stands beside the number, too. */
  footLeft?: string
  /** Those of a table that is too long to be laid out at once, as for `printHTML`. */
  rows?: readonly Html[]
}

/** Draws papers as the pages of a PDF. */
export async function drawPages(papers: readonly Html[], request: PdfRequest): Promise<PDFDocument> {
  const { PDFDocument } = await import('@cantoo/pdf-lib')
  const { desktop } = globalThis
  if (!desktop) return drawPictures(await PDFDocument.create(), papers, request)
  const pdf = await PDFDocument.load(await drawText(desktop, papers, request, request.rows))
  if (request.pageNums && !request.receipt) await addFeet(desktop, pdf, request)
  return pdf
}

/** The desktop program draws text that can be searched and is sharp at any size. */
async function drawText(
  desktop: DesktopBridge,
  papers: readonly Html[],
  request: PrintRequest,
  rows: readonly Html[] = [],
) {
  const { frame, page } = await openPapers(papers, '', request)
  try {
    fitPages(page, request)
    await fillTable(page, rows)
    return await desktop.pdf(`<!doctype html>${page.documentElement.outerHTML}`)
  } finally {
    frame.remove()
  }
}

/** How many there are is known when all others are drawn. So the feet come from pages of their own. */
async function addFeet(desktop: DesktopBridge, pdf: PDFDocument, request: PdfRequest) {
  const pages = pdf.getPages()
  const drawFoot = (_: unknown, at: number) => html`
    <div class="paper pagefoot" style="height: ${paperSize(request)[1] - 1}mm">
      ${footTexts(request, at + 1, pages.length).map(text => html`<span dir="auto">${text}</span>`)}
    </div>`
  const feet = await drawText(desktop, [html`${pages.map(drawFoot)}`], request)
  const drawn = await pdf.embedPdf(
    feet,
    pages.map((_, at) => at),
  )
  for (const [at, page] of pages.entries()) page.drawPage(drawn[at] as (typeof drawn)[0])
}

const footTexts = ({ footLeft = '' }: PdfRequest, page: number, pages: number) =>
  [footLeft, `Page ${page} of ${pages}`, fdate(today())] as const

/** A browser without the desktop program can only make pictures of the pages. */
async function drawPictures(pdf: PDFDocument, papers: readonly Html[], request: PdfRequest) {
  const width = (paperSize(request)[0] / 25.4) * 72
  for await (const canvas of htmlToCanvasPages(papers, request, request.pageNums ? footStamp(request) : undefined)) {
    const height = (width * canvas.height) / canvas.width
    pdf.addPage([width, height]).drawImage(await pdf.embedJpg(await jpegOf(canvas)), { width, height })
  }
  return pdf
}

const jpegOf = (canvas: HTMLCanvasElement) =>
  new Promise<ArrayBuffer>((done, failed) =>
    canvas.toBlob(blob => (blob ? done(blob.arrayBuffer()) : failed(new Refusal(NO_MEMORY))), 'image/jpeg', 0.92),
  )

function footStamp(request: PdfRequest): Stamp {
  const [width, height] = paperSize(request)
  return (context, page, pages) => {
    context.font = '2.8px "Paper Arabic", "Figtree Variable", sans-serif'
    context.fillStyle = '#8c8c8c'
    const write = (text: string, align: CanvasTextAlign, x: number) => {
      context.textAlign = align
      context.fillText(text, x, height - 5)
    }
    const [left, middle, right] = footTexts(request, page, pages)
    write(left, 'left', 8)
    write(middle, 'center', width / 2)
    write(right, 'right', width - 8)
  }
}
