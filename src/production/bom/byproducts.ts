import { Refusal } from '../../core/access/access'
import type { Company } from '../../core/company'
import { byId } from '../../core/records/records'
import type { Item } from '../../core/stock/items'
import { type Figure, num } from '../../core/values/values'

/** What comes out beside an item that is made: sawdust, offcuts. */
export interface ByProduct {
  itemId: string
  /** For each good one that is made. */
  qty: Figure
  /** Percent of the value of what was made that it takes over. */
  share: Figure
}

declare module '../../core/stock/items' {
  interface Item {
    byProducts?: readonly ByProduct[]
  }
}

export const byOf = (item: Item | undefined): readonly ByProduct[] => item?.byProducts ?? []

/** By-products as somebody filled them in. Together they take no more than the whole cost. */
export function readBy(company: Company, { id }: Item, given: readonly ByProduct[]): ByProduct[] {
  const by = given
    .filter(({ itemId, qty }) => itemId && num(qty) > 0)
    .map(({ itemId, qty, share }) => ({ itemId, qty, share: Math.min(90, Math.max(0, num(share))) }))
  for (const { itemId } of by) {
    const item = byId(company.items, itemId)
    if (itemId === id) throw new Refusal('An item cannot be its own by-product')
    if (!item?.track) throw new Refusal(`${item?.name ?? 'A by-product'} isn’t kept in stock, so it can’t be put there`)
  }
  const all = by.reduce((sum, { share }) => sum + share, 0)
  if (all > 100) throw new Refusal(`By-products can’t take ${all}% of the cost`)
  return by
}
