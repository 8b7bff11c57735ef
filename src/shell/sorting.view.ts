/*
 * Lets a company choose the order in which its lists begin, and gives that order to the lists
 * through ebDef. LISTS describes the choices, and one stored form covers them all by joining list
 * and part into a flat key such as “docs sort”. stored turns the settings into such keys and
 * setSort turns them back into one entry per list.
 */
import { shortFor } from '../core/language/language'
import { changeSettings } from '../core/settings/changesettings'
import { firstSettings } from '../core/settings/settings'
import { type Field, storedForm } from '../core/ui/forms/form'
import type { Order } from '../core/ui/list/state'
import { CO, S, SET } from '../core/ui/state'
import { html } from '../core/values/html'
import { lockable, SET_CARDS } from './settings.view'

declare module '../core/settings/settings' {
  interface Settings {
    /** The column by which lists begin to be sorted, and whether upwards (1). */
    ebSort: Record<string, { sort: string; dir: 1 | -1 }>
  }
}
// Starting with an empty object lets ebDef look up a list before anybody has chosen anything.
firstSettings({ ebSort: {} })

/** The order in which a list begins: as the company chose it, or else its own. */
export function ebDef(list: string, usual: Order): Order {
  // An entry with an empty column, “As entered”, falls back to the usual order too. An entry of
  // total with -1 gives { by: 'total', down: true }.
  const chosen = SET().ebSort[list]
  return chosen?.sort ? { by: chosen.sort, down: chosen.dir < 0 } : usual
}

const PARTIES = [
  ['', 'As entered'],
  ['group', 'Category'],
] as const

const LISTS = [
  {
    key: 'docs',
    label: 'Document List',
    usual: { sort: 'date', dir: -1 },
    columns: [
      ['date', 'Date'],
      ['number', 'Number'],
      ['party', 'Customer'],
      ['type', 'Type'],
      ['total', 'Total'],
    ],
  },
  { key: 'cust', label: 'Customer List', columns: [...PARTIES, ['name', 'Customer']] },
  { key: 'supp', label: 'Supplier List', columns: [...PARTIES, ['name', 'Supplier']] },
  {
    key: 'items',
    label: 'Item List',
    columns: [
      ['', 'As entered'],
      ['cat', 'Category'],
      ['code', 'Item ID'],
      ['name', 'Description'],
      ['price', 'Price'],
    ],
  },
  {
    key: 'rep',
    label: 'Report List',
    usual: { sort: 'date', dir: 1 },
    columns: [
      ['date', 'Date'],
      ['name', 'Report Name'],
      ['type', 'Type'],
    ],
  },
] as const

/**
 * A stored choice covers the usual order. Without one, docs gives date and -1, while cust, which
 * has no usual order, gives an empty column and 1.
 */
const orderOf = (list: (typeof LISTS)[number]) => ({
  ...('usual' in list ? list.usual : { sort: '', dir: 1 as const }),
  ...SET().ebSort[list.key],
})

type Choices = Record<string, string>

/** The names of the fields tell the list and what of it: "docs sort". */
const fields = LISTS.flatMap(({ key, label, columns }): Field<Choices>[] => [
  { key: `${key} sort`, part: key, label, options: () => columns },
  {
    key: `${key} dir`,
    part: key,
    label: () => shortFor('Order', 'Direction'),
    options: () => [
      ['1', 'Ascending'],
      ['-1', 'Descending'],
    ],
  },
])

/**
 * Values become text to match the options: docs without a choice gives “docs sort” as “date” and
 * “docs dir” as “-1”.
 */
const stored = (): Choices =>
  Object.fromEntries(
    LISTS.flatMap(list => Object.entries(orderOf(list)).map(([part, value]) => [`${list.key} ${part}`, String(value)])),
  )

function setSort(changes: Partial<Choices>) {
  const ebSort = { ...SET().ebSort }
  for (const list of LISTS) {
    const { sort, dir } = orderOf(list)
    // A part that is missing from changes keeps its present value. The defaults replace only
    // undefined, so the empty text of “As entered” comes through as a choice.
    const [by = sort, way = dir] = [changes[`${list.key} sort`], changes[`${list.key} dir`]]
    // Only a list whose order really changes gets an entry, the others go on following their usual
    // order. Changing just “rep dir” to “-1” stores date with -1.
    if (by !== sort || Number(way) !== dir) ebSort[list.key] = { sort: by, dir: Number(way) < 0 ? -1 : 1 }
  }
  changeSettings(CO(), { ebSort })
  // Each begins anew.
  S.lists = undefined
}

const draw = storedForm<Choices>('ebSort', fields, stored, setSort)

const drawSorting = () => html`
  <section class="topic" id="sorting">
    <div><h2>Default sorting of the lists</h2></div>
    ${lockable(html`${LISTS.map(({ key }) => draw(key))}`)}
  </section>`

export function install() {
  SET_CARDS.push({ tab: 'look', draw: drawSorting })
}
