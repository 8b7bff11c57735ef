/*
 * Shows goods on bills that wait for inspection together with the inspections already stored, and
 * holds the dialogs for inspecting goods and for editing checklists. Both kinds of row come from
 * one derived list, and the row's id is what the actions get to find their goods again. Inspecting
 * runs from isModal, which fills the form, to isSave, which reads it and hands the finding to
 * inspSave. The rules on quantities and failed checks are kept there and in ipSave, not in the
 * dialogs.
 */
import { Refusal } from '../../core/access/access'
import { reading, writing } from '../../core/kinds/collections'
import { qfmt } from '../../core/money/money'
import { derived } from '../../core/records/derived'
import { byId } from '../../core/records/records'
import { uomF } from '../../core/stock/items'
import { action, onClick, ROW } from '../../core/ui/actions'
import { closeModal, mainButton, openModal, toast } from '../../core/ui/dialogs'
import { linked } from '../../core/ui/figures'
import { choose } from '../../core/ui/forms/choose'
import { form } from '../../core/ui/forms/form'
import { deletion, recordDialog } from '../../core/ui/forms/records'
import { list } from '../../core/ui/list/list'
import { CO, counted } from '../../core/ui/state'
import { today } from '../../core/values/dates'
import { html, typed } from '../../core/values/html'
import { inOrder } from '../../core/values/values'
import { preview } from '../../documents/output/preview.view'
import { rxView } from '../../shell/records.view'
import {
  type Finding,
  type Inspection,
  type InspectionPlan,
  IS_ST,
  inspPending,
  inspSave,
  ipSave,
  itemOn,
  newPlan,
  type Waiting,
} from './inspection'

/**
 * No description is passed along, so an item that can't be found shows as '?'.
 */
const itemName = (itemId: string) => itemOn(CO(), { itemId })

/**
 * Changes only the open dialog's draft; the company gets the items when the dialog is saved
 * through ipSave. The dialog is declared further down, which works because it is first used on a
 * click.
 */
const ipAdd = action('ipAdd', writing('inspPlans'), (itemId: string) => {
  const draft = dialog.draft()
  // The set keeps an item from standing twice in the list, and an emptied choice adds nothing.
  if (itemId) draft.itemIds = [...new Set([...draft.itemIds, itemId])]
})

const ipDrop = action('ipDrop', writing('inspPlans'), (itemId: string) => {
  const draft = dialog.draft()
  draft.itemIds = draft.itemIds.filter(id => id !== itemId)
})

/**
 * Only tracked items that aren't on the checklist yet are offered.
 */
const drawItems = ({ itemIds }: InspectionPlan) => html`
  <div class="field full">
    <label for="ip-itemIds">Items</label>
    ${choose({ id: 'ip-itemIds', of: ['items'], only: ({ id, track }) => Boolean(track) && !itemIds.includes(id), chosen: '', hint: 'Add an item' }, ipAdd)}
    ${
      itemIds.length > 0 &&
      html`
        <ul class="rows low">${itemIds.map(
          id => html`
            <li>
              <span dir="auto">${typed(itemName(id))}</span>
              <button class="btn low quiet" ${onClick(ipDrop, id)}>Remove</button>
            </li>`,
        )}
        </ul>`
    }
  </div>`

const dialog = recordDialog('inspPlans', {
  key: 'ip',
  blank: newPlan,
  // A blank plan has an id from the start, so only a look among the stored plans tells a new one
  // from an old one. The field for switching off is shown by the same test.
  title: ({ id }) => (byId(CO().inspPlans, id) ? 'Edit checklist' : 'New inspection checklist'),
  told: () => 'Checklist saved',
  store: ipSave,
  fields: [
    { key: 'name', label: 'Name' },
    { key: 'from', label: 'Inspect bills from', kind: 'date' },
    {
      key: 'checks',
      label: 'Checks (one per line)',
      kind: 'list',
      width: 'full',
      hint: 'Packaging intact\nQuantity matches\nCertificate of conformity',
    },
    { key: 'itemIds', label: 'Items', draw: drawItems },
    { key: 'off', label: 'Switched off', kind: 'checkbox', when: ({ id }) => byId(CO().inspPlans, id) !== undefined },
  ],
})

/** Goods that wait to be looked at, or what was found of them. */
interface Row extends Pick<Inspection, 'id' | 'date' | 'docId' | 'docNo' | 'itemId' | 'supplierId' | 'qty'> {
  /**
   * Each row has exactly one of these two set, and the actions, the filter and the result column
   * tell the kinds apart by it.
   */
  waiting?: Waiting
  found?: Inspection
}

/** What waits stands first, then what was found last. */
const rows = derived((company): readonly Row[] => [
  ...inspPending(company).map((waiting): Row => {
    const { doc, line, at } = waiting
    const { id: docId, number: docNo, date, partyId: supplierId = '' } = doc
    const { itemId = '', qty } = line
    // Goods that wait have no record of their own, so the id is made of the bill's id and the
    // line's place: the third line of bill d7 becomes d7:2. The id of a found row is that of its
    // inspection.
    return { id: `${docId}:${at}`, date, docId, docNo, itemId, supplierId, qty: Number(qty), waiting }
  }),
  ...company.inspections.toSorted((a, b) => inOrder(b.date, a.date)).map((found): Row => ({ ...found, found })),
])

/**
 * The form holds ticked places where a finding has one boolean per check; isSave turns the one
 * into the other.
 */
interface Inspecting extends Omit<Finding, 'results'> {
  /** Of the goods. */
  id: string
  /**
   * Copied from the plan when the dialog opens, so the ticks belong to the list that was on show.
   */
  checks: readonly string[]
  /** The places of the checks that are passed. */
  passed: readonly string[]
}

const isForm = form<Inspecting>('is', [
  {
    key: 'passed',
    label: 'Checks',
    kind: 'ticks',
    // The place serves as the value, as text, so two checks with the same wording stay apart.
    options: ({ checks }) => checks.map((check, at) => [String(at), typed(check)]),
  },
  { key: 'rejected', label: 'Rejected quantity', kind: 'number' },
  { key: 'date', label: 'Date', kind: 'date' },
  { key: 'note', label: 'Note', width: 'full' },
  {
    key: 'accept',
    label: 'Accept anyway (a check failed but nothing is rejected)',
    kind: 'checkbox',
    width: 'full',
  },
])

/**
 * Looks among the present rows each time, when the dialog opens and again when it is saved. Goods
 * that somebody else inspected in between are no longer waiting and are refused here.
 */
const waitingFor = (id: string): Waiting => {
  const waiting = rows(CO()).find(row => row.id === id)?.waiting
  if (!waiting) throw new Refusal('Already inspected')
  return waiting
}

const isSave = action('isSave', writing('inspections'), () => {
  // What is left after taking out these three is the rest of a finding: rejected, date, note and
  // accept.
  const { id, checks, passed, ...finding } = isForm.read()
  const { doc, at } = waitingFor(id)
  // With three checks and passed holding '0' and '2', the results are true, false, true.
  const results = checks.map((_, check) => passed.includes(String(check)))
  // A refusal thrown here skips the closing below, so the dialog isn't closed on a finding that
  // wasn't stored.
  const { ncrId } = inspSave(CO(), doc.id, at, { ...finding, results })
  closeModal(true)
  // An ncrId is there for any status but passed, so goods accepted despite a failed check bring
  // this message too.
  toast(ncrId ? 'Saved – non-conformance raised' : 'Inspection saved', 'ok')
})

/** "10 carton" */
const quantity = ({ line }: Waiting) => [qfmt(CO(), line.qty), uomF(line) !== 1 && line.unit].filter(Boolean).join(' ')

const isModal = action('isModal', writing('inspections'), (id: string) => {
  const waiting = waitingFor(id)
  const { doc, line, plan } = waiting
  // Every check starts ticked and the user unticks what failed. Saved untouched, with 0 rejected,
  // the inspection gets the status 'passed' and raises nothing.
  const passed = plan.checks.map((_, at) => String(at))
  isForm.start({ id, checks: plan.checks, passed, rejected: 0, date: today(), note: '', accept: false })
  const body = () => html`
    <p>${typed(doc.partyName)} · ${typed(quantity(waiting))} received · checklist “${typed(plan.name)}”</p>
    ${isForm.draw()}
    <p class="muted">A failed check or a rejected quantity raises a non-conformance against the supplier. Return rejected goods with a purchase return.</p>`
  openModal(html`Inspect ${doc.number} · ${typed(itemOn(CO(), line))}`, body, {
    footer: mainButton('Save inspection', onClick(isSave)),
  })
})

/**
 * Rejected goods get a wording of their own; the other two statuses take theirs from IS_ST.
 */
const resultOf = ({ found }: Row) =>
  found ? (found.status === 'rejected' ? 'Rejected – NCR raised' : IS_ST[found.status]) : 'Waiting'

/**
 * The names are links that open the stored checklists for editing, while the add button of the
 * list opens a blank one. Nothing is drawn while there are no checklists.
 */
function drawPlans() {
  const { inspPlans } = CO()
  const plans = inspPlans.map(({ id, name, itemIds, checks, off }, at) => {
    const told = html`${counted(itemIds.length, 'item')}, ${counted(checks.length, 'check')}${off && html`, ${'switched off'}`}`
    return html`${at > 0 && ' · '}${linked(name, onClick(dialog.open, id))} (${told})`
  })
  return plans.length > 0 && html`<p class="listline"><span>Checklists: ${plans}</span></p>`
}

const isFound = ({ found }: Row) => found !== undefined
/**
 * Works for both kinds of row, as each carries its docId. The row's own id isn't the bill's, hence
 * the lookup; if the row is gone, nothing opens.
 */
const openBill = action('isBill', { view: 'purch' }, (id: string) => {
  const row = rows(CO()).find(row => row.id === id)
  return row && preview(row.docId)
})
/**
 * What waits is worked out from the stored inspections, so once one is deleted its goods wait
 * again, provided the bill is live and a checklist still covers them.
 */
const del = deletion('inspections', 'delIs')
const show = action('isShow', reading('inspections'), (id: string) => rxView('inspections', id))

export const inspections = list<Row>({
  key: 'inspections',
  title: 'Incoming inspection',
  view: ['stock', 'purch'],
  rows: () => rows(CO()),
  columns: [
    { key: 'docNo', label: 'Bill', kind: 'code', value: ({ docNo }) => docNo },
    { key: 'date', label: 'Date', kind: 'date', value: ({ date }) => date },
    {
      key: 'supplier',
      label: 'Supplier',
      // The name on the bill stands in when the supplier has no record, but only for waiting rows,
      // since an inspection keeps just the supplier's id.
      value: ({ supplierId, waiting }) => byId(CO().suppliers, supplierId)?.name ?? waiting?.doc.partyName,
    },
    { key: 'item', label: 'Item', value: ({ itemId }) => itemName(itemId) },
    {
      key: 'qty',
      label: 'Qty',
      kind: 'number',
      value: ({ qty }) => qty,
      // A stored inspection keeps no unit, so only waiting rows can show one.
      text: ({ qty, waiting }) => (waiting ? quantity(waiting) : qfmt(CO(), qty)),
    },
    { key: 'accepted', label: 'Accepted', kind: 'number', value: ({ found }) => found?.accepted, extra: true },
    {
      key: 'rejected',
      label: 'Rejected',
      kind: 'number',
      value: ({ found }) => found?.rejected,
      // Marked only for a quantity above 0; a waiting row has none and a passed one has 0.
      draw: (text, { found }) => html`<span class="${found?.rejected && 'bad'}">${text}</span>`,
    },
    { key: 'result', label: 'Result', kind: 'code', value: resultOf, words: true },
    { key: 'by', label: 'By', value: ({ found }) => found?.by, extra: true },
  ],
  filters: [
    {
      key: 'state',
      label: 'Show',
      chips: true,
      options: () => [
        ['', 'All'],
        ['waiting', 'Waiting for inspection', inspPending(CO()).length],
        ['found', 'Inspected', CO().inspections.length],
      ],
      // For 'waiting' the right side is false, which keeps the rows without a finding; for 'found'
      // it is true and keeps the others.
      keeps: chosen => row => isFound(row) === (chosen === 'found'),
    },
  ],
  bars: [drawPlans],
  actions: [
    { key: 'inspect', label: 'Inspect', icon: 'check', on: onClick(isModal, ROW), when: row => !isFound(row) },
    { key: 'view', label: 'View', icon: 'eye', on: onClick(show, ROW), when: isFound },
    { key: 'bill', label: 'Open the bill', icon: 'receipt', on: onClick(openBill, ROW) },
    { key: 'del', label: 'Delete', icon: 'trash-2', on: onClick(del, ROW), when: isFound },
  ],
  buttons: ['inspect'],
  // Adds a checklist, not an inspection: inspections come about only through Inspect on a waiting
  // row.
  add: () => ({ label: '+ Checklist', on: onClick(dialog.open) }),
  // An empty list can mean that all is done or that no checklist exists yet, and the second needs
  // a hint on how to begin.
  empty: () =>
    CO().inspPlans.length
      ? 'Nothing waiting'
      : 'Add a checklist for the items that have to be inspected when they arrive',
})
