import { Refusal } from '../../core/access/access'
import type { Company } from '../../core/company'
import { byId, grouped } from '../../core/records/records'
import { type Item, type ItemPart, kitOf } from '../../core/stock/items'

/** What an item is made of. A kit is never made: its parts are. */
export const bomOf = (item: Item | undefined): readonly ItemPart[] =>
  item && !kitOf(item) && Array.isArray(item.bom) ? item.bom : []

export const isMade = (item: Item | undefined): item is Item => bomOf(item).length > 0

const named = grouped((item: Item) => [...bomOf(item), ...(kitOf(item) ?? [])].map(({ itemId }) => itemId))

/** The items that are made of this one, or hold it as a kit. */
export const usedIn = ({ items }: Company, itemId: string): Item[] => named(items, itemId)

/** The way on which an item would come back to itself: its ids, with the item at both ends. Nothing where there is none. */
export function bomCycle({ items }: Company, item: Item): string[] | undefined {
  const seen = new Set<string>()
  const walk = (id: string, path: readonly string[]): string[] | undefined => {
    const way = [...path, id]
    if (path.includes(id)) return way.slice(way.indexOf(id))
    if (seen.has(id)) return
    seen.add(id)
    const found = id === item.id ? item : byId(items, id)
    for (const { itemId } of found ? [...bomOf(found), ...(kitOf(found) ?? [])] : []) {
      const loop = walk(itemId, way)
      if (loop) return loop
    }
  }
  return walk(item.id, [])
}

/** Refuses an item that needs itself, on whatever way. */
export function demandNoLoop(company: Company, item: Item) {
  const loop = bomCycle(company, item)
  if (!loop) return
  const nameOf = (id: string) => (id === item.id ? item : byId(company.items, id))?.name ?? '?'
  throw new Refusal(`Loop in bills of materials: ${loop.map(nameOf).join(' → ')}`)
}
