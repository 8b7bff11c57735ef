import type { Company } from '../../core/company'
import { derivedFor } from '../../core/records/derived'
import { byId } from '../../core/records/records'
import { hasPrices, type Side, T } from '../../core/trade/doctypes'
import { inTurnover, rate } from '../../core/trade/documents'
import { totalsOf } from '../../core/trade/figures'
import { datedIn } from '../../core/trade/turnover'
import { given } from '../../core/values/given'
import type { Period } from '../../core/values/periods'
import { balances, ledgerBal } from '../balances'
import { GRP, inProfit, ledgerInfo } from '../ledgers'
import { companyOf, coName, GRP_CFG, grpMembers, grpRateAvg, grpRateOn, icOf, icOfDoc } from './group'

// The books of a group: those of its companies in one currency, without what they owe and sell each other. In every
// amount, debit is above zero.

export interface ConsolidationRow {
  key: string
  label: string
  /** Account group. */
  group: string
  /** By company. */
  by: Record<string, number>
  /** What is taken out because it stayed within the group. */
  elim: number
  total: number
}

export interface ConsolidationResult {
  rows: ConsolidationRow[]
  /** The companies that it consists of. */
  mem: string[]
  /** Currencies without a rate: their companies are left out. */
  miss: string[]
  /** What all totals add up to: nothing, or something is wrong. */
  check: number
  /** What each company sold to the others, and bought from them. */
  icTx: Record<string, InternalTrade>
}

interface InternalTrade {
  sales: number
  purchases: number
}

/** Less isn't worth a row. */
export const LEAST = 0.005

/** Of a customer's or a supplier's ledger: the company of the group that it stands for. */
function otherIn(company: Company, ledger: string): { side: Side; other: string } | undefined {
  const side = ({ 'C:': 'c', 'S:': 's' } as const)[ledger.slice(0, 2)]
  const other = side && icOf(byId(side === 'c' ? company.customers : company.suppliers, ledger.slice(2)))
  return other ? { side, other } : undefined
}

/** The row with a key, made where there is none yet. */
type RowOf = (key: string, label: string, group: string) => ConsolidationRow

/** Where a balance stands. Customers, suppliers and accounts are one row each, but for those of the group. */
function balanceRow(company: Company, id: string, ledger: string, rowOf: RowOf): ConsolidationRow {
  const { name, group } = ledgerInfo(company, ledger)
  const ic = otherIn(company, ledger)
  if (ic) {
    const label = `${ic.side === 'c' ? 'Receivable from' : 'Payable to'} ${coName(ic.other)} (intercompany)`
    return rowOf(`IC:${ic.side.toUpperCase()}:${id}:${ic.other}`, label, group)
  }
  const isOneOfMany = /^[CSA]:/.test(ledger)
  return isOneOfMany ? rowOf(`L:${group}`, GRP.get(group)?.n ?? group, group) : rowOf(`L:${group}:${name}`, name, group)
}

/**
 * What the group takes from the books of a company: balances at the end of a period, what moved in it, and what was traded
 * within the group. Kept, because the screen asks each time that it is drawn.
 */
const booksOf = derivedFor((company, from: string, to: string, _members: string) => ({
  balances: balances(company, undefined, to),
  moved: balances(company, from, to),
  trade: tradeWithin(company, from, to),
}))

/** What a company sold to others of the group, and bought from them, before tax and in its own currency. */
function tradeWithin(company: Company, from: string, to: string): InternalTrade {
  let [sales, purchases] = [0, 0]
  for (const doc of datedIn(company.docs, from, to)) {
    const type = T[doc.type]
    if (!type || !hasPrices(doc) || !inTurnover(doc) || !icOfDoc(company, doc)) continue
    const net = totalsOf(company, doc).net * rate(company, doc)
    sales += type.sale * net
    purchases += type.buy * net
  }
  return { sales, purchases }
}

/** Adds the books of a company. What its currency gained or lost meanwhile has a row of its own, so that they balance. */
function addBooks(id: string, books: ReturnType<typeof booksOf>, closing: number, average: number, rowOf: RowOf) {
  const company = companyOf(id)
  let sum = 0
  const add = (row: ConsolidationRow, amount: number) => {
    row.by[id] = (row.by[id] ?? 0) + amount
    sum += amount
  }
  let earlier = 0
  for (const [ledger, balance] of books.balances)
    if (inProfit(ledgerInfo(company, ledger).group)) earlier += balance - (books.moved.get(ledger) ?? 0)
    else add(balanceRow(company, id, ledger, rowOf), balance * closing)
  add(rowOf('RE:prior', given('Retained earnings (earlier periods)'), 'reserves'), earlier * closing)
  for (const [ledger, balance] of books.moved) {
    const { name, group } = ledgerInfo(company, ledger)
    if (inProfit(group)) add(rowOf(`L:${group}:${name}`, name, group), balance * average)
  }
  add(rowOf('CTA', given('Currency translation reserve'), 'reserves'), -sum)
}

const sumOf = (amounts: readonly number[]) => amounts.reduce((sum, amount) => sum + amount, 0)

/** Takes out what the companies owe and sold each other. Where their books differ, that has a row of its own. */
function eliminate(rows: readonly ConsolidationRow[], trade: readonly InternalTrade[], rowOf: RowOf) {
  const takeOut = (row: ConsolidationRow, amount: number) => {
    row.elim += amount
  }
  let left = 0
  for (const row of rows) {
    if (!row.key.startsWith('IC:')) continue
    const amount = sumOf(Object.values(row.by))
    takeOut(row, -amount)
    left += amount
  }
  takeOut(rowOf('ICDIFF', given('Intercompany difference (to reconcile)'), 'curliab'), left)
  const sales = sumOf(trade.map(({ sales }) => sales))
  const purchases = sumOf(trade.map(({ purchases }) => purchases))
  if (!sales && !purchases) return
  takeOut(rowOf('L:sales:Sales', 'Sales', 'sales'), sales)
  takeOut(rowOf('L:purch:Purchases – non-stock', 'Purchases – non-stock', 'purch'), -purchases)
  takeOut(rowOf('ICPLDIFF', given('Intercompany sales / purchases difference'), 'indexp'), purchases - sales)
}

export function consolidate(period: Period): ConsolidationResult {
  const found = new Map<string, ConsolidationRow>()
  const rowOf: RowOf = (key, label, group) => {
    const row = found.get(key) ?? { key, label, group, by: {}, elim: 0, total: 0 }
    found.set(key, row)
    return row
  }
  const icTx: ConsolidationResult['icTx'] = {}
  const miss = new Set<string>()
  for (const id of grpMembers()) {
    const company = companyOf(id)
    const { currency } = company.settings
    const [closing, average] = [grpRateOn(currency, period.to), grpRateAvg(currency, period)]
    if (!closing || !average) {
      miss.add(`${currency} → ${GRP_CFG()?.cur}`)
      continue
    }
    const books = booksOf(company, period.from, period.to, grpMembers().join())
    addBooks(id, books, closing, average, rowOf)
    const { sales, purchases } = books.trade
    icTx[id] = { sales: sales * average, purchases: purchases * average }
  }
  eliminate([...found.values()], Object.values(icTx), rowOf)

  const rows = [...found.values()].map(row => ({ ...row, total: row.elim + sumOf(Object.values(row.by)) }))
  return { rows, mem: Object.keys(icTx), miss: [...miss], check: sumOf(rows.map(({ total }) => total)), icTx }
}

/** What two companies say that one owes the other, in the currency of the group. */
export interface ReconciliationPair {
  a: string
  b: string
  /** What `b` owes by the books of `a`; nothing without a rate. */
  aSays?: number
  /** What `a` owes by the books of `b`. */
  bSays?: number
  diff?: number
}

function owedBy(id: string, other: string, date: string): number | undefined {
  const company = companyOf(id)
  const factor = grpRateOn(company.settings.currency, date)
  if (!factor) return
  const ledgers = [
    ...company.customers.filter(party => icOf(party) === other).map(party => `C:${party.id}`),
    ...company.suppliers.filter(party => icOf(party) === other).map(party => `S:${party.id}`),
  ]
  return ledgers.reduce((sum, ledger) => sum + ledgerBal(company, ledger, date), 0) * factor
}

/** Compares what all companies of the group say of each other on a day. */
export function icRecon(date: string): ReconciliationPair[] {
  const members = grpMembers().sort()
  return members.flatMap((a, at) =>
    members.slice(at + 1).map(b => {
      const [aSays, bSays] = [owedBy(a, b, date), owedBy(b, a, date)]
      return { a, b, aSays, bSays, diff: aSays === undefined || bSays === undefined ? undefined : aSays + bSays }
    }),
  )
}
