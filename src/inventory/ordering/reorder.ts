import type { Company } from '../../core/company'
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

/** The items that have to be ordered, by their usual supplier; under '' those without one. An open order has them already. */
export function toOrder(company: Company): ReadonlyMap<string, readonly Item[]> {
  const open = allBy(company.docs, 'type', 'PO').filter(
    order => isPlaced(order) && !madeFor(company, order, () => true).length,
  )
  const ordered = new Set(open.flatMap(({ lines }) => lines.map(({ itemId }) => itemId)))
  return groupBy(
    lowToday(company).filter(({ id }) => !ordered.has(id)),
    ({ supplierId }) => byId(company.suppliers, supplierId)?.id ?? '',
  )
}

/** A purchase order for some items, in their base units. Without a supplier, the user chooses one. */
export function orderFrom(company: Company, supplierId: string, wanted: ReadonlyMap<string, number>): Doc {
  const supplier = byId(company.suppliers, supplierId)
  const order = makeDocument(company, 'PO', supplier && partySnap(today(), supplier))
  addItems(company, order, wanted)
  return order
}

/** The same for what a supplier usually sends and has run low. */
export function makeOrder(company: Company, supplierId: string): Doc {
  const wanted = (item: Item) => Math.max(1, Number(orderQty(item, stockQty(company, item.id, today())).toFixed(2)))
  return orderFrom(
    company,
    supplierId,
    new Map((toOrder(company).get(supplierId) ?? []).map(item => [item.id, wanted(item)])),
  )
}
