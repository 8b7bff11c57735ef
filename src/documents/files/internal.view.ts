/*
 * Gives the editor its folds for PDF attachments and for internal status and files, the document
 * list its badges for them, and the settings their cards for the status list and PDF security.
 * What is chosen in a fold goes through setInternal or the file list into the open document. The
 * list of states lives in the settings, but a document holds the text of its state and not a
 * reference to the list. Installing also starts the stamping of saved documents, which the "Last
 * changed" line depends on.
 */
import { changeSettings } from '../../core/settings/changesettings'
import type { Doc } from '../../core/trade/documents'
import { action, onChange, onClick, VALUE } from '../../core/ui/actions'
import { askText } from '../../core/ui/dialogs'
import { storedForm } from '../../core/ui/forms/form'
import { typedNames } from '../../core/ui/forms/options'
import { icon } from '../../core/ui/icons'
import { CO, ftime, S, SET } from '../../core/ui/state'
import { type Html, html, typed } from '../../core/values/html'
import { lockable, SET_CARDS, settingsForm } from '../../shell/settings.view'
import { editing, getD } from '../access.view'
import { editorFolds } from '../editor/folds.view'
import { docs } from '../lists/documents.view'
import { filesOf, setInternal } from './attached'
import { drawFiles } from './filelist.view'
import { addStatus, asStatuses, install as stampDocuments } from './internal'

/**
 * Choosing the dash sends an empty text, and setInternal then drops the whole internal part unless
 * files are left in it.
 */
const ebxPriv = action('ebxPriv', {}, (key: 'status', value: string) => setInternal(getD(), { [key]: value }))

const ebxStatusAdd = action(
  'ebxStatusAdd',
  () => editing(),
  async () => {
    // Kept because the question waits for an answer, and another document may be open by then.
    const { id } = getD()
    const status = await askText('Internal status', 'New internal status (e.g. WAITING FOR LPO)', 'Add')
    // The new state joins the company's list at once, even if the document is never saved. The
    // document gets it as the list keeps it: "on hold" becomes "ON HOLD".
    if (status && S.draft?.id === id) setInternal(S.draft, { status: addStatus(CO(), status) })
  },
)

/**
 * A document may have a state that was since taken off the list. It is added to the choices, for
 * otherwise the field would show the dash although the document still has a state. The Set keeps
 * it from appearing twice when it is on the list.
 */
const drawStatus = ({ intl: { status = '' } = {} }: Doc): Html => html`
  <div class="field">
    <label for="d-intl">Internal status</label>
    <span><button class="link" title="Add a status to the list" ${onClick(ebxStatusAdd)}>+ New</button></span>
    <select id="d-intl" ${onChange(ebxPriv, 'status', VALUE)}>
      ${[['', '–'] as const, ...typedNames([...new Set([...SET().privStatuses, ...(status ? [status] : [])])])].map(
        ([value, name]) => html`<option value="${value}" ${value === status && 'selected'}>${name}</option>`,
      )}
    </select>
  </div>`

/** When a document was last saved, to the minute. */
const changedAt = ({ modified = '', modifiedBy }: Doc) =>
  modified && `Last changed ${ftime(modified)}${modifiedBy && ` by ${modifiedBy}`}`

/**
 * A document that was never stamped leaves the last line empty.
 */
const drawInternal = (doc: Doc): Html => html`
  <div class="stack">
    <p class="muted small">Never printed or sent to the customer. The status shows in the document list.</p>
    <div class="form">${drawStatus(doc)}</div>
    <p class="muted small">Your comment goes in the <b>Private note</b> box – it shows in the list too.</p>
    <p class="muted small">Internal files (quotes from suppliers, delivery proof …), 1 MB each</p>
    ${drawFiles(doc, 'files', '+ Add file')}
    <p class="muted small">${changedAt(doc)}</p>
  </div>`

/**
 * The figures in this text repeat MOST_FILES and the limit for PDFs in attached.ts, and have to
 * change with them.
 */
const drawAttachments = (doc: Doc): Html => html`
  <div class="stack">
    <p class="muted small">Joined to the end of this document’s PDF (after photo pages) when you download, e-mail or share the PDF. Up to 5 files, 2 MB each.</p>
    ${drawFiles(doc, 'pdfs', '+ Add PDF')}
  </div>`

/**
 * Passes through asStatuses so that the list is in capitals, as addStatus expects when it looks
 * for a state that is already there.
 */
const statuses = settingsForm(
  'priv',
  [{ key: 'privStatuses', label: 'Private status list (one per line)', kind: 'list', width: 'full' }],
  ({ privStatuses = [] }) => changeSettings(CO(), { privStatuses: asStatuses(privStatuses) }),
)

type Security = ReturnType<typeof SET>['pdfSec']

/**
 * Changes are laid over the present flags, so one that the form doesn't pass on keeps its value.
 */
const security = storedForm<Security>(
  'pdfsec',
  [
    { key: 'noPrint', label: 'Do not allow printing', kind: 'checkbox', width: 'full' },
    { key: 'noCopy', label: 'Do not allow copying text', kind: 'checkbox', width: 'full' },
    { key: 'noEdit', label: 'Do not allow changes', kind: 'checkbox', width: 'full' },
  ],
  () => SET().pdfSec,
  changes => changeSettings(CO(), { pdfSec: { ...SET().pdfSec, ...changes } }),
)

const drawSecurity = () => html`
  <section class="topic" id="pdfSecurity">
    <div>
      <h2>PDF security</h2>
      <p class="muted">For PDFs you download (not printing from the app). The PDF opens without a password, but the reader blocks what you tick.</p>
    </div>
    ${lockable(security())}
    <p class="muted">Not applied when PDF attachments are joined to a document. Readers decide how strictly they follow these flags.</p>
  </section>`

const drawStatuses = () => html`
  <section class="topic" id="privStatuses"><h2>Private status</h2>${statuses()}</section>`

const FIRST_LETTERS = 40

/** What the staff noted of a document, in short. */
const noteOf = ({ priv = '' }: Doc) => {
  // A note of only spaces becomes empty and gets no badge. One of 40 characters is shown whole,
  // one of 41 as its first 40 and an ellipsis.
  const note = priv.trim()
  return note.length > FIRST_LETTERS ? `${note.slice(0, FIRST_LETTERS)}…` : note
}

export function install() {
  // This is the install of internal.ts under another name. Without it, saving would set neither
  // the time nor the user.
  stampDocuments()
  editorFolds.push(
    {
      key: 'pdfs',
      title: 'PDF attachments',
      says: doc => filesOf(doc, 'pdfs').map(({ name }) => typed(name)),
      hint: 'joined to the end of the PDF',
      draw: drawAttachments,
    },
    {
      key: 'intl',
      title: 'Internal status & files',
      // The status comes first, as an empty text where there is none, and the file names follow.
      says: doc => [
        doc.intl?.status ? typed(doc.intl.status) : '',
        ...filesOf(doc, 'files').map(({ name }) => typed(name)),
      ],
      hint: 'never printed',
      draw: drawInternal,
    },
  )
  // Each badge answers false when it has nothing to show. The comparisons see to that, as a bare
  // length would answer 0. The last one shows the short note and keeps the full one in its title.
  docs.badges.push(
    ({ intl }) => Boolean(intl?.status) && html`<span class="pill">${typed(intl?.status)}</span>`,
    doc =>
      filesOf(doc, 'pdfs').length > 0 &&
      html`<span class="muted small" title="PDF attachments">${icon('paperclip')}${filesOf(doc, 'pdfs').length}</span>`,
    doc =>
      noteOf(doc) !== '' && html`<span class="muted small" title="${typed(doc.priv)}">${typed(noteOf(doc))}</span>`,
  )
  SET_CARDS.push({ tab: 'docopt', draw: drawStatuses }, { tab: 'docopt', draw: drawSecurity })
}
