import { currentUser } from '../../core/access/access'
import type { Company } from '../../core/company'
import { stored } from '../../core/kinds/references'
import type { Item } from '../../core/stock/items'
import { today } from '../../core/values/dates'
import { num } from '../../core/values/values'
import { bomSet, demandThere, type Recipe, routeOf } from './bom'
import { byOf } from './byproducts'

/** How an item was made before. Its note tells why. */
export interface BomVersion extends Recipe {
  v: number
  /** The day on which another one took its place, and who changed it. */
  until: string
  user?: string
}

declare module '../../core/stock/items' {
  interface Item {
    /** The number of the current version, and why it came about. */
    bomV?: number
    bomNote?: string
    /** Those before it, the oldest first. */
    bomHist?: readonly BomVersion[]
    /** Why it changes: only while it is being stored. */
    bomWhy?: string
  }
}

export const versionOf = ({ bomV = 1 }: Item) => bomV

/** How an item is made now, also while it is sold as a kit. */
export const recipeOf = (item: Item) => ({
  bom: Array.isArray(item.bom) ? item.bom : [],
  route: routeOf(item),
  by: byOf(item),
  lot: item.lot,
})

/** Which parts of two recipes say something else. A change of their order counts, too. */
export function differences(one: Recipe, other: Recipe) {
  const told = ({ bom, route, by = [] }: Recipe) => ({
    bom: bom.map(({ itemId, qty, scrap }) => [itemId, num(qty), num(scrap)]),
    route: route.map(({ name, wc, setup, mins, qc }) => [name, wc, num(setup), num(mins), Boolean(qc)]),
    by: by.map(({ itemId, qty, share }) => [itemId, num(qty), num(share)]),
  })
  const [left, right] = [told(one), told(other)]
  const isOther = (part: keyof typeof left) => JSON.stringify(left[part]) !== JSON.stringify(right[part])
  return { bom: isOther('bom') || isOther('route'), by: isOther('by') }
}

/** What an item says once another version has taken the place of this one. */
export const nextVersion = (item: Item, note = '', user = currentUser()?.name) => ({
  bomHist: [
    ...(item.bomHist ?? []),
    { v: versionOf(item), until: today(), ...recipeOf(item), note: item.bomNote, ...(user && { user }) },
  ],
  bomV: versionOf(item) + 1,
  bomNote: note,
})

/** Makes an item as it was made before. The version that it has now stays in its history. */
export function bomRestore(company: Company, itemId: string, v: number): string | undefined {
  const old = stored(company, 'items', itemId).bomHist?.find(version => version.v === v)
  if (!old) return
  const { bom, route, lot, by = [] } = old
  demandThere(company, old, `v${v}`)
  return bomSet(company, itemId, { bom, route, lot, by, note: `Back to v${v}` })
}
