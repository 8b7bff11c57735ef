/*
 * Builds four reports on what is spread over time: leases, deferrals, the register of fixed
 * assets, and their moves and impairments. The schedules are worked out in the finance modules;
 * the builders here ask for the state at the period's end and lay it out. The first two use only
 * `to`, which is why they are registered with `asOf`, while the other two need both ends of the
 * period. Dates are compared as text, which works because they are written year first.
 */
import { ledgerInfo } from '../../books/ledgers'
import type { Company } from '../../core/company'
import { fdate } from '../../core/values/dates'
import { num } from '../../core/values/values'
import { assetSchedule } from '../../finance/assets/assets'
import { DEFERRALS, deferLeft } from '../../finance/loans/deferrals'
import { lastDay, leaseState } from '../../finance/loans/leases'
import type { ReportFilter } from '../filter'
import { amounts, codes, dates, ledgerNames, numbers, type Report, texts, totals, words } from '../report'
import { report } from '../reports'

function leases(company: Company, { to }: ReportFilter): Report {
  // `lastDay` comes from the lease itself, whereas the four amounts after the payment depend on
  // `to`.
  const rows = company.leases.map(lease => {
    const { id, name, lessor, start, payment } = lease
    const { nbv, liab, cur, non } = leaseState(company, lease, to)
    const cells = [name, lessor, start, lastDay(lease), num(payment), nbv, liab, cur, non]
    return { cells, link: { of: 'leases', id } as const }
  })
  // The totals cover places 5 to 8, the asset and the liabilities. The monthly payment at place 4
  // is left out of them.
  return {
    title: `Leases – assets and liabilities at ${fdate(company, to)}`,
    cols: [
      ...texts('Lease', 'Lessor'),
      ...dates('Start', 'End'),
      ...amounts('Payment / month', 'Right-of-use asset', 'Lease liability', 'Due within 12 months', 'Due later'),
    ],
    rows,
    foot: totals(rows, [5, 6, 7, 8]),
    note: 'Liability = “Lease liabilities” in the books; asset = right-of-use assets less their depreciation. “Due within 12 months” is the part of the liability that the next 12 payments repay.',
  }
}

function deferrals(company: Company, { to }: ReportFilter): Report {
  const rows = company.deferrals.map(deferral => {
    const { id, name, kind, ledger, start, months } = deferral
    const left = deferLeft(company, deferral, to)
    const amount = num(deferral.amount)
    // What was released is the amount less what is left: 12,000 with 9,000 left gives 3,000.
    // Before the start it is set to zero, whatever `deferLeft` returns.
    const released = start <= to ? amount - left : 0
    const about = [name, DEFERRALS[kind].name, ledgerInfo(company, ledger).name, start, num(months)]
    return { cells: [...about, amount, released, left], link: { of: 'deferrals', id } as const }
  })
  return {
    title: `Prepaid expenses and deferred income at ${fdate(company, to)}`,
    cols: [
      ...texts('Name'),
      ...words('Kind'),
      ...ledgerNames(company, 'Ledger'),
      ...dates('Starts'),
      ...numbers('Months'),
      ...amounts('Amount', 'Released so far', 'Still on the balance sheet'),
    ],
    rows,
    foot: totals(rows, [5, 6, 7]),
  }
}

function register(company: Company, { from, to }: ReportFilter): Report {
  // Assets bought after the period's end are left out; those bought before its start stay in.
  const rows = company.assets
    .filter(({ date }) => date <= to)
    .map(asset => {
      const { id, name, cat, date, cost, disposed } = asset
      // These `rows` are the depreciation entries of one asset and hide the outer `rows` within
      // this function.
      const { rows, acc, nbv } = assetSchedule(company, asset, to)
      // The schedule is asked for up to `to`, so only the lower end is tested here. With 100 a
      // month from January to June and a period from April to June, `now` is 300, while `acc`
      // comes from the schedule as a whole.
      const now = rows.reduce((sum, row) => sum + (row.date >= from ? row.dep : 0), 0)
      // An asset sold on or before the period's end has no book value left. One sold later keeps
      // it, since it was still owned on that day.
      const isGone = Boolean(disposed?.date && disposed.date <= to)
      const status = disposed?.date ? `Sold ${fdate(company, disposed.date)}` : 'In use'
      return {
        cells: [name, cat, date, num(cost), now, acc, isGone ? 0 : nbv, status],
        link: { of: 'assets', id } as const,
      }
    })
  return {
    title: 'Fixed Asset Register',
    cols: [
      ...texts('Asset', 'Category'),
      ...dates('Bought'),
      ...amounts('Cost', 'Depreciation this period', 'Total depreciation', 'Book value'),
      ...words('Status'),
    ],
    rows,
    foot: totals(rows, [3, 4, 5, 6]),
  }
}

function changes(company: Company, { from, to }: ReportFilter): Report {
  const rows = company.assets.flatMap(({ id, code, name, moves = [], impair = [] }) => {
    // Here `from` and `to` are the places of a move and hide the period's dates of the same name.
    // The filter below stands outside this function, so it sees the period again.
    const moved = moves.map(({ date, from, to, keeper }) => {
      const way = `${from || '–'} → ${to}${keeper && ` (${keeper})`}`
      return { date, cells: ['Moved', way, undefined] }
    })
    const impaired = impair.map(({ date, amount, why }) => ({ date, cells: ['Impaired', why, amount] }))
    // Both kinds are brought to the same shape first, so one filter serves for them; both ends of
    // the period count. Rows come asset by asset, with moves before impairments, and aren't sorted
    // by date. Moves have no amount, so the total is that of the impairments.
    return [...moved, ...impaired]
      .filter(({ date }) => date >= from && date <= to)
      .map(({ date, cells }) => ({ cells: [date, code, name, ...cells], link: { of: 'assets', id } as const }))
  })
  return {
    title: `Fixed assets – moves and impairments · ${fdate(company, from)} – ${fdate(company, to)}`,
    cols: [
      ...dates('Date'),
      ...codes('Code'),
      ...texts('Asset'),
      ...words('What'),
      ...texts('Details'),
      ...amounts('Amount'),
    ],
    rows,
    foot: totals(rows, [5]),
  }
}

export function install() {
  report({
    key: 'leaserep',
    group: 'Accounts',
    title: 'Leases – assets & liabilities',
    description: 'Right-of-use assets, lease liabilities, current and non-current',
    feature: 'acct',
    asOf: true,
    build: leases,
  })
  report({
    key: 'deferrep',
    group: 'Accounts',
    title: 'Prepaid & deferred schedules',
    description: 'What is still prepaid or deferred, and what was released',
    feature: 'acct',
    asOf: true,
    build: deferrals,
  })
  report({
    key: 'assetmoves',
    group: 'Accounts',
    title: 'Fixed assets – moves & impairments',
    description: 'Where assets moved and what was impaired',
    feature: 'assets',
    build: changes,
  })
  report({
    key: 'assetreg',
    group: 'More reports',
    title: 'Fixed asset register',
    description: 'Assets, depreciation & book value',
    feature: 'assets',
    view: ['books', 'acc'],
    build: register,
  })
}
