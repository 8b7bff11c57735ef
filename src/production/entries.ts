import { amountIn, entriesOf } from '../books/balances'
import { credit, debit, type RecordSource } from '../books/entries'
import { journalSources } from '../books/journal'
import { SYS } from '../books/ledgers'
import { adjustments } from '../books/stock'
import type { Company } from '../core/company'
import { byId } from '../core/records/records'
import { adjustedValue } from '../core/stock/costing'
import type { StockAdjustment } from '../core/stock/stock'
import { woAdj } from './orders/materials'
import { isOpen, itemName, type WorkOrder, woCost } from './orders/orders'

/** The time that went into finished goods. Entries of older files leave it to their order. */
function timeIn({ workOrders }: Company, { woId, woOut, conv }: StockAdjustment): number {
  const order = woOut && byId(workOrders, woId)
  return order ? (conv ?? woCost(order)?.conv ?? 0) : 0
}

/** What goes from stock into the work in progress, over its time into finished goods, and back into stock. */
const moved: RecordSource<'stockAdj'> = {
  ...adjustments,
  post(company, entry, post) {
    const { date, ref = '', itemId, woId, woOut, woRet } = entry
    if (!woId) return
    const shared = { date, ref, type: 'Production', src: { k: 'wo', id: woId } }
    const time = timeIn(company, entry)
    const lines = [debit('WIP', time), credit('MFG_ABS', time)]
    post({ ...shared, narr: `Labour & machine time · ${ref}`, lines })
    // What isn't kept in stock was an expense when it was bought.
    const place = byId(company.items, itemId)?.track ? 'STOCK' : 'PURCH'
    const value = adjustedValue(company, entry)
    const what = woOut ? 'produced by' : woRet ? 'returned from' : 'issued to'
    const narr = `${itemName(company, itemId)} ${what} ${ref}`
    post({ ...shared, narr, lines: [debit(place, value), credit('WIP', value)] })
  },
}

/** What is left in an order when it is closed: materials cost something else by now, or less time was booked. */
const variances: RecordSource<'workOrders'> = {
  of: 'workOrders',
  day: ({ done, due }) => done || due,
  *touched(company, before) {
    for (const entry of adjustments.touched(company, before)) yield byId(company.workOrders, entry?.woId)
  },
  post(company, order, post) {
    if (isOpen(order)) return
    const left = woAdj(company, order).reduce(
      (sum, entry) => sum + timeIn(company, entry) - adjustedValue(company, entry),
      0,
    )
    const { id, number, done, due } = order
    post({
      date: done || due,
      ref: number,
      type: 'Production',
      narr: `Production variance · ${number}`,
      lines: [debit('MFG_VAR', left), credit('WIP', left)],
      src: { k: 'wo', id },
    })
  },
}

export interface WorkInProgress {
  /** Nothing for what somebody booked there himself. */
  order?: WorkOrder
  value: number
}

/** What lies in each order at the end of a day, as the books say. */
export function wipRows(company: Company, date: string): WorkInProgress[] {
  const values = new Map<string, number>()
  for (const entry of entriesOf(company, 'WIP')) {
    const id = entry.src?.k === 'wo' ? entry.src.id : ''
    if (entry.date <= date) values.set(id, (values.get(id) ?? 0) + amountIn(entry, 'WIP'))
  }
  return [...values].flatMap(([id, value]) =>
    Math.abs(value) > 1e-6 ? { order: byId(company.workOrders, id), value } : [],
  )
}

export function install() {
  Object.assign(SYS, {
    WIP: { name: 'Work in progress', group: 'stock' },
    MFG_ABS: { name: 'Production labour & overhead absorbed', group: 'direxp' },
    MFG_VAR: { name: 'Production variance', group: 'direxp' },
  })
  journalSources.push(moved, variances)
}
