import { audit } from '../../core/audit'
import type { Doc } from '../../core/trade/documents'
import { reason } from '../../core/ui/attempt'
import { toast } from '../../core/ui/dialogs'
import { htmlToPDF, pdfBlob } from '../../core/ui/output/pdf'
import { saveFile } from '../../core/ui/output/save'
import { CO } from '../../core/ui/state'
import { safeName } from '../../core/values/values'
import { pdfJoin } from '../files/joining'
import { papersOf, pdfRequest } from './print.view'

export const fileName = ({ number }: Doc, ending = '') => `${safeName(number)}${ending}.pdf`

/** The PDF of a document, with those attached to it at its end. */
export async function docPdfBlob(doc: Doc): Promise<Blob> {
  const plain = await pdfBlob(papersOf(doc), fileName(doc), pdfRequest(doc))
  if (!doc.pdfs?.length) return plain
  try {
    const { blob, bad } = await pdfJoin(plain, doc.pdfs)
    if (bad.length) toast(`Could not add (damaged or locked PDF): ${bad.join(', ')}`, 'bad')
    return blob
  } catch (error) {
    toast(`PDF attachments not added: ${reason(error)}`, 'bad')
    return plain
  }
}

/** Makes the PDF of a document and hands it to the user, or to whatever takes it in his place. */
export async function saveDocPdf(doc: Doc, save: (name: string, file: Blob) => Promise<boolean> = saveFile) {
  const company = CO()
  const count = doc.pdfs?.length
  if (!count) return htmlToPDF(papersOf(doc), fileName(doc), { ...pdfRequest(doc), save })
  if (await save(fileName(doc), await docPdfBlob(doc)))
    audit(company, 'PDF with attachments', `${doc.number} · ${count} file(s)`)
}
