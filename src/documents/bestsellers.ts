import type { Company } from '../core/company'
import { byId } from '../core/records'
import { uomF } from '../core/stock/items'
import { T } from '../core/trade/doctypes'
import { type Doc, lineCalc, rate } from '../core/trade/documents'
import { salesValue } from '../core/trade/turnover'
import { num, sumsBy } from '../core/values'

/** What was sold of something. */
export interface Sold {
  name: string
  /** In base units. */
  qty: number
  unit: string
  /** In the company's currency, without tax. */
  value: number
}

/** What some documents sold, by the text on their lines, the largest value first. Credit notes take it back. */
export function soldItems(company: Company, sales: readonly Doc[]): Sold[] {
  const found = new Map<string, Sold>()
  for (const doc of sales) {
    const sign = (T[doc.type]?.sale ?? 0) * rate(company, doc)
    for (const line of doc.lines) {
      const name = line.desc || byId(company.items, line.itemId)?.name || 'Other'
      const unit = byId(company.items, line.itemId)?.unit || line.unit || ''
      const sold = found.get(name) ?? { name, qty: 0, unit, value: 0 }
      sold.qty += Math.sign(sign) * num(line.qty) * uomF(line)
      sold.value += sign * lineCalc(line, doc.taxInc).net
      found.set(name, sold)
    }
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
