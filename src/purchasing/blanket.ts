import { Refusal } from '../core/access/access'
import type { Company } from '../core/company'
import { allBy } from '../core/records/records'
import { uomF } from '../core/stock/items'
import { type OrderLine, orderLines } from '../core/stock/orders'
import { type Doc, live } from '../core/trade/documents'
import { today } from '../core/values/dates'
import { type Figure, num } from '../core/values/values'
import { OWN_FIELDS } from '../documents/changes/copying'
import { makeDocument } from '../documents/making'
import { partyOf, partySnap } from '../documents/parties'
import { toQty } from './arrived'

declare module '../core/trade/documents' {
  interface Doc {
    /** Only agrees on prices and quantities: what is delivered is ordered from it later. */
    blanket?: boolean
    /** Until when that was agreed. */
    blanketTo?: string
  }
}

export const blanketOrders = (company: Company) =>
  allBy(company.docs, 'type', 'PO').filter(doc => doc.blanket === true && live(doc))

/** A line of a blanket order, in its own unit. */
export interface BlanketLineStatus extends Pick<OrderLine, 'line' | 'at'> {
  agreed: number
  called: number
  left: number
}

/** What was agreed, what was ordered of it, and what is left. */
export const blanketOpen = (company: Company, blanket: Doc): BlanketLineStatus[] =>
  orderLines(company, blanket, doc => doc.type === 'PO' && live(doc))
    .filter(({ line: { itemId, desc } }) => itemId || desc)
    .map(({ line, at, ordered, done }) => {
      const [agreed, called] = [ordered, done].map(units => toQty(units / uomF(line))) as [number, number]
      return { line, at, agreed, called, left: toQty(agreed - called) }
    })

/** The next order from a blanket order, at its prices. `wanted` is what is ordered of each line, by its place. */
export function callOff(company: Company, blanket: Doc, wanted: Readonly<Record<number, Figure>>): Doc {
  const lines = blanketOpen(company, blanket).flatMap(({ line, at, left }) => {
    const qty = num(wanted[at])
    if (toQty(qty) > Math.max(left, 0)) throw new Refusal(`More than is still open on ${line.desc}`)
    return qty > 0 ? { ...line, qty } : []
  })
  if (!lines.length) throw new Refusal('Nothing to call off')
  const { id, number, partyId, partyName, cur, rate, taxInc, pw } = blanket
  const party = partyOf(company, blanket)
  const order = makeDocument(company, 'PO', {
    partyId,
    partyName,
    ...(party && partySnap(today(), party)),
    cur,
    rate,
    taxInc,
    pw,
    lines,
    notes: `Call-off from blanket order ${number}`,
  })
  return { ...order, from: id, rate: blanket.rate }
}

export function install() {
  OWN_FIELDS.push('blanket', 'blanketTo')
}
