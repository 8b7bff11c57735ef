import { Refusal } from '../core/access/access'
import type { Company } from '../core/company'
import { stays } from '../core/kinds/collections'
import { storeRecord } from '../core/kinds/storing'
import { defaultTaxRate } from '../core/money/region'
import { derived } from '../core/records/derived'
import { allBy, byId } from '../core/records/records'
import type { Item } from '../core/stock/items'
import { stockMoves } from '../core/stock/stock'
import { today } from '../core/values/dates'
import { gid, inPercent, num, readNumber } from '../core/values/values'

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

/** What the opening stock is worth in the books. */
export const openingValue = ({ track, openQty, cost }: Item) => (track ? num(openQty) * num(cost) : 0)

/** Refuses volume prices that would be read as others: "10:19,5" sells at 19. */
function demandTiers(tiers = '') {
  const steps = tiers.split(',').filter(step => step.trim())
  const isStep = (step: string) => /^[^:]+:[^:]+$/.test(step) && step.split(':').every(part => readNumber(part) > 0)
  if (!steps.every(isStep)) throw new Refusal('Write volume prices as quantity:price, like 10:21, 50:19.5')
}

/** Complete an item right before it is stored, by hand or from a file. `previous` is the version that it replaces. */
export const itemFinishers: ((company: Company, item: Item, previous?: Item) => void)[] = []

export function finishItem(company: Company, item: Item) {
  const previous = byId(company.items, item.id)
  for (const finish of itemFinishers) finish(company, item, previous)
}

/**
 * Stores a new item, or what was changed of one. Fields of other modules stay, those of its parts too. Answers what the
 * user is told when it has to wait.
 */
export const storeItem = (company: Company, draft: Item, changes: Partial<Item>): string | undefined =>
  storeRecord(company, 'items', draft, changes, item => {
    demandTiers(changes.tiers)
    if (changes.disc !== undefined) item.disc = inPercent(changes.disc)
    // Older items have opening stock without a date. It stays where it was when something else changes.
    if ('openDate' in changes || 'openQty' in changes) item.openDate ||= today()
    if (changes.bom) item.bom = changes.bom.filter(({ itemId, qty }) => itemId && num(qty) > 0)
    finishItem(company, item)
  })

// The value of the stock and the cost of sales follow from it. Opening stock alone leaves the books as it came.
stays('items', (company, { id, name, track }) =>
  track && stockMoves(company, id).some(({ docId, adjId }) => docId ?? adjId)
    ? `${name} has moved in stock, and the books need it`
    : undefined,
)
