import type { Company } from '../core/company'
import { halfCoin } from '../core/money/money'
import { balances, entriesOf } from './balances'
import type { EntrySource } from './entries'
import { GROUPS, GRP, ledgerInfo } from './ledgers'

export interface LedgerRow {
  date: string
  ref: string
  type: string
  /** Narration, and the ledgers on the other side. */
  particulars: string
  dr: number
  cr: number
  /** Of the ledger after the row. */
  balance: number
  src?: EntrySource
}

/** The statement of a ledger for a period, after a row with what it begins with. */
export function ledgerRows(company: Company, ledger: string, from: string, to: string): LedgerRow[] {
  const rows: LedgerRow[] = []
  let balance = 0
  let opening = 0
  for (const { date, ref, type, narr, lines, src } of entriesOf(company, ledger)) {
    if (date > to) break
    const others = [...new Set(lines.map(({ a }) => a))].filter(id => id !== ledger).slice(0, 2)
    const names = others.map(id => ledgerInfo(company, id).name).join(', ')
    // Payments tell whose they are already.
    const particulars = narr.includes(names) ? narr : [narr, names].filter(Boolean).join(' → ')
    for (const { a, dr, cr } of lines) {
      if (a !== ledger) continue
      balance += dr - cr
      if (date < from) opening = balance
      else rows.push({ date, ref, type, particulars, dr, cr, balance, src })
    }
  }
  return [{ date: from, ref: '', type: 'Opening balance', particulars: '', dr: 0, cr: 0, balance: opening }, ...rows]
}

export interface LedgerAmount {
  id: string
  name: string
  /** Above zero on the usual side of its group. */
  amount: number
}

interface GroupedAmounts {
  /** The ledgers of each group, by its id. */
  g: Record<string, LedgerAmount[]>
  /** What a group adds up to. */
  tot(group: string): number
}

export interface ProfitFigures extends GroupedAmounts {
  gross: number
  net: number
}

export interface BalanceSheetFigures extends GroupedAmounts {
  assets: number
  liab: number
  /** All profit so far. */
  pl: number
  /** 0 when the books balance. */
  diff: number
}

const { compare } = new Intl.Collator()

/** Balances under the groups of some natures. Smaller ones than `least` aren't listed, but count. */
function grouped(company: Company, all: Map<string, number>, natures: string, least: number): GroupedAmounts {
  const g: GroupedAmounts['g'] = {}
  const totals: Record<string, number> = {}
  for (const [id, balance] of all) {
    const { name, group } = ledgerInfo(company, id)
    const nature = GRP.get(group)?.nat ?? 'L'
    if (!natures.includes(nature)) continue
    const amount = 'AE'.includes(nature) ? balance : -balance
    totals[group] = (totals[group] ?? 0) + amount
    if (Math.abs(amount) < least) continue
    g[group] ??= []
    g[group].push({ id, name, amount })
  }
  for (const ledgers of Object.values(g)) ledgers.sort((a, b) => compare(a.name, b.name))
  return { g, tot: group => totals[group] ?? 0 }
}

function profit(company: Company, all: Map<string, number>): ProfitFigures {
  // Less is what binary fractions leave.
  const { g, tot } = grouped(company, all, 'IE', 1e-6)
  const gross = tot('sales') + tot('dirinc') - tot('purch') - tot('direxp')
  return { g, tot, gross, net: gross + tot('indinc') - tot('indexp') }
}

/** Profit and loss of a period, or of one cost centre in it. */
export const plFigures = (company: Company, from?: string, to?: string, cc?: string) =>
  profit(company, balances(company, from, to, cc))

/** The balance sheet at the end of a day. */
export function bsFigures(company: Company, asOf?: string): BalanceSheetFigures {
  const all = balances(company, undefined, asOf)
  const { g, tot } = grouped(company, all, 'AL', halfCoin(company))
  const sum = (nature: string) => GROUPS.reduce((total, { id, nat }) => (nat === nature ? total + tot(id) : total), 0)
  const [assets, liab] = [sum('A'), sum('L')]
  const pl = profit(company, all).net
  return { g, tot, assets, liab, pl, diff: assets - liab - pl }
}
