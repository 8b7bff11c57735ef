import type { Company } from '../../core/company'
import { derivedFor } from '../../core/records/derived'
import { type StockSummaryRow, stockSummary } from '../../core/stock/costing'
import { stockDays, TINY } from '../../core/stock/stock'
import { addDays, daysBetween } from '../../core/values/dates'

/** The goods in stock, with the day on which some went out last; nothing where that never was. */
export interface AgedStock extends StockSummaryRow {
  last?: string
}

export const agedStock = derivedFor((company: Company, day: string): readonly AgedStock[] =>
  stockSummary(company)
    .filter(({ qty }) => qty > TINY)
    .map(row => ({
      ...row,
      last: stockDays(company, row.id).findLast(({ date, went }) => went > 0 && date <= day)?.date,
    })),
)

/** How much of an item came up to 30, 90 and 180 days ago, and before that. The oldest are taken as sold first. */
export function agesOf(
  company: Company,
  { id, qty }: Pick<AgedStock, 'id' | 'qty'>,
  day: string,
  limits: readonly number[] = [30, 90, 180],
) {
  const since = limits.map(days => addDays(day, -days))
  const ages = [...limits.map(() => 0), 0]
  function add(date: string, taken: number) {
    const age = since.findIndex(limit => date >= limit)
    const at = age < 0 ? limits.length : age
    ages[at] = (ages[at] ?? 0) + taken
  }
  let left = qty
  for (const { date, came } of stockDays(company, id).toReversed()) {
    if (left <= TINY) break
    if (date > day) continue
    const taken = Math.min(left, came)
    add(date, taken)
    left -= taken
  }
  if (left > TINY) add('', left)
  return ages
}

/** What nobody has sold or used for so many days. */
export const isSlow = ({ last }: AgedStock, day: string, limit: number) => !last || daysBetween(last, day) > limit
