import { Refusal } from '../../core/access/access'
import { audit } from '../../core/audit'
import type { Company } from '../../core/company'
import { stays } from '../../core/kinds/collections'
import { stored } from '../../core/kinds/references'
import { derived } from '../../core/records/derived'
import { allBy, byId, put, whole } from '../../core/records/records'
import { avgCost } from '../../core/stock/costing'
import { type Item, type ItemPart, kitOf } from '../../core/stock/items'
import { type Figure, num } from '../../core/values/values'
import { finishItem, followItem } from '../../inventory/items/items'
import { bomOf, demandNoLoop, isMade, usedIn } from '../../inventory/items/parts'
import { type ByProduct, byOf, readBy } from './byproducts'
import './centres'

/** A step on the way to a finished item. */
export interface Operation {
  name: string
  /** The work centre; none where nobody has to count its time. */
  wc: string
  /** Minutes for each order. */
  setup: Figure
  /** Minutes for each unit. */
  mins: Figure
  /** The order can only be completed after a quality check that was passed. */
  qc: boolean
}

declare module '../../core/stock/items' {
  interface ItemPart {
    /** Percent that is lost of it, on top of its quantity. */
    scrap?: Figure
  }
  interface Item {
    /** The operations in their order. */
    route?: Operation[]
    /** How many are usually made at once. */
    lot?: Figure
  }
}

export const routeOf = (item: Item | undefined): readonly Operation[] => item?.route ?? []

export const lotOf = (item: Item | undefined) => Math.max(1, num(item?.lot))

/** The items that are made here. */
export const madeItems = derived((company: Company): readonly Item[] => company.items.filter(isMade))

/** What one unit takes of a part, with what is lost of it. */
export const perUnit = ({ qty, scrap }: ItemPart) => num(qty) * (1 + num(scrap) / 100)

/** What goes out of stock for something, or into it: of a kit, its parts. */
export function stockedParts(company: Company, part: ItemPart, path: readonly string[] = []): ItemPart[] {
  const kit = byId(company.items, part.itemId)
  const parts = kit && !path.includes(kit.id) && kitOf(kit)
  if (!parts) return [{ ...part }]
  return parts.flatMap(({ itemId, qty }) =>
    stockedParts(company, { ...part, itemId, qty: num(part.qty) * num(qty) }, [...path, kit.id]),
  )
}

/** What an item is made of, as it is taken from stock. */
export const materialsOf = (company: Company, item: Item | undefined): ItemPart[] =>
  bomOf(item).flatMap(part => stockedParts(company, part))

/** How much of each material so many units need. */
export function needsOf(materials: readonly ItemPart[], count: number): Map<string, number> {
  const needs = new Map<string, number>()
  for (const part of materials) needs.set(part.itemId, (needs.get(part.itemId) ?? 0) + count * perUnit(part))
  return needs
}

/** A part of an item, or a part of its parts. */
export interface ExplodedLine {
  /** 1 for what the item itself is made of. */
  lvl: number
  item: Item
  /** For all that is made, with what is lost on every level. */
  qty: number
  /** Whether it is made here itself. */
  made: boolean
  part: ItemPart
}

/** All that an item is made of, level by level: the parts of a part follow right behind it. */
export function bomExplode(company: Company, itemId: string, count: number, path: string[] = []): ExplodedLine[] {
  const way = [...path, itemId]
  return materialsOf(company, byId(company.items, itemId)).flatMap(part => {
    const item = byId(company.items, part.itemId)
    if (!item || way.includes(item.id)) return []
    const qty = count * perUnit(part)
    const line = { lvl: way.length, item, qty, made: isMade(item), part }
    return [line, ...bomExplode(company, item.id, qty, way)]
  })
}

/** What the time of operations costs. Minutes that somebody booked take the place of the planned ones, with setup. */
export function convCost(
  { workCenters }: Company,
  route: readonly Operation[],
  count: number,
  booked: readonly { mins: Figure }[] = [],
): number {
  return route.reduce((sum, { wc, setup, mins }, at) => {
    const minutes = num(booked[at]?.mins) || num(setup) + num(mins) * count
    return sum + (minutes / 60) * num(byId(workCenters, wc)?.costHr)
  }, 0)
}

/** What one unit should cost. */
export interface StandardCost {
  mat: number
  conv: number
  unit: number
}

export function stdCost(company: Company, itemId: string, path: readonly string[] = []): StandardCost {
  const item = byId(company.items, itemId)
  if (!isMade(item) || path.includes(itemId)) {
    const cost = item ? avgCost(company, itemId) : 0
    return { mat: cost, conv: 0, unit: cost }
  }
  const mat = materialsOf(company, item).reduce(
    (sum, part) => sum + perUnit(part) * stdCost(company, part.itemId, [...path, itemId]).unit,
    0,
  )
  const conv = convCost(company, routeOf(item), lotOf(item)) / lotOf(item)
  return { mat, conv, unit: mat + conv }
}

/** On which level each item is needed at the latest: 0 for what nothing else is made of. */
export const lowLevel = derived((company: Company): ReadonlyMap<string, number> => {
  const users = new Map<string, string[]>()
  for (const item of company.items)
    for (const { itemId } of materialsOf(company, item)) users.set(itemId, [...(users.get(itemId) ?? []), item.id])
  const levels = new Map<string, number>()
  const levelOf = (id: string): number => {
    const known = levels.get(id)
    if (known !== undefined) return known
    // A loop in older files ends here.
    levels.set(id, 0)
    const level = Math.max(0, ...(users.get(id) ?? []).map(user => levelOf(user) + 1))
    levels.set(id, level)
    return level
  }
  for (const { id } of company.items) levelOf(id)
  return levels
})

/** How an item is made. */
export interface Recipe {
  bom: readonly ItemPart[]
  route: readonly Operation[]
  /** Where there is none, the batch size stays, and so do the by-products. */
  lot?: Figure
  by?: readonly ByProduct[]
  /** Why it is made so. */
  note?: string
}

/** Refuses to make something of what was deleted meanwhile: it would come out of nothing, and cost nothing. */
export function demandThere({ items, workCenters }: Company, { bom, route, by = [] }: Recipe, what: string) {
  const isThere =
    [...bom, ...by].every(({ itemId }) => byId(items, itemId)) && route.every(({ wc }) => !wc || byId(workCenters, wc))
  if (!isThere) throw new Refusal(`Some of what ${what} needs is no longer there`)
}

/**
 * Stores how an item is made. Like the dialog of items, it goes through `finishItem`: whatever follows from another bill
 * of materials belongs there. Answers what the user is told when it has to wait.
 */
export function bomSet(company: Company, itemId: string, recipe: Recipe): string | undefined {
  const before = stored(company, 'items', itemId)
  const item: Item = { ...before, bomWhy: recipe.note?.trim() }
  const bom = recipe.bom.filter(({ itemId, qty }) => itemId && num(qty) > 0)
  if (bom.some(part => part.itemId === itemId)) throw new Refusal('An item cannot be its own component')
  if (bom.length && kitOf(item)) throw new Refusal(`${item.name} is a kit: it is put together when it is sold`)
  item.bom = bom.map(part => ({ ...part, scrap: Math.max(0, num(part.scrap)) }))
  item.route = recipe.route
    .map(operation => ({ ...operation, name: operation.name.trim() }))
    .filter(({ name, wc }) => name || wc)
  item.lot = num(recipe.lot ?? item.lot) || 1
  item.byProducts = readBy(company, item, recipe.by ?? byOf(item))
  if (bom.length) item.track ??= true
  demandNoLoop(company, item)
  return whole(company, () => {
    finishItem(company, item)
    put(company, 'items', item)
    const held = followItem(company, before)
    if (!held) audit(company, 'BOM saved', item.name)
    return held
  })
}

stays('items', (company, { id }) => {
  const [user] = usedIn(company, id).filter(isMade)
  return user && `${user.name} is made of it. Change its bill of materials first.`
})
stays('items', ({ stockAdj }, { id, name }) =>
  allBy(stockAdj, 'itemId', id).some(({ woId }) => woId)
    ? `${name} was used in production, and the books need it`
    : undefined,
)

// Orders keep copies of their operations: only what is made from now on needs its centre.
stays('workCenters', ({ items }, { id }) =>
  items.some(item => routeOf(item).some(({ wc }) => wc === id))
    ? 'Used in a routing – remove it there first'
    : undefined,
)
