/*
 * Builds the stock screen: figures on top, tabs of lists below. shown() feeds both the figures and
 * the list of stock on hand, so the two follow the chosen godown together, while the registers
 * read summary for all godowns. install enters the screen in the menu and the views and completes
 * stockTabs, so it has to run before the screen can be opened. registers.view and this module
 * import each other, which works because each uses the other's exports only inside functions.
 */
import { can, refusal } from '../core/access/access'
import { saidWithin } from '../core/language/language'
import { qfmt } from '../core/money/money'
import { aheadOfAll } from '../core/records/ahead'
import { derivedFrom } from '../core/records/derived'
import { byId } from '../core/records/records'
import { recordsThat } from '../core/records/those'
import { lowItems, type StockSummaryRow, stockSummary } from '../core/stock/costing'
import type { StockAdjustment } from '../core/stock/stock'
import { whName } from '../core/stock/warehouses'
import { onClick, ROW } from '../core/ui/actions'
import { drawFigures } from '../core/ui/figures'
import { list, toAdd } from '../core/ui/list/list'
import { drawListTabs, type ListTab } from '../core/ui/list/tabs'
import { CO, counted, F, money, SET } from '../core/ui/state'
import { html, typed } from '../core/values/html'
import { num } from '../core/values/values'
import { newDoc } from '../documents/editor/draft.view'
import { docChecks } from '../documents/storing'
import { editRec } from '../finance/entries.view'
import { NAV, VIEWS } from '../shell/menu/menu.view'
import { onReport, repAbout, reports } from '../shell/reportlinks.view'
import { countModal } from './counting.view'
import { isOwned, isUsual } from './entries'
import { adjModal, bomModal, delAdj, signed, whTrfModal } from './entries.view'
import { godownKinds } from './godowns/godownkinds.view'
import { godowns, shownGodown, whereabouts, whModal } from './godowns/godowns.view'
import { checkReserved, soOpenLines } from './ordering/available'
import { backorders } from './ordering/backorders'
import { backorderList } from './ordering/backorders.view'
import { autoPO } from './ordering/reorder.view'
import { registerTabs } from './registers/registers.view'

const COST = { right: 'cost' } as const

/** What is in stock, in one godown or altogether. */
export const summary = derivedFrom(
  ({ items, docs, stockAdj, landCosts }) => [items, docs, stockAdj, landCosts],
  (company, godown: string) => stockSummary(company, godown || undefined),
)
/**
 * No chosen godown becomes '', which summary turns into undefined and so into the stock of all
 * godowns.
 */
const shown = () => summary(CO(), shownGodown() ?? '')

/**
 * The width of the level bar in percent, full at three times the re-order level. With a level of
 * 10, a stock of 15 gives 100 × 15 / 30 = 50, and 40 is cut to 100. Zero or negative stock still
 * gives 3, so a sliver of colour remains. Without a level there is no scale, and the bar stands at
 * 60.
 */
const levelOf = ({ qty, it: { reorder } }: StockSummaryRow) =>
  Math.max(3, num(reorder) ? Math.min(100, (100 * qty) / (3 * num(reorder))) : 60)

/**
 * Running out is asked first, since an item at 0 can be low too and has to be red, not amber.
 */
const colorOf = ({ qty, low }: StockSummaryRow) => (qty <= 0 ? '#dc2626' : low ? '#d97706' : '#16a34a')

/**
 * Without a handler from onReport there is no button either.
 */
function drawReport() {
  const on = onReport('stock')
  return on && html`<button class="btn" ${on}>Stock report</button>`
}

const onHand = list<StockSummaryRow>({
  key: 'stock',
  title: 'Stock on hand',
  view: 'stock',
  rows: shown,
  hint: 'Search item, code, barcode or category',
  scanned: true,
  columns: [
    { key: 'name', label: 'Item', value: ({ it }) => it.name, room: 4 },
    { key: 'code', label: 'Code', value: ({ it }) => it.code, behind: 'name' },
    { key: 'sku', label: 'Barcode', value: ({ it }) => it.sku, behind: 'name' },
    {
      key: 'parts',
      label: 'Where',
      value: ({ it }) => whereabouts(it, shownGodown()),
      // The same places as in the value, but put through saidWithin for the screen; the value
      // stays without it.
      draw: (_, { it }) => typed(whereabouts(it, shownGodown(), saidWithin)),
      room: 3,
      // Once a godown is chosen, the place is known and the column is needed only for batches.
      when: () => F('batch') || (F('wh') && !shownGodown()),
    },
    { key: 'category', label: 'Category', value: ({ it }) => it.category, room: 2, extra: true },
    {
      key: 'qty',
      label: 'In stock',
      kind: 'number',
      value: ({ qty }) => qty,
      // The same order of cases as in colorOf, so that the number and the bar agree.
      draw: (text, { qty, low }) => html`<b class="${qty <= 0 ? 'bad' : low && 'warn'}">${text}</b>`,
    },
    { key: 'unit', label: 'Unit', value: ({ it }) => it.unit, behind: 'qty' },
    {
      key: 'level',
      label: 'Level',
      kind: 'code',
      value: row => Math.round(levelOf(row)),
      // The text goes straight into the CSS width, so it has to stay a bare number from 3 to 100,
      // without separators or a unit.
      draw: (text, row) => html`<span class="progress"><i style="width: ${text}%; --c: ${colorOf(row)}"></i></span>`,
      extra: true,
    },
    { key: 'reorder', label: 'Reorder at', kind: 'number', value: ({ it }) => num(it.reorder) || null, extra: true },
    { key: 'cost', label: 'Avg cost', kind: 'money', value: ({ cost }) => cost, access: COST, extra: true },
    { key: 'value', label: 'Value', kind: 'money', value: ({ value }) => value, access: COST, total: true },
    { key: 'price', label: 'Sale price', kind: 'money', value: ({ it }) => it.price, extra: true },
  ],
  filters: [
    {
      key: 'wh',
      label: 'Godown',
      chips: true,
      // Without godowns there are no options to choose from. The empty key stands for all of them,
      // as it does in shown().
      options: () => (F('wh') ? [['', 'All godowns'], ...godowns()] : []),
      // The rows are those of the chosen godown already.
      keeps: () => () => true,
    },
  ],
  tools: [drawReport],
  actions: [
    { key: 'in', label: '+ In', icon: 'plus', on: onClick(adjModal, ROW, 1) },
    { key: 'out', label: '− Out', icon: 'minus', on: onClick(adjModal, ROW, -1) },
    {
      key: 'ledger',
      label: 'Ledger',
      icon: 'notebook-text',
      on: onClick(repAbout, 'ledger', 'item', ROW),
      when: () => reports.has('ledger'),
    },
  ],
  empty: 'No stock items. Open an item and tick “Track stock”.',
})

/** What follows from work orders and the like is changed there. */
const byHand = recordsThat('stockAdj', entry => !isOwned(entry))

const entries = list<StockAdjustment>({
  key: 'stockAdj',
  title: 'Stock adjustments',
  view: 'stock',
  // Entries owned by other records are left out here, though their quantities still count in the
  // stock above.
  rows: () => byHand(CO()),
  order: () => ({ by: 'date', down: true }),
  columns: [
    { key: 'date', label: 'Date', kind: 'date', value: ({ date }) => date },
    {
      key: 'item',
      label: 'Item',
      // An adjustment can outlive its item, so the lookup may find nothing.
      value: ({ itemId }) => byId(CO().items, itemId)?.name ?? '(deleted)',
      // True in just the case where the value is '(deleted)', which tells the program's own words
      // from a name that somebody gave.
      words: ({ itemId }) => !byId(CO().items, itemId),
      room: 2,
    },
    {
      key: 'qty',
      label: 'Change',
      kind: 'number',
      value: ({ qty }) => qty,
      text: ({ qty }) => signed(num(qty)),
    },
    { key: 'unit', label: 'Unit', value: ({ itemId }) => byId(CO().items, itemId)?.unit, behind: 'qty' },
    { key: 'reason', label: 'Reason', value: ({ reason }) => reason, words: ({ reason }) => isUsual(reason), room: 2 },
    { key: 'ref', label: 'Reference', value: ({ ref }) => ref, behind: 'reason' },
    { key: 'wh', label: 'Godown', value: ({ wh }) => whName(CO(), wh), when: () => F('wh') },
    {
      key: 'cost',
      label: 'Unit cost',
      kind: 'money',
      // A missing cost and a cost of 0 both come out as null, not as a price of zero.
      value: ({ cost }) => num(cost) || null,
      access: COST,
      extra: true,
    },
  ],
  actions: [
    { key: 'edit', label: 'Edit', icon: 'pencil', on: onClick(editRec, 'stockAdj', ROW) },
    { key: 'del', label: 'Delete', icon: 'trash-2', on: onClick(delAdj, ROW) },
  ],
  // The toolbar of the screen uses this too, through toAdd(entries). No direction is passed,
  // unlike the 1 and −1 of the In and Out buttons.
  add: () => ({ label: '± Adjust stock', on: onClick(adjModal) }),
  empty: 'No manual adjustments yet',
})

/** The lists of the screen. */
export const stockTabs: ListTab[] = [
  { key: 'stock', title: 'Stock on hand', list: onHand },
  { key: 'entries', title: 'Adjustments', list: entries },
]

/**
 * The stock value counts all rows, also negative ones, but the sale value and the profit only what
 * is there. Take 10 pieces worth 30 at cost with a price of 5, and an oversold item with a value
 * of −8: the stock value is 22, the sale value 50 and the profit 50 − 30 = 20.
 */
function drawSums() {
  const rows = shown()
  const value = rows.reduce((sum, row) => sum + row.value, 0)
  // What is below zero was sold already.
  const there = rows.filter(({ qty }) => qty > 0)
  const worth = there.reduce((sum, { qty, it }) => sum + qty * num(it.price), 0)
  // Starts from the sale value and takes off the cost of the same rows. Using the total value
  // instead would mix in the oversold items.
  const profit = there.reduce((sum, { value }) => sum - value, worth)
  // An item at 0 that is also low is counted in both figures, so the two may not be added up.
  const count = (holds: (row: StockSummaryRow) => boolean) => qfmt(CO(), rows.filter(holds).length)
  // The profit is hidden along with the cost, as the sale value less the profit would give the
  // cost away.
  const seesCost = !refusal(COST)
  return drawFigures([
    seesCost && { label: 'Stock value (cost)', value: money(value), note: `${counted(rows.length, 'item')} tracked` },
    {
      label: 'Value at sale price',
      value: money(worth),
      note: seesCost && `Possible profit ${money(profit)}`,
      color: '#2563eb',
    },
    { label: 'Low stock', value: count(({ low }) => low), note: 'at or below reorder level', color: '#b45309' },
    { label: 'Out of stock', value: count(({ qty }) => qty <= 0), note: 'zero or negative', color: '#b91c1c' },
  ])
}

/**
 * To be called once: each call pushes onto shared lists, so a second one would double the checks,
 * the tabs and the menu entry.
 */
export function install() {
  docChecks.push(checkReserved)
  aheadOfAll(soOpenLines, backorders)
  // The tabs are added to the exported array itself, so whoever holds stockTabs sees them, in the
  // order in which they were pushed.
  stockTabs.push(
    ...registerTabs,
    { key: 'back', title: 'Backorders & picking', list: backorderList },
    { key: 'godk', title: 'Quarantine & consignment', list: godownKinds, when: () => F('wh') },
  )
  NAV.push({
    k: 'stock',
    n: 'Stock',
    ic: '▦',
    c: '#0e7490',
    f: 'stock',
    sub: 'Quantity on hand by godown, value, batches and every movement',
    count: () => lowItems(CO()),
    counted: 'items low',
    // Hands out the live array, so tabs that are added later are found as well.
    lists: () => stockTabs,
  })
  // Worked out anew on each call, so the features, settings and rights of that moment decide. An
  // action whose feature is off leaves a falsy entry in acts.
  VIEWS.stock = () => ({
    fill: true,
    sub: `Stock goes down on ${SET().stockOn === 'delivery' ? 'Delivery Notes' : 'Invoices'} and up on Purchase Bills & Credit Notes${can('set', 'view') ? ' (change in Settings → Lists & stock)' : ''}`,
    acts: [
      toAdd(entries),
      F('wh') && { label: 'Godown transfer', on: onClick(whTrfModal) },
      F('purch') && { label: '+ Purchase bill (stock in)', on: onClick(newDoc, 'PB') },
      F('purch') && { label: 'Re-order → PO', rare: true, on: onClick(autoPO) },
      F('wh') && { label: 'Godowns', rare: true, on: onClick(whModal) },
      F('bom') && { label: 'Assemble kits', rare: true, on: onClick(bomModal) },
      F('stockcount') && { label: 'Stock count', rare: true, on: onClick(countModal) },
    ],
    html: html`${drawSums()}${drawListTabs('stock', stockTabs)}`,
  })
}
