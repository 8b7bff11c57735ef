import { demand, Refusal } from '../../core/access/access'
import { audit } from '../../core/audit'
import type { Company } from '../../core/company'
import { moneyRound } from '../../core/money/money'
import { put, whole } from '../../core/records/records'
import type { Item } from '../../core/stock/items'
import { type Figure, num } from '../../core/values/values'
import { priceDec } from '../../documents/prices'
import { finishItem } from './items'

/** How prices of many items change at once. */
export interface PriceChange {
  /** Empty for all items. */
  category: string
  field: 'price' | 'cost'
  /** Percent; below zero they go down. */
  by: Figure
  /** What they are rounded to. */
  step: Figure
}

export const ofCategory = ({ items }: Company, chosen: string) =>
  items.filter(({ category }) => !chosen || category === chosen)

/** A changed price in whole steps. What costs something never becomes free by rounding. */
function changedPrice(company: Company, price: number, { by, step }: PriceChange): number {
  const changed = price * (1 + num(by) / 100)
  const decimals = priceDec(company)
  const whole = num(step) * moneyRound(changed / num(step), 0)
  return moneyRound(whole, decimals) || moneyRound(changed, decimals) || changed
}

/** The items that get another price. Closed months keep what they cost then. */
export const repriced = (company: Company, change: PriceChange): Item[] =>
  ofCategory(company, change.category).flatMap(item => {
    const price = num(item[change.field])
    const next = changedPrice(company, price, change)
    if (next === price) return []
    const changed = { ...item, [change.field]: next }
    finishItem(company, changed)
    return changed
  })

/** Answers how many items it was about. */
export function changePrices(company: Company, change: PriceChange): number {
  const { category, field, by } = change
  demand({ edit: 'items', right: field === 'cost' ? 'cost' : undefined })
  if (!num(by)) throw new Refusal('Enter a %', { field: 'by' })
  if (num(by) <= -100) throw new Refusal('Nothing would be left of the prices', { field: 'by' })
  whole(company, () => {
    put(company, 'items', repriced(company, change))
    audit(company, 'Bulk price', `${num(by)}%`)
  })
  return ofCategory(company, category).length
}
