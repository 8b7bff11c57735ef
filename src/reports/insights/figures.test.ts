/*
 * Checks the headline figures against independent sources: the reports they lead to, the rows per
 * cost centre, the monthly trend and sums done by hand for a group of two currencies. `reported`
 * rebuilds each figure from report rows and footers, so a change in either the figures or the
 * reports shows up as a difference. The last two tests cover the choice of a period to compare
 * with and the percentage of change. The reports have to be installed before any of them is built.
 */
import { beforeAll, expect, test } from 'vitest'
import { mixedCompany } from '../../../bench/mixed'
import { saveGroup } from '../../books/group/group'
import { type Company, newCompany } from '../../core/company'
import { storeRates } from '../../core/money/rates'
import { put } from '../../core/records/records'
import { openStore, storeWith } from '../../core/store'
import { install as retention } from '../../operations/contracts/progress'
import { install as extraTaxes } from '../../tax/extrataxes'
import { install as cash } from '../books/cash'
import { install as statements } from '../books/statements'
import type { ReportFilter } from '../filter'
import type { Report } from '../report'
import { buildReport } from '../reports'
import { install as stock } from '../stock/stock'
import { install as ageing } from '../trade/ageing'
import { biCompareRange, GROUP } from './choice'
import { biCcRows, biTrend } from './comparing'
import { BI_TILES, behind, biCalc, biPct, type FigureKey } from './figures'
import { install as kpis } from './kpi'

beforeAll(() => {
  for (const install of [extraTaxes, retention, cash, statements, stock, ageing, kpis]) install()
})

const YEAR = { from: '2025-01-01', to: '2025-12-31' }
/**
 * Starts and ends within a month, so a figure that counted whole months would differ from its
 * report.
 */
const SUMMER = { from: '2025-05-11', to: '2025-08-20' }

/** What the reports say that the figures lead to, added up from their rows. */
function reported(company: Company, filter: Partial<ReportFilter>): Record<FigureKey, number> {
  // Five of the tiles share `pl_acc`, and the map keeps one report per key. What `behind` returns
  // is spread last, so its cost centre and empty account win over those of the filter.
  const reports = new Map(
    BI_TILES.map(tile => [tile.rep, buildReport(company, tile.rep, { ...filter, ...behind(tile, filter) })]),
  )
  // `at` is the column in the footer. A missing report or cell becomes NaN, which fails the
  // comparison instead of passing as 0.
  const total = (key: string, at: number) => Number(reports.get(key)?.foot?.[at])
  const { rows } = reports.get('pl_acc') as Report
  // Matches the start of the first cell, so `INCOME` doesn't find `OTHER INCOME`.
  const place = (name: string) => rows.findIndex(({ cells }) => String(cells[0]).startsWith(name))
  const amount = (name: string) => Number(rows[place(name)]?.cells[1])
  // Adds up the rows strictly between two headings; neither heading is counted.
  const between = (head: string, end: string) =>
    rows.slice(place(head) + 1, place(end)).reduce((sum, { cells }) => sum + Number(cells[1]), 0)
  return {
    rev: between('INCOME', 'DIRECT COSTS'),
    oth: between('OTHER INCOME', 'EXPENSES'),
    exp: between('DIRECT COSTS', 'GROSS') + between('EXPENSES', 'NET'),
    gp: amount('GROSS'),
    np: amount('NET'),
    cash: total('cash', 6),
    ar: total('aging', 7),
    ap: total('paging', 7),
    inv: total('stock', 9),
  }
}

test.each(['AED', 'KWD', 'INR'] as const)('in %s, every figure is that of the report behind it', currency => {
  const company = mixedCompany(currency)
  openStore(storeWith(company))
  // Some sales are those of a branch, and some bills name no supplier on record.
  const branches = ['Dubai', 'Sharjah', '']
  // The two patterns overlap on purpose of coverage: documents 0, 5 and 10 lose their party while
  // falling to different branches, the first to Dubai, the second to none and the third to
  // Sharjah.
  const docs = company.docs.map((doc, at) => ({ ...doc, cc: branches[at % 3], ...(at % 5 ? {} : { partyId: '' }) }))
  put(company, 'docs', docs)
  // A ledger of the accountant's own counts, though no report behind a figure has it.
  put(company, 'ledgers', { id: 'L:box', name: 'Safe', group: 'cash', opening: 700, note: '' })
  for (const period of [YEAR, SUMMER]) {
    for (const cc of ['', 'Dubai', '__none__']) {
      const { f } = biCalc(company, period, { cc })
      for (const [key, amount] of Object.entries(reported(company, { ...period, cc }))) {
        // A figure may hold more than its report does, such as the 700 in the safe. Those parts
        // are listed in `incl` and taken off before the two are compared.
        const more = (f.incl[key as FigureKey] ?? []).reduce((sum, { amount }) => sum + amount, 0)
        expect(f[key as FigureKey] - more, `${key} ${cc}`).toBeCloseTo(amount, 5)
      }
      // Stays the same for each branch, because balances are those of the whole company.
      expect(f.incl.cash).toEqual([{ what: 'Safe', amount: 700 }])
      expect(f.incl.ar).toMatchObject([{ what: 'post-dated cheques in hand' }])
    }
    // Calculated without a cost centre. The rows of the centres, with the untagged one, have to
    // add up to it, or something was dropped or counted twice.
    const whole = biCalc(company, period, {}).f
    const centres = biCcRows(company, period)
    expect(centres.map(({ name }) => name)).toEqual(expect.arrayContaining(['Dubai', 'Sharjah', '(not tagged)']))
    for (const key of ['rev', 'gp', 'np'] as const)
      expect(centres.reduce((sum, centre) => sum + centre[key], 0)).toBeCloseTo(whole[key], 5)
  }
  // The twelve months to this day are January to December 2025, the same days as `YEAR`.
  const months = biTrend(company, '2025-12-31')
  expect(months.reduce((sum, { rev }) => sum + rev, 0)).toBeCloseTo(biCalc(company, YEAR, {}).f.rev, 5)
})

/** A company that sold, bought and spent something on one day. Each of its customers still owes all. */
function trader(currency: string, sold: number, spent: number, customers: object[] = []) {
  // No payment is recorded, so what was sold is also what is receivable.
  const doc = { type: 'TI', date: '2026-05-10', cur: currency, rate: 1, status: 'sent' } as const
  return newCompany({
    settings: { name: currency, currency },
    customers: [{ id: 'shop', name: 'Shop' }, ...customers] as Company['customers'],
    docs: [{ ...doc, id: 'd', number: 'TI-1', partyId: 'shop', lines: [{ desc: 'Work', qty: 1, price: sold }] }],
    expenses: [
      { id: 'e', number: 'EXP-1', date: '2026-05-11', category: 'Rent', lines: [{ price: spent }] },
    ] as Company['expenses'],
  })
}

test('a group is told in its own currency, or in another one: income at the mean rate, balances at the last', () => {
  const [gulf, india] = [trader('AED', 1000, 300), trader('INR', 40_000, 10_000)]
  const companies = ['gulf', 'india'].map(id => ({ id, name: id }))
  openStore({ v: 3, meta: { companies, current: 'india', users: [], audit: [] }, cos: { gulf, india } })
  saveGroup(gulf, { name: 'Falcon', parent: 'gulf', members: ['gulf', 'india'], mirror: true })
  const rate = (cur: string, date: string, rate: number, at = date) => ({
    ...{ id: cur + at, cur, date, rate, at, src: '', note: '', by: '' },
  })
  // The first one was corrected, so only 0.04 and 0.06 count.
  const rates = [
    rate('INR', '2026-05-01', 4, '1'),
    rate('INR', '2026-05-01', 0.04, '2'),
    rate('INR', '2026-05-20', 0.06),
  ]
  const may = { from: '2026-05-01', to: '2026-05-31' }
  // Asked before any rate is stored, to see the warning. The order of the steps matters from here
  // on, as each one adds to what the companies know.
  expect(biCalc(india, may, { ent: GROUP }).warn).toEqual(['Missing exchange rates: INR → AED'])
  storeRates(gulf, rates)
  const group = biCalc(india, may, { ent: GROUP })
  expect(group).toMatchObject({ cur: 'AED', warn: [] })
  // The mean of 0.04 and 0.06 is 0.05, the last rate 0.06. Revenue is 1000 + 40,000 × 0.05 = 3000
  // and costs are 300 + 10,000 × 0.05 = 800. Receivables are 1000 + 40,000 × 0.06 = 3400, payables
  // 300 + 10,000 × 0.06 = 900.
  expect(group.f).toMatchObject({ rev: 3000, exp: 800, np: 2200, ar: 3400, ap: 900 })
  // Nobody here knows yet what a dirham is worth.
  const unknown = 'No exchange rate for INR or AED – shown in AED'
  // Conversion uses the rates of the company that asks, here `india`, not those just stored in
  // `gulf`. Without one, the figures stay in AED.
  expect(biCalc(india, may, { ent: GROUP, cur: 'INR' })).toMatchObject({ cur: 'AED', warn: [unknown] })
  // Their mean is 22.5, for income; the last is 25, for balances.
  storeRates(india, [rate('AED', '2026-05-01', 20), rate('AED', '2026-05-30', 25)])
  const inRupees = biCalc(india, may, { ent: GROUP, cur: 'INR' })
  expect(inRupees.cur).toBe('INR')
  expect([inRupees.f.rev, inRupees.f.ar]).toEqual([3000 * 22.5, 3400 * 25])
  expect(biCalc(india, may, { ent: 'gulf' })).toMatchObject({ cur: 'AED', f: { rev: 1000, ar: 1000 } })

  // The report follows from the other company, too.
  const told = () => buildReport(india, 'kpi', { ...may, ent: GROUP }).rows[0]?.cells.slice(0, 4)
  expect(told()).toEqual(['Revenue', 3000, 0, 3000])
  // The same invoice of 1000 a year earlier, added to the other company. It fills the column for
  // last year and lowers the difference from 3000 to 2000.
  put(gulf, 'docs', { ...gulf.docs[0], id: 'more', date: '2025-05-02' } as Company['docs'][number])
  expect(told()).toEqual(['Revenue', 3000, 1000, 2000])
})

// Whole months step back by as many whole months, whatever their length. Other periods step back
// by their number of days: 10 to 20 March is 11 days, so the one before runs from 27 February to 9
// March. A year back, 29 February becomes the 28th, and a month's end stays a month's end.
test.each([
  ['2026-03-01', '2026-03-31', 'prev', '2026-02-01', '2026-02-28', 'previous month'],
  ['2026-01-01', '2026-03-31', 'prev', '2025-10-01', '2025-12-31', 'previous 3 months'],
  ['2026-03-10', '2026-03-20', 'prev', '2026-02-27', '2026-03-09', 'previous 11 days'],
  ['2026-03-10', '2026-03-10', 'prev', '2026-03-09', '2026-03-09', 'previous day'],
  ['2028-02-29', '2028-03-31', 'ly', '2027-02-28', '2027-03-31', 'same period last year'],
  // Like the trend, which compares whole months.
  ['2029-02-01', '2029-02-28', 'ly', '2028-02-01', '2028-02-29', 'same period last year'],
])('%s to %s, %s: %s to %s', (from, to, mode, before, end, lbl) =>
  expect(biCompareRange({ from, to }, mode)).toEqual({ from: before, to: end, lbl }),
)

test('a change has no percentage where there was nothing before', () => {
  // The change is divided by the size of the old value without its sign, so a loss that shrinks
  // from 100 to 50 is a gain of 50 percent. 1e-9 counts as nothing.
  expect([biPct(110, 100), biPct(-50, -100), biPct(5, 0), biPct(5, 1e-9), biPct(0, 0)]).toEqual([
    ...[10, 50, undefined, undefined, undefined],
  ])
})
