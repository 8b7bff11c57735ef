import { currentUser, Refusal } from '../../core/access/access'
import { audit } from '../../core/audit'
import type { Company } from '../../core/company'
import { collection, stays } from '../../core/kinds/collections'
import { stored } from '../../core/kinds/references'
import { byId, grouped, put, whole } from '../../core/records/records'
import { recordsThat } from '../../core/records/those'
import { feature } from '../../core/settings/features'
import type { ItemPart } from '../../core/stock/items'
import { FIRST_WAREHOUSE } from '../../core/stock/warehouses'
import { yearlyNumber } from '../../core/trade/numbering'
import { today } from '../../core/values/dates'
import { type Figure, gid, num } from '../../core/values/values'
import { isMade } from '../../inventory/items/parts'
import { toQty } from '../../purchasing/arrived'
import { convCost, demandThere, materialsOf, type Operation, routeOf, type StandardCost, stdCost } from '../bom/bom'
import { type ByProduct, byOf } from '../bom/byproducts'
import { versionOf } from '../bom/versions'

/** Makes so many of an item in one godown. It copies how the item is made: later changes don't touch it. */
export interface WorkOrder {
  id: string
  number: string
  itemId: string
  qty: number
  due: string
  start: string
  wh: string
  status: WorkOrderStatus
  bom: ItemPart[]
  route: Operation[]
  /** What comes out beside it, and the version of its bill of materials. */
  by?: readonly ByProduct[]
  bomV?: number
  /** What was done of each operation, in their order. */
  ops: OperationTime[]
  /** The oldest first, and so are the lots. */
  qc: QualityCheck[]
  outputs: Lot[]
  created: string
  /** What one unit should cost. */
  std?: StandardCost
  note: string
  /** The order that this one makes parts for. */
  parent?: string
  /** A daily entry made it. */
  daily?: 1
  released?: string
  started?: string
  /** The day on which it was closed or cancelled. */
  done?: string
  /** Lots take their materials out of stock themselves. */
  bf?: 1
}

export interface OperationTime {
  mins: Figure
  qty: Figure
}

export interface QualityCheck {
  date: string
  pass: boolean
  note: string
  by: string
}

/** Goods that were finished at once. Values are in the company's currency. */
export interface Lot {
  date: string
  good: number
  /** Takes materials, and adds nothing to stock. */
  scrap: number
  batch: string
  serials: string[]
  /** What one of them cost in the end, as it is in stock. */
  unit: number
  /** Its materials, and the time that went into it. */
  mat: number
  conv: number
  /** How much of each material it used, and what that was worth. */
  use: Record<string, number>
  worth: Record<string, number>
  /** What came out beside them, and the part of their value that it took over. */
  by?: { itemId: string; qty: number; value: number }[]
}

declare module '../../core/company' {
  interface Collections {
    workOrders: WorkOrder
  }
}

feature('mfg', { group: 'Stock', label: 'Manufacturing (work orders, MRP, routing)' })

export const WO_ST = {
  planned: { label: 'Planned', color: '#64748b' },
  released: { label: 'Released', color: '#2563eb' },
  progress: { label: 'In progress', color: '#b45309' },
  done: { label: 'Done', color: '#15803d' },
  cancelled: { label: 'Cancelled', color: '#9ca3af' },
} as const

export type WorkOrderStatus = keyof typeof WO_ST

collection('workOrders', {
  one: 'Work order',
  many: 'Work orders',
  modules: 'stock',
  apart: true,
  binds: true,
  // Its stock entries are booked, and what is left over on the day it is done.
  unbooked: true,
  // What was begun before a day was locked goes on.
  dates: ['done'],
  lacking: { due: '', bom: [], route: [], ops: [], qc: [], outputs: [] },
  guarded: [{ fields: ['std', 'outputs', 'sub'], access: { right: 'cost' } }],
})

export const isOpen = ({ status }: Pick<WorkOrder, 'status'>) => status !== 'done' && status !== 'cancelled'

/** The orders that are neither done nor cancelled. */
export const openOrders = recordsThat('workOrders', isOpen)

const naming = grouped((order: WorkOrder) =>
  isOpen(order) ? [order, ...order.bom, ...(order.by ?? [])].map(({ itemId }) => itemId) : [],
)
stays('items', ({ workOrders }, { id, name }) => {
  const [order] = naming(workOrders, id)
  return order && `${name} is needed for ${order.number}`
})

/** What was made of an order: good ones, and all that took materials. */
export const woMade = ({ outputs }: WorkOrder) => outputs.reduce((sum, { good }) => sum + good, 0)
export const woStarted = ({ outputs }: WorkOrder) => outputs.reduce((sum, { good, scrap }) => sum + good + scrap, 0)

/** What is still to be made. */
export const woLeft = (order: WorkOrder) => (isOpen(order) ? Math.max(0, toQty(order.qty - woStarted(order))) : 0)

/** What its finished goods cost; nothing before there are any. */
export function woCost({ outputs }: Pick<WorkOrder, 'outputs'>) {
  if (!outputs.length) return
  const sum = (of: (lot: Lot) => number) => outputs.reduce((total, lot) => total + of(lot), 0)
  return {
    mat: sum(({ mat }) => mat),
    conv: sum(({ conv }) => conv),
    unit: sum(({ unit, good }) => unit * good) / sum(({ good }) => good),
  }
}

/** What the time of all operations costs so far. */
export const timeCost = (company: Company, { route, ops }: WorkOrder, made: number) =>
  convCost(company, route, made, ops)

type Wanted = Partial<Pick<WorkOrder, 'wh' | 'note' | 'parent' | 'daily' | 'start' | 'released'>>

/** Makes an order, whoever asks for it: somebody, the planning, or an order that needs parts. */
export function woMake(company: Company, itemId: string, qty: Figure, due: string, wanted: Wanted = {}): WorkOrder {
  const item = byId(company.items, itemId)
  if (!isMade(item)) throw new Refusal('This item has no bill of materials')
  if (!(num(qty) > 0)) throw new Refusal('Quantity must be above zero', { field: 'qty' })
  const [bom, by] = [materialsOf(company, item), byOf(item)]
  demandThere(company, { bom, by, route: [] }, item.name)
  const order: WorkOrder = {
    id: `wo${gid()}`,
    number: yearlyNumber(company, 'WO', company.workOrders),
    itemId,
    qty: num(qty),
    due: due || today(),
    start: today(),
    status: 'planned',
    bom,
    route: routeOf(item).map(operation => ({ ...operation })),
    by,
    bomV: versionOf(item),
    ops: routeOf(item).map(() => ({ mins: 0, qty: 0 })),
    qc: [],
    outputs: [],
    created: today(),
    std: stdCost(company, itemId),
    note: '',
    ...wanted,
    wh: wanted.wh || (company.warehouses[0]?.id ?? FIRST_WAREHOUSE),
  }
  put(company, 'workOrders', order)
  return order
}

export const woTold = (company: Company, { number, itemId, qty }: WorkOrder) =>
  `${number} · ${itemName(company, itemId)} × ${qty}`

export const itemName = ({ items }: Company, id: string) => byId(items, id)?.name ?? '?'

/** Writes down what changed of an order. */
export function changeOrder(company: Company, id: string, changes: Partial<WorkOrder>): WorkOrder {
  const order = { ...stored(company, 'workOrders', id), ...changes }
  put(company, 'workOrders', order)
  return order
}

/** An order that may still change. */
export function openOrder(company: Company, id: string): WorkOrder {
  const order = stored(company, 'workOrders', id)
  if (!isOpen(order)) throw new Refusal('This work order is closed')
  return order
}

export function woRelease(company: Company, id: string) {
  const { status, number } = stored(company, 'workOrders', id)
  if (status !== 'planned') return
  whole(company, () => {
    changeOrder(company, id, { status: 'released', released: today() })
    audit(company, 'Work order released', number)
  })
}

/** Books the time of operations, and what was done of them. */
export function woTime(company: Company, id: string, times: readonly OperationTime[]) {
  const { status, route, ops } = openOrder(company, id)
  const booked = route.map((_, at) => ({ ...ops[at], mins: num(times[at]?.mins), qty: num(times[at]?.qty) }))
  const isBegun = status === 'released' && booked.some(({ mins }) => mins > 0)
  changeOrder(company, id, { ops: booked, ...(isBegun && { status: 'progress' }) })
}

export const qcNeeded = ({ route }: WorkOrder) => route.some(({ qc }) => qc)

/** Only the last check counts. */
export const qcOk = ({ qc }: WorkOrder) => qc.at(-1)?.pass === true

export function woQc(company: Company, id: string, pass: boolean, given: string) {
  const { qc, number } = openOrder(company, id)
  const note = given.trim()
  if (!pass && !note) throw new Refusal('Write what failed')
  whole(company, () => {
    changeOrder(company, id, { qc: [...qc, { date: today(), pass, note, by: currentUser()?.name ?? '' }] })
    audit(company, `Quality check ${pass ? 'passed' : 'failed'}`, [number, note].filter(Boolean).join(' · '))
  })
}
