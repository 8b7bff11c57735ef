import type { Company } from '../company'
import { derived } from '../records/derived'
import { differences } from '../records/lists'
import { snapshot } from '../records/noticed'
import { allBy, byId } from '../records/records'
import { totalsOf } from '../trade/figures'
import { firstWhere, inOrder } from '../values/values'
import { type CostEvent, costTimeline } from './costing'
import { type Item, kitOf } from './items'
import type { LandedCost } from './landed'
import { kitLines, stockLines } from './stock'

/** An item with all that it takes from stock. */
const withParts = ({ items }: Company, id: string | undefined) => [id, ...partsOf(byId(items, id))]
const partsOf = (item: Item | undefined) => (item && kitOf(item)?.map(({ itemId }) => itemId)) ?? []

/** The items that may cost something else than before, with days from which on. */
function* changedItems(company: Company, before: Company): Generator<[itemId: string | undefined, from: string]> {
  const { items, docs, stockAdj, landCosts } = company
  for (const item of differences(before.items, items)) for (const id of [item.id, ...partsOf(item)]) yield [id, '']
  for (const { itemId, date } of differences(before.stockAdj, stockAdj)) yield [itemId, date]
  const costs = [...differences(before.landCosts, landCosts)]
  for (const { id, lines, date } of differences(before.docs, docs)) {
    for (const { itemId } of lines) for (const part of withParts(company, itemId)) yield [part, date]
    costs.push(...allBy(landCosts, 'billId', id))
  }
  for (const { alloc, date } of costs) for (const { itemId } of alloc) yield [itemId, date]
}

/** The items that may cost something else than before, each with the day from which on. */
export function revaluedItems(company: Company, before: Company): ReadonlyMap<string, string> {
  const since = new Map<string, string>()
  for (const [id, from] of changedItems(company, before)) if (id && from <= (since.get(id) ?? from)) since.set(id, from)
  return since
}

/** The documents whose goods may be worth something else than before. */
export function* revalued(company: Company, before: Company) {
  for (const { id } of differences(before.docs, company.docs)) yield id
  for (const [id, from] of revaluedItems(company, before))
    for (const { doc } of [...stockLines(company, id), ...kitLines(company, id)]) if (doc.date >= from) yield doc.id
}

/** What a document put into the stock of an item at an event of its timeline. */
const movedBy = ({ landId, q, cost = 0 }: CostEvent) => (landId ? 0 : q * cost)

/** What happened to an item on a day. */
function eventsOn(company: Company, itemId: string, date: string): readonly Readonly<CostEvent>[] {
  const { events } = costTimeline(company, itemId)
  return events.slice(
    firstWhere(events, event => event.date >= date),
    firstWhere(events, event => event.date > date),
  )
}

/** Sums don't depend on the order in which somebody asked for them, not even in their last digit. */
const inSumOrder = (items: readonly Item[]) => items.filter(({ track }) => track).sort((a, b) => inOrder(a.id, b.id))

/** What all documents put into stock. Item by item, that takes a fraction of looking up the items of each one. */
function allValues(company: Company): Map<string, number> {
  // Costs ask for them. Documents lie side by side in memory, but those of an item far apart.
  for (const doc of company.docs) totalsOf(company, doc)
  const values = new Map<string, number>()
  for (const { id } of inSumOrder(company.items))
    for (const event of costTimeline(company, id).events)
      if (event.docId) values.set(event.docId, (values.get(event.docId) ?? 0) + movedBy(event))
  return values
}

function docValue(company: Company, docId: string): number {
  const { lines = [], date = '' } = byId(company.docs, docId) ?? {}
  const ids = new Set(lines.flatMap(({ itemId }) => withParts(company, itemId)))
  let value = 0
  for (const { id } of inSumOrder([...ids].flatMap(id => byId(company.items, id) ?? [])))
    for (const event of eventsOn(company, id, date)) if (event.docId === docId) value += movedBy(event)
  return value
}

interface StockValues {
  byDoc: Map<string, number>
  before: Company
}

const stockValues = derived((company, last?: StockValues): StockValues => {
  const byDoc = last?.byDoc ?? allValues(company)
  if (last) for (const id of revalued(company, last.before)) byDoc.set(id, docValue(company, id))
  return { byDoc, before: snapshot(company) }
})

/** What a document put into stock, in the company's currency; below zero it took something out. */
export const stockValue = (company: Company, docId: string) => stockValues(company).byDoc.get(docId) ?? 0

/** What a landed cost put into stock. What no goods are left to carry stays an expense. */
export function landedValue(company: Company, { id, date, alloc }: LandedCost): number {
  let value = 0
  for (const itemId of new Set(alloc.map(({ itemId }) => itemId)))
    if (byId(company.items, itemId)?.track)
      for (const { landId, addV = 0 } of eventsOn(company, itemId, date)) if (landId === id) value += addV
  return value
}
