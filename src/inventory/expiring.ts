import { derivedFrom } from '../core/records/derived'
import type { Item } from '../core/stock/items'
import { type BatchBalance, batchList, TINY } from '../core/stock/stock'
import { addDays } from '../core/values/dates'
import { inOrder } from '../core/values/values'

export interface ExpiringBatch extends BatchBalance {
  item: Item
}

/** Batches that expire within 60 days or already have, as far as some is left of them. The first to expire comes first. */
export const expiring = derivedFrom(
  ({ items, docs, stockAdj }) => [items, docs, stockAdj],
  (company, day: string): readonly ExpiringBatch[] => {
    const last = addDays(day, 60)
    return company.items
      .filter(({ batchTrack }) => batchTrack)
      .flatMap(item => batchList(company, item.id).map(batch => ({ ...batch, item })))
      .filter(({ exp, qty }) => exp && exp <= last && qty > TINY)
      .sort((a, b) => inOrder(a.exp, b.exp))
  },
)
