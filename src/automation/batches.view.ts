/*
 * Lets the user make one document for many customers in a dialog. The content comes from the
 * editor through batchModal, or from a template or recent document through batchPick and
 * batchFrom; each way ends in open(), which puts it into S.batch with nothing ticked. The dialog's
 * actions change that shared state in place, and doBatch hands it to makeBatch, clears it and
 * shows the list of what was made.
 */
import { Refusal } from '../core/access/access'
import { byId } from '../core/records/records'
import { isSale, typeName } from '../core/trade/doctypes'
import type { Doc, DocContent } from '../core/trade/documents'
import type { Party } from '../core/trade/parties'
import { action, CHECKED, onChange, onClick, onInput, ROW, VALUE } from '../core/ui/actions'
import { closeAllModals, closeModal, mainButton, openModal, toast } from '../core/ui/dialogs'
import { matches } from '../core/ui/forms/choose'
import { dayField } from '../core/ui/forms/day'
import { textsIn } from '../core/ui/forms/options'
import { listFilter } from '../core/ui/list/state'
import { tPill } from '../core/ui/pills'
import { CO, counted, F, S } from '../core/ui/state'
import { today } from '../core/values/dates'
import { type Html, html, typed } from '../core/values/html'
import { firstBy } from '../core/values/values'
import { getFor } from '../documents/access.view'
import { draftContent } from '../documents/editor/draft.view'
import { editorItems } from '../documents/editor/options.view'
import { docTools } from '../documents/lists/tools.view'
import { go } from '../shell/menu/menu.view'
import { MENU_ITEMS } from '../shell/menu/menubar.view'
import { bandActs } from '../shell/window.view'
import { makeBatch } from './batches'
import { snapOf, templatesFor } from './templates'

declare module '../core/ui/state' {
  interface ScreenState {
    /** What is being made for many customers. */
    batch?: { content: DocContent; date: string; ticked: Set<string>; sought: string }
  }
}

/**
 * Asked of the actions that start or finish a batch. Those that only change the dialog's state ask
 * for no right.
 */
const EDIT = { edit: 'sales' }

/**
 * Answers the live object, so callers change the state by writing to it. Without an open batch it
 * refuses, which spares each action its own check.
 */
function batch() {
  if (!S.batch) throw new Refusal('Choose a document first')
  return S.batch
}

/** Customers that are drawn. Of more, some are sought. */
const MOST = 200

/**
 * Caps what is drawn, not what can be ticked. Of 350 customers the first 200 are shown while
 * nothing is sought; the other 150 are reached by a search, by their group or by ticking all.
 */
function found(): readonly Party[] {
  const { sought } = batch()
  return sought
    ? matches(['customers'], sought, MOST).map(({ record }) => record as unknown as Party)
    : CO().customers.slice(0, MOST)
}

/**
 * Only the search text changes here. Ticks are kept by id, so customers who drop out of the
 * results stay ticked.
 */
const batchSeek = action('batchSeek', {}, (text: string) => {
  batch().sought = text
})

const tick = (ids: readonly string[], on: boolean) => {
  for (const id of ids)
    if (on) batch().ticked.add(id)
    else batch().ticked.delete(id)
}

const batchTick = action('batchTick', {}, (id: string, on: boolean) => tick([id], on))

/**
 * Takes every customer of the company, not just those drawn: with 350 customers and a search that
 * shows 3, it ticks or unticks all 350.
 */
const batchAll = action('batchAll', {}, (on: boolean) =>
  tick(
    CO().customers.map(({ id }) => id),
    on,
  ),
)

/**
 * Only adds to the ticks, so several groups can be put together. A customer without a group gives
 * undefined here and matches no name.
 */
const batchGroup = action('batchGroup', {}, (name: string) =>
  tick(
    CO()
      .customers.filter(({ group }) => group?.trim() === name)
      .map(({ id }) => id),
    true,
  ),
)

const batchDate = action('batchDate', {}, (date: string) => {
  batch().date = date
})

const doBatch = action('doBatch', EDIT, () => {
  const { content, ticked, date } = batch()
  // Going through the company's customers puts the documents in the order of that list, not of the
  // ticking, and drops ids whose customer is gone by now. If nobody is left after that, the
  // refusal below comes before anything is made.
  const customers = CO()
    .customers.map(({ id }) => id)
    .filter(id => ticked.has(id))
  if (!customers.length) throw new Refusal('Tick at least one customer')
  // A date that was emptied in the dialog falls back to today. Should this throw, the dialog and
  // its ticks are still there, since both are cleared only afterwards.
  const made = makeBatch(CO(), content, customers, date || today())
  // The dialog goes before its state: drawBatch calls batch(), which would refuse if it were drawn
  // with S.batch already gone.
  closeModal(true)
  S.batch = undefined
  // Narrows the list to the type just made, so that the view opened next shows the new documents.
  listFilter('docs', 'type', content.type)
  go('sales')
  toast(`${counted(made.length, 'document')} created`, 'ok')
})

function drawCustomer({ id, name, group }: Party): Html {
  return html`
    <label class="tick" id="batch-${id}" data-rid="${id}" title="${typed(name)}">
      <input type="checkbox" id="batch-${id}-on" ${batch().ticked.has(id) && 'checked'} ${onChange(batchTick, ROW, CHECKED)}>
      <span dir="auto">${typed(name)}</span> ${group && html`<span class="muted small">${typed(group)}</span>`}
    </label>`
}

/**
 * "Select all" compares the ticks with the whole company: with 250 customers, ticking all 200 that
 * are drawn leaves it off. The hint to search appears from 201 customers on, and only while
 * nothing is sought.
 */
function drawBatch(): Html {
  const { ticked, sought, date } = batch()
  const { customers } = CO()
  const shown = found()
  return html`
    <p>One document per ticked customer, each with its own number and the same items.</p>
    <div class="row">
      <label>Document date ${dayField(batchDate, [])('batch-date', date)}</label>
      <input class="search push" type="search" id="batchSeek" value="${sought}" placeholder="Search customers" aria-label="Search customers"
        ${onInput(batchSeek, VALUE)}>
    </div>
    <div class="row">
      <label class="tick">
        <input type="checkbox" id="batch-all" ${ticked.size === customers.length && 'checked'} ${onChange(batchAll, CHECKED)}> Select all
      </label>
      ${textsIn(CO().customers, 'group').map(name => html`<button class="btn low" ${onClick(batchGroup, name)}>+ ${typed(name)}</button>`)}
      <span class="push muted"><b>${ticked.size}</b> of ${customers.length} ticked</span>
    </div>
    <div class="ticks two">${shown.map(drawCustomer)}</div>
    ${!sought && customers.length > MOST && html`<p class="muted small">Search for the others, or tick all or a group.</p>`}
    ${!shown.length && html`<p class="empty">Nothing found</p>`}`
}

/**
 * Closes the picking dialog too, if the content came from there. S.batch has to be set before
 * openModal, because drawBatch reads it; the new Set keeps ticks of an earlier batch out.
 */
function open(content: DocContent) {
  closeAllModals()
  S.batch = { content, date: today(), ticked: new Set(), sought: '' }
  openModal(`Create ${typeName(CO(), content.type)} for many customers`, drawBatch, {
    wide: true,
    nofocus: true,
    footer: mainButton('Create documents', onClick(doBatch)),
  })
}

/** From the editor: what is in it, as it is. */
const batchModal = action('batchModal', EDIT, () => open(snapOf(draftContent())))

const batchFrom = action('batchFrom', EDIT, async (kind: 't' | 'd', id: string) => {
  const template = kind === 't' ? byId(CO().templates, id) : undefined
  // The template's own type is spread last, so it wins over a type inside the snapshot.
  if (template) return open({ ...template.snap, type: template.type } as DocContent)
  const doc = await getFor('copy', id)
  // getFor may answer nothing, and then no dialog opens.
  if (doc) open(snapOf(doc))
})

/** The documents that were written last. */
const RECENT = 6

/**
 * Documents without a creation time count as 0 and so come after those that have one.
 */
const newest = (): Doc[] => firstBy(CO().docs.filter(isSale), RECENT, (a, b) => (b.created ?? 0) - (a.created ?? 0))

const batchPick = action('batchPick', EDIT, () => {
  // The kind goes along with the id, so that batchFrom knows whether to look among templates or
  // documents.
  const drawRow = (kind: 't' | 'd', id: string, type: string, name: string) => html`
    <tr id="pick-${id}">
      <td>${tPill(type)}</td>
      <td dir="auto">${typed(name)}</td>
      <td><button class="btn low" ${onClick(batchFrom, kind, id)}>Choose</button></td>
    </tr>`
  const body = () => html`
    <p>Pick a template or a recent document to copy for many customers.</p>
    <div class="tbl"><table><tbody>
      ${templatesFor(CO(), { type: 'TI' }).map(({ id, type, name }) => drawRow('t', id, type, name))}
      ${newest().map(({ id, type, number, partyName }) => drawRow('d', id, type, `${number} · ${partyName}`))}
    </tbody></table></div>`
  openModal('Batch create', body, { nofocus: true })
})

export function install() {
  const label = 'Batch create'
  bandActs.push({ view: 'sales', act: () => F('auto') && { label, rare: true, on: onClick(batchPick) } })
  MENU_ITEMS.push({ key: 'batch', label, on: onClick(batchPick), when: () => F('auto') })
  docTools.push({
    key: 'batch',
    label: 'Batch Create',
    title: 'Make the same document for many customers',
    icon: 'copy-plus',
    on: onClick(batchPick),
    when: () => F('auto'),
  })
  // The editor already holds the content, so this entry skips the picking. It also needs a sales
  // document, as the draft may be of another kind.
  editorItems.push({
    head: 'Templates & automation',
    label: 'Create for many customers',
    on: () => onClick(batchModal),
    when: doc => F('auto') && isSale(doc),
  })
}
