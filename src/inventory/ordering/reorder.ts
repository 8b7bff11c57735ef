import type { Company } from '../../core/company'
import { derived } from '../../core/records/derived'
import { allBy, byId } from '../../core/records/records'
import { orderQty } from '../../core/stock/costing'
import type { Item } from '../../core/stock/items'
import { isPlaced, madeFor } from '../../core/stock/orders'
import { stockQty } from '../../core/stock/stock'
import type { Doc } from '../../core/trade/documents'
import { today } from '../../core/values/dates'
import { groupBy, num } from '../../core/values/values'
import { addItems } from '../../documents/changes/adding'
import { makeDocument } from '../../documents/making'
import { partySnap } from '../../documents/parties'

/** The items that are down to their re-order level today. */
export const lowToday = (company: Company): Item[] =>
  company.items.filter(
    ({ id, track, reorder }) => track && num(reorder) > 0 && stockQty(company, id, today()) <= num(reorder),
  )

/** The items that an open purchase order has already, also one that waits for approval. */
export const onOrder = derived((company: Company): ReadonlySet<string | undefined> => {
  const open = allBy(company.docs, 'type', 'PO').filter(
    order => isPlaced(order) && order.status !== 'closed' && !madeFor(company, order, () => true).length,
  )
  return new Set(open.flatMap(({ lines }) => lines.map(({ itemId }) => itemId)))
})

/** The items that have to be ordered, by their usual supplier; under '' those without one. An open order has them already. */
export const toOrder = (company: Company): ReadonlyMap<string, readonly Item[]> =>
  groupBy(
    lowToday(company).filter(({ id }) => !onOrder(company).has(id)),
    ({ supplierId }) => byId(company.suppliers, supplierId)?.id ?? '',
  )

/** A purchase order for some items, in their base units. Without a supplier, the user chooses one. */
export function orderFrom(company: Company, supplierId: string, wanted: ReadonlyMap<string, number>): Doc {
  const supplier = byId(company.suppliers, supplierId)
  const order = makeDocument(company, 'PO', supplier && partySnap(today(), supplier))
  addItems(company, order, wanted)
  return order
}

/** How many to order of an item that has run low. */
export const wantedOf = (company: Company, item: Item) =>
  Math.max(1, Number(orderQty(item, stockQty(company, item.id, today())).toFixed(2)))

/** The same for what a supplier usually sends and has run low. */
export function makeOrder(company: Company, supplierId: string): Doc {
  return orderFrom(
    company,
    supplierId,
    new Map((toOrder(company).get(supplierId) ?? []).map(item => [item.id, wantedOf(company, item)])),
  )
}
