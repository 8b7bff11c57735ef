import { demand, Refusal } from '../../core/access/access'
import { audit } from '../../core/audit'
import type { Company } from '../../core/company'
import { inCoins } from '../../core/money/money'
import { byId, whole } from '../../core/records/records'
import { isPlaced } from '../../core/stock/orders'
import type { Doc } from '../../core/trade/documents'
import { today } from '../../core/values/dates'
import { type Figure, gid, num } from '../../core/values/values'
import { opsDoc } from '../../documents/once'
import { BUYING, toOrder } from '../../purchasing/buying'
import { changeOrder, itemName, type Lot, openOrder, type WorkOrder } from '../orders/orders'

/** A supplier who makes the goods of an order, with our materials. */
export interface Subcontract {
  supplierId: string
  /** What he gets for each good one: in the company's currency, without tax. */
  price: number
  /** The last purchase order that he got for it. */
  poId: string
}

declare module '../orders/orders' {
  interface WorkOrder {
    sub?: Subcontract
  }
  interface Lot {
    /** What a subcontractor gets for it: a part of `conv`. */
    sub?: number
  }
}
declare module '../../core/trade/documents' {
  interface Doc {
    /** The work order whose goods a supplier makes. */
    woId?: string
  }
}

/** Gives an order to a subcontractor, and him a purchase order for his work. Those that he got before stay as they are. */
export function woSub(company: Company, id: string, supplierId: string, given: Figure): Doc {
  demand(BUYING)
  const { number, itemId, qty, due } = openOrder(company, id)
  const supplier = byId(company.suppliers, supplierId)
  const price = num(given)
  if (!supplier || !(price > 0))
    throw new Refusal('Choose the subcontractor and the price', { field: supplier ? 'price' : 'supplierId' })
  const desc = `Subcontract work: ${itemName(company, itemId)} (${number})`
  return whole(company, () => {
    const order = opsDoc(company, 'PO', `wo${gid()}`, {
      partyId: supplierId,
      date: today(),
      due,
      woId: id,
      lines: toOrder(company, [{ itemId: '', desc, qty, price }], today()),
      notes: `For work order ${number}`,
    }) as Doc
    changeOrder(company, id, { sub: { supplierId, price, poId: order.id } })
    audit(company, 'Subcontract', `${number} → ${supplier.name}`)
    return order
  })
}

/** Who makes the goods of an order for us. Nobody does once his purchase order was cancelled, rejected or deleted. */
export function subOf({ docs }: Company, { sub }: WorkOrder): Subcontract | undefined {
  const order = byId(docs, sub?.poId)
  return order && isPlaced(order) ? sub : undefined
}

/** Adds what a subcontractor gets for a lot. It stays as it is when another price is agreed for the next one. */
export function addService(company: Company, order: WorkOrder, lot: Lot) {
  const sub = subOf(company, order)
  if (!sub) return
  lot.sub = inCoins(company, lot.good * sub.price)
  lot.conv += lot.sub
  lot.unit += lot.sub / lot.good
}
