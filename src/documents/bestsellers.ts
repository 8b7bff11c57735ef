import type { Company } from '../core/company'
import { differences } from '../core/records/lists'
import { monthly } from '../core/records/monthly'
import { byId } from '../core/records/records'
import { uomF } from '../core/stock/items'
import { T } from '../core/trade/doctypes'
import { type Doc, inTurnover } from '../core/trade/documents'
import { lineNet } from '../core/trade/figures'
import { datedIn, salesValue } from '../core/trade/turnover'
import type { Period } from '../core/values/periods'
import { num, sumsBy } from '../core/values/values'

/** What was sold of something. */
export interface Sold {
  /** Nothing where it was only described. */
  itemId?: string
  name: string
  docs: number
  /** In base units. */
  qty: number
  unit: string
  /** In the company's currency, without tax. */
  value: number
}

/** The items and descriptions of which something else may be told than before. */
function* touched(company: Company, before: Company) {
  const { docs, items } = company
  for (const { date } of differences(before.docs, docs)) yield date
  const isRenamed = differences(before.items, items).some(({ id }) => {
    const [old, now] = [byId(before.items, id), byId(items, id)]
    return old?.name !== now?.name || old?.unit !== now?.unit
  })
  if (isRenamed) for (const { date } of docs) yield date
}

const soldIn = monthly(touched, (company, { from, to }): ReadonlyMap<string, Readonly<Sold>> => {
  const found = new Map<string, Sold>()
  for (const doc of datedIn(company.docs, from, to)) {
    const sign = (inTurnover(doc) && T[doc.type]?.sale) || 0
    const onThis = new Set<Sold>()
    for (const line of sign ? doc.lines : []) {
      const item = byId(company.items, line.itemId)
      const name = line.desc || item?.name || 'Other'
      const unit = item?.unit || line.unit || ''
      const sold = found.get(item?.id ?? name) ?? { itemId: item?.id, name, unit, qty: 0, value: 0, docs: 0 }
      sold.qty += sign * num(line.qty) * uomF(line)
      sold.value += sign * lineNet(company, doc, line)
      found.set(item?.id ?? name, sold)
      onThis.add(sold)
    }
    for (const sold of onThis) sold.docs++
  }
  return found
})

/** What was sold in a period, the largest value first. Credit notes take it back. */
export function soldItems(company: Company, period: Period): Sold[] {
  const found = new Map<string, Sold>()
  for (const month of soldIn(company, period))
    for (const [key, part] of month) {
      const sold = found.get(key)
      if (sold) {
        sold.docs += part.docs
        sold.qty += part.qty
        sold.value += part.value
      } else found.set(key, { ...part })
    }
  return [...found.values()].sort((a, b) => b.value - a.value)
}

/** What some documents sold to whom, the largest value first. */
export const soldTo = (company: Company, sales: readonly Doc[]) =>
  sumsBy(
    sales,
    ({ partyName }) => partyName || 'Walk-in customers',
    doc => salesValue(company, doc),
  )
