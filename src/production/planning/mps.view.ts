/*
 * Shows the production plan as a table of made items by month, with a field for the planned
 * quantity and the resulting figures below it. A changed field goes through mpsSet, and the
 * figures are worked out anew by mpsOf whenever a cell is drawn. Since each month starts from the
 * end of the one before, a change in one month also moves the later ones. The button turns what
 * this month's plan still lacks into work orders.
 */
import { refusal } from '../../core/access/access'
import { qfmt } from '../../core/money/money'
import type { Item } from '../../core/stock/items'
import { action, onChange, onClick, ROW, VALUE } from '../../core/ui/actions'
import { toast } from '../../core/ui/dialogs'
import type { Column } from '../../core/ui/list/columns'
import { list } from '../../core/ui/list/list'
import { CO, counted } from '../../core/ui/state'
import { nameOfMonth } from '../../core/values/dates'
import { html, typed } from '../../core/values/html'
import { madeItems } from '../bom/bom'
import { onHand } from './demand'
import { type MpsMonth, mpsMake, mpsMonths, mpsOf, mpsSet } from './mps'

const EDIT = { edit: 'stock' }

/**
 * The field only knows its place among the months, which is turned into a month here. An empty
 * field counts as 0, and mpsSet then removes the planned quantity.
 */
const plan = action('mpsSet', EDIT, (itemId: string, at: number, typed: string) =>
  mpsSet(CO(), itemId, mpsMonths()[at] ?? '', typed),
)

const make = action('mpsMake', EDIT, () => {
  const count = mpsMake(CO())
  toast(count ? `${counted(count, 'work order')} made` : 'Nothing more to make this month', 'ok')
})

/**
 * Gives false when the month has no orders at all, so that the column's text can fall back on the
 * end figure.
 */
const ordersTold = ({ needed, made, left }: MpsMonth) =>
  needed + made + left > 0 && `orders ${qfmt(CO(), needed)} · WO ${qfmt(CO(), made + left)}`
const endTold = ({ end }: MpsMonth) => `end ${qfmt(CO(), end)}`

/** A field for what is to be made, above what follows from it. */
function month(at: number): Column<Item> {
  // The cast holds because mpsOf answers one entry for each of mpsMonths, the same list that at
  // comes from.
  const figures = ({ id }: Item) => mpsOf(CO(), id)[at] as MpsMonth
  const label = () => {
    const name = mpsMonths()[at] ?? ''
    return `${nameOfMonth(name)} ${name.slice(2, 4)}`
  }
  return {
    key: `month${at}`,
    label,
    kind: 'number',
    value: item => figures(item).plan,
    // What needs most room.
    text: item => ordersTold(figures(item)) || endTold(figures(item)),
    // With 4 in stock, 10 needed, a plan of 8, 3 made and 2 left, the first month ends at 4 +
    // max(8 - 3, 2) - 10 = -1 and is marked bad. A plan of 0 leaves the field blank, and whoever
    // may not edit stock gets it disabled.
    draw(_, item) {
      const found = figures(item)
      return html`
        <input class="n" id="mps-${item.id}-${at}" inputmode="decimal" value="${found.plan || ''}" aria-label="${typed(item.name)}, ${label()}"
          ${refusal(EDIT) && 'disabled'} ${onChange(plan, ROW, at, VALUE)}>
        <small>${ordersTold(found)}</small>
        <small class="${found.end < 0 && 'bad'}">${endTold(found)}</small>`
    },
    unsought: true,
  }
}

export const schedule = list<Item>({
  key: 'mps',
  title: 'Production plan (MPS)',
  view: 'stock',
  rows: () => madeItems(CO()),
  columns: [
    // Whole, like a code: beside so many months, a name would be cut where it differs from others.
    { key: 'name', label: 'Item', kind: 'code', value: ({ name }) => name },
    { key: 'there', label: 'In stock', kind: 'number', value: item => onHand(CO(), item) },
    ...mpsMonths().map((_, at) => month(at)),
  ],
  tools: [
    () =>
      madeItems(CO()).length > 0 &&
      html`<button class="btn" ${onClick(make)}>Make work orders for this month’s plan</button>`,
  ],
  foot:
    'Plan = how many to make each month. Orders = open sales orders due that month, and work orders that need it. ' +
    'End = stock at the month end.',
  empty: 'No item has a bill of materials yet. Give it one under BOM & routing.',
  files: false,
})
