import type { Company } from '../company'
import { derived, derivedFrom } from '../records/derived'
import { allBy, byId } from '../records/records'
import type { Doc, DocLine } from '../trade/documents'
import { lineNet } from '../trade/figures'
import { addDays } from '../values/dates'
import { firstWhere, inOrder, num } from '../values/values'
import { type Item, kitOf, oldCostsOf, unitsOf } from './items'
import { landedOn } from './landed'
import {
  broughtAt,
  kindOfEntry,
  kitLines,
  type StockAdjustment,
  type StockLine,
  stockLines,
  stockQty,
  stockSources,
  TINY,
} from './stock'

/** What an item cost from day to day, in the company's currency for one base unit. */
export interface CostTimeline {
  /** What moved it, by date. */
  events: readonly Readonly<CostEvent>[]
  /** The cost now. */
  avg: number
  /** What is left of each receipt, the oldest first. Below zero: sold before it came in. Only with FIFO. */
  layers?: readonly Readonly<CostLayer>[]
  /** Where the value of the stock changed otherwise than the books say by themselves, in the order of dates. */
  gaps: readonly ValueGap[]
}

/** A document or an adjustment that moved stock. */
export interface StockCause {
  docId?: string
  adjId?: string
}

/** Goods sold before they came in, for one: the books took them out at another cost than they came in at. */
export interface ValueGap extends StockCause {
  date: string
  /** Above zero the stock is worth more. */
  amount: number
}

export interface CostLayer {
  q: number
  c: number
}

export interface CostEvent extends StockCause {
  date: string
  /** On each day, what came in counts first; sales and returns take the cost as it is then. */
  o: 0 | 1
  /** Base units; below zero they went out. */
  q: number
  /** The cost that a receipt brings. */
  c?: number
  /** The cost that an assembly took its parts at. */
  fix?: number
  /** Value added to what is there: nothing where nothing is left. */
  addV?: number
  /** The landed cost that adds it. */
  landId?: string
  /** Nobody else books it. */
  unbooked?: boolean
  /** What one unit cost in the end, and what the stock was worth then. */
  cost?: number
  value?: number
}

export interface StockSummaryRow {
  /** Of the item. */
  id: string
  it: Item
  qty: number
  cost: number
  value: number
  /** Whether it is time to order. */
  low: boolean
}

export const costMethod = ({ settings }: Company) => (settings.costMethod === 'fifo' ? 'fifo' : 'avg')

export const costTimeline = derivedFrom(stockSources, (company, itemId) =>
  timelineBy(costMethod(company), company, itemId),
)

/** The same as if the oldest goods always went first, whatever the books say. */
const fifoTimeline = derivedFrom(stockSources, (company, itemId) => timelineBy('fifo', company, itemId))

function timelineBy(method: keyof typeof METHODS, company: Company, itemId: string): CostTimeline {
  const item = byId(company.items, itemId)
  if (!item) return { events: [], avg: 0, gaps: [] }
  const gaps: ValueGap[] = []
  const events: CostEvent[] = []
  let booked = 0
  /** Goes on with what happened after a day, up to another one, as if the item had always cost the same. */
  const go = (priced: Item, after = '', to = '') => {
    const all = costEvents(company, priced)
    // Another cost price changes what the stock is worth on the first day that it counts.
    if (after) all.unshift({ date: addDays(after, 1), o: 0, q: 0, addV: 0 })
    return replay(method, priced, all, (event, cost, value) => {
      const { date, q, addV, unbooked, docId, adjId } = event
      if ((after && date <= after) || (to && date > to)) return
      event.cost = cost
      event.value = value
      events.push(event)
      if (!unbooked) booked += addV ?? q * cost
      const amount = value - booked
      if (Math.abs(amount) <= 1e-6) return
      gaps.push({ date, amount, docId, adjId })
      booked = value
    })
  }
  let after: string | undefined
  for (const { to, cost } of oldCostsOf(item)) {
    go({ ...item, cost }, after, to)
    after = to
  }
  return { events, ...go(item, after), gaps }
}

function replay(method: keyof typeof METHODS, { cost }: Item, events: CostEvent[], tell: Listener) {
  events.sort((a, b) => inOrder(a.date, b.date) || a.o - b.o)
  return METHODS[method](num(cost), events, tell)
}

/** What one unit would cost if so many were taken out on a day, after all that moved then. */
export function costToTake(company: Company, itemId: string, qty: number, date: string): number {
  const item = byId(company.items, itemId)
  if (!item) return 0
  const taken: CostEvent = { date, o: 1, q: -qty }
  let found = 0
  replay(costMethod(company), item, [...costEvents(company, item), taken], (event, cost) => {
    if (event === taken) found = cost
  })
  return found
}

const keyOf = ({ docId, adjId }: StockCause) => docId ?? `a:${adjId}`

const costsBy = new WeakMap<CostTimeline, ReadonlyMap<string, number>>()

/** The cost of an item at the document or adjustment that took it. */
export function costAt(company: Company, itemId: string, cause: StockCause): number {
  const timeline = costTimeline(company, itemId)
  let costs = costsBy.get(timeline)
  if (!costs) {
    const taken = timeline.events.filter(({ c, fix, addV }) => (c ?? fix ?? addV) === undefined)
    costs = new Map(taken.map(event => [keyOf(event), event.cost ?? 0]))
    costsBy.set(timeline, costs)
  }
  return costs.get(keyOf(cause)) ?? timeline.avg
}

/** What an adjustment put into stock or took out: its own cost counts only for what it brings. */
export const adjustedValue = (company: Company, entry: StockAdjustment): number =>
  num(entry.qty) * (broughtAt(entry) ?? costAt(company, entry.itemId, { adjId: entry.id }))

/** What one of an item costs now. A kit is worth its parts. */
export function avgCost(company: Company, itemId: string): number {
  const item = byId(company.items, itemId)
  const kit = item && kitOf(item)
  if (!kit) return costTimeline(company, itemId).avg
  return kit.reduce((total, part) => total + num(part.qty) * costTimeline(company, part.itemId).avg, 0)
}

/** What an item in stock was worth at the end of a day: as much as the books say. */
export const stockWorth = (company: Company, itemId: string, date: string) =>
  worthOn(costTimeline(company, itemId), date)

/** The same if the oldest goods had always gone first. */
export const fifoWorth = (company: Company, itemId: string, date: string) =>
  worthOn(fifoTimeline(company, itemId), date)

const worthOn = ({ events }: CostTimeline, date: string) =>
  events[firstWhere(events, event => event.date > date) - 1]?.value ?? 0

/** What the goods on a line of a document are worth in stock. */
export function lineStockCost(company: Company, line: DocLine, doc: Doc): number {
  const item = byId(company.items, line.itemId)
  if (!item) return 0
  const cause = { docId: doc.id }
  const costOf = ({ id, track }: Item) => (track ? costAt(company, id, cause) : 0)
  const cost =
    kitOf(item)?.reduce((total, { itemId, qty }) => {
      const part = byId(company.items, itemId)
      return part ? total + num(qty) * costOf(part) : total
    }, 0) ?? costOf(item)
  return unitsOf(line) * cost
}

/** What is in stock, in one warehouse or altogether. */
export const stockSummary = (company: Company, wh?: string): StockSummaryRow[] =>
  company.items
    .filter(({ track }) => track)
    .map(it => {
      const qty = stockQty(company, it.id, undefined, wh)
      const cost = avgCost(company, it.id)
      return { id: it.id, it, qty, cost, value: qty * cost, low: isLow(it, qty) }
    })

export const isLow = ({ reorder, safety }: Item, qty: number) =>
  [reorder, safety].some(level => num(level) > 0 && qty <= num(level))

/** How many to order of what runs out: twice its level, less what is there. */
export const orderQty = ({ reorder, reorderQty }: Item, qty: number) =>
  Math.max(num(reorderQty), 2 * num(reorder) - qty, 0)

/** How many items it is time to order. */
export const lowItems = derived(
  (company: Company) =>
    company.items.filter(item => item.track && (item.reorder || item.safety) && isLow(item, stockQty(company, item.id)))
      .length,
)

function costEvents(company: Company, { id, openQty, cost }: Item): CostEvent[] {
  const events: CostEvent[] = []
  // First of all, even before what has no date.
  if (num(openQty)) events.push({ date: '', o: 0, q: num(openQty), c: num(cost) })

  // The lines of a document share one cost, whether they sell the item alone or in a kit.
  const taken = new Map<string, CostEvent>()
  const take = ({ doc: { id, date }, qty }: StockLine) => {
    const event = taken.get(id)
    if (event) event.q += qty
    else taken.set(id, { date, o: 1, q: qty, docId: id, cost: 0, value: 0 })
  }
  for (const stockLine of stockLines(company, id)) {
    const { doc, line, qty: q } = stockLine
    if (!isBilled(doc, q)) take(stockLine)
    else {
      const c = lineNet(company, doc, line) / q
      events.push({ date: doc.date, o: 0, q, c, docId: doc.id, cost: 0, value: 0 })
    }
  }
  for (const line of kitLines(company, id)) take(line)
  for (const event of taken.values()) events.push(event)

  for (const entry of allBy(company.stockAdj, 'itemId', id)) {
    const { id: adjId, date, qty, cost } = entry
    const { value } = kindOfEntry(entry)
    const q = num(qty)
    const c = broughtAt(entry)
    // Moved to another warehouse, goods cost what they did.
    if (!q || value === 'moves') continue
    const event = { date, q, adjId, unbooked: value === 'turns' }
    if (c !== undefined) events.push({ ...event, o: 0, c })
    else if (value === 'turns' && num(cost)) events.push({ ...event, o: 1, fix: num(cost) })
    else events.push({ ...event, o: q > 0 ? 0 : 1 })
  }

  for (const { landId, date, amt, bill } of landedOn(company, id))
    events.push({ date, o: 0, q: 0, addV: amt, landId, docId: bill.id })
  return events
}

/** Whether goods come in at the price on their bill. What a bill takes back leaves at its cost, as returns do. */
const isBilled = ({ type }: Doc, qty: number) => type === 'PB' && qty > 0

/** Hears what one unit cost at an event, and what the stock is worth after it. */
type Listener = (event: CostEvent, cost: number, value: number) => void
type Method = (cost: number, events: CostEvent[], tell: Listener) => Pick<CostTimeline, 'avg' | 'layers'>

/** Moving average: whatever goes out takes the average of its day. */
const byAverage: Method = (cost, events, tell) => {
  let [quantity, value, avg] = [0, 0, cost]
  for (const event of events) {
    const { q, c, fix, addV } = event
    const taken = c ?? fix ?? avg
    if (addV !== undefined) {
      if (quantity > TINY) {
        value += addV
        avg = value / quantity
      } else event.addV = 0
    } else if (c !== undefined) {
      const short = quantity <= 0
      quantity += q
      value += q * c
      // What was missing may have cost more than all that came in. Nothing costs less than nothing.
      avg = quantity <= TINY || (short && value <= TINY) ? c : value / quantity
      value = quantity * avg
    } else {
      quantity += q
      value = quantity * avg
    }
    tell(event, taken, value)
  }
  return { avg }
}

/** First in, first out: whatever goes out takes the oldest layers. */
const byLayers: Method = (cost, events, tell) => {
  const layers: CostLayer[] = []
  // What all layers add up to. An item may have thousands of them, so they aren't added up at every event.
  let [quantity, worth] = [0, 0]
  let last = cost
  const current = () => (quantity > TINY ? worth / quantity : last)

  /** Takes goods out and answers what they were worth. */
  function take(need: number): number {
    let value = 0
    for (let front = layers[0]; need > TINY && front && front.q > 0; front = layers[0]) {
      const taken = Math.min(need, front.q)
      value += taken * front.c
      need -= taken
      front.q -= taken
      if (front.q <= TINY) layers.shift()
    }
    if (need <= TINY) return value
    const c = layers.at(-1)?.c ?? last
    layers.unshift({ q: -need, c })
    return value + need * c
  }

  /** Covers first what was sold before it came in. Answers what the stock is worth more. */
  function receive(left: number, c: number): number {
    let value = 0
    for (let front = layers[0]; left > TINY && front && front.q < 0; front = layers[0]) {
      const filled = Math.min(left, -front.q)
      value += filled * front.c
      left -= filled
      front.q += filled
      if (front.q >= -TINY) layers.shift()
    }
    if (left > TINY) layers.push({ q: left, c })
    return value + left * c
  }

  for (const event of events) {
    const { q, c, fix, addV } = event
    if (addV !== undefined) {
      if (quantity > TINY) {
        for (const layer of layers) if (layer.q > 0) layer.c += addV / quantity
        worth += addV
      } else event.addV = 0
    } else if (q > 0) {
      last = c ?? current()
      worth += receive(q, last)
    } else {
      const value = take(-q)
      worth -= value
      last = fix ?? (-q > TINY ? value / -q : last)
    }
    quantity += q
    // Nothing is left of binary fractions either.
    if (!layers.length) [quantity, worth] = [0, 0]
    tell(event, last, quantity * current())
  }
  return { avg: current(), layers }
}

const METHODS = { avg: byAverage, fifo: byLayers }
