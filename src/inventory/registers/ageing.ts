import type { Company } from '../../core/company'
import { derivedFor } from '../../core/records/derived'
import { avgCost } from '../../core/stock/costing'
import type { Item } from '../../core/stock/items'
import { stockDays, stockQty, TINY } from '../../core/stock/stock'
import { addDays, daysBetween } from '../../core/values/dates'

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

/** How long the goods in stock have been there. The oldest are taken as sold first. */
export const agedStock = derivedFor((company: Company, day: string): readonly AgedStock[] => {
  const since = [30, 90, 180].map(days => addDays(day, -days))
  return company.items.flatMap(it => {
    const { id, track } = it
    const qty = track ? stockQty(company, id) : 0
    if (qty <= TINY) return []
    const days = stockDays(company, id)
    const ages: AgedStock['ages'] = [0, 0, 0, 0]
    let left = qty
    let last: string | undefined
    for (let at = days.length - 1; at >= 0 && (left > TINY || !last); at--) {
      const { date, came, went } = days[at] as (typeof days)[0]
      if (date > day) continue
      if (went > 0) last ??= date
      const age = since.findIndex(limit => date >= limit)
      const taken = Math.min(left, came)
      ages[age < 0 ? 3 : age] = (ages[age < 0 ? 3 : age] ?? 0) + taken
      left -= taken
    }
    ages[3] += left > TINY ? left : 0
    return { id, it, qty, value: qty * avgCost(company, id), ages, last }
  })
})

/** What nobody has sold or used for so many days. */
export const isSlow = ({ last }: AgedStock, day: string, limit: number) => !last || daysBetween(last, day) > limit
