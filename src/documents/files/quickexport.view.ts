/*
 * Saves PDFs of documents straight into a folder that each user chooses in the desktop program.
 * `qeSettings` fills the form `choices` from the saved settings, `qePick` changes the folder in
 * its draft, and `qeSave` hands the result to the desktop. A click on a document and a finished
 * print both end in `exportPdf`, but only the click opens the settings when no folder is chosen.
 */
import { currentUser, Refusal } from '../../core/access/access'
import { audit } from '../../core/audit'
import { isDesktop, type QuickExport } from '../../core/host'
import { addAfter } from '../../core/records/lists'
import type { Doc } from '../../core/trade/documents'
import { action, onClick, ROW } from '../../core/ui/actions'
import { closeModal, mainButton, openModal, toast } from '../../core/ui/dialogs'
import { form } from '../../core/ui/forms/form'
import { CO } from '../../core/ui/state'
import { html, typed } from '../../core/values/html'
import { MENU_ITEMS } from '../../shell/menu/menubar.view'
import { getFor, printing } from '../access.view'
import { docs } from '../lists/documents.view'
import { saveDocPdf } from '../output/pdf.view'
import { docPrinted } from '../output/print.view'

interface Choices {
  dir: string
  exists: 'overwrite' | 'copy'
  onPrint: boolean
}

const choices = form<Choices>('qe', [
  {
    key: 'dir',
    label: 'Folder',
    // `qePick` is declared further down. That works because this function runs only when the form
    // is drawn, after the module has loaded.
    draw: ({ dir }) => html`
      <div class="field full">
        <span>Folder</span>
        <div class="row"><b dir="auto">${dir ? typed(dir) : '(not chosen)'}</b><button class="btn push" ${onClick(qePick)}>Browse</button></div>
      </div>`,
  },
  {
    key: 'exists',
    label: 'If the file already exists',
    width: 'full',
    options: () => [
      ['overwrite', 'Overwrite it'],
      ['copy', 'Save another copy'],
    ],
  },
  { key: 'onPrint', label: 'Auto export · When printing / preview', kind: 'checkbox', width: 'full' },
])

function host() {
  if (!globalThis.desktop) throw new Refusal('Quick Export is in the desktop program')
  return globalThis.desktop
}

/** Each user has a folder and choices of his own: nobody gets what others print. */
const ownSettings = () => host().quickExport(undefined, currentUser()?.id)

const qePick = action('qePick', {}, async () => {
  const dir = await host().chooseExportFolder()
  // Without a chosen folder the earlier one stays. The choice is only in the draft until `qeSave`
  // stores it.
  if (dir) choices.draft().dir = dir
})

const qeSave = action('qeSave', {}, async () => {
  const { dir, exists, onPrint } = choices.read()
  await host().quickExport({ dir, overwrite: exists === 'overwrite', onPrint }, currentUser()?.id)
  closeModal(true)
  toast('Saved', 'ok')
})

function askSettings({ dir = '', overwrite, onPrint = false }: Partial<QuickExport>) {
  // Only a stored `false` means "copy". With nothing saved yet `overwrite` is undefined, and the
  // form starts with "overwrite".
  choices.start({ dir, exists: overwrite === false ? 'copy' : 'overwrite', onPrint })
  const note = 'The PDF of a document is saved into this folder with the document number as the file name.'
  openModal('Quick Export Settings', () => html`<p class="muted">${note}</p>${choices.draw()}`, {
    footer: mainButton('Save', onClick(qeSave)),
  })
}

const qeSettings = action('qeSettings', {}, async () => askSettings(await ownSettings()))

/** Takes the PDF of a document to the folder for exports. */
async function exportPdf(doc: Doc) {
  // The company is taken before anything is awaited, so the audit entry goes to the one from which
  // the export began.
  const [company, { number }] = [CO(), doc]
  await saveDocPdf(doc, async (_, file) => {
    // These characters can't stand in file names on Windows, and a slash would point into another
    // folder: "TI/26:7" becomes "TI-26-7.pdf".
    const name = `${number.replace(/[\\/:*?"<>|]/g, '-')}.pdf`
    const path = await host().exportFile(name, new Uint8Array(await file.arrayBuffer()), currentUser()?.id)
    // No path means that nothing was written, so this comes before the audit entry and the message
    // of success.
    if (!path) throw new Refusal('Quick Export folder not found – choose it again')
    audit(company, 'Quick export', number)
    toast(`Saved to ${path}`, 'ok')
    return true
  })
}

/** Of a stored document, or of what is in the editor when no id is given. */
export const quickExport = action('quickExport', printing, async (id = '') => {
  const settings = await ownSettings()
  // The export doesn't go on by itself after the settings are saved; it takes another click.
  if (!settings.dir) return askSettings(settings)
  const doc = await getFor('file', id)
  if (doc) await exportPdf(doc)
})

/** What was printed is exported as well, if the user wants that. */
async function exportPrinted(doc: Doc) {
  const { dir, onPrint } = await ownSettings()
  // Without a folder this ends silently, since a dialog after each print would disturb those who
  // don't export.
  if (dir && onPrint) await exportPdf(doc)
}

export function install() {
  // In a browser there is no menu item, no action and nothing that follows a print.
  if (!isDesktop()) return
  docPrinted.push(exportPrinted)
  MENU_ITEMS.push({ key: 'quickExport', label: 'Quick Export Settings', on: onClick(qeSettings) })
  addAfter(docs.actions, 'pdf', {
    key: 'quickExport',
    label: 'Quick Export',
    icon: 'folder-down',
    on: onClick(quickExport, ROW),
  })
}
