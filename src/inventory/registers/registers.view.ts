/*
 * Defines the register lists of the stock screen and gathers them in registerTabs, which the stock
 * screen adds to its own tabs. The rows come from invMoves, agedStock and summary, read for the
 * current company each time a list asks. What the user chooses is kept in S.moves and S.slowDays,
 * and a missing choice falls back to a default. This module and stock.view import each other, so
 * summary may be called only inside functions, not while the modules load.
 */
import { refusal } from '../../core/access/access'
import { byId } from '../../core/records/records'
import { orderQty, type StockSummaryRow } from '../../core/stock/costing'
import { stockQty } from '../../core/stock/stock'
import { whName } from '../../core/stock/warehouses'
import { action, onChange, onClick, VALUE } from '../../core/ui/actions'
import { choose } from '../../core/ui/forms/choose'
import type { Column } from '../../core/ui/list/columns'
import { dayTool } from '../../core/ui/list/days'
import { list } from '../../core/ui/list/list'
import type { ListTab } from '../../core/ui/list/tabs'
import { CO, F, fdate, S } from '../../core/ui/state'
import { monthStart, today } from '../../core/values/dates'
import { html, typed } from '../../core/values/html'
import { num, readNumber } from '../../core/values/values'
import { isUsual } from '../entries'
import { autoPO } from '../ordering/reorder.view'
import { summary } from '../stock.view'
import { type AgedStock, agedStock, agesOf, isSlow } from './ageing'
import { invMoves, type RegisterMove } from './moves'

declare module '../../core/ui/state' {
  interface ScreenState {
    /** Which moves are shown: of the month so far, until somebody chooses others. */
    moves?: { from?: string; to?: string; item?: string }
    /** After how many days without a sale goods are slow. */
    slowDays?: number
  }
}

const COST = { right: 'cost' } as const

/**
 * A choice in S.moves goes over the defaults. A key that is there with undefined would do so too,
 * and blank out its default.
 */
const shown = () => ({ from: monthStart(today()), to: today(), item: '', ...S.moves })

const moveSet = action('moveSet', {}, (field: 'from' | 'to' | 'item', value: string) => {
  S.moves = { ...S.moves, [field]: value || undefined }
  // The key has to go, not just its value, or shown() would spread undefined over the default.
  // Clearing the first date thus brings back the start of this month.
  if (!value) delete S.moves[field]
})

const drawPeriod = () => {
  const { from, to, item } = shown()
  return html`
    ${choose({ id: 'movItem', of: ['items'], only: ({ track }) => track === true, chosen: item, hint: 'All items', label: 'Item' }, moveSet, 'item')}
    ${dayTool('From', 'movFrom', from, moveSet, 'from')} ${dayTool('To', 'movTo', to, moveSet, 'to')}`
}

/**
 * Each move fills one of In and Out: a qty of −4 gives false for In and 4 for Out. Moves of 0 were
 * dropped by invMoves already.
 */
const moves = list<RegisterMove>({
  key: 'mov',
  title: 'Stock movements',
  view: 'stock',
  // An empty item asks for the moves of all tracked items.
  rows: () => invMoves(CO(), shown().from, shown().to, shown().item),
  columns: [
    { key: 'date', label: 'Date', kind: 'date', value: ({ date }) => date },
    { key: 'item', label: 'Item', value: ({ itemId }) => byId(CO().items, itemId)?.name, room: 3 },
    { key: 'type', label: 'Movement', value: ({ type }) => type, words: true, room: 2 },
    { key: 'ref', label: 'Ref', kind: 'code', value: ({ ref }) => ref },
    {
      key: 'party',
      label: 'Party / reason',
      value: ({ party }) => party,
      words: ({ party }) => isUsual(party),
      room: 2,
      extra: true,
    },
    { key: 'wh', label: 'Godown', value: ({ wh }) => whName(CO(), wh), when: () => F('wh'), extra: true },
    { key: 'in', label: 'In', kind: 'number', value: ({ qty }) => qty > 0 && qty, total: true },
    { key: 'out', label: 'Out', kind: 'number', value: ({ qty }) => qty < 0 && -qty, total: true },
  ],
  tools: [drawPeriod],
  empty: 'No movements in these dates',
})

/** More godowns than any company here has. */
const MOST = 40

/**
 * The columns are built once on loading, before the godowns of a company can be known. So each
 * stands for a position in the list of warehouses and looks up its godown whenever it is asked.
 */
const inGodown = (at: number): Column<StockSummaryRow> => {
  const godown = () => CO().warehouses[at]?.id
  const qtyOf = ({ id }: StockSummaryRow) => stockQty(CO(), id, undefined, godown())
  return {
    key: `wh${at}`,
    label: () => typed(whName(CO(), godown())),
    kind: 'number',
    // A zero becomes null, so that an item absent from this godown has no figure here.
    value: row => qtyOf(row) || null,
    total: true,
    // For the bottom line: 4 pieces at an average cost of 2.5 count as 10. The cost is that of the
    // item over all godowns, as the rows are made without one.
    worth: row => qtyOf(row) * row.cost,
    unsought: true,
    // Positions past the last warehouse have no godown, which hides the spare columns. It also
    // keeps qtyOf from being shown for no godown in particular.
    when: () => F('wh') && godown() !== undefined,
  }
}

const valuation = list<StockSummaryRow>({
  key: 'val',
  title: 'Valuation by godown',
  view: 'stock',
  rows: () => summary(CO(), ''),
  columns: [
    { key: 'name', label: 'Item', value: ({ it }) => it.name, room: 3 },
    ...Array.from({ length: MOST }, (_, at) => inGodown(at)),
    {
      key: 'all',
      label: 'All',
      kind: 'number',
      value: ({ qty }) => qty,
      total: true,
      worth: ({ value }) => value,
      // Stands in for the godown columns where godowns are not in use, so that one quantity column
      // carries the worth.
      when: () => !F('wh'),
    },
    { key: 'qty', label: 'Qty total', kind: 'number', value: ({ qty }) => qty },
    { key: 'cost', label: 'Avg cost', kind: 'money', value: ({ cost }) => cost, access: COST },
    { key: 'value', label: 'Value', kind: 'money', value: ({ value }) => value, access: COST, total: true },
  ],
  foot: 'Godown columns show quantity; the bottom line shows value per godown at average cost.',
  empty: 'No stock items. Open an item and tick “Track stock”.',
})

const aged = (): readonly AgedStock[] => agedStock(CO(), today())
/**
 * The position is that in the result of agesOf, which has four parts for its usual limits of 30,
 * 90 and 180 days. Labels and limits have to be changed together.
 */
const ageColumn = (label: string, at: 0 | 1 | 2 | 3): Column<AgedStock> => ({
  key: `age${at}`,
  label,
  kind: 'number',
  // Takes one part of the whole split. With 15 left, 10 of them from 5 days ago and the rest from
  // 40 days ago, the first column shows 10, the second 5 and the others nothing.
  value: row => agesOf(CO(), row, today())[at] || null,
  // Only for those in sight.
  unsought: true,
  draw: text => html`<span class="${at === 3 && 'bad'}">${text}</span>`,
})
const NAME: Column<AgedStock> = { key: 'name', label: 'Item', value: ({ it }) => it.name, room: 3 }
const IN_STOCK: Column<AgedStock> = { key: 'qty', label: 'In stock', kind: 'number', value: ({ qty }) => qty }
const WORTH: Column<AgedStock> = {
  key: 'value',
  label: 'Value',
  kind: 'money',
  value: ({ value }) => value,
  access: COST,
  total: true,
}

/**
 * A day exactly 30 days back still belongs to the first column, as agesOf counts the limit itself
 * in; the second starts at 31.
 */
const ageing = list<AgedStock>({
  key: 'age',
  title: 'Stock ageing',
  view: 'stock',
  rows: aged,
  columns: [
    NAME,
    IN_STOCK,
    ageColumn('0–30 days', 0),
    ageColumn('31–90', 1),
    ageColumn('91–180', 2),
    ageColumn('Over 180', 3),
    WORTH,
  ],
  foot: 'Oldest stock is taken as sold first (FIFO) to show how long the remaining stock has been in the store.',
  empty: 'Nothing in stock',
})

/**
 * With ?? a chosen 0 is kept; only a missing choice gives 90.
 */
const slowDays = () => S.slowDays ?? 90
const slowSet = action('slowSet', {}, (typed: string) => {
  const days = readNumber(typed)
  // An empty field is caught by the trim, so that it means the usual 90 and not 0. A negative
  // number, or text that gives NaN, falls back in the same way.
  S.slowDays = days >= 0 && typed.trim() ? days : undefined
})

const slow = list<AgedStock>({
  key: 'slow',
  title: 'Slow / non-moving',
  view: 'stock',
  // The limit itself is not slow yet: at 90, goods that last went out 90 days ago stay off the
  // list and those of 91 days are on it. Goods that never went out are listed at any limit.
  rows: () => aged().filter(row => isSlow(row, today(), slowDays())),
  columns: [
    NAME,
    {
      key: 'last',
      label: 'Last out',
      kind: 'date',
      value: ({ last }) => last,
      // The value stays undefined for goods that never went out; only the text says so.
      text: ({ last }) => (last ? fdate(last) : 'never'),
    },
    IN_STOCK,
    WORTH,
  ],
  tools: [
    () => html`
      <label>
        Not sold / used for more than
        <input class="n days" id="slowDays" inputmode="numeric" value="${slowDays()}" ${onChange(slowSet, VALUE)}> days
      </label>`,
  ],
  empty: 'No slow-moving stock',
})

const reorder = list<StockSummaryRow>({
  key: 'reorder',
  title: 'Re-order list',
  view: 'stock',
  // Also lists what has run out without having a re-order level. The button above the list goes by
  // lowToday, which needs a level above 0, so such items get no purchase order from it.
  rows: () => summary(CO(), '').filter(({ low, qty }) => low || qty <= 0),
  columns: [
    { key: 'name', label: 'Item', value: ({ it }) => it.name, room: 3 },
    {
      key: 'qty',
      label: 'In stock',
      kind: 'number',
      value: ({ qty }) => qty,
      draw: text => html`<b class="bad">${text}</b>`,
    },
    { key: 'level', label: 'Re-order level', kind: 'number', value: ({ it }) => num(it.reorder) },
    { key: 'order', label: 'Suggested order', kind: 'number', value: ({ it, qty }) => orderQty(it, qty) },
    {
      key: 'supplier',
      label: 'Usual supplier',
      value: ({ it }) => byId(CO().suppliers, it.supplierId)?.name,
      room: 2,
    },
  ],
  tools: [() => F('purch') && html`<button class="btn" ${onClick(autoPO)}>Make purchase orders</button>`],
  empty: 'Nothing to re-order',
})

/**
 * Valuation disappears as a whole for users who are refused the cost. The ageing and slow lists
 * stay open to them, with only the value column tied to that right.
 */
export const registerTabs: ListTab[] = [
  { key: 'mov', title: 'Stock movements', list: moves },
  { key: 'val', title: 'Valuation by godown', list: valuation, when: () => !refusal(COST) },
  { key: 'age', title: 'Stock ageing', list: ageing },
  { key: 'slow', title: 'Slow / non-moving', list: slow },
  { key: 'reorder', title: 'Re-order list', list: reorder },
]
