/*
 * Brings receipts to the printer, to a preview or into a PDF, all from the same drawing and paper
 * size. For the counter's own sales the right to the counter is enough; other documents ask for
 * the usual right to print them. After a sale, posReceipt prints at once on the desktop and opens
 * a dialog with buttons in a browser. install also offers the receipt in the document editor and
 * in the preview of sales documents.
 */
import type { Access } from '../core/access/access'
import { audit } from '../core/audit'
import { isDesktop } from '../core/host'
import { addAfter } from '../core/records/lists'
import { byId } from '../core/records/records'
import { isSale } from '../core/trade/doctypes'
import { atCounter, type Doc } from '../core/trade/documents'
import { action, onClick } from '../core/ui/actions'
import { cancelButton, openModal } from '../core/ui/dialogs'
import { paperLooks } from '../core/ui/output/paper'
import { htmlToPDF } from '../core/ui/output/pdf'
import { preview } from '../core/ui/output/preview'
import { printHTML } from '../core/ui/output/print'
import { CO } from '../core/ui/state'
import { html } from '../core/values/html'
import { safeName } from '../core/values/values'
import { getD, getFor, printing } from '../documents/access.view'
import { editorItems } from '../documents/editor/options.view'
import { previewButtons } from '../documents/output/preview.view'
import { receiptHTML, receiptPaper } from './receipt'
import looks from './receipt.css?raw'

/** A cashier prints what the counter sold, and may know nothing of other documents. */
function printingSale(id: string): Access {
  // An id that finds no document falls through to the general rule, so it never gains the
  // counter's right.
  const doc = byId(CO().docs, id)
  return doc && atCounter(doc) ? { edit: 'pos' } : printing(id)
}

const print = (doc: Doc, given = 0) => printHTML(receiptHTML(CO(), doc, given), doc.number, receiptPaper(CO()))

/** The key of the dialog that shows a receipt. What is scanned next closes it. */
export const RECEIPT = 'receipt'

const posReceiptPrint = action('posReceiptPrint', printingSale, async (id: string, given = 0) => {
  // getFor may answer nothing, and then nothing is printed. The cash given has to come along as an
  // argument, because the sale's payments hold only what was due.
  const doc = await getFor('print', id)
  if (doc) await print(doc, given)
})

const posReceiptPDF = action('posReceiptPDF', printingSale, async (id: string, given = 0) => {
  const doc = await getFor('file', id)
  if (doc) await htmlToPDF(receiptHTML(CO(), doc, given), `receipt-${safeName(doc.number)}.pdf`, receiptPaper(CO()))
})

/** Prints the receipt of a sale. A browser asks before it prints, so it shows the receipt first. */
export const posReceipt = action('posReceipt', printingSale, async (id: string, given = 0) => {
  const doc = await getFor('print', id)
  if (!doc) return
  // Waits for the printer and then answers undefined, so that no dialog is opened on the desktop.
  if (isDesktop()) return void (await print(doc, given))
  openModal(
    `Receipt ${doc.number}`,
    () => preview('receipt', [receiptHTML(CO(), getD(id), given)], receiptPaper(CO())),
    {
      key: RECEIPT,
      nofocus: true,
      // The buttons carry the id and the cash given, so a print or PDF made from here shows the
      // same change as the preview.
      footer: () => html`
        <button class="btn" ${onClick(posReceiptPrint, id, given)}>Print receipt</button>
        ${cancelButton('Close')}
        <button class="btn pri" ${onClick(posReceiptPDF, id, given)}>Download receipt PDF</button>`,
    },
  )
})

/** Prints any sales document as the counter does. */
const docReceipt = action('docReceipt', printing, async (id = '') => {
  const doc = await getFor('print', id)
  if (!doc) return
  await print(doc)
  // Written after the print has been awaited, so one that fails with an error leaves no entry.
  audit(CO(), 'Receipt printed', doc.number)
})

export function install() {
  paperLooks.push(looks)
  editorItems.push({
    head: 'This document',
    label: 'Print thermal receipt',
    when: isSale,
    // Passes no id, so docReceipt falls back on its default; the preview's button below names its
    // document.
    on: () => onClick(docReceipt),
  })
  addAfter(previewButtons, 'share', {
    key: 'receipt',
    label: 'Receipt (thermal)',
    when: isSale,
    on: id => onClick(docReceipt, id),
  })
}
