import { Refusal } from '../../core/access/access'
import { audit } from '../../core/audit'
import type { Company } from '../../core/company'
import { qfmt } from '../../core/money/money'
import { derivedFor } from '../../core/records/derived'
import { byId, whole } from '../../core/records/records'
import type { Item } from '../../core/stock/items'
import { TINY } from '../../core/stock/stock'
import { today } from '../../core/values/dates'
import { type Figure, inOrder, num } from '../../core/values/values'
import { materialsOf, needsOf } from '../bom/bom'
import { woComplete } from '../orders/completing'
import { available } from '../orders/materials'
import { itemName, type Lot, type WorkOrder, woMake } from '../orders/orders'

/** What was made on a day, told in one go. */
export interface DailyEntry {
  itemId: string
  date: string
  good: Figure
  /** Takes materials, too. */
  scrap: Figure
  wh: string
  note: string
}

const madeIn = ({ good, scrap }: DailyEntry) => Math.max(0, num(good)) + Math.max(0, num(scrap))

export interface Needed {
  item: Item
  qty: number
  /** What can be taken on that day in that godown; nothing where no stock is kept. */
  there?: number
  isShort: boolean
}

/** The materials that an entry will take. */
export const prodNeed = (company: Company, entry: DailyEntry): Needed[] =>
  [...needsOf(materialsOf(company, byId(company.items, entry.itemId)), madeIn(entry))].flatMap(([id, qty]) => {
    const item = byId(company.items, id)
    if (!item) return []
    const there = item.track ? available(company, id, entry.date || today(), entry.wh) : undefined
    return { item, qty, there, isShort: there !== undefined && there < qty - TINY }
  })

/** Makes a work order and completes it at once. */
export function prodSave(company: Company, entry: DailyEntry): WorkOrder {
  const { itemId, good, scrap, wh, note } = entry
  const date = entry.date || today()
  if (!(num(good) > 0)) throw new Refusal('Enter the good quantity', { field: 'good' })
  return whole(company, () => {
    const begun = { wh, note: note.trim(), daily: 1, start: date, released: date } as const
    const { id, number } = woMake(company, itemId, madeIn(entry), date, begun)
    audit(company, 'Production entry', `${number} · ${itemName(company, itemId)} × ${qfmt(company, good)}`)
    return woComplete(company, id, { good, scrap, date, batch: '', exp: '', serials: '', final: true })
  })
}

export interface FinishedLot extends Lot {
  id: string
  order: WorkOrder
}

/** All that was finished in a period, the newest first. */
export const lotsIn = derivedFor(({ workOrders }: Company, from: string, to: string): readonly FinishedLot[] =>
  workOrders
    .flatMap(order => order.outputs.map((lot, at) => ({ ...lot, id: `${order.id}.${at}`, order })))
    .filter(({ date }) => from <= date && date <= to)
    .sort((a, b) => inOrder(b.date, a.date)),
)
