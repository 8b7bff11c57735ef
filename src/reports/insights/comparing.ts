import { UNTAGGED } from '../../books/balances'
import { centreMoves, costCentres } from '../../books/costcentres'
import { companyOf, coName, grpMembers, grpRateAvg, grpRateOn } from '../../books/group/group'
import { plFigures } from '../../books/statements'
import type { Company } from '../../core/company'
import { fdate, monthEnd, monthText, stepMonth } from '../../core/values/dates'
import type { Period } from '../../core/values/periods'
import { COST_CENTRE, NOT_TAGGED, ofCentre, type ReportFilter } from '../filter'
import { amounts, type Cell, percent, percents, type Report, type ReportRow, totals, words } from '../report'
import { report } from '../reports'
import { biFigures, biPct, flows } from './figures'

/** What a calendar month earned, and the same month a year earlier. */
export interface TrendMonth {
  /** "2027-01" */
  m: string
  rev: number
  np: number
  revLy: number
  npLy: number
}

/** The twelve months up to that of a day, which counts to its end. */
export function biTrend(company: Company, to: string, cc = ''): TrendMonth[] {
  const earned = (month: string) => {
    const { tot, net } = plFigures(company, `${month}-01`, monthEnd(month), cc)
    return [tot('sales'), net] as const
  }
  return Array.from({ length: 12 }, (_, at) => {
    const m = stepMonth(to.slice(0, 7), at - 11)
    const [[rev, np], [revLy, npLy]] = [earned(m), earned(stepMonth(m, -12))]
    return { m, rev, np, revLy, npLy }
  })
}

export interface CentreRow {
  /** Of the cost centre, or `UNTAGGED`. */
  cc: string
  name: string
  rev: number
  gp: number
  np: number
}

/** What each cost centre earned in a period, and what belongs to none; nothing where there are none. */
export function biCcRows(company: Company, { from, to }: Period): CentreRow[] {
  const centres = costCentres(company)
  if (!centres.length) return []
  const moves = centreMoves(company, from, to)
  return [...centres, ''].map(name => {
    const sums = new Map<string, number>()
    for (const { ledger, amount } of moves.get(name) ?? [])
      sums.set(ledger.group, (sums.get(ledger.group) ?? 0) + amount)
    const { rev, gp, np } = flows(group => sums.get(group) ?? 0)
    return { cc: name || UNTAGGED, name: name || NOT_TAGGED, rev, gp, np }
  })
}

export interface EntityRow {
  name: string
  /** Its own currency. */
  cur: string
  /** In that of the group; nothing where the group doesn't know what its own is worth. */
  amounts?: readonly [rev: number, np: number, cash: number, ar: number]
}

/** The companies of the group side by side, for who may see it, before what they sold each other is taken out. */
export const biEntRows = (period: Period): EntityRow[] =>
  grpMembers().map(id => {
    const company = companyOf(id)
    const cur = company.settings.currency
    const [mean, closing] = [grpRateAvg(cur, period), grpRateOn(cur, period.to)]
    if (!mean || !closing) return { name: coName(id), cur }
    const { rev, np, cash, ar } = biFigures(company, period)
    return { name: coName(id), cur, amounts: [rev * mean, np * mean, cash * closing, ar * closing] }
  })

function growth(company: Company, { to, cc }: ReportFilter): Report {
  const withGrowth = ([rev = 0, revLy = 0, np = 0, npLy = 0]: readonly number[]): Cell[] => [
    ...[rev, revLy, percent(biPct(rev, revLy))],
    ...[np, npLy, percent(biPct(np, npLy))],
  ]
  const rows = biTrend(company, to, cc).map(
    ({ m, rev, revLy, np, npLy }): ReportRow => ({
      cells: [monthText(m), ...withGrowth([rev, revLy, np, npLy])],
      link: { rep: 'pl_acc', from: `${m}-01`, to: monthEnd(m) },
    }),
  )
  const sums = totals(rows, [1, 2, 4, 5])
  return {
    title: `Sales trend & growth${ofCentre(cc)} · 12 months to ${fdate(company, to)}`,
    cols: [
      ...[...words('Month'), ...amounts('Revenue', 'Revenue a year earlier'), ...percents('Growth')],
      ...[...amounts('Net profit', 'Net profit a year earlier'), ...percents('Growth')],
    ],
    rows,
    foot: ['Total', ...withGrowth([1, 2, 4, 5].map(at => Number(sums[at])))],
  }
}

export function install() {
  report({
    key: 'growth',
    group: 'Accounts',
    title: 'Sales trend & growth',
    description: 'Each month against the same month last year',
    feature: 'acct',
    right: 'cost',
    land: true,
    asOf: true,
    picks: [COST_CENTRE],
    build: growth,
  })
}
