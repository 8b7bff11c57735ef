/*
 * Lets the user check and change a message before he sends it from his own mail program.
 * `openMail` starts the form `mail` with the message; `copyMail` and `drawLink` then read the same
 * draft, so they take over what he has changed. `emailModal` is the case of a single document.
 */
import { shortFor } from '../../core/language/language'
import { action, onClick } from '../../core/ui/actions'
import { cancelButton, openModal, toast, typedIsOut } from '../../core/ui/dialogs'
import { form } from '../../core/ui/forms/form'
import { copyText } from '../../core/ui/output/copytext'
import { CO } from '../../core/ui/state'
import { type Html, html } from '../../core/values/html'
import { exporting, getFor } from '../access.view'
import { type Message, mailLink, messageFor } from './messages'
import { docPDF } from './print.view'

const mail = form<Message>('mail', [
  { key: 'to', label: () => shortFor('To', 'To whom') },
  { key: 'subj', label: 'Subject', width: 'wide' },
  { key: 'body', label: 'Message', kind: 'area', width: 'full' },
])

export const copyMail = action('copyMail', {}, async () => {
  const { to, subj, body } = mail.draft()
  await copyText(`To: ${to}\nSubject: ${subj}\n\n${body}`)
  // Reached only once the text is copied: if `copyText` fails, what was typed doesn't count as
  // sent out.
  typedIsOut()
  toast('Message copied', 'ok')
})

/** Hands the message to the user's mail program. */
export const drawLink = (label: string) =>
  html`<a class="btn pri" href="${mailLink(mail.draft())}" ${onClick(typedIsOut)}>${label}</a>`

/** Shows a message that the user sends himself. */
export function openMail(title: string, message: Message, steps: () => Html | false, footer: () => Html) {
  // Must come before the dialog is drawn, because `drawLink` in the footer reads the draft. That
  // is also why `steps` and `footer` are functions and not finished pieces.
  mail.start(message)
  openModal(title, () => html`${mail.draw()}${steps()}`, { footer })
}

export const emailModal = action('emailModal', exporting, async (id: string) => {
  const doc = await getFor('file', id)
  if (!doc) return
  // The link carries just the receiver, subject and text, so the user has to attach the PDF
  // himself.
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
