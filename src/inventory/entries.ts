import { Refusal } from '../core/access/access'
import { audit } from '../core/audit'
import type { Company } from '../core/company'
import { storeEdited } from '../core/kinds/fields'
import { addRecords } from '../core/kinds/newrecords'
import { qfmt } from '../core/money/money'
import { allBy, byId, put, remove, whole } from '../core/records/records'
import { F } from '../core/settings/features'
import { avgCost, costToTake } from '../core/stock/costing'
import type { Item, ItemPart } from '../core/stock/items'
import { batchList, kindOfEntry, type StockAdjustment, stockByWarehouse, stockQty, TINY } from '../core/stock/stock'
import { FIRST_WAREHOUSE, whName } from '../core/stock/warehouses'
import { today } from '../core/values/dates'
import { type Figure, gid, num } from '../core/values/values'

export const REASONS = [
  'Stock received (no bill)',
  'Damaged / expired',
  'Lost / stolen',
  'Used in office',
  'Free sample',
  'Count correction',
  'Opening stock',
  'Returned by customer',
  'Other',
] as const

/** Whether a reason is one of ours, and nobody wrote it. */
export const isUsual = (reason = '') =>
  (REASONS as readonly string[]).includes(reason) || /^Assembled$|^(To|From) /.test(reason)

/** Refuses an item that has no stock to change. */
function demandTracked({ items }: Company, itemId: string) {
  const item = byId(items, itemId)
  if (!item) throw new Refusal('Choose an item', { field: 'itemId' })
  if (!item.track) throw new Refusal(`${item.name} isn’t kept in stock`)
}

/** What somebody says of goods that came or went without a document. */
export interface Correction {
  itemId: string
  /** Adds the quantity, takes it out, or says how much is there. */
  way: 'in' | 'out' | 'count'
  qty: Figure
  date: string
  reason: string
  /** Of one unit that comes in. */
  cost: Figure
  wh: string
  batch: string
  exp: string
}

/** What was counted is compared with what should be there at the end of that day: in its godown, and of its batch. */
export function expected(company: Company, { itemId, date, wh, batch }: Correction): number {
  const [day, name] = [date || today(), batch.trim()]
  const place = F(company, 'wh') ? wh : ''
  return name ? batchQty(company, itemId, name, place, day) : stockQty(company, itemId, day, place)
}

const batchQty = (company: Company, itemId: string, batch: string, wh: string, upto?: string) =>
  batchList(company, itemId, wh, upto).find(held => held.batch === batch)?.qty ?? 0

/** More of a batch than is in a godown can't leave it: neither on that day nor altogether. */
export function demandBatch(
  company: Company,
  { itemId, batch = '', wh = FIRST_WAREHOUSE, date }: StockAdjustment,
  more: number,
) {
  if (!batch || more <= 0) return
  const left = Math.min(batchQty(company, itemId, batch, wh), batchQty(company, itemId, batch, wh, date))
  if (more > left + TINY)
    throw new Refusal(`Only ${qfmt(company, Math.max(left, 0))} left of batch ${batch} in ${whName(company, wh)}`)
}

export function adjustStock(company: Company, correction: Correction): string | undefined {
  const { itemId, way, reason, cost, wh, exp } = correction
  demandTracked(company, itemId)
  const date = correction.date || today()
  const given = num(correction.qty)
  const change = way === 'in' ? given : way === 'out' ? -given : given - expected(company, correction)
  // 0.3 less 0.1 is 0.2, and not 0.19999999999999998.
  const qty = Number(change.toFixed(9))
  if (!qty) throw new Refusal('No change to save', { field: 'qty' })
  const batch = correction.batch.trim()
  const entry = {
    id: `sa${gid()}`,
    date,
    itemId,
    qty,
    reason,
    cost: qty > 0 ? cost : 0,
    wh: wh || FIRST_WAREHOUSE,
    batch,
    exp,
  }
  return whole(company, () => {
    audit(company, 'Stock adjusted', qty)
    return addRecords(company, { stockAdj: [entry] })
  })
}

/**
 * Goods that leave without a document: an entry for each godown that has some. Refuses to take what wasn't there on that
 * day, or isn't now.
 */
export function takeOut(
  company: Company,
  qty: number,
  entry: Omit<StockAdjustment, 'id' | 'qty' | 'wh'>,
): StockAdjustment[] {
  const { itemId, date } = entry
  if (qty > Math.min(stockQty(company, itemId), stockQty(company, itemId, date)) + TINY)
    throw new Refusal(`Not enough ${byId(company.items, itemId)?.name} in stock`, { field: 'qty' })
  let left = qty
  return [...stockByWarehouse(company, itemId)].flatMap(([wh, there]) => {
    const part = Math.min(left, there)
    if (part <= TINY) return []
    left -= part
    return { ...entry, id: `sa${gid()}`, qty: -part, wh }
  })
}

/** Shared by all entries of one transfer or one assembly, and by no others: they are changed and deleted together. */
function newRef(company: Company, prefix: string): string {
  const ref = `${prefix}-${gid().slice(0, 5).toUpperCase()}`
  return allBy(company.stockAdj, 'ref', ref).length ? newRef(company, prefix) : ref
}

export interface StockTransfer {
  itemId: string
  qty: Figure
  from: string
  to: string
  date: string
  batch: string
  note: string
}

export function transferStock(company: Company, { itemId, from, to, note, ...given }: StockTransfer) {
  const qty = num(given.qty)
  demandTracked(company, itemId)
  if (from === to || !(qty > 0))
    throw new Refusal('Pick two different godowns and a quantity', { field: from === to ? 'to' : 'qty' })
  const date = given.date || today()
  const batch = given.batch.trim()
  const shared = {
    date,
    itemId,
    kind: 'transfer',
    ref: newRef(company, 'TRF'),
    cost: avgCost(company, itemId),
    batch,
    exp: batchList(company, itemId).find(held => held.batch === batch)?.exp ?? '',
  }
  const reason = [`To ${whName(company, to)}`, note.trim()].filter(Boolean).join(' · ')
  const sent = { ...shared, id: `sa${gid()}`, qty: -qty, wh: from, reason }
  const got = { ...shared, id: `sa${gid()}`, qty, wh: to, reason: `From ${whName(company, from)}` }
  demandBatch(company, sent, qty)
  whole(company, () => {
    put(company, 'stockAdj', [sent, got])
    audit(company, 'Godown transfer', shared.ref)
  })
}

/** The items that are assembled from others and kept in stock themselves. */
export const assembled = ({ items }: Company): Item[] => items.filter(({ bom, track }) => track && bom?.length)

/** What an assembly takes of a part. */
export interface Needed {
  part: ItemPart
  item?: Item
  qty: number
  /** What is there of it: in the godown where there are several. */
  left: number
  /** What all of it costs on that day. */
  cost: number
}

export interface Assembly {
  itemId: string
  qty: Figure
  wh: string
  date: string
}

export function needed(company: Company, { itemId, wh, ...given }: Assembly): Needed[] {
  const date = given.date || today()
  return (byId(company.items, itemId)?.bom ?? []).map(part => {
    const item = byId(company.items, part.itemId)
    const qty = num(part.qty) * num(given.qty)
    return {
      part,
      item,
      qty,
      left: stockQty(company, part.itemId, undefined, F(company, 'wh') ? wh : undefined),
      cost: item?.track ? qty * costToTake(company, item.id, qty, date) : 0,
    }
  })
}

export function assemble(company: Company, assembly: Assembly) {
  const { itemId, wh } = assembly
  const kit = byId(company.items, itemId)
  const count = num(assembly.qty)
  if (!kit || !(count > 0)) throw new Refusal('Enter how many to assemble', { field: 'qty' })
  const date = assembly.date || today()
  const parts = needed(company, assembly).filter(({ item, qty }) => item?.track && qty)
  const shared = { date, kind: 'bom', ref: newRef(company, 'BOM'), wh: wh || FIRST_WAREHOUSE, batch: '', exp: '' }
  const used = parts.map(
    ({ part, qty, cost }): StockAdjustment => ({
      ...shared,
      id: `sa${gid()}`,
      itemId: part.itemId,
      qty: -qty,
      reason: `Used in ${kit.name}`,
      cost: cost / qty,
    }),
  )
  // Not rounded: what the parts were worth is what the kits are worth.
  const cost = parts.reduce((sum, part) => sum + part.cost, 0) / count
  whole(company, () => {
    put(company, 'stockAdj', [...used, { ...shared, id: `sa${gid()}`, itemId, qty: count, reason: 'Assembled', cost }])
    audit(company, 'Assembled', `${kit.name} × ${count}`)
  })
}

/** Whether an entry is one side of a transfer, or a part of an assembly. */
export const isGrouped = (entry: StockAdjustment) => Boolean(entry.ref && kindOfEntry(entry).grouped)

/** Whether it is one side of a transfer: the same quantity leaves and arrives. */
export const isMoved = (entry: StockAdjustment) => isGrouped(entry) && kindOfEntry(entry).value === 'moves'

/** An entry with all that belong to it. */
const groupOf = ({ stockAdj }: Company, entry: StockAdjustment): StockAdjustment[] =>
  isGrouped(entry) ? allBy(stockAdj, 'ref', entry.ref) : [entry]

/** Whether it follows from something else, such as a work order: only that changes it. */
export const isOwned = (entry: StockAdjustment) => kindOfEntry(entry).value === 'own'

export function demandFree(entry: StockAdjustment) {
  if (isOwned(entry)) throw new Refusal(`This belongs to ${entry.ref}: change it there`)
}

export function deleteEntry(company: Company, id: string) {
  const entry = byId(company.stockAdj, id)
  if (!entry) return
  demandFree(entry)
  const entries = groupOf(company, entry)
  whole(company, () => {
    remove(
      company,
      'stockAdj',
      entries.map(({ id }) => id),
    )
    audit(company, 'Stock entry deleted', entry.ref || byId(company.items, entry.itemId)?.name)
  })
}

/** Corrects a saved entry. What belongs to it moves to the same day; of a transfer, the same quantity leaves and arrives. */
export function changeEntry(company: Company, id: string, { date, qty, ...changes }: Partial<StockAdjustment>) {
  const entry = byId(company.stockAdj, id)
  if (!entry) return
  demandFree(entry)
  const entries = groupOf(company, entry)
  const quantityOf = (other: StockAdjustment) => {
    if (!isMoved(entry)) return qty ?? other.qty
    return num(qty) > 0 ? Math.sign(num(other.qty)) * num(qty) : other.qty
  }
  const edited = entries.map(other => ({
    ...other,
    ...(other.id === id && changes),
    date: date || other.date,
    qty: quantityOf(other),
  }))
  const sent = isMoved(entry) && entries.find(other => num(other.qty) < 0)
  if (sent) demandBatch(company, sent, num(qty) + num(sent.qty))
  storeEdited(company, 'stockAdj', id, ...edited)
}
