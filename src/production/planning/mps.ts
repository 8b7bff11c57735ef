import { Refusal } from '../../core/access/access'
import { audit } from '../../core/audit'
import type { Company } from '../../core/company'
import { collection } from '../../core/kinds/collections'
import { loadSteps } from '../../core/normalize'
import { derived } from '../../core/records/derived'
import { thisDay } from '../../core/records/noticed'
import { byId, put, remove, whole } from '../../core/records/records'
import { monthEnd, stepMonth, today } from '../../core/values/dates'
import { type Figure, num, readNumber } from '../../core/values/values'
import { toQty } from '../../purchasing/arrived'
import { madeItems } from '../bom/bom'
import { woLeft, woMake } from '../orders/orders'
import { onHand, openDemand } from './demand'

/** How many of an item are to be made in a month. */
export interface PlannedQty {
  id: string
  itemId: string
  /** "2027-01" */
  month: string
  qty: number
}

declare module '../../core/company' {
  interface Collections {
    mps: PlannedQty
  }
}

collection('mps', {
  one: 'Planned quantity',
  many: 'Planned quantities',
  modules: 'stock',
  apart: true,
  unbooked: true,
  dates: [],
})

const idOf = (itemId: string, month: string) => `${itemId} ${month}`

/** The current month and the next five. */
export const mpsMonths = (day = today()) => Array.from({ length: 6 }, (_, at) => stepMonth(day.slice(0, 7), at))

/** What becomes of an item in one month. */
export interface MpsMonth {
  month: string
  plan: number
  /** What open orders need then. */
  needed: number
  /** What work orders make then: what was made of them, and what is left. */
  made: number
  left: number
  /** What is there at its end. */
  end: number
}

/** What is late counts in the first month: it is still to come. */
const months = derived((company: Company) => {
  const [first = ''] = mpsMonths(thisDay())
  const found = new Map<string, Pick<MpsMonth, 'needed' | 'made' | 'left'>>()
  const add = (itemId: string, date: string, key: 'needed' | 'made' | 'left', qty: number) => {
    const id = idOf(itemId, date < first ? first : date.slice(0, 7))
    const month = found.get(id) ?? { needed: 0, made: 0, left: 0 }
    found.set(id, { ...month, [key]: month[key] + qty })
  }
  for (const { itemId, date, qty } of openDemand(company)) add(itemId, date, 'needed', qty)
  for (const order of company.workOrders) {
    const { itemId, due, outputs } = order
    // Of an order from an earlier month, this month only has what was made in it.
    for (const { good, date } of outputs) if (due >= first || date >= first) add(itemId, due, 'made', good)
    add(itemId, due, 'left', woLeft(order))
  }
  return found
})

/** How the stock of an item goes on, month by month. */
export function mpsOf(company: Company, itemId: string): MpsMonth[] {
  const item = byId(company.items, itemId)
  let end = item ? onHand(company, item) : 0
  return mpsMonths().map(month => {
    const id = idOf(itemId, month)
    const { needed, made, left } = months(company).get(id) ?? { needed: 0, made: 0, left: 0 }
    const plan = byId(company.mps, id)?.qty ?? 0
    // What was made is in stock already.
    end = toQty(end + Math.max(plan - made, left) - needed)
    return { month, plan, needed, made, left, end }
  })
}

export function mpsSet(company: Company, itemId: string, month: string, given: Figure) {
  const qty = given === '' ? 0 : readNumber(given)
  if (!(qty >= 0)) throw new Refusal(`“${given}” is no quantity`)
  const id = idOf(itemId, month)
  if (qty) put(company, 'mps', { id, itemId, month, qty })
  else remove(company, 'mps', id)
}

/** Makes work orders for what the plan of this month still lacks. Answers how many. */
export function mpsMake(company: Company): number {
  const wanted = madeItems(company).flatMap(({ id }) => {
    const [{ month, plan, made, left }] = mpsOf(company, id) as [MpsMonth]
    const qty = toQty(plan - made - left)
    return qty > 0 ? { id, qty, note: `From the production plan ${month}` } : []
  })
  if (wanted.length)
    whole(company, () => {
      for (const { id, qty, note } of wanted) woMake(company, id, qty, monthEnd(today()), { note })
      audit(company, 'Production plan', `${wanted.length} work order(s)`)
    })
  return wanted.length
}

/** Older files hold one map of items in place of the list, and it was read as one record. */
function readMap(company: Company) {
  const old = company.mps.filter(({ month }) => !month)
  const planned = old.flatMap(({ id: _, ...items }) =>
    Object.entries(items).flatMap(([itemId, months]) =>
      Object.entries(Object(months)).flatMap(([month, qty]) =>
        num(qty) > 0 ? { id: idOf(itemId, month), itemId, month, qty: num(qty) } : [],
      ),
    ),
  )
  remove(
    company,
    'mps',
    old.map(({ id }) => id),
  )
  put(company, 'mps', planned)
}

export function install() {
  loadSteps.push(readMap)
}
