import type { PDFDocument } from '@cantoo/pdf-lib'
import { today } from '../../dates'
import { APP_NAME } from '../../features'
import type { PrintRequest } from '../../host'
import type { Html } from '../../html'
import { paperSize } from '../../output/pages'
import { type PdfRight, pdfSecPerms } from '../../output/pdfsec'
import { _hex } from '../../sha256'
import { toast } from '../dialogs'
import { CO, fdate, SET } from '../state'
import { htmlToCanvasPages, type Stamp } from './canvas'
import { saveFile } from './save'

export interface PdfRequest extends PrintRequest {
  /** Numbers the pages, and writes today's date beside the number. */
  pageNums?: boolean
  /** Stands beside the number, too. */
  footLeft?: string
}

interface SaveRequest extends PdfRequest {
  /** Without it nobody can open the file. */
  password?: string
  /** Takes the file in place of the user: a folder for exports, for one. */
  save?: (name: string, file: Blob) => unknown
}

/** Saves papers as a PDF, locked as the company wishes. */
export async function htmlToPDF(papers: Html | readonly Html[], name: string, request: SaveRequest = {}) {
  const pdf = await drawPDF(papers, name, request)
  seal(pdf, pdfSecPerms(CO()), request.password)
  await (request.save ?? saveFile)(name, await fileOf(pdf))
}

/** An open PDF, to be joined with others or shared. */
export const pdfBlob = async (papers: Html | readonly Html[], name: string, request: PdfRequest = {}) =>
  fileOf(await drawPDF(papers, name, request))

/** A browser without the desktop program can only make pictures of the pages. */
async function drawPDF(papers: Html | readonly Html[], name: string, request: PdfRequest): Promise<PDFDocument> {
  toast('Building PDF…')
  const { PDFDocument } = await import('@cantoo/pdf-lib')
  const pdf = await PDFDocument.create()
  const width = (paperSize(request)[0] / 25.4) * 72
  for await (const canvas of htmlToCanvasPages(
    [papers].flat(),
    request,
    request.pageNums ? pageFoot(request) : undefined,
  )) {
    const height = (width * canvas.height) / canvas.width
    pdf.addPage([width, height]).drawImage(await pdf.embedJpg(await jpegOf(canvas)), { width, height })
  }
  pdf.setTitle(name.replace(/\.pdf$/i, ''))
  pdf.setAuthor(SET().name)
  pdf.setCreator(APP_NAME)
  return pdf
}

const jpegOf = (canvas: HTMLCanvasElement) =>
  new Promise<ArrayBuffer>((done, failed) =>
    canvas.toBlob(blob => (blob ? done(blob.arrayBuffer()) : failed(new Error('out of memory'))), 'image/jpeg', 0.92),
  )

const fileOf = async (pdf: PDFDocument) => new Blob([(await pdf.save()).slice()], { type: 'application/pdf' })

function pageFoot({ footLeft = '', ...request }: PdfRequest): Stamp {
  const [width, height] = paperSize(request)
  const date = fdate(today())
  return (context, page, pages) => {
    context.font = '2.8px "Figtree Variable", "Noto Naskh Arabic Variable", sans-serif'
    context.fillStyle = '#8c8c8c'
    const write = (text: string, align: CanvasTextAlign, x: number) => {
      context.textAlign = align
      context.fillText(text, x, height - 5)
    }
    write(footLeft, 'left', 8)
    write(`Page ${page} of ${pages}`, 'center', width / 2)
    write(date, 'right', width - 8)
  }
}

/** The last step: nothing can be changed in a locked file. */
function seal(pdf: PDFDocument, rights: readonly PdfRight[] | undefined, password = '') {
  if (!rights && !password) return
  const may = new Set(rights ?? ['print'])
  pdf.encrypt({
    userPassword: password,
    // Opens everything, so nobody gets to know it.
    ownerPassword: _hex(crypto.getRandomValues(new Uint8Array(16))),
    permissions: {
      printing: may.has('print') && 'highResolution',
      copying: may.has('copy'),
      contentAccessibility: may.has('copy'),
      modifying: may.has('modify'),
      documentAssembly: may.has('modify'),
      annotating: may.has('annot-forms'),
      fillingForms: may.has('annot-forms'),
    },
  })
}
