import type { Company } from '../../core/company'
import { derived } from '../../core/records/derived'
import { allBy } from '../../core/records/records'
import type { Item } from '../../core/stock/items'
import { isPlaced, type OrderLine, openLines } from '../../core/stock/orders'
import { stockQty, stockSign } from '../../core/stock/stock'
import type { Doc } from '../../core/trade/documents'
import { num } from '../../core/values/values'
import { isOpenOrder, unshipped } from '../../inventory/ordering/available'
import { toQty } from '../../purchasing/arrived'
import { stockedParts } from '../bom/bom'
import { stillNeeded } from '../orders/materials'
import { openOrders, woLeft } from '../orders/orders'

/** What an open order takes out of stock some day, or brings into it. */
export interface OrderedQty {
  itemId: string
  /** In base units. */
  qty: number
  /** When it is due. */
  date: string
  /** What it is for. */
  why: string
}

const onLines = (company: Company, { due, date, number }: Doc, lines: readonly OrderLine[]): OrderedQty[] =>
  lines.flatMap(({ line: { itemId }, open }) =>
    itemId
      ? stockedParts(company, { itemId, qty: open }).map(part => ({
          itemId: part.itemId,
          qty: num(part.qty),
          date: due || date,
          why: `Order ${number}`,
        }))
      : [],
  )

/** What open sales orders and work orders still need. What a supplier sends straight to a customer is none of it. */
export const openDemand = derived((company: Company): readonly OrderedQty[] => [
  ...allBy(company.docs, 'type', 'SO')
    .filter(order => isOpenOrder(order) && !order.dropShip)
    .flatMap(order => onLines(company, order, unshipped(company, order.id))),
  ...openOrders(company).flatMap(order =>
    [...stillNeeded(company, order)].flatMap(([itemId, qty]) =>
      toQty(qty) > 0 ? { itemId, qty, date: order.due, why: order.number } : [],
    ),
  ),
])

/** Goods come into stock with their bill: what was only received is still on its way. */
const unbilled = openLines((company, doc) => doc.type === 'PB' && stockSign(company, doc) !== 0)

/** What suppliers were asked for and hasn't come into stock, and what work orders still make. */
export const openSupply = derived((company: Company): readonly OrderedQty[] => [
  ...allBy(company.docs, 'type', 'PO')
    .filter(order => isPlaced(order) && order.status !== 'closed' && !order.blanket && !order.dropShip)
    .flatMap(order => onLines(company, order, unbilled(company, order.id))),
  ...openOrders(company).map(order => ({
    itemId: order.itemId,
    qty: woLeft(order),
    date: order.due,
    why: order.number,
  })),
])

/** What is there of an item. Of what isn't kept in stock, that is only what was made for an order and hasn't left. */
export function onHand(company: Company, { id, track }: Item): number {
  const qty = stockQty(company, id)
  return track ? qty : Math.max(0, qty)
}

const lacking = derived((company: Company) => {
  const sums = new Map<string, number>()
  const add = (id: string, qty: number) => sums.set(id, (sums.get(id) ?? 0) + qty)
  for (const { itemId, qty } of openDemand(company)) add(itemId, qty)
  for (const { itemId, qty } of openSupply(company)) add(itemId, -qty)
  return sums
})

/** How much of an item all open orders lack, though nobody has ordered it. */
export const shortOf = (company: Company, item: Item) =>
  Math.max(0, toQty((lacking(company).get(item.id) ?? 0) - onHand(company, item)))
