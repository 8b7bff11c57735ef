import { Refusal } from '../../core/access/access'
import { audit } from '../../core/audit'
import type { Company } from '../../core/company'
import { derived } from '../../core/records/derived'
import { allBy, byId, whole } from '../../core/records/records'
import { avgCost } from '../../core/stock/costing'
import { type Item, kitOf } from '../../core/stock/items'
import { TINY } from '../../core/stock/stock'
import type { Doc } from '../../core/trade/documents'
import { addDays, today } from '../../core/values/dates'
import { groupBy, num } from '../../core/values/values'
import { itemPrice } from '../../documents/prices'
import { storeDocument } from '../../documents/storing'
import { isMade } from '../../inventory/items/parts'
import { orderFrom } from '../../inventory/ordering/reorder'
import { toQty } from '../../purchasing/arrived'
import { lotOf, lowLevel, materialsOf, needsOf } from '../bom/bom'
import { stillNeeded } from '../orders/materials'
import { isOpen, openOrder, type WorkOrder, woLeft, woMake } from '../orders/orders'
import { onHand, openDemand, openSupply, shortOf } from './demand'

/** Something to make or to buy now. */
export interface MrpRow {
  /** Of the item. */
  id: string
  item: Item
  /** 0 for what nothing else is made of. */
  lvl: number
  /** All that is needed of it, also for what is planned here. */
  gross: number
  onHand: number
  /** What orders bring. */
  supply: number
  net: number
  act: 'make' | 'buy'
  why: string[]
  /** Its usual supplier, where there is one. */
  supplierId: string
}

/** What to make and to buy for all that is needed. Items come before their parts, which are needed for them. */
export const mrp = derived((company: Company): readonly MrpRow[] => {
  const needed = new Map<string, { gross: number; why: Set<string> }>()
  const need = (itemId: string, qty: number, why: string) => {
    const { gross, why: others } = needed.get(itemId) ?? { gross: 0, why: new Set() }
    needed.set(itemId, { gross: gross + qty, why: others.add(why) })
  }
  for (const { itemId, qty, why } of openDemand(company)) need(itemId, qty, why)

  const coming = new Map<string, number>()
  for (const { itemId, qty } of openSupply(company)) coming.set(itemId, (coming.get(itemId) ?? 0) + qty)

  const levels = lowLevel(company)
  const levelOf = ({ id }: Item) => levels.get(id) ?? 0
  const planned = company.items.filter(item => (item.track && !kitOf(item)) || isMade(item))
  const rows: MrpRow[] = []
  for (const item of planned.sort((one, other) => levelOf(one) - levelOf(other))) {
    const { id, reorder } = item
    const { gross, why } = needed.get(id) ?? { gross: 0, why: new Set<string>() }
    const [there, supply] = [onHand(company, item), coming.get(id) ?? 0]
    const missing = toQty(Math.max(0, num(reorder)) - (there + supply - gross))
    if (missing <= 0) continue
    if (num(reorder) > 0) why.add('Below reorder level')
    const lot = lotOf(item)
    const net = isMade(item) ? toQty(Math.ceil(missing / lot - TINY) * lot) : missing
    if (isMade(item))
      for (const [part, qty] of needsOf(materialsOf(company, item), net)) need(part, qty, `Planned ${item.name}`)
    rows.push({
      ...{ id, item, lvl: levelOf(item), gross, onHand: there, supply, net },
      act: isMade(item) ? 'make' : 'buy',
      why: [...why],
      supplierId: byId(company.suppliers, item.supplierId)?.id ?? '',
    })
  }
  return rows
})

/** Makes work orders for what is to be made of some items. Answers how many. */
export function mrpMake(company: Company, itemIds: readonly string[]): number {
  const rows = mrp(company).filter(({ id, act }) => act === 'make' && itemIds.includes(id))
  if (!rows.length) throw new Refusal('Tick the items to make')
  whole(company, () => {
    for (const { id, net, why } of rows)
      woMake(company, id, net, addDays(today(), 7), { note: `From planning: ${why.join(', ')}` })
    audit(company, 'Work orders from planning', `${rows.length} made`)
  })
  return rows.length
}

/** Makes orders for the parts of one that are made here, too, and that nobody has ordered. Answers them. */
export function woExplode(company: Company, id: string): WorkOrder[] {
  const order = openOrder(company, id)
  const ordered = allBy(company.workOrders, 'parent', id).filter(isOpen)
  const missing = [...stillNeeded(company, order)].flatMap(([itemId, need]) => {
    const item = byId(company.items, itemId)
    if (!isMade(item)) return []
    const coming = ordered.reduce((sum, child) => sum + (child.itemId === itemId ? woLeft(child) : 0), 0)
    return { itemId, qty: Math.min(toQty(need - coming), shortOf(company, item)) }
  })
  return whole(company, () =>
    missing.flatMap(({ itemId, qty }) =>
      qty > 0 ? woMake(company, itemId, qty, addDays(order.due, -1), { wh: order.wh, parent: id }) : [],
    ),
  )
}

/** A purchase order for what is missing. Without a known cost, the usual one is proposed as its price. */
export function orderMissing(company: Company, supplierId: string, rows: readonly MrpRow[]): Doc {
  const order = orderFrom(company, supplierId, new Map(rows.map(({ id, net }) => [id, net])))
  for (const line of order.lines) {
    const item = byId(company.items, line.itemId)
    if (item && !num(item.cost))
      line.price = itemPrice(company, order, { ...item, cost: avgCost(company, item.id) }, num(line.qty), line.tax)
  }
  return { ...order, notes: 'From production planning' }
}

/**
 * Stores a purchase order for each supplier of what is to be bought of some items. Answers how many, and what has no usual
 * supplier.
 */
export function mrpBuy(company: Company, itemIds: readonly string[]): { made: number; left: readonly MrpRow[] } {
  const rows = mrp(company).filter(({ id, act }) => act === 'buy' && itemIds.includes(id))
  if (!rows.length) throw new Refusal('Tick the items to buy')
  const bySupplier = groupBy(rows, ({ supplierId }) => supplierId)
  const left = bySupplier.get('') ?? []
  bySupplier.delete('')
  if (bySupplier.size)
    whole(company, () => {
      for (const [supplierId, wanted] of bySupplier) storeDocument(company, orderMissing(company, supplierId, wanted))
      audit(company, 'Purchase orders from planning', `${bySupplier.size} made`)
    })
  return { made: bySupplier.size, left }
}
