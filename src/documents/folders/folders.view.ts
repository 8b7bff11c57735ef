/*
 * Draws the folder manager, the folder filter for lists, and the folder field on the document
 * form. The manager's actions share one selection, S.folder: picking or adding a folder sets it,
 * the other actions work on it, and the drawing marks it. Renaming and deleting change the
 * company's folders first and then call follow, so that list filters and an unstored draft don't
 * keep a path that has gone. Everything is hooked into the menu, the settings and the form by
 * install.
 */
import { refusal } from '../../core/access/access'
import { qfmt } from '../../core/money/money'
import type { Doc } from '../../core/trade/documents'
import { action, onClick } from '../../core/ui/actions'
import { askConfirm, askText, cancelButton, openModal } from '../../core/ui/dialogs'
import { typedNames } from '../../core/ui/forms/options'
import { icon } from '../../core/ui/icons'
import type { Filter } from '../../core/ui/list/filters'
import { stateOf } from '../../core/ui/list/state'
import { CO, S } from '../../core/ui/state'
import { html, typed } from '../../core/values/html'
import { MENU_ITEMS } from '../../shell/menu/menubar.view'
import { SET_CARDS, settingsForm } from '../../shell/settings.view'
import { docFields, docForm, isNew } from '../editor/fields.view'
import { docFinishers } from '../storing'
import {
  addFolder,
  addFolderIn,
  countIn,
  deleteFolder,
  depthOf,
  docFolders,
  folderName,
  folderPath,
  leaveGoneFolder,
  liesIn,
  listFolders,
  moveFolder,
  renameFolder,
} from './folders'

declare module '../../core/ui/state' {
  interface ScreenState {
    /** The selected row in Folder Management. */
    folder?: string
  }
}

const NONE = '(none)'

/** Limits a list to a folder and those below it. Without folders there is nothing to choose. */
export const inFolder = (all: string): Filter<Doc> => ({
  key: 'folder',
  label: 'Folder',
  // Folders are read at every call, so a folder that was just added can be chosen. An empty array,
  // rather than the two fixed choices alone, means that there are no folders.
  options() {
    const folders = docFolders(CO())
    return folders.length ? [['', all], [NONE, NONE], ...typedNames(folders)] : []
  },
  // Gives back a test for one document. NONE keeps those whose folder is empty or missing; any
  // other choice is compared by liesIn, with the chosen folder first and the document's folder
  // second.
  keeps: chosen => (chosen === NONE ? ({ folder }) => !folder : ({ folder }) => liesIn(chosen, folder)),
})

const EDIT = { edit: 'set' }

const fmPick = action('fmPick', EDIT, (path: string) => {
  S.folder = path
})

const fmAdd = action('fmAdd', EDIT, (below: boolean) => {
  // Company and parent are fixed before the question is asked, because act runs later. An empty
  // parent stands for the top level.
  const [company, parent] = [CO(), below ? (S.folder ?? '') : '']
  askText(parent || 'Folder Management', below ? 'Sub-folder name' : 'Folder name', 'Add', {
    act(name) {
      // The new folder becomes the selection, so a sub-folder can be added to it at once. An empty
      // answer from addFolderIn leaves the selection as it was.
      S.folder = addFolderIn(company, parent, name) || S.folder
    },
  })
})

/** What is on the screen follows a folder to another path, or to none: the lists, and a document that isn't stored yet. */
function follow(path: string, now: string) {
  const { draft } = S
  // These are the filter choices of the two document lists themselves, not copies: changing folder
  // here changes what the lists show. The name has to match the key in inFolder.
  const places: { folder?: string }[] = ['docs', 'ebdocs'].map(list => stateOf(list).chosen)
  // Only a new draft is changed here; a draft of a stored document is left alone.
  if (draft && isNew(draft)) places.push(draft)
  // The rest of the path is kept behind the new beginning: with “Sites” renamed to “Projects”,
  // “Sites / Villa” loses its first 5 characters and becomes “Projects / Villa”. An empty new path
  // empties the choice instead.
  for (const place of places)
    if (liesIn(path, place.folder)) place.folder = now && now + place.folder?.slice(path.length)
}

const fmRen = action('fmRen', EDIT, () => {
  const [company, path] = [CO(), S.folder]
  if (!path) return
  askText(path, 'New name', 'Rename', {
    given: folderName(path),
    act(name) {
      // The answer of renameFolder, not the typed name, is the path from here on, as a name alone
      // lacks the parents.
      S.folder = renameFolder(company, path, name)
      follow(path, S.folder)
    },
  })
})

const fmDel = action('fmDel', EDIT, async () => {
  const [company, path] = [CO(), S.folder]
  if (!path) return
  // Counted before the question, since the user should know how many documents are affected while
  // he can still decline.
  const count = countIn(company, path)
  const stay = count ? `${qfmt(company, count)} documents stay – they just leave the folder.` : ''
  if (!(await askConfirm(`Delete the folder “${path}” and its sub-folders?`, 'Delete', stay))) return
  deleteFolder(company, path)
  // Uses the path taken before the wait, so lists and draft leave the folder that was really
  // deleted.
  follow(path, '')
  S.folder = undefined
})

const fmMove = action('fmMove', EDIT, (by: -1 | 1) => {
  if (S.folder) moveFolder(CO(), S.folder, by)
})

/**
 * Each level is indented by 22px on top of 8px, so depth 2 starts at 52px.
 */
const drawFolder = (path: string) => html`
  <button class="entry" ${path === S.folder && html`aria-current="true"`} title="${typed(path)}" style="padding-inline-start: ${8 + 22 * depthOf(path)}px" ${onClick(fmPick, path)}>
    ${icon('folder-open')}<span dir="auto">${typed(folderName(path))}</span><span class="muted push">${qfmt(CO(), countIn(CO(), path))}</span>
  </button>`

function drawManager() {
  const folders = docFolders(CO())
  // A selection that isn't among this company's folders counts as none, which disables the buttons
  // that need one.
  const chosen = folders.includes(S.folder ?? '')
  // Either false or the attributes of a disabled button. The move buttons use it with ||, so that
  // they get one title and not two.
  const needs = !chosen && html`disabled title="Select a folder first"`
  return html`
    <div class="stack">
      <p>Create folders and sub-folders to organise your documents. Pick the folder inside a document.</p>
      <div class="row">
        <button class="btn" ${onClick(fmAdd, false)}>+ Folder</button>
        <button class="btn" ${needs} ${onClick(fmAdd, true)}>+ Sub-folder</button>
        <button class="btn" ${needs} ${onClick(fmRen)}>Rename</button>
        <button class="btn" ${needs} ${onClick(fmDel)}>Delete</button>
        <button class="btn" aria-label="Move up" ${needs || html`title="Move up"`} ${onClick(fmMove, -1)}>▲</button>
        <button class="btn" aria-label="Move down" ${needs || html`title="Move down"`} ${onClick(fmMove, 1)}>▼</button>
      </div>
      <section class="card">
        <header><h3>Documents</h3></header>
        <div class="in">${folders.length ? folders.map(drawFolder) : html`<p class="muted">No folders yet</p>`}</div>
      </section>
    </div>`
}

const folderMgr = action('folderMgr', EDIT, () => {
  S.folder = undefined
  openModal('Folder Management', drawManager, { nofocus: true, footer: () => cancelButton('Close') })
})

/** A new folder for the document that is being written. */
const newFolder = action('newFolder', EDIT, async () => {
  const company = CO()
  const text = await askText('New folder', 'Name – a sub-folder with its parent before it: Projects / Villa 12', 'Add')
  // A cancelled question counts as an empty text, and an empty path ends the action without
  // touching the document.
  const path = folderPath(text ?? '')
  if (!path) return
  // A path that exists already isn't added twice, but it is still chosen for the document.
  if (!docFolders(company).includes(path)) addFolder(company, path)
  docForm.set('folder', path)
})

const paths = settingsForm(
  'folders',
  [
    {
      key: 'docFolders',
      label: 'Document folders (one per line) – pick one in a document, filter the lists by folder',
      kind: 'list',
      width: 'full',
    },
  ],
  ({ docFolders = [] }) => listFolders(CO(), docFolders),
)

const drawSetting = () => html`
  <section class="topic">
    <h2>Document folders</h2>
    ${paths()}
    <div><button class="btn" ${onClick(folderMgr)}>Folder Management</button></div>
  </section>`

export function install() {
  docFinishers.push(leaveGoneFolder)
  docFields.push({
    key: 'folder',
    label: 'Folder',
    part: 'doc',
    options: () => [['', '– none –'], ...typedNames(docFolders(CO()))],
    beside: () => html`<button class="link" ${onClick(newFolder)}>+ New</button>`,
    // Without folders the field is shown only to those who may add one; for others it would hold
    // nothing to choose.
    when: () => docFolders(CO()).length > 0 || !refusal(EDIT),
  })
  MENU_ITEMS.push({ key: 'folders', label: 'Folder Management', on: onClick(folderMgr) })
  SET_CARDS.push({ tab: 'docopt', draw: drawSetting })
}
