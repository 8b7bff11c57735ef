import { amountIn, entriesOf } from '../../books/balances'
import { consolidate } from '../../books/group/consolidation'
import { companyOf, GRP_CFG } from '../../books/group/group'
import { type BalanceSheetFigures, bsFigures, type ProfitFigures, plFigures } from '../../books/statements'
import type { Company } from '../../core/company'
import { isOwed } from '../../core/money/money'
import { fxRateAvg, fxRateOn } from '../../core/money/rates'
import { postDated } from '../../core/trade/cheques'
import type { Period } from '../../core/values/periods'
import type { ReportFilter } from '../filter'
import { GROUP } from './choice'

// The headline figures of a company or a group. They are those of the profit & loss and the balance sheet.

/** What was earned and spent in a period. */
const BI_FLOW = ['rev', 'oth', 'exp', 'gp', 'np'] as const
/** How things stood at its end. */
const BALANCES = ['cash', 'ar', 'ap', 'inv'] as const
export type FigureKey = (typeof BI_FLOW | typeof BALANCES)[number]

/** A part of a balance that the report behind it doesn't have. */
interface Included {
  what: string
  amount: number
}

export interface InsightsFigures extends Record<FigureKey, number> {
  incl: Partial<Record<FigureKey, readonly Included[]>>
}

interface Tile {
  key: FigureKey
  label: string
  /** The report behind it. */
  rep: string
  hint: string
  /** The less, the better. */
  falls?: true
  /** The module that it belongs to. */
  view?: string
}

export const BI_TILES: readonly Tile[] = [
  { key: 'rev', label: 'Revenue', rep: 'pl_acc', hint: 'Sales net of returns and discounts' },
  { key: 'oth', label: 'Other income', rep: 'pl_acc', hint: 'Direct and indirect income' },
  {
    key: 'exp',
    label: 'Costs & expenses',
    rep: 'pl_acc',
    hint: 'Cost of goods, purchases and all expenses',
    falls: true,
  },
  { key: 'gp', label: 'Gross profit', rep: 'pl_acc', hint: 'Revenue – direct costs' },
  { key: 'np', label: 'Net profit', rep: 'pl_acc', hint: 'After all expenses' },
  { key: 'cash', label: 'Cash & bank', rep: 'cash', hint: 'Closing balance', view: 'acc' },
  { key: 'ar', label: 'Receivables', rep: 'aging', hint: 'Customers owe you', view: 'cust' },
  { key: 'ap', label: 'Payables', rep: 'paging', hint: 'You owe suppliers', falls: true, view: 'supp' },
  { key: 'inv', label: 'Inventory value', rep: 'stock', hint: 'Stock at cost', view: 'stock' },
]

/** What opens the report behind a figure: for the same cost centre, and all accounts. */
export const behind = ({ rep }: Tile, { cc = '' }: Partial<ReportFilter>) => ({ rep, cc, account: '' })

/** The figures of a profit & loss, whoever adds up its groups. */
export function flows(tot: ProfitFigures['tot']) {
  const rev = tot('sales')
  const gp = rev + tot('dirinc') - tot('purch') - tot('direxp')
  const np = gp + tot('indinc') - tot('indexp')
  const oth = tot('dirinc') + tot('indinc')
  return { rev, oth, exp: rev + oth - np, gp, np }
}

/** The groups of each balance, and the ledgers in them that its report tells of. */
const PLACES = {
  cash: { groups: ['cash', 'bank'], told: /^A:/ },
  ar: { groups: ['debtors'], told: /^(C:|CASH_CUST$)/ },
  ap: { groups: ['creditors'], told: /^S:/ },
  inv: { groups: ['stock'], told: /^STOCK$/ },
}

/** Bills without a supplier. They are owed all the same, but the books keep them apart until somebody names one. */
const unnamedBills = (company: Company, day: string) =>
  entriesOf(company, 'SUSP').reduce(
    (sum, entry) => (entry.date <= day && entry.src?.k !== 'vch' ? sum - amountIn(entry, 'SUSP') : sum),
    0,
  )

/** What a balance has besides that of its report. */
function included(company: Company, key: keyof typeof PLACES, g: BalanceSheetFigures['g'], day: string): Included[] {
  const { groups, told } = PLACES[key]
  const cheques = key === 'ar' ? 'in hand' : key === 'ap' && 'given'
  return [
    ...(cheques
      ? [
          {
            what: `post-dated cheques ${cheques}`,
            amount: postDated(company, key === 'ar' ? 'c' : 's', undefined, day),
          },
        ]
      : []),
    ...groups
      .flatMap(group => g[group] ?? [])
      .filter(({ id }) => !told.test(id))
      .map(({ name, amount }) => ({ what: name, amount })),
  ].filter(({ amount }) => isOwed(company, Math.abs(amount)))
}

/** In the company's currency. Balances are those of all of it, whatever the cost centre. */
export function biFigures(company: Company, { from, to }: Period, cc = ''): InsightsFigures {
  const { g, tot } = bsFigures(company, to)
  const balances = BALANCES.map(key => [key, PLACES[key].groups.reduce((sum, group) => sum + tot(group), 0)] as const)
  const { cash, ar, ap, inv } = Object.fromEntries(balances) as Record<(typeof BALANCES)[number], number>
  const expenses = g.curliab?.find(({ id }) => id === 'AP_EXP')?.amount ?? 0
  return {
    ...flows(plFigures(company, from, to, cc).tot),
    ...{ cash, ar, ap: ap + expenses + unnamedBills(company, to), inv },
    incl: Object.fromEntries(BALANCES.map(key => [key, included(company, key, g, to)])),
  }
}

/** In the currency of the group, without what its companies owe and sell each other. */
export function biGroupFigures(period: Period): { f: InsightsFigures; miss: readonly string[] } {
  const { rows, miss } = consolidate(period)
  const sumOf = (...groups: string[]) =>
    rows.reduce((sum, { group, total }) => (groups.includes(group) ? sum + total : sum), 0)
  const expenses = rows.find(({ key }) => key === 'L:curliab:Expenses payable')?.total ?? 0
  const isIncome = (group: string) => ['sales', 'dirinc', 'indinc'].includes(group)
  const f = {
    ...flows(group => (isIncome(group) ? 0 - sumOf(group) : sumOf(group))),
    ...{ cash: sumOf('cash', 'bank'), ar: sumOf('debtors'), ap: -sumOf('creditors') - expenses, inv: sumOf('stock') },
    incl: {},
  }
  return { f, miss }
}

const closingRate: typeof fxRateAvg = (company, cur, { to }) => fxRateOn(company, cur, to)?.rate

/** The same in another currency, at the rates of the company; nothing where it doesn't know them. */
function biConvert(company: Company, figures: InsightsFigures, from: string, to: string, period: Period) {
  const [mean, closing] = [fxRateAvg, closingRate].map(rateOf => {
    const [worth, other] = [from, to].map(cur => rateOf(company, cur, period))
    return worth && other && worth / other
  })
  if (!mean || !closing) return
  const { incl, ...amounts } = figures
  const isFlow = (key: string) => BI_FLOW.some(flow => flow === key)
  const converted = Object.entries(amounts).map(([key, amount]) => [key, amount * (isFlow(key) ? mean : closing)])
  const parts = Object.entries(incl).map(([key, parts]) => [
    key,
    parts.map(({ what, amount }) => ({ what, amount: amount * closing })),
  ])
  return { ...(Object.fromEntries(converted) as typeof amounts), incl: Object.fromEntries(parts) }
}

export interface Calculated {
  f: InsightsFigures
  cur: string
  warn: readonly string[]
}

/** Those of the company, of another one or of the group, as somebody chose. */
export function biCalc(company: Company, period: Period, { ent, cc, cur }: Partial<ReportFilter>): Calculated {
  const group = ent === GROUP ? GRP_CFG() : undefined
  const of = ent && ent !== GROUP ? companyOf(ent) : company
  const { f, miss } = group ? biGroupFigures(period) : { f: biFigures(of, period, cc), miss: [] }
  const own = group?.cur ?? of.settings.currency
  const warn = miss.length ? [`Missing exchange rates: ${miss.join(', ')}`] : []
  if (!cur || cur === own) return { f, cur: own, warn }
  const converted = biConvert(company, f, own, cur, period)
  if (converted) return { f: converted, cur, warn }
  return { f, cur: own, warn: [...warn, `No exchange rate for ${cur} or ${own} – shown in ${own}`] }
}

/** Less is what rounding leaves. */
const LEAST = 0.0005

/** What a figure changed by, in percent of what it was; nothing where it was nothing. */
export const biPct = (now: number, before = 0) =>
  Math.abs(before) < LEAST ? undefined : (100 * (now - before)) / Math.abs(before)
