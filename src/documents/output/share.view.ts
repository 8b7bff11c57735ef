/*
 * Shares a document through the system's own dialog where the browser has one, and otherwise
 * through a dialog with e-mail, download and WhatsApp. The gate for `file` is asked first. The PDF
 * goes along only if the browser accepts such files; if not, or if making it fails, the text is
 * shared alone.
 */
import type { Doc } from '../../core/trade/documents'
import { action, onClick } from '../../core/ui/actions'
import { cancelButton, closeModal, openModal, typedIsOut } from '../../core/ui/dialogs'
import { form } from '../../core/ui/forms/form'
import { CO } from '../../core/ui/state'
import { html } from '../../core/values/html'
import { exporting, getD, getFor } from '../access.view'
import { emailModal } from './mail.view'
import { chatLink, shareText } from './messages'
import { docPdfBlob, fileName } from './pdf.view'
import { docPDF } from './print.view'

const chat = form<{ text: string }>('chat', [{ key: 'text', label: 'Message', kind: 'area', width: 'full' }])

export const docShare = action('docShare', exporting, async (id: string) => {
  const doc = await getFor('file', id)
  if (!doc || (await shareBySystem(doc))) return
  chat.start({ text: shareText(CO(), doc) })
  const note = 'Send the PDF from your e-mail, or open WhatsApp with the message ready (attach the PDF there).'
  openModal(`Share ${doc.number}`, () => html`<p class="note">${note}</p>${chat.draw()}`, {
    // The link is built from the draft, so it carries the message as the user has edited it.
    footer: () => html`
      ${cancelButton('Close')}
      <button class="btn" ${onClick(mailInstead, id)}>E-mail</button>
      <button class="btn" ${onClick(docPDF, id)}>Download PDF</button>
      <a class="btn pri" target="_blank" rel="noopener" ${onClick(typedIsOut)}
        href="${chatLink(CO(), getD(id).partyPhone ?? '', chat.draft().text)}">WhatsApp</a>`,
  })
})

/**
 * Closes the share dialog before the one for e-mail opens.
 */
const mailInstead = action('mailInstead', exporting, (id: string) => {
  closeModal()
  return emailModal(id)
})

/** Some systems have a dialog of their own for it. Answers whether there is nothing left to do. */
async function shareBySystem(doc: Doc): Promise<boolean> {
  if (!navigator.share) return false
  const files = await fileOf(doc)
  // Asked again with the real file, since the question in `fileOf` was put with an empty one.
  const withFile = files.length > 0 && navigator.canShare?.({ files })
  try {
    // Cancelling rejects with `AbortError` and counts as done. Any other rejection, such as
    // `NotAllowedError`, answers false, and `docShare` opens its own dialog.
    await navigator.share({ title: doc.number, text: shareText(CO(), doc), ...(withFile && { files }) })
    return true
  } catch (error) {
    // He changed his mind.
    return (error as Error).name === 'AbortError'
  }
}

/** Without the file, the text goes alone. */
async function fileOf(doc: Doc): Promise<File[]> {
  const name = fileName(doc)
  try {
    // An empty file of the same name and type is tried first, so no PDF is made where it couldn't
    // be shared.
    if (!navigator.canShare?.({ files: [new File([''], name, { type: 'application/pdf' })] })) return []
    return [new File([await docPdfBlob(doc)], name, { type: 'application/pdf' })]
  } catch (error) {
    console.error(error)
    return []
  }
}
