import type { Company } from '../core/company'
import { monthly } from '../core/records/monthly'
import { byId } from '../core/records/records'
import { lineStockCost } from '../core/stock/costing'
import { revalued } from '../core/stock/docvalue'
import { stockSign } from '../core/stock/stock'
import { T } from '../core/trade/doctypes'
import { datedIn } from '../core/trade/turnover'
import type { Period } from '../core/values/periods'
import { itemGaps } from './stock'

/** What goods cost that left with documents, or came back, by what stands on them: a kit costs its parts. */
const costsIn = monthly(
  function* (company, before) {
    for (const id of revalued(company, before)) yield byId(company.docs, id)?.date ?? ''
  },
  (company, { from, to }): ReadonlyMap<string, number> => {
    const found = new Map<string, number>()
    for (const doc of datedIn(company.docs, from, to)) {
      const sign = T[doc.type]?.party === 'c' ? stockSign(company, doc) : 0
      for (const line of sign ? doc.lines : []) {
        const { itemId } = line
        if (itemId) found.set(itemId, (found.get(itemId) ?? 0) - sign * lineStockCost(company, line, doc))
      }
    }
    return found
  },
)

/** What sold goods cost in a period, by item, as it is booked. */
export function goodsCosts(company: Company, period: Period): Map<string, number> {
  const found = new Map<string, number>()
  const add = (id: string, cost: number) => found.set(id, (found.get(id) ?? 0) + cost)
  for (const costs of costsIn(company, period)) for (const [id, cost] of costs) add(id, cost)
  // Sold before they came in, goods were booked at another cost than they had.
  for (const [id, gaps] of itemGaps(company))
    for (const { date, amount } of gaps) if (date >= period.from && date <= period.to) add(id, -amount)
  return found
}
