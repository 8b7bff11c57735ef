/*
 * Lists the work orders of the company and makes new ones. woNew fills a form with defaults and
 * opens it; its button runs save, which has woMake create the order and then opens that order's
 * own window. The list takes its rows from the open orders until a status is chosen, and its row
 * actions lead to the same window or to deletion.
 */
import { Refusal } from '../../core/access/access'
import { audit } from '../../core/audit'
import { byId, whole } from '../../core/records/records'
import { action, onClick, ROW } from '../../core/ui/actions'
import { closeModal, mainButton, openModal } from '../../core/ui/dialogs'
import { form } from '../../core/ui/forms/form'
import { list } from '../../core/ui/list/list'
import { stateOf } from '../../core/ui/list/state'
import { CO, F } from '../../core/ui/state'
import { addDays, today } from '../../core/values/dates'
import { html } from '../../core/values/html'
import type { Figure } from '../../core/values/values'
import { godowns } from '../../inventory/godowns/godowns.view'
import { isMade } from '../../inventory/items/parts'
import { madeItems } from '../bom/bom'
import { issuedShare } from './materials'
import { drawWoState, woDel, woOpen } from './order.view'
import { isOpen, itemName, openOrders, WO_ST, type WorkOrder, woCost, woMake, woTold } from './orders'

interface Wanted {
  itemId: string
  /**
   * Still as typed: woMake turns it into a number and refuses what isn't above zero.
   */
  qty: Figure
  due: string
  wh: string
  note: string
}

const wantedForm = form<Wanted>('woNew', [
  {
    key: 'itemId',
    label: 'Item to make',
    of: ['items'],
    // The same test that woMake applies, so the choice offers no item that it would refuse for
    // lacking a bill of materials.
    only: ({ id }) => isMade(byId(CO().items, id)),
    width: 'full',
    next: 'qty',
  },
  { key: 'qty', label: 'Quantity', kind: 'number' },
  { key: 'due', label: 'Needed by', kind: 'date' },
  { key: 'wh', label: 'Godown', options: godowns, when: () => F('wh') },
  { key: 'note', label: 'Note', width: 'full' },
])

const save = action('woSave', { edit: 'stock' }, () => {
  const company = CO()
  const { itemId, qty, due, wh, note } = wantedForm.read()
  // The order and its audit entry are written in one go. The entry needs the finished order, since
  // woMake gives it its number.
  const { id } = whole(company, () => {
    const order = woMake(company, itemId, qty, due, { wh, note: note.trim() })
    audit(company, 'Work order created', woTold(company, order))
    return order
  })
  // woOpen closes a former window only if that showed an order, so this one has to be closed here
  // first.
  closeModal(true)
  woOpen(id)
})

export const woNew = action('woNew', { edit: 'stock' }, () => {
  const [first] = madeItems(CO())
  if (!first) throw new Refusal('First give an item a bill of materials (Production → BOM & routing)')
  // Set even where the godown field is hidden; if it is empty, woMake falls back on the first
  // warehouse itself.
  const wh = CO().warehouses[0]?.id ?? ''
  wantedForm.start({ itemId: first.id, qty: 1, due: addDays(today(), 7), wh, note: '' })
  openModal('New work order', wantedForm.draw, { footer: mainButton('Create', onClick(save)) })
})

/**
 * An order that is due today isn't late yet, and a closed one never is.
 */
const isLate = (order: WorkOrder) => isOpen(order) && order.due < today()

/** Without a choice, these are the open ones. */
const rows = () => (stateOf('workOrders').chosen.status ? CO().workOrders : openOrders(CO()))

export const workOrders = list<WorkOrder>({
  key: 'workOrders',
  title: 'Work orders',
  of: 'workOrders',
  rows,
  order: () => ({ by: 'due', down: false }),
  columns: [
    { key: 'number', label: 'No.', kind: 'code', value: ({ number }) => number },
    {
      key: 'parent',
      label: 'Part of',
      value: ({ parent }) => byId(CO().workOrders, parent)?.number,
      // A parent that can't be found shows as "sub of ?", so the row still tells that it belonged
      // to another order.
      text: ({ parent }) => (parent ? `sub of ${byId(CO().workOrders, parent)?.number ?? '?'}` : ''),
      words: true,
      behind: 'number',
    },
    { key: 'item', label: 'Item', value: ({ itemId }) => itemName(CO(), itemId), room: 3 },
    { key: 'qty', label: 'Qty', kind: 'number', value: ({ qty }) => qty },
    { key: 'unit', label: 'Unit', value: ({ itemId }) => byId(CO().items, itemId)?.unit, behind: 'qty' },
    {
      key: 'due',
      label: 'Needed by',
      kind: 'date',
      value: ({ due }) => due,
      draw: (text, order) => (isLate(order) ? html`<span class="bad">${text} · late</span>` : html`${text}`),
    },
    {
      key: 'status',
      label: 'Status',
      kind: 'code',
      // The value is the label that people read, while the filter below compares the stored key.
      value: ({ status }) => WO_ST[status]?.label ?? status,
      words: true,
      draw: (_, order) => drawWoState(order),
    },
    {
      key: 'issued',
      label: 'Materials issued',
      kind: 'number',
      // An order that needs no materials has no share and shows a dash, unlike 0%, where nothing
      // was issued yet. Each material counts up to its need: with 10 and 5 needed, 12 and 0 issued
      // give 10 of 15, shown as 67%.
      value: order => issuedShare(CO(), order) ?? false,
      text: order => {
        const share = issuedShare(CO(), order)
        return share === undefined ? '–' : `${Math.round(share * 100)}%`
      },
      unsought: true,
    },
    {
      key: 'cost',
      label: 'Unit cost',
      kind: 'money',
      // Empty until the order has its first lot.
      value: order => woCost(order)?.unit,
      access: { right: 'cost' },
      extra: true,
    },
  ],
  filters: [
    {
      key: 'status',
      label: 'Show',
      chips: true,
      options: () => [
        ['', 'Open'],
        ['all', 'All'],
        ...Object.entries(WO_ST).map(([key, { label }]) => [key, label] as const),
      ],
      // The empty choice is settled in the rows, which then hold open orders alone. Any other
      // choice gets all orders there, or "Done" and "Cancelled" would find nothing to keep.
      keeps:
        chosen =>
        ({ status }) =>
          chosen === 'all' || status === chosen,
    },
  ],
  actions: [
    { key: 'view', label: 'Open', icon: 'eye', on: onClick(woOpen, ROW) },
    { key: 'del', label: 'Delete', icon: 'trash-2', on: onClick(woDel, ROW) },
  ],
  open: 'view',
  add: () => ({ label: '+ Work order', on: onClick(woNew) }),
  empty: 'No work orders here',
})
