/*
 * Shows the items as a searchable list with badges, a category filter and commands, and hooks it
 * into the menu. Stock, average cost, margin and shortage are worked out for the current company
 * while drawing, not read from fields of the item. Setting up also registers the short note that
 * is shown with an item where one is chosen, which draws on the same stock figures.
 */
import { qfmt } from '../../core/money/money'
import { ahead } from '../../core/records/ahead'
import { byId } from '../../core/records/records'
import { avgCost, isLow, lowItems } from '../../core/stock/costing'
import { type Item, itemUnits, kitOf, unitCodes } from '../../core/stock/items'
import { stockQty } from '../../core/stock/stock'
import { onClick, ROW } from '../../core/ui/actions'
import { matchNotes } from '../../core/ui/forms/choose'
import { typedNames } from '../../core/ui/forms/options'
import { list, toAdd } from '../../core/ui/list/list'
import { CO, counted, F, money } from '../../core/ui/state'
import { html, typed } from '../../core/values/html'
import { colorFor, num } from '../../core/values/values'
import { exportList, importModal } from '../../imports/importing.view'
import { binAct } from '../../shell/bin.view'
import { ebOn } from '../../shell/layout.view'
import { fileActs } from '../../shell/menu/listacts.view'
import { NAV, VIEWS } from '../../shell/menu/menu.view'
import { ebDef } from '../../shell/sorting.view'
import { bulkPriceModal } from './bulkprices.view'
import { catalogueModal } from './catalogue.view'
import { itemDialog } from './itemdialog.view'
import { barcodeModal } from './itemlabels.view'
import { itemCategories } from './items'
import { mayVary } from './variants'
import { varModal } from './variants.view'

/** The usual way goes without saying. */
const MEASURES = { qty: '', dim: 'by size', dimsum: 'by L+W+H', weight: 'by weight' }

/** What is left of the price after the cost, in percent of the price. */
const margin = ({ id, price }: Item) =>
  num(price) ? Math.round(((num(price) - avgCost(CO(), id)) / num(price)) * 100) : 0

/**
 * The colour is worked out from the name, so none has to be stored for a category.
 */
const drawCategory = (name = '') => html`<span class="kind" style="--c: ${colorFor(name)}">${typed(name)}</span>`

/** Whether an item is used up, or soon will be. */
function shortage(item: Item) {
  // An untracked item counts as a service unless it is a kit. A kit gets no badge here, because
  // its stock is that of its parts.
  if (!item.track) return !kitOf(item) && html`<span class="pill">Service</span>`
  const left = stockQty(CO(), item.id)
  // Tested before the low level, so an item with nothing left, or less than nothing, shows this
  // badge alone.
  if (left <= 0) return html`<span class="pill st-overdue">Out of stock</span>`
  return isLow(item, left) && html`<span class="pill st-partial">Low</span>`
}

/** What a storekeeper has to know of it. */
function notesOn(item: Item): string {
  const { uoms, variantOf } = item
  const parts = kitOf(item)
  // The item's own unit is in this list too, so a single name means that there are no other units
  // to tell of. An item in pcs with a box gives “Units: pcs/box”.
  const units = itemUnits(item).map(({ u }) => u)
  // Notes that don't apply are empty or false and drop out before joining, so no stray dots
  // remain.
  return [
    parts && `Kit of ${parts.length}`,
    uoms && units.length > 1 && `Units: ${units.join('/')}`,
    variantOf && 'Variant',
  ]
    .filter(Boolean)
    .join(' · ')
}

export const items = list<Item>({
  key: 'items',
  title: 'Items',
  of: 'items',
  rows: () => CO().items,
  order() {
    // The kept order may call the category column `cat`, while its key here is `category`. Other
    // names pass as they are, and without a kept order no column is named.
    const { by, down } = ebDef('items', { by: '', down: false })
    return { by: by === 'cat' ? 'category' : by, down }
  },
  hint: 'Search name, code, barcode, category',
  scanned: true,
  columns: [
    { key: 'code', label: 'Code', kind: 'code', value: ({ code }) => code },
    { key: 'name', label: 'Name', value: ({ name }) => name, room: 4 },
    { key: 'spec', label: 'Specification', value: ({ spec }) => spec, behind: 'name' },
    { key: 'bin', label: 'Shelf', value: ({ bin }) => bin && `📍 ${bin}`, behind: 'name' },
    { key: 'notes', label: 'Units and sets', value: notesOn, words: true, behind: 'name' },
    { key: 'sku', label: 'Barcode', kind: 'code', value: ({ sku }) => sku, extra: true },
    {
      key: 'codes',
      label: 'Barcodes of units',
      kind: 'code',
      // A column has one value for each row, so the codes of all units are joined into one text.
      value: item =>
        unitCodes(item)
          .map(({ code }) => code)
          .join(' '),
      hidden: true,
    },
    {
      key: 'category',
      label: 'Category',
      value: ({ category }) => category,
      draw: (_, { category }) => drawCategory(category),
      room: 2,
      extra: true,
    },
    { key: 'mode', label: 'Price by', value: ({ mode = 'qty' }) => MEASURES[mode], words: true, behind: 'category' },
    {
      key: 'stock',
      label: 'In stock',
      kind: 'number',
      // Null sets an item that isn't tracked apart from a tracked one whose stock is 0.
      value: ({ id, track }) => (track ? stockQty(CO(), id) : null),
      unsought: true,
    },
    { key: 'unit', label: 'Unit', value: ({ unit }) => unit, behind: 'stock' },
    {
      key: 'cost',
      label: 'Cost',
      kind: 'money',
      // The average cost that follows from stock, which can differ from the `cost` field of the
      // item. The column is tied to the right to see costs, and so is the margin, from which the
      // cost could be worked out.
      value: ({ id }) => avgCost(CO(), id),
      unsought: true,
      access: { right: 'cost' },
    },
    {
      key: 'margin',
      label: 'Margin %',
      kind: 'number',
      value: margin,
      // Marks what sells below cost: a price of 100 and a cost of 120 give −20. An item without a
      // price has a margin of 0 and stays unmarked.
      draw: (text, item) => html`<span class="${margin(item) < 0 && 'bad'}">${text}</span>`,
      unsought: true,
      access: { right: 'cost' },
      extra: true,
    },
    { key: 'price', label: 'Price', kind: 'money', value: ({ price }) => price },
  ],
  badges: [shortage, ({ tiers }) => Boolean(tiers) && html`<span class="pill">Volume prices</span>`],
  filters: [
    {
      key: 'category',
      label: 'Category',
      chips: true,
      // The empty key means no choice and comes first. The rest is gathered from the items
      // themselves, so a category disappears from here with its last item.
      options: () => [['', 'All'], ...typedNames(itemCategories(CO()))],
      draw: drawCategory,
      // Compares the exact text, so “Tools” and “tools” are two categories.
      keeps: chosen => item => item.category === chosen,
    },
  ],
  actions: [
    {
      key: 'variants',
      label: 'Variants',
      full: 'Make size / colour variants',
      icon: 'shapes',
      on: onClick(varModal, ROW),
      when: mayVary,
    },
  ],
  summary: found => html`<b>${counted(found.length, 'item')}</b>`,
  add: () => ({ label: '+ Add item', on: onClick(itemDialog.open) }),
  empty: 'No items yet',
  files: false,
})

/** What a clerk wants to know before he chooses one. */
function noteOnItem(id: string): string {
  // An id that finds no item gives an empty object, so the note comes out empty instead of
  // failing.
  const { code, price, track, unit } = byId(CO().items, id) ?? {}
  // Told only for tracked items while the stock feature is on. A missing unit drops out, as in “0
  // in stock”; a stock of 0 is still told, because the test is on `track` and not on the quantity.
  const left = track && F('stock') && [qfmt(CO(), stockQty(CO(), id)), unit, 'in stock'].filter(Boolean).join(' ')
  return [code, num(price) && money(price), left].filter(Boolean).join(' · ')
}

/**
 * Belongs to the start of the program, once: a second call would add a second menu entry, while
 * the note and the view would merely be replaced.
 */
export function install() {
  matchNotes.set('items', noteOnItem)
  // These are the two figures that the columns and the note ask for with each item.
  ahead('items', (company, { id }) => [stockQty(company, id), avgCost(company, id)])
  NAV.push({
    k: 'items',
    n: 'Item List',
    ic: '▣',
    c: '#0369a1',
    sub: 'Products and services with prices, cost, photos, batches and kits',
    counted: 'items low',
    // In the long menu, Stock tells it.
    count: () => (ebOn() ? lowItems(CO()) : 0),
  })
  // Built anew at each call, so the commands follow the present company: labels need the barcode
  // feature, and catalogue and bulk price need at least one item.
  VIEWS.items = () => ({
    fill: true,
    acts: [
      toAdd(items),
      { label: 'Import Excel / CSV', rare: CO().items.length > 0 || undefined, on: onClick(importModal, 'items') },
      ...fileActs('items', onClick(exportList, 'items')),
      F('barcode') && { label: 'Barcode labels', rare: true, on: onClick(barcodeModal) },
      CO().items.length > 0 && { label: 'Catalogue', rare: true, on: onClick(catalogueModal) },
      CO().items.length > 0 && { label: 'Bulk price', rare: true, on: onClick(bulkPriceModal) },
      binAct('items'),
    ],
    html: items.draw(),
  })
}
