import type { Company } from './company'
import { type Doc, live } from './documents'
import { byId, grouped } from './records'

declare module './company' {
  interface Collections {
    landCosts: LandedCost
  }
}

/** Freight, duty and the like, moved from an expense into the cost of the goods on a purchase bill. */
export interface LandedCost {
  id: string
  date: string
  billId: string
  billNo: string
  /** In the company's currency. */
  amount: number
  basis: 'value' | 'qty'
  /** The ledger in which the charge was booked. */
  ledger: string
  note: string
  alloc: LandedCostShare[]
}

export interface LandedCostShare {
  /** Place of the line on the bill. */
  line: number
  itemId: string
  qty: number
  amt: number
}

const costsOn = grouped(({ alloc }: LandedCost) => alloc.map(({ itemId }) => itemId))

/** What was added to the cost of an item, and with which bill. A cancelled bill adds nothing. */
export const landedOn = ({ docs, landCosts }: Company, itemId: string) =>
  costsOn(landCosts, itemId).flatMap(({ date, billId, alloc }) => {
    const bill: Doc | undefined = byId(docs, billId)
    if (!bill || !live(bill)) return []
    return alloc.filter(share => share.itemId === itemId).map(({ amt }) => ({ date, billId, amt }))
  })
