import { type AttachedFile, bytesOf } from './attached'

/** Adds the pages of other PDFs behind those of a document. Answers the names of damaged and locked ones, too. */
export async function pdfJoin(main: Blob, files: readonly AttachedFile[]): Promise<{ blob: Blob; bad: string[] }> {
  const { PDFDocument } = await import('@cantoo/pdf-lib')
  const pdf = await PDFDocument.load(await main.arrayBuffer())
  const bad: string[] = []
  for (const file of files)
    try {
      const other = await PDFDocument.load(bytesOf(file))
      for (const page of await pdf.copyPages(other, other.getPageIndices())) pdf.addPage(page)
    } catch {
      bad.push(file.name)
    }
  return { blob: new Blob([(await pdf.save()).slice()], { type: 'application/pdf' }), bad }
}
