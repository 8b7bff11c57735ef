import { Refusal } from '../../core/access/access'
import { demandOpen } from '../../core/access/lock'
import { audit } from '../../core/audit'
import type { Company } from '../../core/company'
import { inCoins, plain, qfmt } from '../../core/money/money'
import { put, whole } from '../../core/records/records'
import { F } from '../../core/settings/features'
import { TINY } from '../../core/stock/stock'
import { fdate, today } from '../../core/values/dates'
import { type Figure, num } from '../../core/values/values'
import { serialsIn } from '../../documents/serials'
import { toQty } from '../../purchasing/arrived'
import { needsOf } from '../bom/bom'
import { addService } from '../floor/subcontracting'
import { storeByProducts } from './byproducts'
import { entryOf, inWork, lastDay, stillNeeded, takeMaterials, woAdj } from './materials'
import { changeOrder, type Lot, openOrder, qcNeeded, qcOk, timeCost, type WorkOrder, woStarted } from './orders'

/** What somebody says of goods that are finished. */
export interface LotEntry {
  good: Figure
  scrap: Figure
  date: string
  batch: string
  exp: string
  /** One for each good unit, or none. */
  serials: string
  /** Closes the order. */
  final: boolean
}

/**
 * Puts finished goods into stock at what they really cost. Each step stands below, in this order; where one refuses,
 * nothing has happened.
 */
export function woComplete(company: Company, id: string, given: LotEntry): WorkOrder {
  const order = openOrder(company, id)
  const lot = checked(company, order, given)
  return whole(company, () => {
    const taken = takeUnissued(company, order, lot)
    useMaterials(company, order, lot, given.final)
    addValue(company, order, lot, given.final)
    addService(company, order, lot)
    storeByProducts(company, order, lot)
    return store(company, order, lot, { ...given, taken })
  })
}

/** The lot as it begins: what was made, and nothing of what it cost. */
function checked(company: Company, order: WorkOrder, given: LotEntry): Lot {
  const [good, scrap, date] = [num(given.good), Math.max(0, num(given.scrap)), given.date || today()]
  demandOpen(company, date)
  if (!(good > 0)) throw new Refusal('Enter the good quantity made', { field: 'good' })
  if (qcNeeded(order) && !qcOk(order)) throw new Refusal('A passed quality check is needed before completing')
  const serials = serialsIn(given.serials)
  if (serials.length && serials.length !== Math.round(good))
    throw new Refusal(`Give one serial number per unit (${qfmt(company, good)}) or none`)
  const batch = given.batch.trim() || (F(company, 'batch') ? nextBatch(order) : '')
  return { date, good, scrap, batch, serials, unit: 0, mat: 0, conv: 0, use: {}, worth: {} }
}

const nextBatch = ({ number, outputs }: WorkOrder) => (outputs.length ? `${number}-${outputs.length + 1}` : number)

/** Unless somebody issues materials by hand, each lot takes them as it is finished. */
export const takesItself = (company: Company, order: WorkOrder) =>
  Boolean(order.bf) || woAdj(company, order).every(({ woOut }) => woOut)

/** Takes as much as was made needs, also when that is more than was planned. */
function takeUnissued(company: Company, order: WorkOrder, { date, good, scrap }: Lot): boolean {
  const share = (woStarted(order) + good + scrap) / order.qty
  if (takesItself(company, order) && takeMaterials(company, order, date, stillNeeded(company, order, share)))
    return true
  const later = woAdj(company, order).find(entry => !entry.woOut && entry.date > date)
  if (later)
    throw new Refusal(`Its materials were issued on ${fdate(company, later.date)}: it can’t be finished before`, {
      field: 'date',
    })
  return false
}

/** What a lot uses of the materials in the order, at what they were issued at. The last one uses all that is left. */
function useMaterials(company: Company, order: WorkOrder, lot: Lot, isLast: boolean) {
  const needs = needsOf(order.bom, lot.good + lot.scrap)
  for (const [id, { qty, value }] of inWork(company, order)) {
    const used = isLast ? toQty(qty) : Math.min(toQty(needs.get(id) ?? 0), toQty(qty))
    if (used > TINY) lot.use[id] = used
    lot.worth[id] = isLast ? value : used > TINY ? (value * used) / qty : 0
  }
}

/** What its materials and its time cost. */
function addValue(company: Company, order: WorkOrder, lot: Lot, isLast: boolean) {
  const mat = Object.values(lot.worth).reduce((sum, value) => sum + value, 0)
  const before = order.outputs.reduce((sum, { conv, sub = 0 }) => sum + conv - sub, 0)
  const time = inCoins(company, timeCost(company, order, woStarted(order) + lot.good + lot.scrap) - before)
  lot.mat = inCoins(company, mat)
  // Earlier lots may have taken more minutes than were booked in the end.
  lot.conv = isLast ? time : Math.max(0, time)
  lot.unit = Math.max(0, mat + lot.conv) / lot.good
}

/** Puts the goods into stock and the lot into its order. */
function store(company: Company, order: WorkOrder, lot: Lot, { exp, final, taken }: LotEntry & { taken: boolean }) {
  const { date, good, batch, serials, unit: cost, conv } = lot
  const { itemId, number, started = date, outputs } = order
  const goods = { itemId, qty: good, cost, conv, batch, exp, serial: serials.join(', ') }
  put(company, 'stockAdj', entryOf(order, date, { ...goods, woOut: 1, reason: `Produced by ${number}` }))
  audit(
    company,
    final ? 'Work order completed' : 'Work order part completed',
    `${number} · ${qfmt(company, good)} made, unit cost ${plain(company, cost)}`,
  )
  return changeOrder(company, order.id, {
    outputs: [...outputs, lot],
    started,
    ...(taken && { bf: 1 }),
    ...(final ? { status: 'done', done: lastDay(company, order, date) } : { status: 'progress' }),
  })
}
