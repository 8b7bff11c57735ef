import type { Company } from '../core/company'
import { byId } from '../core/records/records'
import { uomF } from '../core/stock/items'
import { T } from '../core/trade/doctypes'
import type { Doc } from '../core/trade/documents'
import { lineNet } from '../core/trade/figures'
import { salesValue } from '../core/trade/turnover'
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

/** What some documents sold, the largest value first. Credit notes take it back. */
export function soldItems(company: Company, sales: readonly Doc[]): Sold[] {
  const found = new Map<string, Sold>()
  for (const doc of sales) {
    const sign = T[doc.type]?.sale ?? 0
    const onThis = new Set<Sold>()
    for (const line of doc.lines) {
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
  return [...found.values()].sort((a, b) => b.value - a.value)
}

/** What some documents sold to whom, the largest value first. */
export const soldTo = (company: Company, sales: readonly Doc[]) =>
  sumsBy(
    sales,
    ({ partyName }) => partyName || 'Walk-in customers',
    doc => salesValue(company, doc),
  )
