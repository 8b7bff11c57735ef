import type { Company } from '../company'
import { derivedById } from '../records/derived'
import { differences } from '../records/lists'
import { allBy, byId } from '../records/records'
import { type CostTimeline, costTimeline } from './costing'
import { type Item, kitOf } from './items'
import type { LandedCost } from './landed'
import { kitLines, stockLines } from './stock'

/** An item with all that it takes from stock. */
const withParts = ({ items }: Company, id: string | undefined) => [id, ...partsOf(byId(items, id))]
const partsOf = (item: Item | undefined) => (item && kitOf(item)?.map(({ itemId }) => itemId)) ?? []

/** The items that may cost something else than before. */
function* revaluedItems(company: Company, before: Company) {
  const { items, docs, stockAdj, landCosts } = company
  for (const item of differences(before.items, items)) yield* [item.id, ...partsOf(item)]
  for (const { itemId } of differences(before.stockAdj, stockAdj)) yield itemId
  const costs = [...differences(before.landCosts, landCosts)]
  for (const { id, lines } of differences(before.docs, docs)) {
    for (const { itemId } of lines) yield* withParts(company, itemId)
    costs.push(...allBy(landCosts, 'billId', id))
  }
  for (const { alloc } of costs) for (const { itemId } of alloc) yield itemId
}

/** The documents whose goods may be worth something else than before. */
export function* revalued(company: Company, before: Company) {
  for (const { id } of differences(before.docs, company.docs)) yield id
  for (const itemId of new Set(revaluedItems(company, before)))
    if (itemId) for (const { doc } of [...stockLines(company, itemId), ...kitLines(company, itemId)]) yield doc.id
}

const values = new WeakMap<CostTimeline, ReadonlyMap<string, number>>()

/** What documents and landed costs put into the stock of one item or took out, by their ids. */
function valuesOf(timeline: CostTimeline): ReadonlyMap<string, number> {
  const known = values.get(timeline)
  if (known) return known
  const found = new Map<string, number>()
  const add = (id: string, value: number) => found.set(id, (found.get(id) ?? 0) + value)
  for (const { docId, landId, q, cost = 0, addV = 0 } of timeline.events)
    if (landId) add(landId, addV)
    else if (docId && q) add(docId, q * cost)
  values.set(timeline, found)
  return found
}

/** What a document put into stock, in the company's currency; below zero it took something out. */
export const stockValue = derivedById(revalued, (company, docId): number => {
  const lines = byId(company.docs, docId)?.lines ?? []
  let value = 0
  for (const id of new Set(lines.flatMap(({ itemId }) => withParts(company, itemId))))
    if (id && byId(company.items, id)?.track) value += valuesOf(costTimeline(company, id)).get(docId) ?? 0
  return value
})

/** What a landed cost put into stock. What no goods are left to carry stays an expense. */
export const landedValue = (company: Company, { id, alloc }: LandedCost): number =>
  [...new Set(alloc.map(({ itemId }) => itemId))].reduce((sum, itemId) => {
    const value = byId(company.items, itemId)?.track && valuesOf(costTimeline(company, itemId)).get(id)
    return sum + (value || 0)
  }, 0)
