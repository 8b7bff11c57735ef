import type { Company } from '../core/company'
import { halfCoin } from '../core/money/money'
import { derivedFrom } from '../core/records/derived'
import { addDays } from '../core/values/dates'
import type { Period } from '../core/values/periods'
import { balances, eachMove, entriesOf } from './balances'
import type { EntrySource } from './entries'
import { bookMonths } from './journal'
import { GROUPS, GRP, ledgerInfo, RETAINED } from './ledgers'
import { newYears } from './years'

// Statements of ledgers know financial years: `newYears` puts income and expenses back to nothing.

/** The balances of all ledgers at the end of a day, income and expenses only of its financial year. */
export function yearBalances(company: Company, day: string): Map<string, number> {
  const found = balances(company, undefined, day)
  for (const { date, changes } of newYears(company))
    if (date <= day) for (const [id, change] of changes) found.set(id, (found.get(id) ?? 0) + change)
  return found
}

/** What all debit and all credit balances come to. Where both are the same, they also read the same. */
export function bothSides(all: ReadonlyMap<string, number>): [debits: number, credits: number] {
  const sum = (side: 1 | -1) => [...all.values()].reduce((total, balance) => total + Math.max(0, side * balance), 0)
  const [debits, credits] = [sum(1), sum(-1)]
  // Half a coin and what binary fractions leave would be rounded up on one side alone.
  return [debits, Math.abs(debits - credits) < 1e-6 ? debits : credits]
}

/** What moved a ledger in a period, after the balance that it began with. */
export interface LedgerMoves {
  opening: number
  dr: number
  cr: number
}

/** The ledgers that entries touch until the end of a period. */
export function ledgerMoves(company: Company, from: string, to: string): Map<string, LedgerMoves> {
  const found = new Map<string, LedgerMoves>()
  const movesOf = (id: string) => {
    const moves = found.get(id) ?? { opening: 0, dr: 0, cr: 0 }
    found.set(id, moves)
    return moves
  }
  for (const [id, balance] of balances(company, undefined, addDays(from, -1))) movesOf(id).opening = balance
  eachMove(company, { from, to }, (id, dr, cr) => {
    const moves = movesOf(id)
    moves.dr += dr
    moves.cr += cr
  })
  for (const { date, changes } of newYears(company))
    for (const [id, change] of date <= to ? changes : []) {
      const moves = movesOf(id)
      if (date <= from) moves.opening += change
      else if (change > 0) moves.dr += change
      else moves.cr -= change
    }
  return found
}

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

/** A row with the parts of its particulars: some of them are our words. */
export interface BookRow extends LedgerRow {
  narr: string
  others: readonly string[]
}

const told = (narr: string, others: readonly string[]) => ({
  particulars: [narr, others.join(', ')].filter(Boolean).join(' → '),
  ...{ narr, others },
})

/** The statement of a ledger for a period, after a row with what it begins with. */
export function ledgerRows(company: Company, ledger: string, from: string, to: string): BookRow[] {
  const rows: BookRow[] = []
  let balance = 0
  let opening = 0
  const years = newYears(company).filter(({ date, changes }) => date <= to && changes.has(ledger))
  const type = 'New financial year'
  const [narr, others] =
    ledger === RETAINED ? ['Earned in the year before', []] : [type, [ledgerInfo(company, RETAINED).name]]
  function beginYears(upto: string) {
    for (let year = years[0]; year && year.date <= upto; year = years[0]) {
      years.shift()
      const change = year.changes.get(ledger) ?? 0
      balance += change
      if (year.date <= from) opening = balance
      else if (Math.abs(change) > 1e-6)
        rows.push({
          date: year.date,
          ref: '',
          type,
          ...told(narr, others),
          dr: Math.max(change, 0),
          cr: Math.max(-change, 0),
          balance,
        })
    }
  }
  for (const { date, ref, type, narr, lines, src } of entriesOf(company, ledger)) {
    if (date > to) break
    beginYears(date)
    const others = [...new Set(lines.map(({ a }) => a))].filter(id => id !== ledger).slice(0, 2)
    const names = others.map(id => ledgerInfo(company, id).name)
    // Payments tell whose they are already.
    const said = told(narr, narr.includes(names.join(', ')) ? [] : names)
    for (const { a, dr, cr } of lines) {
      if (a !== ledger) continue
      balance += dr - cr
      if (date < from) opening = balance
      else rows.push({ date, ref, type, ...said, dr, cr, balance, src })
    }
  }
  beginYears(to)
  const first = { date: from, ref: '', type: 'Opening balance', ...told('', []), dr: 0, cr: 0, balance: opening }
  return [first, ...rows]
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

const profits = derivedFrom(
  company => [bookMonths(company), company.ledgers],
  (company, period: string) => plFigures(company, ...(period.split(' ') as [string, string])).net,
)

/** The profit of a period, for screens that draw it again and again. */
export const netProfit = (company: Company, { from, to }: Period) => profits(company, `${from} ${to}`)

/** The balance sheet at the end of a day. */
export function bsFigures(company: Company, asOf?: string): BalanceSheetFigures {
  const all = balances(company, undefined, asOf)
  const { g, tot } = grouped(company, all, 'AL', halfCoin(company))
  const sum = (nature: string) => GROUPS.reduce((total, { id, nat }) => (nat === nature ? total + tot(id) : total), 0)
  const [assets, liab] = [sum('A'), sum('L')]
  const pl = profit(company, all).net
  return { g, tot, assets, liab, pl, diff: assets - liab - pl }
}
