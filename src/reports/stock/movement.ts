/*
 * Tells how old the stock is and how fast each item sells, in two reports. Ageing starts from the
 * quantity on hand at a day and splits it by age; movement starts from the moves of a period and
 * sets them against what is left at its end. `pace` turns those figures into a word. Both link
 * their rows to the stock ledger of the item.
 */
import type { Company } from '../../core/company'
import { stockWorth } from '../../core/stock/costing'
import { ADJUSTMENTS, stockDays, stockQty, TINY } from '../../core/stock/stock'
import { daysIn, fdate } from '../../core/values/dates'
import { groupBy } from '../../core/values/values'
import { agesOf } from '../../inventory/registers/ageing'
import { invMoves } from '../../inventory/registers/moves'
import type { ReportFilter } from '../filter'
import { costs, numbers, type Report, type ReportRow, texts, totals, words } from '../report'
import { report } from '../reports'

/** How long goods have been there, and what is tied up in them. */
function ageing(company: Company, { to }: ReportFilter): Report {
  const rows = company.items.flatMap((item): ReportRow | [] => {
    const { id, name, unit, track } = item
    const qty = track ? stockQty(company, id, to) : 0
    // Leaves out remainders too small to count, and negative stock; the division by `qty` below
    // relies on it.
    if (qty <= TINY) return []
    const ages = agesOf(company, { id, qty }, to, [30, 60, 90, 180])
    // Four limits make five brackets. The first three reach to 90 days, so the last two are the
    // old goods.
    const [, , , older = 0, oldest = 0] = ages
    const value = stockWorth(company, id, to)
    // The old part is valued at the item's overall unit value, not by lot: with 10 worth 200, of
    // which 3 and 2 are old, it is 200 × 5 / 10 = 100.
    return {
      cells: [name, unit, ...ages.map(age => age || undefined), qty, value, (value * (older + oldest)) / qty],
      link: { rep: 'ledger', item: id },
    }
  })
  // Name, unit, five ages and the quantity fill positions 0 to 7, so the foot sums the two money
  // columns, 8 and 9.
  return {
    title: `Stock Ageing as of ${fdate(company, to)}`,
    cols: [
      ...texts('Item', 'Unit'),
      ...numbers('0–30 days', '31–60', '61–90', '91–180', 'Over 180', 'Total qty'),
      ...costs('Value', 'Value older than 90 days'),
    ],
    rows,
    foot: totals(rows, [8, 9]),
    note: 'Oldest stock first-in-first-out. Old stock ties up money – think about discounts.',
  }
}

/**
 * With 2 a day, 50 left is fast (60 in a month), 150 is normal (180 in three months) and 200 is
 * slow. The order matters, as whatever is fast would also pass as normal.
 */
function pace(out: number, perDay: number, left: number): string {
  if (!out) return 'Not moving'
  // With nothing left, selling must still reach one a month to be fast; without the 1, the
  // slightest sale would do.
  if (perDay * 30 >= Math.max(1, left)) return 'Fast'
  return perDay * 90 >= left ? 'Normal' : 'Slow'
}

/** What sells, and what only lies there. */
function movement(company: Company, { from, to }: ReportFilter): Report {
  const moves = groupBy(
    // Goods that only changed their place didn't move.
    invMoves(company, from, to, '').filter(({ kind = '' }) => ADJUSTMENTS[kind]?.value !== 'moves'),
    ({ itemId }) => itemId,
  )
  const rows = company.items
    .filter(({ track }) => track)
    .map(({ id, name }) => {
      // Moves out have a negative quantity, so subtracting them makes `went` a positive count.
      let [came, went] = [0, 0]
      for (const { qty } of moves.get(id) ?? [])
        if (qty > 0) came += qty
        else went -= qty
      const left = stockQty(company, id, to)
      // Looks at days before the period too, so an item that is not moving can still show when it
      // last went out. Here `went` is that of the day, not the sum above. The last match is the
      // latest only if the days come in order of date.
      const last = stockDays(company, id).findLast(({ date, went }) => went > 0 && date <= to)
      // At least one day, so that the division never meets zero.
      const perDay = went / Math.max(1, daysIn(from, to))
      // 50 left at 2 a day last 25 days. If nothing went out, the cell stays empty.
      const days = perDay ? Math.round(left / perDay) : undefined
      const sold = last ? fdate(company, last.date) : 'never'
      // `went` travels beside the cells just for the sorting below, and is then dropped.
      return { went, cells: [name, came, went, left, sold, days, pace(went, perDay, left)], id }
    })
    .sort((a, b) => b.went - a.went)
    .map(({ cells, id }): ReportRow => ({ cells, link: { rep: 'ledger', item: id } }))
  return {
    title: `Item Movement · ${fdate(company, from)} – ${fdate(company, to)}`,
    cols: [
      ...texts('Item'),
      ...numbers('In', 'Out', 'On hand'),
      ...words('Last sold'),
      ...numbers('Days of stock left'),
      ...words('Moves'),
    ],
    rows,
    note: 'Fast = sells its stock in a month · Slow = more than 3 months of stock · Not moving = nothing went out in this period.',
  }
}

const OF_STOCK = { group: 'More reports', feature: 'stock', view: ['stock', 'items'] } as const

export function install() {
  report({
    ...OF_STOCK,
    key: 'stockage',
    title: 'Stock ageing',
    description: 'How old your stock is',
    asOf: true,
    build: ageing,
  })
  report({
    ...OF_STOCK,
    key: 'movement',
    title: 'Item movement (fast / slow)',
    description: 'Fast, slow & non-moving items',
    build: movement,
  })
}
