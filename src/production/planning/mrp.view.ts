/*
 * Shows what planning suggests to make or buy and turns the ticked rows into orders. The rows are
 * read from mrp, which also counts open orders as supply, so rows change once orders have been
 * made from them. Ticks live in the screen state and not in the company's records. Both buttons
 * pass on the ids of rows that are ticked and currently found by the list, and mrpMake and mrpBuy
 * each pick their own kind from them.
 */
import { byId } from '../../core/records/records'
import { action, CHECKED, onChange, onClick, ROW } from '../../core/ui/actions'
import { askConfirm, toast } from '../../core/ui/dialogs'
import { list } from '../../core/ui/list/list'
import { CO, counted, F, S } from '../../core/ui/state'
import { html, typed } from '../../core/values/html'
import { draftDefaults, openDraft } from '../../documents/editor/draft.view'
import { type MrpRow, mrp, mrpBuy, mrpMake, orderMissing } from './mrp'

declare module '../../core/ui/state' {
  interface ScreenState {
    /** Items that are not to be made or bought now. */
    mrpOff?: Record<string, boolean>
  }
}

/**
 * Only unticked items are remembered, so a row that turns up for the first time starts out ticked.
 */
const isTicked = ({ id }: MrpRow) => !S.mrpOff?.[id]

const mrpTick = action('mrpTick', {}, (id: string, on: boolean) => {
  S.mrpOff = { ...S.mrpOff, [id]: !on }
})

/** Of what the list shows: nobody orders what he doesn't see. */
const ticked = () =>
  planning
    .found()
    .filter(isTicked)
    .map(({ id }) => id)

/**
 * Ticked rows to buy may be among the ids, as mrpMake skips them. If none to make remains, it
 * refuses and no message of success appears.
 */
const make = action('mrpMake', { edit: 'stock' }, () =>
  toast(`${counted(mrpMake(CO(), ticked()), 'work order')} created`, 'ok'),
)

/**
 * Items with a usual supplier are ordered at once, one order for each supplier. The others come
 * back in left, and for them the user is asked whether to write a single order, which opens as a
 * draft without a supplier. Saying no doesn't undo the orders already stored.
 */
const buy = action('mrpBuy', { edit: 'purch' }, async () => {
  const { made, left } = mrpBuy(CO(), ticked())
  if (made) toast(`${counted(made, 'purchase order')} created – check the supplier and prices`, 'ok')
  if (!left.length) return
  const names = left.map(({ item }) => item.name).join(', ')
  if (!(await askConfirm('These items have no usual supplier. Write a purchase order for them?', 'Write order', names)))
    return
  // The plan is read again when the draft is built, because the orders just stored and the wait
  // for an answer may have changed it. Only the ids are carried over, so quantities are current
  // and an item no longer lacking drops out.
  await openDraft(() => {
    const wanted = left.map(({ id }) => id)
    const order = orderMissing(
      CO(),
      '',
      mrp(CO()).filter(({ id }) => wanted.includes(id)),
    )
    for (const fill of draftDefaults) fill(order)
    return order
  })
})

/**
 * Looks at the whole plan, whatever is ticked or found, so a button can be there with nothing
 * ticked for it.
 */
const isThere = (act: MrpRow['act']) => mrp(CO()).some(row => row.act === act)

export const planning = list<MrpRow>({
  key: 'mrp',
  title: 'Planning (MRP)',
  view: 'stock',
  rows: () => mrp(CO()),
  columns: [
    {
      key: 'on',
      label: '✓',
      kind: 'code',
      value: isTicked,
      draw: (_, row) => html`
        <input type="checkbox" id="mrp-${row.id}-on" aria-label="${typed(row.item.name)}" ${isTicked(row) && 'checked'} ${onChange(mrpTick, ROW, CHECKED)}>`,
      unsought: true,
      control: true,
    },
    { key: 'name', label: 'Item', value: ({ item }) => item.name, room: 3 },
    { key: 'lvl', label: 'Level', value: ({ lvl }) => (lvl ? `level ${lvl}` : ''), words: true, behind: 'name' },
    { key: 'act', label: 'Action', kind: 'code', value: ({ act }) => (act === 'make' ? 'Make' : 'Buy'), words: true },
    { key: 'gross', label: 'Needed', kind: 'number', value: ({ gross }) => gross },
    { key: 'there', label: 'In stock', kind: 'number', value: ({ onHand }) => onHand },
    { key: 'supply', label: 'Coming', kind: 'number', value: ({ supply }) => supply },
    { key: 'net', label: 'Suggested qty', kind: 'number', value: ({ net }) => net },
    { key: 'unit', label: 'Unit', value: ({ item }) => item.unit, behind: 'net' },
    {
      key: 'why',
      label: 'Why',
      // The value holds every reason while the text stops at three: of five reasons, the first
      // three are shown, followed by an ellipsis.
      value: ({ why }) => why.join(' · '),
      text: ({ why }) => why.slice(0, 3).join(' · ') + (why.length > 3 ? ' …' : ''),
      words: true,
      room: 3,
    },
    {
      key: 'supplier',
      label: 'Usual supplier',
      // Made items leave this blank, since a supplier matters only for buying. An item to buy
      // whose supplier is not on record says none, and it is one of those that mrpBuy hands back
      // in left.
      value: ({ act, supplierId }) => (act === 'buy' ? (byId(CO().suppliers, supplierId)?.name ?? 'none') : ''),
      words: ({ supplierId }) => !byId(CO().suppliers, supplierId),
      room: 2,
      extra: true,
    },
  ],
  tools: [
    () => isThere('make') && html`<button class="btn" ${onClick(make)}>Create work orders (ticked “Make”)</button>`,
    () =>
      F('purch') &&
      isThere('buy') &&
      html`<button class="btn" ${onClick(buy)}>Create purchase orders (ticked “Buy”)</button>`,
  ],
  foot:
    'What to make and what to buy, from open sales orders, open work orders and reorder levels, after stock on hand, ' +
    'open purchase orders and work orders already planned. Sub-assemblies are planned level by level. ' +
    'Only what is kept in stock is bought.',
  empty: 'Nothing to make or buy right now.',
})
