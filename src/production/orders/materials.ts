import { Refusal } from '../../core/access/access'
import { demandOpen } from '../../core/access/lock'
import { audit } from '../../core/audit'
import type { Company } from '../../core/company'
import { qfmt } from '../../core/money/money'
import { allBy, byId, put, whole } from '../../core/records/records'
import { F } from '../../core/settings/features'
import { adjustedValue } from '../../core/stock/costing'
import { ADJUSTMENTS, batchList, type StockAdjustment, stockQty, TINY } from '../../core/stock/stock'
import { today } from '../../core/values/dates'
import { gid, num } from '../../core/values/values'
import { toQty } from '../../purchasing/arrived'
import { needsOf } from '../bom/bom'
import { changeOrder, itemName, openOrder, type WorkOrder } from './orders'

declare module '../../core/stock/stock' {
  interface StockAdjustment {
    /** The work order that it belongs to. */
    woId?: string
    /** Goods that the order made, or materials that came back from it. All others were issued to it. */
    woOut?: 1
    woRet?: 1
    /** The time that went into finished goods. */
    conv?: number
    /** Serial numbers, parted by commas. */
    serial?: string
  }
}

ADJUSTMENTS.wo = { name: 'Production', value: 'own', priced: true }

/** What moved in stock for an order. */
export const woAdj = ({ stockAdj }: Company, { id }: Pick<WorkOrder, 'id'>) => allBy(stockAdj, 'woId', id)

/** What every entry of an order says. */
export const entryOf = (
  { id, number, wh }: WorkOrder,
  date: string,
  entry: Pick<StockAdjustment, 'itemId' | 'qty' | 'reason'> & Partial<StockAdjustment>,
): StockAdjustment => ({ id: `sa${gid()}`, date, wh, kind: 'wo', woId: id, ref: number, ...entry })

/** How much of each material the whole order needs. */
export const woNeeds = ({ bom, qty }: WorkOrder) => needsOf(bom, qty)

/** How much of each material was issued, less what came back. */
export function woIssued(company: Company, order: WorkOrder): Map<string, number> {
  const issued = new Map<string, number>()
  for (const { itemId, qty, woOut } of woAdj(company, order))
    if (!woOut) issued.set(itemId, (issued.get(itemId) ?? 0) - num(qty))
  return issued
}

/** Goods with what they are worth. */
export interface Amount {
  qty: number
  value: number
}

/** What lies in an order of each material: it was issued, and no lot has used it. */
export function inWork(company: Company, order: WorkOrder): Map<string, Amount> {
  const left = new Map<string, Amount>()
  const add = (id: string, qty: number, value: number) => {
    const known = left.get(id) ?? { qty: 0, value: 0 }
    left.set(id, { qty: known.qty + qty, value: known.value + value })
  }
  for (const entry of woAdj(company, order))
    if (!entry.woOut) add(entry.itemId, -num(entry.qty), -adjustedValue(company, entry))
  for (const { use, worth } of order.outputs)
    for (const [id, qty] of Object.entries(use)) {
      const { qty: all, value } = left.get(id) ?? { qty: 0, value: 0 }
      // Lots of older files don't say what their materials were worth.
      add(id, -qty, -(worth?.[id] ?? (all && (value * qty) / all)))
    }
  return left
}

/** What can be taken of an item on a day: it has to be there then, and still now. */
export function available(company: Company, itemId: string, date: string, wh: string): number {
  const place = F(company, 'wh') ? wh : undefined
  return Math.min(stockQty(company, itemId, date, place), stockQty(company, itemId, undefined, place))
}

/** What is there of each batch, in the order in which they are used up. */
function batchesOn(company: Company, itemId: string, date: string, given: string) {
  const wh = F(company, 'wh') ? given : ''
  const then = new Map(batchList(company, itemId, wh, date).map(({ batch, qty }) => [batch, qty]))
  return batchList(company, itemId, wh).map(({ batch, qty }) => ({ batch, qty: Math.min(qty, then.get(batch) ?? 0) }))
}

/** Takes materials out of stock for an order. Where one is missing, none is taken. */
export function takeMaterials(company: Company, order: WorkOrder, date: string, wanted: ReadonlyMap<string, number>) {
  demandOpen(company, date)
  const plan = [...wanted].map(([id, qty]) => [id, toQty(qty)] as const).filter(([, qty]) => qty > 0)
  const missing = plan.flatMap(([id, qty]) => {
    const there = available(company, id, date, order.wh)
    return byId(company.items, id)?.track && there < qty - TINY
      ? `${itemName(company, id)} (need ${qfmt(company, qty)}, have ${qfmt(company, there)})`
      : []
  })
  if (missing.length) throw new Refusal(`Not enough stock: ${missing.join(', ')}`)
  const entries = plan.flatMap(([itemId, qty]) => {
    const taken: StockAdjustment[] = []
    let left = qty
    const take = (part: number, batch: string) => {
      if (part <= TINY) return
      left -= part
      taken.push(entryOf(order, date, { itemId, qty: -toQty(part), batch, reason: `Issued to ${order.number}` }))
    }
    for (const { batch, qty } of F(company, 'batch') ? batchesOn(company, itemId, date, order.wh) : [])
      take(Math.min(left, qty), batch)
    take(left, '')
    return taken
  })
  put(company, 'stockAdj', entries)
  return entries.length
}

/** The day on which an order ends: not before something moved for it. */
export const lastDay = (company: Company, order: WorkOrder, given: string) =>
  [given, ...woAdj(company, order).map(({ date }) => date)].sort().at(-1) ?? given

/** How much of each material is still to be issued, for all of the order or a part of it. */
export function stillNeeded(company: Company, order: WorkOrder, share = 1): Map<string, number> {
  const issued = woIssued(company, order)
  return new Map([...woNeeds(order)].map(([id, need]) => [id, need * share - (issued.get(id) ?? 0)]))
}

/** How much of what an order needs was issued, from 0 to 1; nothing where it needs nothing. */
export function issuedShare(company: Company, order: WorkOrder): number | undefined {
  const issued = woIssued(company, order)
  let [all, done] = [0, 0]
  for (const [id, need] of woNeeds(order)) {
    all += need
    done += Math.min(need, issued.get(id) ?? 0)
  }
  return all ? done / all : undefined
}

/** Issues what an order still needs. Answers whether there was anything. */
export function woIssue(company: Company, id: string, given: string): boolean {
  const order = openOrder(company, id)
  const date = given || today()
  return whole(company, () => {
    const count = takeMaterials(company, order, date, stillNeeded(company, order))
    if (!count) return false
    changeOrder(company, id, { status: 'progress', started: order.started ?? date })
    audit(company, 'Materials issued', order.number)
    return true
  })
}
