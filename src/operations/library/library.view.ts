/*
 * Shows the library as a list, with a dialog to add or correct papers and an action that saves a
 * paper's file or opens its link. Rows, the notice of expiring papers and the choices in the
 * dialog all pass through the same question, whether the user may know of such a paper. Saving
 * goes to dlAdd for a new paper and to dlChange for a stored one, and these two make the final
 * checks.
 */
import { currentUser, demand, refusal } from '../../core/access/access'
import { knowing, reading, writing } from '../../core/kinds/collections'
import { stored } from '../../core/kinds/references'
import { kept } from '../../core/records/kept'
import { byId } from '../../core/records/records'
import { action, FILES, onClick, onFiles, ROW } from '../../core/ui/actions'
import { named } from '../../core/ui/forms/options'
import { recordDialog } from '../../core/ui/forms/records'
import { list } from '../../core/ui/list/list'
import { saveFile } from '../../core/ui/output/save'
import { CO, fdate } from '../../core/ui/state'
import { today } from '../../core/values/dates'
import { html, typed } from '../../core/values/html'
import { safeName } from '../../core/values/values'
import { attachedFrom, bytesOf } from '../../documents/files/attached'
import {
  currentPapers,
  DL_KINDS,
  DL_LINK,
  demandSmall,
  dlAdd,
  dlChange,
  docFor,
  docLinkName,
  docsDue,
  isSecure,
  type LibraryDocument,
  newPaper,
} from './library'

/**
 * A draft has its id from the start, so what tells a new paper is that this id isn't stored yet.
 */
const isNew = ({ id }: Pick<LibraryDocument, 'id'>) => !byId(CO().docsLib, id)
const mayKnow = (paper: Pick<LibraryDocument, 'id' | 'link'>) => !refusal(knowing('docsLib', paper))

/** The papers of which the user may know that run out soon. */
export const dueForMe = (days: number) => docsDue(CO(), days).filter(mayKnow)

const known = kept<readonly LibraryDocument[]>()
/**
 * The user is part of the key next to the papers, because the same papers give other rows to
 * somebody without access to HR.
 */
function papersForMe() {
  const papers = currentPapers(CO())
  return known([papers, currentUser()], () => papers.filter(mayKnow))
}

const links = Object.keys(DL_LINK) as LibraryDocument['link'][]

/**
 * The draft is fetched before the file is read, so that the file goes to the draft for which it
 * was chosen, whatever the dialog holds once the reading is over.
 */
const dlFile = action('dlFile', writing('docsLib'), async ([file]: File[]) => {
  const draft = dialog.draft()
  if (!file) return
  // Refuses by the size in bytes before anything is read. dlAdd measures the text again: 1,048,576
  // bytes become 1,398,104 characters of base64, which leaves room for the prefix of the data URL
  // below its 1,400,000.
  demandSmall(file.size)
  const { name, data } = await attachedFrom(file, 'files')
  Object.assign(draft, { name, data })
})

const drawFile = ({ name }: LibraryDocument) => html`
  <div class="field">
    <span>File (up to 1 MB)</span>
    <div class="row">
      <label class="btn">${name ? 'Change' : 'Choose file'}
        <input type="file" class="said" id="dl-file" ${onFiles(dlFile, FILES)}>
      </label>
      <span dir="auto">${typed(name)}</span>
    </div>
  </div>`

const dialog = recordDialog('docsLib', {
  key: 'dl',
  blank: newPaper,
  start: 'title',
  store(company, draft, changes) {
    // dlAdd needs the whole draft, as it looks for an older version by title and record. A stored
    // paper is corrected in place under its id, without a new version.
    if (isNew(draft)) dlAdd(company, draft)
    else dlChange(company, draft.id, changes)
    return undefined
  },
  fields: [
    { key: 'title', label: 'Title', width: 'full', hint: 'e.g. Trade licence' },
    {
      key: 'link',
      label: 'For',
      // Access depends on the link alone, so an empty id will do for asking. Without access to HR,
      // "Employee" isn't offered.
      options: () => links.filter(link => mayKnow({ id: '', link })).map(link => [link, DL_LINK[link].label]),
      // An id belongs to the list from which it was chosen. Kept after a change from customer to
      // supplier, it would name no supplier, and dlAdd would refuse it.
      changed: draft => Object.assign(draft, { linkId: '' }),
      when: isNew,
    },
    {
      key: 'linkId',
      label: 'Name',
      // The company has no list to choose from, so undefined becomes an empty array, while a
      // supplier gives ['suppliers'].
      of: ({ link }) => [DL_LINK[link].of ?? []].flat(),
      when: draft => isNew(draft) && draft.link !== 'co',
    },
    { key: 'kind', label: 'Kind', options: () => named(DL_KINDS) },
    { key: 'expiry', label: 'Expires (optional)', kind: 'date' },
    { key: 'data', label: 'File', draw: drawFile, when: isNew },
    { key: 'url', label: '…or a link', hint: 'https://' },
  ],
  draw: form => html`
    ${form.draw()}
    ${isNew(form.draft()) && html`<p class="muted">A document with the same title for the same record becomes a new version; the older one is kept.</p>`}`,
})

/**
 * The right to read the library doesn't cover papers of employees, so the paper itself is asked
 * about before its file or link is used. A file goes before a link where a paper has both.
 */
const dlOpen = action('dlOpen', reading('docsLib'), async (id: string) => {
  const paper = stored(CO(), 'docsLib', id)
  demand(knowing('docsLib', paper))
  const { data, name, title, url } = paper
  // Whatever it holds: it is a file to be saved, and no page to be shown.
  if (data) await saveFile(name || safeName(title), bytesOf(paper), 'application/octet-stream')
  else if (isSecure(url)) window.open(url, '_blank', 'noopener')
})

function drawDue() {
  // There is no lower bound, so papers whose day has passed count too, and they come first.
  const due = dueForMe(30)
  // With 8 papers due, the line counts 8, names the first 6 and ends in "…". With 6 or fewer there
  // is no "…".
  const more = due.length > 6 && '…'
  return (
    due.length > 0 &&
    html`
      <p class="listline">
        <span><b>${due.length} document${due.length > 1 ? 's expire' : ' expires'} within 30 days</b>:
        ${due
          .slice(0, 6)
          .map(({ title, expiry }, at) => html`${at > 0 && ', '}${typed(title)} (${fdate(expiry)})`)}${more}</span>
      </p>`
  )
}

export const library = list<LibraryDocument>({
  key: 'docsLib',
  title: 'Documents',
  of: 'docsLib',
  view: ['sales', 'purch'],
  rows: papersForMe,
  columns: [
    { key: 'title', label: 'Document', value: ({ title }) => title, draw: text => html`<b>${text}</b>`, room: 2 },
    {
      key: 'for',
      label: 'For',
      value: paper => docFor(CO(), paper),
      words: true,
      room: 2,
      // The bdi keeps a name written from right to left from reordering the label beside it.
      draw: (_, paper) => html`${DL_LINK[paper.link]?.label} · <bdi>${typed(docLinkName(CO(), paper))}</bdi>`,
    },
    { key: 'kind', label: 'Kind', kind: 'code', value: ({ kind }) => kind, words: true },
    {
      key: 'expiry',
      label: 'Expires',
      kind: 'date',
      value: ({ expiry }) => expiry,
      // ISO dates compare as text in the order of the calendar. A paper that runs out today isn't
      // marked yet, as it is still valid on that day.
      draw: (text, { expiry }) => html`<span class="${expiry < today() && 'bad'}">${text}</span>`,
    },
    {
      key: 'ver',
      label: 'Version',
      kind: 'code',
      value: ({ ver }) => `v${ver}`,
      draw: (text, { prev }) => html`${text} ${prev && html`<small class="muted">(older kept)</small>`}`,
      extra: true,
    },
  ],
  actions: [
    { key: 'open', label: 'Open', icon: 'download', on: onClick(dlOpen, ROW), when: ({ data }) => data !== '' },
    {
      key: 'link',
      label: 'Link',
      icon: 'move-up-right',
      on: onClick(dlOpen, ROW),
      // Shown only without a file, so a row never has both buttons, and only for an address that
      // dlOpen would in fact open.
      when: ({ data, url }) => !data && isSecure(url),
    },
  ],
  buttons: ['open', 'link'],
  bars: [drawDue],
  add: () => ({ label: '+ Document', on: onClick(dialog.open) }),
  empty: 'No documents',
})
