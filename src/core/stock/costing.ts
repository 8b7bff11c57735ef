import type { Company } from '../company'
import { allBy, byId } from '../records'
import { derivedFrom } from '../store'
import { type Doc, type DocLine, docTotals, lineCalc, rate } from '../trade/documents'
import { inOrder, num } from '../values'
import { type Item, kitOf, uomF } from './items'
import { landedOn } from './landed'
import { kitLines, type StockLine, stockLines, stockQty, stockSources, TINY } from './stock'

/** What an item cost from day to day, in the company's currency for one base unit. */
export interface CostTimeline {
  /** The cost at each document and adjustment that took it. */
  at: ReadonlyMap<string, number>
  /** The cost now. */
  avg: number
  /** What is left of each receipt, the oldest first. Below zero: sold before it came in. Only with FIFO. */
  layers?: readonly Readonly<CostLayer>[]
}

export interface CostLayer {
  q: number
  c: number
}

interface CostEvent {
  date: string
  /** On each day, what came in counts first; sales and returns take the cost as it is then. */
  o: 0 | 1
  /** Base units; below zero they went out. */
  q: number
  /** The cost that a receipt brings. */
  c?: number
  /** Where the cost is noted. */
  key?: string
  /** The cost that an assembly took its parts at. */
  fix?: number
  /** Value added to what is there. */
  addV?: number
}

export interface StockSummaryRow {
  it: Item
  qty: number
  cost: number
  value: number
  /** Whether it is time to order. */
  low: boolean
}

export const costMethod = ({ settings }: Company) => (settings.costMethod === 'fifo' ? 'fifo' : 'avg')

export const costTimeline = derivedFrom(stockSources, (company, itemId): CostTimeline => {
  const item = byId(company.items, itemId)
  if (!item) return { at: new Map(), avg: 0 }
  const at = new Map<string, number>()
  const events = costEvents(company, item).sort((a, b) => inOrder(a.date, b.date) || a.o - b.o)
  const method = costMethod(company) === 'fifo' ? byLayers : byAverage
  return { at, ...method(num(item.cost), events, ({ key }, cost) => key && at.set(key, cost)) }
})

/** The cost of an item at the document or adjustment that took it. */
export function costAt(company: Company, itemId: string, { docId, adjId }: { docId?: string; adjId?: string }): number {
  const { at, avg } = costTimeline(company, itemId)
  return at.get(docId ? `d:${docId}` : `a:${adjId}`) ?? avg
}

export const avgCost = (company: Company, itemId: string) => costTimeline(company, itemId).avg

/** What the goods on a line of a document are worth in stock. */
export function lineStockCost(company: Company, line: DocLine, doc: Doc): number {
  const item = byId(company.items, line.itemId)
  if (!item) return 0
  const parts = kitOf(item) ?? [{ itemId: item.id, qty: 1 }]
  return parts.reduce((total, { itemId, qty }) => {
    if (!byId(company.items, itemId)?.track) return total
    return total + num(line.qty) * uomF(line) * num(qty) * costAt(company, itemId, { docId: doc.id })
  }, 0)
}

/** What is in stock, in one warehouse or altogether. */
export const stockSummary = (company: Company, wh?: string): StockSummaryRow[] =>
  company.items
    .filter(({ track }) => track)
    .map(it => {
      const qty = stockQty(company, it.id, undefined, wh)
      const cost = avgCost(company, it.id)
      const low = [it.reorder, it.safety].some(level => num(level) > 0 && qty <= num(level))
      return { it, qty, cost, value: qty * cost, low }
    })

function costEvents(company: Company, { id, openQty, cost }: Item): CostEvent[] {
  const events: CostEvent[] = []
  if (num(openQty)) events.push({ date: '0000', o: 0, q: num(openQty), c: num(cost) })

  // The lines of a document share one cost, whether they sell the item alone or in a kit.
  const taken = new Map<Doc, number>()
  const take = ({ doc, qty }: StockLine) => taken.set(doc, qty + (taken.get(doc) ?? 0))
  for (const stockLine of stockLines(company, id)) {
    const { doc, line, qty: q } = stockLine
    if (doc.type === 'PB' && q > 0) events.push({ date: doc.date, o: 0, q, c: billedCost(company, doc, line) / q })
    else take(stockLine)
  }
  kitLines(company, id).forEach(take)
  for (const [doc, q] of taken) events.push({ date: doc.date, o: 1, q, key: `d:${doc.id}` })

  for (const { id: adjId, date, qty, cost, kind } of allBy(company.stockAdj, 'itemId', id)) {
    const q = num(qty)
    const c = num(cost)
    // Moved to another warehouse, goods cost what they did.
    if (!q || kind === 'transfer') continue
    if (q > 0 && c) events.push({ date, o: 0, q, c })
    else if (kind === 'bom' && c) events.push({ date, o: 1, q, fix: c })
    else events.push({ date, o: q > 0 ? 0 : 1, q, key: `a:${adjId}` })
  }

  for (const { date, amt } of landedOn(company, id)) events.push({ date, o: 0, q: 0, addV: amt })
  return events
}

/** What a bill puts into stock for a line: its net after all discounts. */
function billedCost(company: Company, bill: Doc, line: DocLine): number {
  const { net, sub, ldisc } = docTotals(company, bill)
  const kept = sub - ldisc > 0 ? net / (sub - ldisc) : 1
  return lineCalc(line, bill.taxInc).net * kept * rate(company, bill)
}

/** Notes what one unit cost at an event. */
type Note = (event: CostEvent, cost: number) => unknown
type Method = (cost: number, events: CostEvent[], note: Note) => Pick<CostTimeline, 'avg' | 'layers'>

/** Moving average: whatever goes out takes the average of its day. */
const byAverage: Method = (cost, events, note) => {
  let [quantity, value, avg] = [0, 0, cost]
  for (const event of events) {
    const { q, c, fix, addV } = event
    if (addV !== undefined) {
      if (quantity <= TINY) continue
      value += addV
      avg = value / quantity
    } else if (c !== undefined) {
      const short = quantity <= 0
      quantity += q
      value += q * c
      avg = quantity <= TINY || (short && Math.abs(value) <= TINY) ? c : value / quantity
      value = quantity * avg
    } else {
      note(event, fix ?? avg)
      quantity += q
      value = quantity * avg
    }
  }
  return { avg }
}

/** First in, first out: whatever goes out takes the oldest layers. */
const byLayers: Method = (cost, events, note) => {
  const layers: CostLayer[] = []
  let last = cost
  const quantity = () => layers.reduce((total, { q }) => total + q, 0)
  const current = () => (quantity() > TINY ? layers.reduce((total, { q, c }) => total + q * c, 0) / quantity() : last)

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

  /** Covers first what was sold before it came in. */
  function receive(left: number, c: number) {
    for (let front = layers[0]; left > TINY && front && front.q < 0; front = layers[0]) {
      const filled = Math.min(left, -front.q)
      left -= filled
      front.q += filled
      if (front.q >= -TINY) layers.shift()
    }
    if (left > TINY) layers.push({ q: left, c })
  }

  for (const event of events) {
    const { q, c, fix, addV } = event
    if (addV !== undefined) {
      const there = quantity()
      if (there > TINY) for (const layer of layers) if (layer.q > 0) layer.c += addV / there
    } else if (q > 0) {
      last = c ?? current()
      note(event, last)
      receive(q, last)
    } else {
      const value = take(-q)
      last = fix ?? (-q > TINY ? value / -q : last)
      note(event, last)
    }
  }
  return { avg: current(), layers }
}
