import type { Company } from '../../core/company'
import { byId } from '../../core/records/records'
import { hasPrices, type Side, T } from '../../core/trade/doctypes'
import { live, rate } from '../../core/trade/documents'
import { totalsOf } from '../../core/trade/figures'
import { datedIn } from '../../core/trade/turnover'
import type { Period } from '../../core/values/periods'
import { balances, ledgerBal } from '../balances'
import { GRP, ledgerInfo } from '../ledgers'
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
  icTx: Record<string, { sales: number; purchases: number }>
}

/** Less isn't worth a row. */
export const LEAST = 0.005

/** Of a customer's or a supplier's ledger: the company of the group that it stands for. */
function otherIn(company: Company, ledger: string): { side: Side; other: string } | undefined {
  const side = ({ 'C:': 'c', 'S:': 's' } as const)[ledger.slice(0, 2)]
  const other = side && icOf(byId(side === 'c' ? company.customers : company.suppliers, ledger.slice(2)))
  return other ? { side, other } : undefined
}

export function consolidate({ from, to }: Period): ConsolidationResult {
  const found = new Map<string, ConsolidationRow>()
  const rowOf = (key: string, label: string, group: string): ConsolidationRow => {
    const row = found.get(key) ?? { key, label, group, by: {}, elim: 0, total: 0 }
    found.set(key, row)
    return row
  }
  const icRows = new Set<ConsolidationRow>()
  const icTx: ConsolidationResult['icTx'] = {}
  const miss = new Set<string>()

  for (const id of grpMembers()) {
    const company = companyOf(id)
    const { currency } = company.settings
    const closing = grpRateOn(currency, to)
    const average = grpRateAvg(currency, { from, to })
    if (!closing || !average) {
      miss.add(`${currency} → ${GRP_CFG()?.cur}`)
      continue
    }
    let sum = 0
    const add = (row: ConsolidationRow, amount: number) => {
      row.by[id] = (row.by[id] ?? 0) + amount
      sum += amount
    }
    let earlier = 0
    const period = balances(company, from, to)
    for (const [ledger, balance] of balances(company, undefined, to)) {
      const { name, group } = ledgerInfo(company, ledger)
      if ('IE'.includes(GRP.get(group)?.nat ?? '')) {
        earlier += balance - (period.get(ledger) ?? 0)
        continue
      }
      const ic = otherIn(company, ledger)
      if (ic) {
        const label = `${ic.side === 'c' ? 'Receivable from' : 'Payable to'} ${coName(ic.other)} (intercompany)`
        const row = rowOf(`IC:${ic.side.toUpperCase()}:${id}:${ic.other}`, label, group)
        icRows.add(row)
        add(row, balance * closing)
      } else if (/^[CSA]:/.test(ledger)) add(rowOf(`L:${group}`, GRP.get(group)?.n ?? group, group), balance * closing)
      else add(rowOf(`L:${group}:${name}`, name, group), balance * closing)
    }
    add(rowOf('RE:prior', 'Retained earnings (earlier periods)', 'reserves'), earlier * closing)
    for (const [ledger, balance] of period) {
      const { name, group } = ledgerInfo(company, ledger)
      if ('IE'.includes(GRP.get(group)?.nat ?? '')) add(rowOf(`L:${group}:${name}`, name, group), balance * average)
    }
    add(rowOf('CTA', 'Currency translation reserve', 'reserves'), -sum)
    icTx[id] = tradeWithin(company, { from, to }, average)
  }

  const eliminate = (row: ConsolidationRow, amount: number) => {
    row.elim += amount
  }
  let left = 0
  for (const row of icRows) {
    const amount = Object.values(row.by).reduce((sum, balance) => sum + balance, 0)
    eliminate(row, -amount)
    left += amount
  }
  eliminate(rowOf('ICDIFF', 'Intercompany difference (to reconcile)', 'curliab'), left)
  const trade = Object.values(icTx)
  const sales = trade.reduce((sum, { sales }) => sum + sales, 0)
  const purchases = trade.reduce((sum, { purchases }) => sum + purchases, 0)
  if (sales || purchases) {
    eliminate(rowOf('L:sales:Sales', 'Sales', 'sales'), sales)
    eliminate(rowOf('L:purch:Purchases – non-stock', 'Purchases – non-stock', 'purch'), -purchases)
    eliminate(rowOf('ICPLDIFF', 'Intercompany sales / purchases difference', 'indexp'), purchases - sales)
  }

  const rows = [...found.values()].map(row => ({
    ...row,
    total: Object.values(row.by).reduce((sum, amount) => sum + amount, row.elim),
  }))
  const check = rows.reduce((sum, { total }) => sum + total, 0)
  return { rows, mem: Object.keys(icTx), miss: [...miss], check, icTx }
}

/** What a company sold to others of the group in a period, and bought from them, before tax. */
function tradeWithin(company: Company, { from, to }: Period, factor: number) {
  let [sales, purchases] = [0, 0]
  for (const doc of datedIn(company.docs, from, to)) {
    const type = T[doc.type]
    if (!type || !hasPrices(doc) || !live(doc) || !icOfDoc(company, doc)) continue
    const net = totalsOf(company, doc).net * rate(company, doc) * factor
    sales += type.sale * net
    purchases += type.buy * net
  }
  return { sales, purchases }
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
