import type { Company } from '../core/company'
import { monthly } from '../core/records/monthly'
import { byId } from '../core/records/records'
import { lineStockCost } from '../core/stock/costing'
import { revalued } from '../core/stock/docvalue'
import { stockSign } from '../core/stock/stock'
import { T } from '../core/trade/doctypes'
import type { Doc } from '../core/trade/documents'
import { datedIn } from '../core/trade/turnover'
import type { Period } from '../core/values/periods'
import { itemGaps } from './stock'

/** What goods cost that left with documents, or came back, by what stands on them: a kit costs its parts. */
const costsBy = (keyOf: (doc: Doc, itemId: string) => string) =>
  monthly(
    function* (company, before) {
      for (const id of revalued(company, before)) yield byId(company.docs, id)?.date ?? ''
    },
    (company, { from, to }): ReadonlyMap<string, number> => {
      const found = new Map<string, number>()
      for (const doc of datedIn(company.docs, from, to)) {
        const sign = T[doc.type]?.party === 'c' ? stockSign(company, doc) : 0
        for (const line of sign ? doc.lines : []) {
          if (!line.itemId) continue
          const key = keyOf(doc, line.itemId)
          found.set(key, (found.get(key) ?? 0) - sign * lineStockCost(company, line, doc))
        }
      }
      return found
    },
  )
const costsByItem = costsBy((_, itemId) => itemId)
const costsByCustomer = costsBy(({ partyId }) => partyId ?? '')

function added(months: readonly ReadonlyMap<string, number>[]): Map<string, number> {
  const found = new Map<string, number>()
  for (const costs of months) for (const [key, cost] of costs) found.set(key, (found.get(key) ?? 0) + cost)
  return found
}

/** What goods cost that customers bought in a period; what was sold to nobody on record stands under ''. */
export const customerCosts = (company: Company, period: Period) => added(costsByCustomer(company, period))

/** What sold goods cost in a period, by item, as it is booked. */
export function goodsCosts(company: Company, period: Period): Map<string, number> {
  const found = added(costsByItem(company, period))
  // Sold before they came in, goods were booked at another cost than they had.
  for (const [id, gaps] of itemGaps(company))
    for (const { date, amount } of gaps)
      if (date >= period.from && date <= period.to) found.set(id, (found.get(id) ?? 0) - amount)
  return found
}
