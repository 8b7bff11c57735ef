/*
 * Offers the items of the open company as a list with columns, filters and a count in its
 * subtitle. Nothing shows until install() has entered the view under its key and given it "items"
 * as its parent. The rows are fetched through functions, so drawing and counting work on the
 * company that is open at that moment.
 */
import { qfmt } from '../core/money/money'
import { byId } from '../core/records/records'
import type { Item } from '../core/stock/items'
import { choicesOf } from '../core/ui/forms/options'
import { inCategory } from '../core/ui/list/filters'
import { list } from '../core/ui/list/list'
import { CO } from '../core/ui/state'
import { num } from '../core/values/values'
import { VIEW_PARENT, VIEWS } from '../shell/menu/menu.view'
import { ebDef } from '../shell/sorting.view'

/** Suppliers of whom there are items. */
function suppliers() {
  // The set leaves one entry for each supplier, and an id for which byId() gives nothing drops
  // out.
  const ids = new Set(CO().items.map(({ supplierId }) => supplierId))
  const found = [...ids].flatMap(id => byId(CO().suppliers, id) ?? [])
  return [['', '-- All Suppliers --'] as const, ...choicesOf(found)]
}

/** The older list of items, by category. It opens where its key is named. */
const items = list<Item>({
  key: 'ebitems',
  title: 'Item List',
  of: 'items',
  rows: () => CO().items,
  order: () => ebDef('items', { by: 'cat', down: false }),
  hint: 'Search',
  columns: [
    {
      key: 'cat',
      label: 'Category',
      // A category that is missing or just spaces shows as "Uncategorized". The words flag below
      // uses the same test, so change both together.
      value: ({ category }) => category?.trim() || 'Uncategorized',
      words: ({ category }) => !category?.trim(),
    },
    { key: 'code', label: 'Item ID', kind: 'code', value: ({ code }) => code },
    { key: 'name', label: 'Description', value: ({ name }) => name, room: 4 },
    { key: 'spec', label: 'Specification', value: ({ spec }) => spec, hidden: true },
    { key: 'cost', label: 'Cost', kind: 'money', value: ({ cost }) => num(cost) || false, access: { right: 'cost' } },
    { key: 'price', label: 'Price', kind: 'money', value: ({ price }) => price },
  ],
  filters: [
    inCategory(() => CO().items, 'category'),
    {
      key: 'supplier',
      label: 'Supplier',
      options: suppliers,
      // Compares ids, not names, so suppliers of the same name stay apart.
      keeps: chosen => item => item.supplierId === chosen,
    },
  ],
  foot: 'Click a row to select it, double-click to open it.',
  empty: 'No items',
})

export function install() {
  VIEW_PARENT.ebitems = 'items'
  VIEWS.ebitems = () => ({
    title: 'Item List',
    sub: `${qfmt(CO(), items.found().length)} of ${qfmt(CO(), CO().items.length)}`,
    fill: true,
    html: items.draw(),
  })
}
