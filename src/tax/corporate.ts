import { type LedgerAmount, plFigures } from '../books/statements'
import type { Company } from '../core/company'
import { inCoins } from '../core/money/money'
import { firstSettings } from '../core/settings/settings'
import { today } from '../core/values/dates'
import { type Period, yearFrom } from '../core/values/periods'
import { type Figure, num } from '../core/values/values'

// The corporate tax of the Emirates.

/** What the books don't tell of it. Amounts are in the company's currency. */
export interface CorporateTaxSettings {
  /** The first month of the tax year, where that isn't the company's financial year. */
  fyStart: Figure
  /** Whether Small Business Relief is elected. */
  sbr: boolean
  /** Whether revenue was too high for it in an earlier period. */
  over3m: boolean
  /** Qualifying Free Zone Person. */
  qfzp: boolean
  /** Exempt income. */
  exempt: Figure
  /** Losses brought forward. */
  lossBF: Figure
  /** Other expenses that can't be deducted. */
  other: Figure
  /** How much of client entertainment can be deducted, in percent. */
  entPct: Figure
  /** Words in the names of ledgers, with commas between them: client entertainment, fines and donations. */
  entCats: string
  penCats: string
  donCats: string
}

declare module '../core/settings/settings' {
  interface Settings {
    ct: CorporateTaxSettings
  }
}
firstSettings({
  ct: {
    fyStart: '',
    sbr: true,
    over3m: false,
    qfzp: false,
    exempt: 0,
    lossBF: 0,
    other: 0,
    entPct: 50,
    entCats: 'entertain,hospitality',
    penCats: 'fine,penalt',
    donCats: 'donation,charity',
  },
})

export const ctFyStart = ({ settings: { ct, fyStart } }: Company) => num(ct.fyStart) || num(fyStart) || 1

/** The tax year of a day, or one so many years later. */
export const ctRange = (company: Company, day = today(), later = 0): Period => yearFrom(ctFyStart(company), day, later)

export const SBR_MOST = 3_000_000
const SBR_LAST = '2029-12-31'
const FREE = 375_000
const RATE = 0.09
/** How much of a profit losses of earlier years can take away. */
const LOSS_SHARE = 0.75

const isNamed = ({ name }: LedgerAmount, words: string) =>
  words
    .toLowerCase()
    .split(',')
    .map(word => word.trim())
    .some(word => word && name.toLowerCase().includes(word))

/** An expense, and how much of it can be deducted. */
export interface TaxedExpense extends LedgerAmount {
  /** Of those that can't, or not all. */
  kind?: 'entertainment' | 'fines' | 'donations'
  /** In percent. */
  share: number
}

function taxed({ settings: { ct } }: Company, ledger: LedgerAmount): TaxedExpense {
  // Each is added back once, whatever else its name says.
  if (isNamed(ledger, ct.entCats)) return { ...ledger, kind: 'entertainment', share: num(ct.entPct) }
  if (isNamed(ledger, ct.penCats)) return { ...ledger, kind: 'fines', share: 0 }
  if (isNamed(ledger, ct.donCats)) return { ...ledger, kind: 'donations', share: 0 }
  return { ...ledger, share: 100 }
}

/** Why Small Business Relief isn't there, or nothing where it is. */
function withoutRelief({ settings: { ct } }: Company, revenue: number, to: string): string | undefined {
  if (ct.qfzp) return 'Not available (QFZP)'
  if (revenue > SBR_MOST) return 'Not available (revenue above AED 3m)'
  if (ct.over3m) return 'Not available (exceeded in earlier period)'
  if (!ct.sbr) return 'Not elected'
  if (to > SBR_LAST) return 'Not available (for periods until 31 Dec 2029)'
}

/** The corporate tax of a period, step by step. Each step is in whole coins, so that they add up as they are read. */
export function corporateTax(company: Company, { from, to }: Period) {
  const { ct } = company.settings
  const coins = (amount: Figure) => inCoins(company, num(amount))
  const { g, tot, net } = plFigures(company, from, to)
  const expenses = ['direxp', 'indexp', 'purch'].flatMap(group => (g[group] ?? []).map(each => taxed(company, each)))
  const sumOf = (kind: TaxedExpense['kind'], part = (_: TaxedExpense) => 1) =>
    coins(expenses.reduce((sum, each) => (each.kind === kind ? sum + each.amount * part(each) : sum), 0))
  const added = {
    entertainment: sumOf('entertainment', ({ share }) => (100 - share) / 100),
    fines: sumOf('fines'),
    donations: sumOf('donations'),
    other: coins(ct.other),
  }
  const revenue = coins(tot('sales') + tot('dirinc') + tot('indinc'))
  const profit = coins(net)
  const exempt = coins(ct.exempt)
  const adjusted = coins(Object.values(added).reduce((sum, amount) => sum + amount, profit) - exempt)
  const losses = coins(ct.lossBF)
  const lossesUsed = coins(Math.max(0, Math.min(losses, LOSS_SHARE * adjusted)))
  const taxable = coins(Math.max(0, adjusted - lossesUsed))
  const noRelief = withoutRelief(company, revenue, to)
  const final = noRelief ? taxable : 0
  const above = coins(Math.max(0, final - FREE))
  return {
    revenue,
    profit,
    /** All of it. */
    entertainment: sumOf('entertainment'),
    added,
    exempt,
    lossesUsed,
    taxable,
    noRelief,
    final,
    free: Math.min(final, FREE),
    above,
    tax: coins(above * RATE),
    lossesLeft: coins(losses - lossesUsed + Math.max(0, -adjusted)),
    expenses: expenses.sort((a, b) => b.amount - a.amount),
  }
}
