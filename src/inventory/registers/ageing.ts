import type { Company } from '../../core/company'
import { derivedFor } from '../../core/records/derived'
import { avgCost } from '../../core/stock/costing'
import type { Item } from '../../core/stock/items'
import { stockDays, stockQty, TINY } from '../../core/stock/stock'
import { daysBetween } from '../../core/values/dates'

export interface AgedStock {
  /** Of the item. */
  id: string
  it: Item
  qty: number
  value: number
  /** How much of it came up to 30, 90 and 180 days ago, and before that. */
  ages: [number, number, number, number]
  /** When it went out last; nothing where it never did. */
  last?: string
}

const UP_TO = [30, 90, 180]

/** How long the goods in stock have been there. The oldest are taken as sold first. */
export const agedStock = derivedFor((company: Company, day: string): readonly AgedStock[] =>
  company.items.flatMap(it => {
    const { id, track } = it
    const qty = track ? stockQty(company, id) : 0
    if (qty <= TINY) return []
    const days = stockDays(company, id).filter(({ date }) => date <= day)
    const ages: AgedStock['ages'] = [0, 0, 0, 0]
    let left = qty
    for (const { date, came } of days.toReversed()) {
      if (left <= TINY) break
      const taken = Math.min(left, came)
      const age = UP_TO.findIndex(limit => daysBetween(date, day) <= limit)
      ages[age < 0 ? 3 : age] = (ages[age < 0 ? 3 : age] ?? 0) + taken
      left -= taken
    }
    if (left > TINY) ages[3] += left
    return { id, it, qty, value: qty * avgCost(company, id), ages, last: days.findLast(({ went }) => went > 0)?.date }
  }),
)

/** What nobody has sold or used for so many days. */
export const isSlow = ({ last }: AgedStock, day: string, limit: number) => !last || daysBetween(last, day) > limit
