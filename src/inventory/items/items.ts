import { Refusal } from '../../core/access/access'
import type { Company } from '../../core/company'
import { stays } from '../../core/kinds/collections'
import { storeRecord } from '../../core/kinds/storing'
import { defaultTaxRate } from '../../core/money/region'
import { derived } from '../../core/records/derived'
import { allBy, byId, whole } from '../../core/records/records'
import { feature } from '../../core/settings/features'
import type { Item, ItemPart, ItemUnit } from '../../core/stock/items'
import { stockMoves } from '../../core/stock/stock'
import { today } from '../../core/values/dates'
import { gid, inPercent, num, readNumber } from '../../core/values/values'
import { demandNoLoop } from './parts'

feature('bom', { group: 'Stock', label: 'Assemblies (bill of materials)' })

/** The categories that items have, in the order in which items first name them. */
export const itemCategories = derived((company: Company): readonly string[] => [
  ...new Set(company.items.flatMap(({ category }) => category || [])),
])

function freeCode({ items }: Company): string {
  let n = 1000 + items.length
  do n++
  while (allBy(items, 'code', `P-${n}`).length)
  return `P-${n}`
}

export const newItem = (company: Company): Item => ({
  id: `it${gid()}`,
  code: freeCode(company),
  name: '',
  unit: 'pcs',
  price: 0,
  cost: 0,
  tax: defaultTaxRate(company, today()),
  mode: 'qty',
  kind: 'G',
  track: true,
  openQty: 0,
  openDate: today(),
  openWh: company.warehouses[0]?.id,
  reorder: 0,
  bom: [],
})

/** Refuses volume prices that would be read as others: "10:19,5" sells at 19. */
function demandTiers(tiers = '') {
  const steps = tiers.split(/[,،]/).filter(step => step.trim())
  const isStep = (step: string) => /^[^:]+:[^:]+$/.test(step) && step.split(':').every(part => readNumber(part) > 0)
  if (!steps.every(isStep))
    throw new Refusal('Write volume prices as quantity:price, like 10:21, 50:19.5', { field: 'tiers' })
}

/** Complete an item right before it is stored, by hand or from a file. `previous` is the version that it replaces. */
export const itemFinishers: ((company: Company, item: Item, previous?: Item) => void)[] = []

export function finishItem(company: Company, item: Item) {
  const previous = byId(company.items, item.id)
  for (const finish of itemFinishers) finish(company, item, previous)
}

/**
 * What follows once an item was stored in place of another version: a line in the log, for one. They may answer what the
 * user is told in place of the usual.
 */
export const itemFollowed: ((company: Company, item: Item, previous: Item) => string | undefined)[] = []

export function followItem(company: Company, previous?: Item): string | undefined {
  const item = byId(company.items, previous?.id)
  if (!item || !previous) return
  return itemFollowed.map(follow => follow(company, item, previous)).find(Boolean)
}

const filledParts = ({ id }: Item, parts: readonly ItemPart[]) =>
  parts.filter(({ itemId, qty }) => itemId && itemId !== id && num(qty) > 0)

/** A kit has no stock of its own: its parts have. */
function setKit(item: Item, parts: readonly ItemPart[]) {
  const kit = filledParts(item, parts)
  if (kit.length) Object.assign(item, { kit, track: false })
  else delete item.kit
}

/** Refuses units that a line couldn't be told by. */
function readUnits({ unit }: Item, given: readonly ItemUnit[]): ItemUnit[] {
  const base = unit || 'pcs'
  const units = given
    .map(({ u, f, sku }) => ({ u: u.trim(), f: num(f), ...(sku?.trim() && { sku: sku.trim() }) }))
    .filter(({ u, f, sku }) => u || f || sku)
  const names = [base, ...units.map(({ u }) => u)].map(name => name.toLowerCase())
  for (const { u, f } of units) {
    if (!u) throw new Refusal('Name each unit', { field: 'u' })
    if (f <= 0) throw new Refusal(`Say how many ${base} one ${u} has`, { field: 'f' })
    if (names.filter(name => name === u.toLowerCase()).length > 1) throw new Refusal(`There are two units “${u}”`)
  }
  return units
}

/**
 * Stores a new item, or what was changed of one. Fields of other modules stay, those of its parts too. Answers what the
 * user is told when it has to wait.
 */
export function storeItem(company: Company, draft: Item, changes: Partial<Item>): string | undefined {
  const previous = byId(company.items, draft.id)
  return whole(company, () => {
    const held = storeRecord(company, 'items', draft, changes, item => {
      demandTiers(changes.tiers)
      if (changes.disc !== undefined) item.disc = inPercent(changes.disc)
      // Older items have opening stock without a date. It stays where it was when something else changes.
      if ('openDate' in changes || 'openQty' in changes) item.openDate ||= today()
      if (changes.bom) item.bom = filledParts(item, changes.bom)
      if (changes.kit) setKit(item, changes.kit)
      if (changes.bom || changes.kit) demandNoLoop(company, item)
      if (changes.uoms) item.uoms = readUnits(item, changes.uoms)
      if (!num(item.safety)) delete item.safety
      finishItem(company, item)
    })
    return held ?? followItem(company, previous)
  })
}

// The value of the stock and the cost of sales follow from it. Opening stock alone leaves the books as it came.
stays('items', (company, { id, name, track }) =>
  track && stockMoves(company, id).some(({ docId, adjId }) => docId ?? adjId)
    ? `${name} has moved in stock, and the books need it`
    : undefined,
)
