/*
 * Takes a credit note off open invoices, or a purchase return off open bills, and takes that back
 * again. One dialog shows both: what the note can still reduce, and what it has reduced already,
 * each with its button. The buttons pass ids, and the actions look the records up again when they
 * run. After a new note is stored, `offerCredit` can open the same dialog by itself.
 */
import { refusal } from '../../core/access/access'
import { byId } from '../../core/records/records'
import { applications, applyCredit, creditable, creditFor, creditLeft, hasCredit } from '../../core/trade/crediting'
import { isSale } from '../../core/trade/doctypes'
import type { Doc } from '../../core/trade/documents'
import { balanceOf } from '../../core/trade/figures'
import type { Payment } from '../../core/trade/payments'
import { action, onClick } from '../../core/ui/actions'
import { closeModal, openModal, toast } from '../../core/ui/dialogs'
import { CO, fdate, money } from '../../core/ui/state'
import { html } from '../../core/values/html'
import { getD, viewing } from '../../documents/access.view'
import { deletePayment } from './payments'

/**
 * Whoever may see the note also needs the right to pay. `edit` comes last, so it replaces one that
 * `viewing` may give.
 */
const crediting = (id: string) => ({ ...viewing(id), edit: 'pay' })

const doApplyCN = action('doApplyCN', crediting, (noteId: string, invoiceId: string) => {
  const [note, invoice] = [getD(noteId), getD(invoiceId)]
  // What was really applied, which the message then tells in the currency of the invoice.
  const amount = applyCredit(CO(), note, invoice)
  closeModal(true)
  toast(`${money(amount, invoice.cur)} of ${note.number} applied to ${invoice.number}`, 'ok')
})

const drawInvoice = (note: Doc, invoice: Doc) => html`
  <li>
    <span><b>${invoice.number}</b> <span class="muted">${fdate(invoice.date)} · balance ${money(balanceOf(CO(), invoice), invoice.cur)}</span></span>
    <button class="btn" ${onClick(doApplyCN, note.id, invoice.id)}>Apply ${money(creditFor(CO(), note, invoice), note.cur)}</button>
  </li>`

const takeBackCN = action('takeBackCN', crediting, (noteId: string, paymentId: string) => {
  const note = getD(noteId)
  // Other payments need the right to delete.
  if (!applications(CO(), note).some(({ payment }) => payment.id === paymentId)) return
  // An applied credit is stored as a payment, so deleting that payment is what frees the note and
  // opens the invoice again.
  deletePayment(CO(), paymentId)
  toast(`${note.number} can be used again`, 'ok')
})

const drawApplied = (note: Doc, invoice: Doc, { id, date, amount }: Payment) => html`
  <li>
    <span><b>${invoice.number}</b> <span class="muted">${fdate(date)} · ${money(amount, note.cur)} taken off</span></span>
    <button class="btn" ${onClick(takeBackCN, note.id, id)}>Take back</button>
  </li>`

export const applyCN = action('applyCN', crediting, (id: string) => {
  // Looks up the note and its figures at each call, so that drawing it again shows what an action
  // has changed.
  const body = () => {
    const note = getD(id)
    // A note that is used up offers no more invoices, but what it was applied to stays listed, or
    // nothing could be taken back.
    const invoices = hasCredit(CO(), note) ? creditable(CO(), note) : []
    const applied = applications(CO(), note)
    const [what, target, whose] = isSale(note)
      ? ['credit note', 'invoice', 'customer']
      : ['purchase return', 'bill', 'supplier']
    return html`
      ${
        hasCredit(CO(), note)
          ? html`
              <p>Credit left: <b>${money(creditLeft(CO(), note), note.cur)}</b>. Pick the ${target} to reduce.</p>
              ${!invoices.length && html`<p class="empty">No open ${target}s for this ${whose}</p>`}`
          : html`<p>This ${what} is fully used</p>`
      }
      <ul class="rows">
        ${invoices.map(invoice => drawInvoice(note, invoice))}
        ${applied.map(({ payment, other }) => drawApplied(note, other, payment))}
      </ul>`
  }
  openModal(`Apply ${isSale(getD(id)) ? 'credit note' : 'purchase return'} ${getD(id).number}`, body, { nofocus: true })
})

/** A credit note that was made from an unpaid invoice is most likely there to be taken off it. */
export function offerCredit(note: Doc, previous?: Doc) {
  // A draft that is now stored for good counts as new too; later changes of the note don't open
  // the dialog again.
  const isNew = !previous || previous.draftOnly
  const source = byId(CO().docs, note.from)
  // `includes` compares the objects themselves, so `source` has to be the very record that
  // `creditable` lists, not a copy.
  const fits = isNew && source && hasCredit(CO(), note) && creditable(CO(), note).includes(source)
  // Asked beforehand, so that somebody without the right just gets no dialog.
  if (fits && !refusal(crediting(note.id))) applyCN(note.id)
}
