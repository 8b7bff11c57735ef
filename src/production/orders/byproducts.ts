import type { Company } from '../../core/company'
import { inCoins } from '../../core/money/money'
import { byId, put } from '../../core/records/records'
import { num } from '../../core/values/values'
import { toQty } from '../../purchasing/arrived'
import { byOf } from '../bom/byproducts'
import { entryOf } from './materials'
import type { Lot, WorkOrder } from './orders'

/** What comes out beside the goods of an order. Older ones leave it to their item. */
export const byProductsOf = ({ items }: Company, { by, itemId }: WorkOrder) =>
  by?.length ? by : byOf(byId(items, itemId))

/** Puts what came out beside the goods of a lot into stock. They cost that much less. */
export function storeByProducts(company: Company, order: WorkOrder, lot: Lot) {
  const { good, unit, date } = lot
  const found = byProductsOf(company, order).flatMap(({ itemId, qty, share }) => {
    const count = toQty(num(qty) * good)
    return count > 0 ? { itemId, qty: count, value: inCoins(company, (unit * good * num(share)) / 100) } : []
  })
  if (!found.length) return
  const reason = `By-product of ${order.number}`
  put(
    company,
    'stockAdj',
    found.map(({ itemId, qty, value }) =>
      entryOf(order, date, { itemId, qty, cost: value / qty, conv: 0, woOut: 1, reason }),
    ),
  )
  lot.by = found
  lot.unit = Math.max(0, unit - found.reduce((sum, { value }) => sum + value, 0) / good)
}
