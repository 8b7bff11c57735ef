import { audit } from '../../core/audit'
import { xlsxBlob } from '../../core/output/sheets'
import { docOpt } from '../../core/settings/docoptions'
import type { Doc } from '../../core/trade/documents'
import { action } from '../../core/ui/actions'
import { htmlFile } from '../../core/ui/output/htmlfile'
import { printHTML } from '../../core/ui/output/print'
import { saveFile } from '../../core/ui/output/save'
import { CO, S } from '../../core/ui/state'
import { html } from '../../core/values/html'
import { safeName } from '../../core/values/values'
import { docPages, layoutOf, paperFor } from '../../printing/render'
import { FULL } from '../../printing/settings/layouts'
import { exporting, getFor, printing } from '../access.view'
import { docSheet } from './docsheet'
import { saveDocPdf } from './pdf.view'

/** The pages of a document with the chosen copies, and how they become a PDF. */
export const papersOf = (doc: Doc, copies = S._copies) => docPages(CO(), doc, copies)
export const pdfRequest = (doc: Doc) => ({
  ...paperFor(CO(), doc.type),
  // That one counts its pages itself.
  pageNums: docOpt(CO(), doc.type, 'pageNo') && layoutOf(CO(), doc) !== FULL,
  footLeft: doc.number,
})

/** What follows when a document was printed. */
export const docPrinted: ((doc: Doc) => unknown)[] = []

// Each takes a stored document, or what is in the editor when no id is given.

export const docPrint = action('docPrint', printing, async (id = '', copies = S._copies) => {
  const doc = await getFor('print', id)
  if (!doc) return
  await printHTML(html`${papersOf(doc, copies)}`, doc.number, paperFor(CO(), doc.type))
  audit(CO(), 'Document printed', [doc.number, copies?.join('/')].filter(Boolean).join(' · '))
  for (const follow of docPrinted) await follow(doc)
})

export const docPDF = action('docPDF', printing, async (id = '') => {
  const doc = await getFor('file', id)
  if (doc) await saveDocPdf(doc)
})

export const docHTML = action('docHTML', exporting, async (id = '') => {
  const doc = await getFor('file', id)
  if (!doc) return
  const file = await htmlFile(papersOf(doc), doc.number, paperFor(CO(), doc.type))
  await saveFile(`${safeName(doc.number)}.html`, file)
})

export const docXLS = action('docXLS', exporting, async (id = '') => {
  const doc = await getFor('file', id)
  if (doc) await saveFile(`${safeName(doc.number)}.xlsx`, await xlsxBlob([docSheet(CO(), doc)]))
})
