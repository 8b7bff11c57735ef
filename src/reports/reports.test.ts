/*
 * Checks that reports agree with figures reached another way, that they hide what a user may not
 * see, and that periods begin and end on the right days. The reports are registered once for all
 * tests, while each test that needs a company opens its own store. The signed-in user is shared by
 * all of them, so it is reset after each test.
 */
import { afterEach, beforeAll, expect, test } from 'vitest'
import { mixedCompany } from '../../bench/mixed'
import { signInAs } from '../core/access/access'
import { newUser } from '../core/access/users'
import { type Company, newCompany } from '../core/company'
import { chooseMeta, openStore, storeWith } from '../core/store'
import { turnover } from '../core/trade/turnover'
import { lately, type PeriodKey, periodOf } from '../core/values/periods'
import { install as ledgerReports } from './books/balances'
import { monthsIn, periodKey, periodLabel } from './periods'
import { amounts, costs, type Report, texts } from './report'
import { buildReport, type ReportKind, report, reportMenu } from './reports'
import { install as salesReports } from './trade/sales'

// Reports are found by their key, so they have to be registered before the first one is built.
beforeAll(() => {
  salesReports()
  ledgerReports()
})
afterEach(() => signInAs(''))

/**
 * Fixed days, so that the outcome doesn't depend on when the tests run.
 */
const YEAR = { from: '2025-01-01', to: '2025-12-31' }

/** What a report adds up to in a column. */
const total = ({ cols, foot }: Report, label: string) => foot?.[cols.findIndex(column => column.label === label)]

/** Each report beside the same figure, made another way. */
const SAME: [key: string, column: string, figure: (company: Company) => unknown][] = [
  ['bycust', 'Gross sales', company => turnover(company, YEAR).value],
  ['tb', 'Debit', company => total(buildReport(company, 'tb', YEAR), 'Credit')],
]

// The currencies differ in their coins: KWD has three decimals, the others two. Rounding to the
// wrong number of them would show as a difference.
test.each(['AED', 'KWD', 'INR'] as const)('the reports of a company in %s agree with its figures', currency => {
  const company = mixedCompany(currency)
  openStore(storeWith(company))
  // Six places leave room for the noise of adding floating-point numbers and nothing more: a
  // difference has to stay below 0.0000005, far less than the smallest coin.
  for (const [key, column, figure] of SAME)
    expect(total(buildReport(company, key, YEAR), column), key).toBeCloseTo(Number(figure(company)), 6)
})

/**
 * Only the cost needs a right. This way, a column that is hidden by choice can be told from one
 * that is closed to the user.
 */
const prices: ReportKind = {
  key: 'prices',
  group: 'Stock',
  title: 'Prices',
  description: '',
  build: () => ({
    cols: [...texts('Item'), ...costs('Cost'), ...amounts('Price')],
    rows: [
      { cells: ['Pen', 1, 2], link: { of: 'items', id: 'pen' } },
      { cells: ['Ink', 3, 1200], link: { of: 'items', id: 'ink' } },
    ],
  }),
}

test('a report shows what its user may see and wants to see', () => {
  // Hides the places 0 and 2, but the first column always stays. So the item and its cost are
  // left, and only the price goes.
  const company = newCompany({ settings: { repOpt: { prices: { hide: [0, 2] } } } })
  openStore(storeWith(company))
  // Both have the same key. The title expected below shows that the later one takes the place of
  // the earlier.
  report({ ...prices, title: 'Old prices' })
  report(prices)
  const rows = () => buildReport(company, 'prices').rows.map(({ cells }) => cells.join(' '))
  expect(buildReport(company, 'prices').title).toBe('Prices')
  expect(rows()).toEqual(['Pen 1', 'Ink 3'])

  // Whoever may not see costs gets none, in no report.
  chooseMeta({ login: true, users: [{ ...newUser('Sales'), id: 'huda', name: 'Huda' }] })
  // Now the cost is gone as well as the price, and the item stands alone.
  signInAs('huda')
  expect(rows()).toEqual(['Pen', 'Ink'])
  expect(() => buildReport(company, 'tb')).toThrow('Your user cannot see profit & cost reports')
  const offered = () => {
    const keys = reportMenu(company).flatMap(({ reports }) => reports.map(({ key }) => key))
    return ['tb', 'bycust', 'prices'].filter(key => keys.includes(key))
  }
  expect(offered()).toEqual(['bycust', 'prices'])
  // Reports tell nobody what he may not look up.
  chooseMeta({ users: [{ ...newUser('HR officer'), id: 'huda', name: 'Huda' }] })
  // The new user has the same id, so she stays signed in and only her role changes.
  expect(offered()).toEqual([])
})

// The range, the day it is seen from, both ends, and the month in which the financial year starts,
// January where none is given. With a start in April, 10 February 2026 still belongs to the year
// from April 2025, so the last year ended on 31 March 2025.
test.each<[PeriodKey, string, string, string, number?]>([
  ['last', '2026-01-15', '2025-12-01', '2025-12-31'],
  ['q', '2026-05-31', '2026-04-01', '2026-05-31'],
  ['q', '2026-12-31', '2026-10-01', '2026-12-31'],
  ['lyear', '2026-03-01', '2025-01-01', '2025-12-31'],
  ['yest', '2026-03-01', '2026-02-28', '2026-02-28'],
  ['year', '2026-02-10', '2025-04-01', '2026-02-10', 4],
  ['lyear', '2026-02-10', '2024-04-01', '2025-03-31', 4],
  ['lyear', '2026-07-01', '2025-07-01', '2026-06-30', 7],
])('%s, seen from %s', (range, day, from, to, fyStart) =>
  expect(periodOf(newCompany({ settings: { fyStart } }), range, day)).toEqual({ from, to }),
)

// In the first month of a financial year, it reaches back over the whole year before. With a start
// in January, 31 January 2027 still begins in 2026, and 1 February begins in 2027.
test.each([
  ['2027-01-31', '2026-01-01', 1],
  ['2027-02-01', '2027-01-01', 1],
  ['2027-04-30', '2026-04-01', 4],
  ['2027-05-01', '2027-04-01', 4],
])('on %s, what happened lately begins on %s', (day, from, fyStart) =>
  expect(lately(newCompany({ settings: { fyStart } }), day)).toEqual({ from, to: day }),
)

test('records are grouped by the period that they fall in', () => {
  const company = newCompany({})
  const groupings = ['day', 'week', 'month', 'year'] as const
  // 1 January 2026 is a Thursday. Its week began on Monday, 29 December, so the label of the week
  // names the year before.
  const names = groupings.map(grouping => periodLabel(company, periodKey('2026-01-01', grouping), grouping))
  expect(names).toEqual(['01 Jan 2026', 'Wk of 29 Dec 2025', 'Jan 2026', '2026'])
  expect(monthsIn({ from: '2025-11-30', to: '2026-01-01' })).toEqual(['2025-11', '2025-12', '2026-01'])
  // January 2000 to January 2026 touches 26 × 12 + 1 = 313 months, of which only 60 are given.
  expect(monthsIn({ from: '2000-01-01', to: '2026-01-01' })).toHaveLength(60)
})
