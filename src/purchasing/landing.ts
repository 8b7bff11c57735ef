import { ledgerBal } from '../books/balances'
import { allLedgers } from '../books/ledgers'
import { expenseLedger } from '../books/money'
import { demand, Refusal } from '../core/access/access'
import { audit } from '../core/audit'
import type { Company } from '../core/company'
import { stays } from '../core/kinds/collections'
import { inCoins, isOwed, plain } from '../core/money/money'
import { derived } from '../core/records/derived'
import { allBy, byId, put, remove, whole } from '../core/records/records'
import { landedValue } from '../core/stock/docvalue'
import type { LandedCost, LandedCostShare } from '../core/stock/landed'
import { stockSign } from '../core/stock/stock'
import { type Doc, lineCalc, live } from '../core/trade/documents'
import { type Expense, expNet } from '../core/trade/expenses'
import { type Figure, gid, num } from '../core/values/values'
import { docStored } from '../documents/storing'
import { expenseFinishers } from '../finance/expenses/expenses'
import { BUYING } from './buying'

/** The groups of ledgers in which freight, duty and the like are booked. */
export const CHARGES: readonly string[] = ['purch', 'direxp', 'indexp']

/** The lines of a bill that went into stock, with their places. */
const stocked = (company: Company, bill: Doc) =>
  stockSign(company, bill)
    ? [...bill.lines.entries()].filter(([, { itemId, qty }]) => num(qty) > 0 && byId(company.items, itemId)?.track)
    : []

/** Bills that can carry more cost, the newest first. */
export const landable = derived((company: Company): readonly Doc[] =>
  allBy(company.docs, 'type', 'PB')
    .filter(bill => stocked(company, bill).length)
    .reverse(),
)

/** Parts an amount among the goods of a bill: what rounding leaves over goes to the last. */
function shares(company: Company, bill: Doc, amount: number, basis: LandedCost['basis']): LandedCostShare[] {
  const lines = stocked(company, bill).map(([at, line]) => ({
    line: at,
    itemId: line.itemId ?? '',
    qty: num(line.qty),
    weight: basis === 'qty' ? num(line.qty) : lineCalc(line, bill.taxInc).net,
  }))
  const all = lines.reduce((sum, { weight }) => sum + weight, 0)
  if (all <= 0) return []
  const round = (value: number) => inCoins(company, value)
  let left = amount
  return lines.map(({ weight, ...line }, at) => {
    const amt = at === lines.length - 1 ? left : round((amount * weight) / all)
    left = round(left - amt)
    return { ...line, amt }
  })
}

export interface LandedEntry extends Pick<LandedCost, 'billId' | 'basis' | 'ledger' | 'note'> {
  amount: Figure
}

/** Moves a charge from its ledger into the cost of the goods on a bill. */
export function landSave(company: Company, { billId, amount, basis, ledger, note }: LandedEntry): LandedCost {
  demand(BUYING)
  const bill = byId(company.docs, billId)
  if (bill?.type !== 'PB' || !live(bill)) throw new Refusal('Choose a purchase bill', { field: 'billId' })
  const added = inCoins(company, num(amount))
  if (added <= 0) throw new Refusal('Give the amount to add to the stock cost', { field: 'amount' })
  if (!allLedgers(company).some(({ id, group }) => id === ledger && CHARGES.includes(group)))
    throw new Refusal('Choose the expense ledger where the freight / duty was booked', { field: 'ledger' })
  if (!stocked(company, bill).length) throw new Refusal('This bill has no stock items')
  const alloc = shares(company, bill, added, basis)
  if (!alloc.length) throw new Refusal('Nothing to spread the cost over')
  const { date, number: billNo } = bill
  const cost = { id: `lc${gid()}`, date, billId, billNo, amount: added, basis, ledger, note: note.trim(), alloc }
  whole(company, () => {
    put(company, 'landCosts', cost)
    audit(company, 'Landed cost added', `${billNo} · ${plain(company, added)}`)
  })
  return cost
}

export function landDel(company: Company, id: string) {
  demand({ right: 'del', ...BUYING })
  const cost = byId(company.landCosts, id)
  if (!cost) return
  whole(company, () => {
    remove(company, 'landCosts', id)
    audit(company, 'Landed cost removed', `${cost.billNo} · ${plain(company, cost.amount)}`)
  })
}

/** What lies on a bill follows its goods when the bill is corrected. */
function followBill(company: Company, bill: Doc, previous?: Doc) {
  if (!previous) return
  for (const cost of allBy(company.landCosts, 'billId', bill.id)) {
    const { date, number: billNo } = bill
    const alloc = live(bill) ? shares(company, bill, cost.amount, cost.basis) : cost.alloc
    const moved = { ...cost, date, billNo, alloc }
    if (JSON.stringify(moved) !== JSON.stringify(cost)) put(company, 'landCosts', moved)
  }
}

/** Whether a bill may still count, or count again: it was only cancelled, or lies in the recycle bin. */
const mayCount = ({ docs, bin }: Company, { billId }: LandedCost) => Boolean(byId(docs, billId) ?? byId(bin, billId))

/** What goods take out of a ledger; nothing where none do. */
function carriedFrom(company: Company, ledger: string) {
  const costs = allBy(company.landCosts, 'ledger', ledger).filter(cost => mayCount(company, cost))
  const waiting = costs.reduce((sum, cost) => sum + num(cost.amount) - landedValue(company, cost), 0)
  const last = costs.at(-1)
  return last && { billNo: last.billNo, left: ledgerBal(company, ledger) - waiting }
}

const staysFor = (billNo: string) =>
  `This expense is part of what the goods on ${billNo} cost. Remove their landed cost first.`

/** A charge that goods carry has to stay: without it, its ledger would be below zero, at the latest once their bill counts again. */
function isLanded(company: Company, expense: Expense): string | undefined {
  const carried = carriedFrom(company, expenseLedger(expense))
  if (carried && isOwed(company, expNet(company, expense) - carried.left)) return staysFor(carried.billNo)
}

/** Refuses to take such a charge out of its ledger by correcting it. */
function demandCharged(company: Company, expense: Expense, previous?: Expense) {
  if (!previous) return
  const ledger = expenseLedger(previous)
  const lost = expNet(company, previous) - (expenseLedger(expense) === ledger ? expNet(company, expense) : 0)
  const carried = isOwed(company, lost) && carriedFrom(company, ledger)
  if (carried && isOwed(company, lost - carried.left)) throw new Refusal(staysFor(carried.billNo))
}

export function install() {
  stays('expenses', isLanded)
  expenseFinishers.push(demandCharged)
  docStored.push(followBill)
}
