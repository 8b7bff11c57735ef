import type { Company } from '../../core/company'
import { derivedFrom } from '../../core/records/derived'
import { allBy, byId, grouped } from '../../core/records/records'
import { batchMoves, type StockAdjustment, stockSources, TINY } from '../../core/stock/stock'
import { isSale } from '../../core/trade/doctypes'
import { type Doc, live } from '../../core/trade/documents'
import { inOrder } from '../../core/values/values'
import { woAdj } from '../orders/materials'
import type { WorkOrder } from '../orders/orders'

/** Goods that belong together: two items may have a batch of one name. */
export interface Batch {
  itemId: string
  batch: string
}

/** Goods that a work order made, and what all of it took. */
export interface Made {
  order: WorkOrder
  entry: StockAdjustment
  parts: (Batch & { qty: number; from: Made[] })[]
}

/** Where goods went. */
export interface Went {
  /** Work orders that took some, with the batches that they made of it, and where those went. */
  orders: { order: WorkOrder; made: { batch: string; went: Went }[] }[]
  /** What names them, and what took some without saying so. */
  docs: Doc[]
}

/** Batches of batches are followed so far. */
const DEPTH = 8

const serialsOf = ({ serial }: StockAdjustment) => (serial ? serial.split(', ') : [])
const numbered = grouped((entry: StockAdjustment) => [...new Set([entry.batch, ...serialsOf(entry)])])
const named = grouped((doc: Doc) => doc.lines.map(({ batch }) => batch || ''))

/** The batches with a number, or those of pieces with it. */
export function batchesNamed({ stockAdj, docs, items }: Company, code: string): Batch[] {
  const found: Partial<Batch>[] = [
    ...numbered(stockAdj, code),
    ...named(docs, code).flatMap(({ lines }) => lines.filter(({ batch }) => batch === code)),
    ...allBy(items, 'openBatch', code).map(({ id }) => ({ itemId: id, batch: code })),
  ]
  const batches = new Map(found.map(({ itemId = '', batch = '' }) => [`${itemId} ${batch}`, { itemId, batch }]))
  return [...batches.values()].filter(({ batch }) => batch)
}

/** How much of each batch of an item went into each work order, less what came back. */
const issued = derivedFrom(stockSources, (company, itemId: string) => {
  const parts = new Map<string, Batch & { woId: string; qty: number }>()
  for (const { adjId, batch, qty } of batchMoves(company, itemId)) {
    const { woId, woOut } = byId(company.stockAdj, adjId) ?? {}
    if (!woId || woOut) continue
    const id = `${woId} ${batch}`
    parts.set(id, { itemId, batch, woId, qty: (parts.get(id)?.qty ?? 0) - qty })
  }
  return [...parts.values()].filter(({ qty }) => qty > TINY)
})

/** Which work orders made goods with a number, and of which batches. */
export function traceBack(company: Company, code: string, itemId?: string, depth = 0): Made[] {
  if (!code || depth > DEPTH) return []
  return numbered(company.stockAdj, code).flatMap(entry => {
    const order = byId(company.workOrders, entry.woId)
    if (!order || !entry.woOut || (itemId && entry.itemId !== itemId)) return []
    const parts = [...new Set(woAdj(company, order).map(({ itemId }) => itemId))]
      .flatMap(id => issued(company, id))
      .filter(({ woId }) => woId === order.id)
      .map(part => ({ ...part, from: traceBack(company, part.batch, part.itemId, depth + 1) }))
    return { order, entry, parts }
  })
}

/** Which work orders and customers got goods of a batch. */
export function traceFwd(company: Company, { itemId, batch }: Batch, depth = 0): Went {
  if (depth > DEPTH) return { orders: [], docs: [] }
  const orders = issued(company, itemId).flatMap(part => {
    const order = part.batch === batch && byId(company.workOrders, part.woId)
    if (!order) return []
    const made = woAdj(company, order).flatMap(({ woOut, itemId, batch }) =>
      woOut && batch ? { batch, went: traceFwd(company, { itemId, batch }, depth + 1) } : [],
    )
    return { order, made }
  })
  const docs = new Set([
    ...named(company.docs, batch).filter(({ lines }) =>
      lines.some(line => line.itemId === itemId && line.batch === batch),
    ),
    ...batchMoves(company, itemId).flatMap(move => (move.batch === batch && byId(company.docs, move.docId)) || []),
  ])
  return {
    orders,
    docs: [...docs].filter(doc => isSale(doc) && live(doc)).sort((one, other) => inOrder(one.date, other.date)),
  }
}
