/*
 * Settles invoices out of a credit note. A modal lists the invoices the note can reduce, and the
 * button in a row applies the credit, closes the modal and tells what went where. Only ids pass
 * between the steps: the modal's body and the apply action both look the records up again, so they
 * work on what is stored at that moment.
 */
import { html } from '../core/html'
import type { Doc } from '../core/trade/documents'
import { balanceOf } from '../core/trade/figures'
import { action, onClick } from '../core/ui/actions'
import { closeModal, openModal, toast } from '../core/ui/dialogs'
import { CO, fdate, money } from '../core/ui/state'
import { getD } from '../documents/access.view'
import { applyCredit, creditable, creditFor, creditLeft, hasCredit } from './crediting'
import { paying } from './payment.view'

const doApplyCN = action('doApplyCN', paying, (noteId: string, invoiceId: string) => {
  const [note, invoice] = [getD(noteId), getD(invoiceId)]
  // The toast tells the amount that applyCredit returns, not the one drawn on the button, which
  // was worked out earlier.
  const amount = applyCredit(CO(), note, invoice)
  closeModal(true)
  toast(`${money(amount, invoice.cur)} of ${note.number} applied to ${invoice.number}`, 'ok')
})

const drawInvoice = (note: Doc, invoice: Doc) => html`
  <li>
    <span><b>${invoice.number}</b> <span class="muted">${fdate(invoice.date)} · balance ${money(balanceOf(CO(), invoice), invoice.cur)}</span></span>
    <button class="btn" ${onClick(doApplyCN, note.id, invoice.id)}>Apply ${money(creditFor(CO(), note, invoice), note.cur)}</button>
  </li>`

export const applyCN = action('applyCN', paying, (id: string) => {
  const body = () => {
    const note = getD(id)
    // Comes before the list, so a used-up note offers no invoice to pick.
    if (!hasCredit(CO(), note)) return html`<p>This credit note is fully used</p>`
    const invoices = creditable(CO(), note)
    return html`
      <p>Credit left: <b>${money(creditLeft(CO(), note), note.cur)}</b>. Pick the invoice to reduce.</p>
      ${
        invoices.length
          ? html`<ul class="rows">${invoices.map(invoice => drawInvoice(note, invoice))}</ul>`
          : html`<p class="empty">No open invoices for this customer</p>`
      }`
  }
  openModal(`Apply credit note ${getD(id).number}`, body, { nofocus: true })
})
