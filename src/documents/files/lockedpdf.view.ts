/*
 * Lets a user save a stored document as a PDF that needs a password to open. The entries added to
 * the editor, the preview and the document list lead to `docPDFpw`, which opens a dialog, and its
 * button runs `pdfPwSave` with the same id. The two actions share the form `lock`, and the
 * password typed there goes on to `htmlToPDF`.
 */
import { Refusal } from '../../core/access/access'
import { audit } from '../../core/audit'
import { addAfter } from '../../core/records/lists'
import { action, onClick, ROW } from '../../core/ui/actions'
import { closeModal, mainButton, openModal, toast } from '../../core/ui/dialogs'
import { form } from '../../core/ui/forms/form'
import { htmlToPDF } from '../../core/ui/output/pdf'
import { saveFile } from '../../core/ui/output/save'
import { CO } from '../../core/ui/state'
import { html } from '../../core/values/html'
import { getFor, printing } from '../access.view'
import { editorItems } from '../editor/options.view'
import { docs } from '../lists/documents.view'
import { fileName } from '../output/pdf.view'
import { previewButtons } from '../output/preview.view'
import { papersOf, pdfRequest } from '../output/print.view'

const lock = form<{ password: string }>('pdfpw', [
  { key: 'password', label: 'Password to open this PDF (6+ characters)', width: 'full' },
])

const pdfPwSave = action('pdfPwSave', printing, async (id: string) => {
  // Taken before the first `await`, so that the audit entry goes to the company in which the
  // button was clicked.
  const company = CO()
  const { password } = lock.read()
  // Thrown before `closeModal`, so the dialog stays open for another try: 5 characters are
  // refused, 6 pass.
  if (password.length < 6) throw new Refusal('Use at least 6 characters', { field: 'password' })
  const doc = await getFor('file', id)
  if (!doc) return
  closeModal(true)
  // Only a notice: the PDF is still made, from the papers of the document alone.
  if (doc.pdfs?.length) toast('PDF attachments are not joined to a password-protected PDF', 'bad')
  await htmlToPDF(papersOf(doc), fileName(doc, '-protected'), {
    ...pdfRequest(doc),
    password,
    // The audit entry depends on the answer of `saveFile`, so a file that wasn't saved leaves
    // none.
    save: async (name, file) => {
      if (await saveFile(name, file)) audit(company, 'Password-protected PDF', doc.number)
    },
  })
})

/** Saves a stored document as a PDF that needs a password to open. */
const docPDFpw = action('docPDFpw', printing, async (id: string) => {
  const doc = await getFor('file', id)
  if (!doc) return
  lock.start({ password: '' })
  const note = 'Tell it to the customer separately.'
  openModal(`PDF with a password · ${doc.number}`, () => html`${lock.draw()}<p class="muted">${note}</p>`, {
    footer: mainButton('Download PDF', onClick(pdfPwSave, id)),
  })
})

export function install() {
  editorItems.push({
    head: 'This document',
    label: 'PDF with a password…',
    stored: true,
    on: ({ id }) => onClick(docPDFpw, id),
  })
  addAfter(previewButtons, 'label', {
    key: 'pdfpw',
    label: 'PDF + password',
    stored: true,
    rare: true,
    on: id => onClick(docPDFpw, id),
  })
  addAfter(docs.actions, 'pdf', {
    key: 'pdfpw',
    label: 'PDF + password',
    full: 'PDF with a password',
    icon: 'file-lock',
    on: onClick(docPDFpw, ROW),
  })
}
