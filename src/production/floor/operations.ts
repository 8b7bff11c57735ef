import { currentUser, Refusal } from '../../core/access/access'
import type { Company } from '../../core/company'
import { recordsThat } from '../../core/records/those'
import { addDays, today } from '../../core/values/dates'
import { num, r2 } from '../../core/values/values'
import { changeOrder, isOpen, openOrder, type WorkOrder } from '../orders/orders'

/** Why an operation stands still. */
export const MF_DOWN = [
  'Waiting for material',
  'Machine breakdown',
  'Quality problem',
  'Setup / changeover',
  'Break',
  'No operator',
  'Other',
] as const

/** What happened to an operation of an order. Nobody changes it afterwards. */
export interface FloorEvent {
  /** Its place in the routing. */
  op: number
  ev: 'start' | 'pause' | 'resume' | 'finish'
  /** The moment, as an ISO text. */
  t: string
  user: string
  /** Of a pause. */
  reason?: string
  /** How many were done, when it was finished. */
  qty?: number
}

declare module '../orders/orders' {
  interface WorkOrder {
    /** In the order in which it happened. */
    floor?: readonly FloorEvent[]
  }
  interface OperationTime {
    /** Those of its minutes that were counted on the floor. */
    floorMins?: number
  }
}

/** The state that each event leads to. */
const AFTER = { start: 'running', resume: 'running', pause: 'paused', finish: 'done' } as const

/** What can happen in a state. What is done can be run again. */
export const POSSIBLE: Readonly<Record<OperationState['state'], readonly FloorEvent['ev'][]>> = {
  idle: ['start'],
  running: ['pause', 'finish'],
  paused: ['resume', 'finish'],
  done: ['start'],
}

export interface OperationState {
  state: 'idle' | 'running' | 'paused' | 'done'
  /** Minutes in which it ran, and in which it stood still, by reason. */
  run: number
  down: number
  downBy: Record<string, number>
  last?: FloorEvent
}

/** The moment at which a day begins here. */
export const startOf = (day: string) => Date.parse(`${day}T00:00`)

/** An operation that nobody finished ends with the day on which its order was closed. */
const endOf = (order: WorkOrder) =>
  Math.min(Date.now(), isOpen(order) ? Number.POSITIVE_INFINITY : startOf(addDays(order.done ?? order.due, 1)))

/** How it stands with an operation, and its minutes between two moments. */
export function opState(
  order: WorkOrder,
  index: number,
  from = Number.NEGATIVE_INFINITY,
  to = Number.POSITIVE_INFINITY,
): OperationState {
  const events = (order.floor ?? []).filter(({ op }) => op === index)
  const last = events.at(-1)
  const found: OperationState = { state: last ? AFTER[last.ev] : 'idle', run: 0, down: 0, downBy: {}, last }
  for (const [at, { ev, t, reason = 'Other' }] of events.entries()) {
    const next = events[at + 1]
    const end = Math.min(to, next ? Date.parse(next.t) : endOf(order))
    const minutes = Math.max(0, end - Math.max(from, Date.parse(t))) / 60_000
    if (AFTER[ev] === 'running') found.run += minutes
    if (ev !== 'pause') continue
    found.down += minutes
    found.downBy[reason] = (found.downBy[reason] ?? 0) + minutes
  }
  return found
}

/** The times of an order once an operation is finished. Minutes that somebody booked by hand stay on top. */
const finished = (order: WorkOrder, index: number, count: number) =>
  order.route.map((_, at) => {
    const known = order.ops[at] ?? { mins: 0, qty: 0 }
    if (at !== index) return known
    const floorMins = r2(opState(order, index).run)
    const mins = r2(num(known.mins) - (known.floorMins ?? 0) + floorMins)
    return { mins, qty: num(known.qty) + count, floorMins }
  })

/** Notes what happens to an operation now. When it is finished, the time in which it ran belongs to its order. */
export function floorEv(
  company: Company,
  id: string,
  index: number,
  ev: FloorEvent['ev'],
  more: Pick<FloorEvent, 'reason' | 'qty'> = {},
): WorkOrder {
  const order = openOrder(company, id)
  const { state } = opState(order, index)
  if (!POSSIBLE[state].includes(ev)) throw new Refusal(`Not possible now (${state})`)
  const event = { op: index, ev, t: new Date().toISOString(), user: currentUser()?.name ?? '', ...more }
  const floor = [...(order.floor ?? []), event]
  const isFirst = ev === 'start' && order.status !== 'progress'
  return changeOrder(company, id, {
    floor,
    ...(isFirst && { status: 'progress', started: order.started ?? today() }),
    ...(ev === 'finish' && { ops: finished({ ...order, floor }, index, more.qty ?? 0) }),
  })
}

/** The orders that the floor works on. */
export const onFloor = recordsThat('workOrders', ({ status }) => status === 'released' || status === 'progress')

/** "2 h 30 min" */
export function fmtMin(given: number): string {
  const minutes = Math.max(0, Math.round(given))
  return minutes < 60 ? `${minutes} min` : `${Math.floor(minutes / 60)} h ${minutes % 60} min`
}
