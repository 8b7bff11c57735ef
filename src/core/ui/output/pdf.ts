import type { PDFDocument } from '@cantoo/pdf-lib'
import { type PdfRight, pdfSecPerms } from '../../output/pdfsec'
import { APP_NAME } from '../../settings/features'
import type { Html } from '../../values/html'
import { _hex } from '../../values/sha256'
import { toast } from '../dialogs'
import { CO, SET } from '../state'
import { drawPages, type PdfRequest } from './pdfpages'
import { saveFile } from './save'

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

async function drawPDF(papers: Html | readonly Html[], name: string, request: PdfRequest): Promise<PDFDocument> {
  toast('Building PDF…')
  const pdf = await drawPages([papers].flat(), request)
  pdf.setTitle(name.replace(/\.pdf$/i, ''))
  pdf.setAuthor(SET().name)
  pdf.setCreator(APP_NAME)
  return pdf
}

const fileOf = async (pdf: PDFDocument) => new Blob([(await pdf.save()).slice()], { type: 'application/pdf' })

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
