import type { Company } from '../company'
import { collection } from '../kinds/collections'
import { byId, grouped } from '../records/records'
import { live } from '../trade/documents'
import { num } from '../values/values'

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

collection('landCosts', {
  one: 'Landed cost',
  many: 'Landed costs',
  modules: 'purch stock',
  apart: true,
  binds: true,
  dates: ['date'],
  lacking: { date: '', ledger: '', alloc: [] },
})

export interface LandedCostShare {
  /** Place of the line on the bill. */
  line: number
  itemId: string
  qty: number
  amt: number
}

const costsOn = grouped(({ alloc }: LandedCost) => alloc.map(({ itemId }) => itemId))

/** The landed costs of an item, with their bills. */
export const landedBills = ({ docs, landCosts }: Company, itemId: string) =>
  costsOn(landCosts, itemId).map(cost => ({ cost, bill: byId(docs, cost.billId) }))

/** What was added to the cost of an item, and with which bill. A cancelled bill adds nothing. */
export const landedOn = (company: Company, itemId: string) =>
  landedBills(company, itemId).flatMap(({ cost: { id: landId, date, alloc }, bill }) =>
    alloc.flatMap(({ itemId: id, amt }) =>
      bill && live(bill) && id === itemId ? [{ landId, date, bill, amt: num(amt) }] : [],
    ),
  )
