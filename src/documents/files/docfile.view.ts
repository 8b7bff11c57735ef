/*
 * Carries single documents between companies as files, and puts the commands for it into the menu,
 * the bands, the toolbar and the row actions. Saving leads from the stored document through
 * writeDocFile to saveFile. Loading goes the other way: the size is tested, the text is read and
 * checked, and only then is a draft opened from it.
 */
import { Refusal } from '../../core/access/access'
import { addAfter } from '../../core/records/lists'
import { docName } from '../../core/trade/doctypes'
import { action, onClick, ROW } from '../../core/ui/actions'
import { toast } from '../../core/ui/dialogs'
import { chooseFile } from '../../core/ui/output/choosefile'
import { saveFile } from '../../core/ui/output/save'
import { CO } from '../../core/ui/state'
import { MENU_ITEMS } from '../../shell/menu/menubar.view'
import { bandActs } from '../../shell/window.view'
import { exporting, getFor } from '../access.view'
import { openDraft } from '../editor/draft.view'
import { docs } from '../lists/documents.view'
import { docTools, selectedDoc } from '../lists/tools.view'
import { MOST_IN_FILE, readDocFile, TOO_BIG, writeDocFile } from './docfile'

const docSaveFile = action('docSaveFile', exporting, async (id: string) => {
  const doc = await getFor('file', id)
  if (!doc) return
  const { name, text } = writeDocFile(CO(), doc)
  // A save that gives nothing back, such as one called off, stays without a message.
  if (await saveFile(name, text, 'application/json'))
    toast('Saved. Load it with “Load document file” in any Quarlo company', 'ok')
})

const ebMove = action('ebMove', { right: 'export', view: ['sales', 'purch'] }, () => docSaveFile(selectedDoc()))

const docLoadFile = action('docLoadFile', { right: 'import', edit: ['sales', 'purch'] }, async () => {
  const file = await chooseFile('.qldoc,.json,application/json')
  if (file) await docLoadText(file)
})

/** Opens the document in a file as a new draft. Nothing is stored until the user saves it. */
async function docLoadText(file: File) {
  // Tested before the text is read, so that an oversized file is never loaded and parsed.
  if (file.size > MOST_IN_FILE) throw new Refusal(TOO_BIG)
  const text = await file.text()
  // This first reading only tests the file and fetches its old number. A bad file is refused here,
  // before openDraft is called.
  const { number } = readDocFile(CO(), text)
  let told = ''
  const isOpen = await openDraft(() => {
    const { doc } = readDocFile(CO(), text)
    // Set while the draft is made, because only then is the party known. The old number replaces
    // the new one, so the user reads the name that the document had in the file. Without a
    // matching party, partyId is an empty text and adds nothing.
    told = `${docName(CO(), { ...doc, number })} as a new draft${doc.partyId && ` for ${doc.partyName}`}`
    return doc
  })
  if (isOpen) toast(`Loaded ${told} – check and save`, 'ok')
}

export function install() {
  MENU_ITEMS.push({ key: 'loadDoc', label: 'Load a document from file', on: onClick(docLoadFile) })
  for (const view of ['sales', 'purch'])
    bandActs.push({ view, act: () => ({ label: 'Load document file', rare: true, on: onClick(docLoadFile) }) })
  addAfter(docTools, 'duplicate', {
    key: 'move',
    label: 'Move',
    title: 'Save the selected document as a file to load in another company or computer',
    icon: 'move-up-right',
    on: onClick(ebMove),
    apart: true,
  })
  addAfter(docs.actions, 'hl', {
    key: 'file',
    label: 'Save as file…',
    icon: 'move-up-right',
    on: onClick(docSaveFile, ROW),
  })
}
