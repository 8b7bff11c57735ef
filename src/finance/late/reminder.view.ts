/*
 * Offers a payment reminder for an open sales document, as a message and as a stamped PDF. The
 * action first looks at what the customer has on account: if that covers the document, it offers
 * to use the money instead of writing. Otherwise it opens the message from reminderFor, with a
 * note above it when part of the debt is covered. The stamp is a second action, started from a
 * button of that dialog.
 */
import { refusal } from '../../core/access/access'
import { isOwed } from '../../core/money/money'
import { addAfter } from '../../core/records/lists'
import { isSale } from '../../core/trade/doctypes'
import type { Doc } from '../../core/trade/documents'
import { isOpen, owedOf } from '../../core/trade/figures'
import { action, onClick } from '../../core/ui/actions'
import { askConfirm, cancelButton } from '../../core/ui/dialogs'
import { CO } from '../../core/ui/state'
import { html } from '../../core/values/html'
import { editing, exporting, getD, getFor } from '../../documents/access.view'
import { copyMail, drawLink, openMail } from '../../documents/output/mail.view'
import { previewButtons } from '../../documents/output/preview.view'
import { docPDF } from '../../documents/output/print.view'
import { dueOf } from '../payments/onaccount'
import { useAccount } from '../payments/payment.view'
import { reminderFor, stampAsReminder } from './reminders'

/** What the customer has with us is better used than left out of the message. */
const drawAccount = (doc: Doc) =>
  isOwed(CO(), owedOf(CO(), doc) - dueOf(CO(), doc), doc.cur) &&
  !refusal({ edit: 'pay' }) &&
  html`
    <p class="note row">
      <span>The message takes off what ${doc.partyName} has on account.</span>
      <button class="btn low" ${onClick(useAccount, doc.id)}>Use it for ${doc.number}</button>
    </p>`

export const reminder = action('reminder', exporting, async (id: string) => {
  const doc = await getFor('file', id)
  if (!doc) return
  // Open by its own payments, yet nothing is due once the money on account is taken off. With 100
  // open and 120 on account there is nothing to remind of.
  const isCovered = isOpen(CO(), doc) && !isOwed(CO(), dueOf(CO(), doc), doc.cur)
  if (isCovered) {
    if (await askConfirm(`${doc.partyName} has enough on account for ${doc.number}. Use it?`, 'Use it')) useAccount(id)
    // Leaves whatever the answer was, because reminderFor throws a Refusal for such a document.
    return
  }
  // The note is passed as a function that gets the document by its id again, so it doesn't hold on
  // to the one loaded above.
  openMail(
    `Payment reminder · ${doc.number}`,
    reminderFor(CO(), doc),
    () => drawAccount(getD(id)),
    () => html`
      ${cancelButton('Close')}
      <button class="btn" ${onClick(copyMail)}>Copy</button>
      <button class="btn" ${onClick(stampReminder, id)}>Stamp REMINDER & download PDF</button>
      ${drawLink('Open mail app')}`,
  )
})

const stampReminder = action(
  'stampReminder',
  (id: string) => ({ right: 'print', ...editing(id) }),
  async (id: string) => {
    if (!(await getFor('file', id))) return
    // The stamp has to be stored before the PDF is made, since docPDF gets just the id.
    stampAsReminder(CO(), id)
    await docPDF(id)
  },
)

export function install() {
  addAfter(previewButtons, 'email', {
    key: 'reminder',
    label: 'Payment reminder',
    stored: true,
    rare: true,
    when: doc => isSale(doc) && isOpen(CO(), doc),
    on: id => onClick(reminder, id),
  })
}
