import { refusal } from '../../core/access/access'
import { isOwed } from '../../core/money/money'
import type { Doc } from '../../core/trade/documents'
import { isOpen } from '../../core/trade/figures'
import { docBalance } from '../../core/trade/payments'
import { action, onClick } from '../../core/ui/actions'
import { askConfirm, cancelButton, openModal, toast, typedIsOut } from '../../core/ui/dialogs'
import { form } from '../../core/ui/forms/form'
import { copyText } from '../../core/ui/output/copytext'
import { CO } from '../../core/ui/state'
import { type Html, html } from '../../core/values/html'
import { dueOf } from '../../finance/payments/onaccount'
import { useAccount } from '../../finance/payments/payment.view'
import { editing, exporting, getD, getFor } from '../access.view'
import { type Message, mailLink, messageFor, reminderFor, stampAsReminder } from './messages'
import { docPDF } from './print.view'

const mail = form<Message>('mail', [
  { key: 'to', label: 'To' },
  { key: 'subj', label: 'Subject', width: 'wide' },
  { key: 'body', label: 'Message', kind: 'area', width: 'full' },
])

const copyMail = action('copyMail', {}, async () => {
  const { to, subj, body } = mail.draft()
  await copyText(`To: ${to}\nSubject: ${subj}\n\n${body}`)
  typedIsOut()
  toast('Message copied', 'ok')
})

const drawLink = (label: string) =>
  html`<a class="btn pri" href="${mailLink(mail.draft())}" ${onClick(typedIsOut)}>${label}</a>`

function openMail(title: string, message: Message, steps: () => Html | false, footer: () => Html) {
  mail.start(message)
  openModal(title, () => html`${mail.draw()}${steps()}`, { footer })
}

export const emailModal = action('emailModal', exporting, async (id: string) => {
  const doc = await getFor('file', id)
  if (!doc) return
  const steps = () => html`
    <ol class="muted">
      <li>Download the PDF.</li>
      <li>Open your mail app with the button below (or copy the message).</li>
      <li>Attach the PDF, check and send.</li>
    </ol>`
  openMail(
    `Email ${doc.number}`,
    messageFor(CO(), doc),
    steps,
    () => html`
      ${cancelButton('Close')}
      <button class="btn" ${onClick(copyMail)}>Copy message</button>
      <button class="btn" ${onClick(docPDF, id)}>1 · Download PDF</button>
      ${drawLink('2 · Open mail app')}`,
  )
})

/** What the customer has with us is better used than left out of the message. */
const drawAccount = (doc: Doc) =>
  isOwed(CO(), docBalance(CO(), doc) - dueOf(CO(), doc), doc.cur) &&
  !refusal({ edit: 'pay' }) &&
  html`
    <p class="note row">
      <span>The message takes off what ${doc.partyName} has on account.</span>
      <button class="btn low" ${onClick(useAccount, doc.id)}>Use it for ${doc.number}</button>
    </p>`

export const reminder = action('reminder', exporting, async (id: string) => {
  const doc = await getFor('file', id)
  if (!doc) return
  const isCovered = isOpen(CO(), doc) && !isOwed(CO(), dueOf(CO(), doc), doc.cur)
  if (isCovered) {
    if (await askConfirm(`${doc.partyName} has enough on account for ${doc.number}. Use it?`, 'Use it')) useAccount(id)
    return
  }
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
    stampAsReminder(CO(), id)
    await docPDF(id)
  },
)
