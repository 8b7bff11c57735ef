/*
 * Checks that the customer report agrees with the books and with the item and sales reports, and
 * that supplier figures weigh payments by amount and leave out what was not money. The reports are
 * installed once, since buildReport finds them by key. Each test then opens the store with a
 * company of its own.
 */
import { beforeAll, expect, test } from 'vitest'
import { mixedCompany } from '../../../bench/mixed'
import { balances } from '../../books/balances'
import { type Company, newCompany } from '../../core/company'
import { openStore, storeWith } from '../../core/store'
import type { Doc } from '../../core/trade/documents'
import type { Payment } from '../../core/trade/payments'
import { install as extraTaxes } from '../../tax/extrataxes'
import type { Report } from '../report'
import { buildReport } from '../reports'
import { install as items } from '../trade/items'
import { install as sales } from '../trade/sales'
import { install as customers } from './customers'
import { install as suppliers, suppPerf } from './suppliers'

beforeAll(() => {
  for (const install of [extraTaxes, items, sales, customers, suppliers]) install()
})

const YEAR = { from: '2025-01-01', to: '2025-12-31' }
/**
 * Finds the footer cell by the label of its column, so the tests don't depend on column order. It
 * is undefined when there is no footer or no such label.
 */
const total = ({ cols, foot }: Report, label: string) => foot?.[cols.findIndex(column => column.label === label)]

test('customers earned together what items did', () => {
  const company = mixedCompany('AED')
  openStore(storeWith(company))
  // The second period begins and ends within the year, so all reports must cut off the same
  // documents at both ends.
  for (const period of [YEAR, { from: '2025-05-11', to: '2025-08-20' }]) {
    const report = buildReport(company, 'custprof', period)
    const cost = Number(total(report, 'Cost of goods'))
    expect(cost).toBeCloseTo(balances(company, period.from, period.to).get('COGS') ?? 0, 5)
    expect(cost).toBeCloseTo(Number(total(buildReport(company, 'itemprofit', period), 'Cost')), 5)
    expect(total(report, 'Sales (net)')).toBeCloseTo(
      Number(total(buildReport(company, 'sales', period), 'Net sales')),
      5,
    )
  }
  // A company without sales gives no rows and no footer, rather than a footer of zeros.
  expect(buildReport(newCompany({}), 'custprof', YEAR)).toMatchObject({ rows: [], foot: undefined })
})

test('bills are paid with money only, and by amount: bounced cheques and returns that were taken off paid nothing', () => {
  const doc = (id: string, type: string, price: number, more: Partial<Doc> = {}): Doc => ({
    ...{ id, type, number: id, date: '2025-03-01', due: '2025-03-31', partyId: 'mill', status: 'sent' },
    ...{ lines: [{ desc: 'Wool', qty: 1, price }], ...more },
  })
  const pay = (id: string, date: string, amount: number, more: Partial<Payment> = {}): Payment => ({
    ...{ id, docId: 'b1', date, amount, ...more },
  })
  // The bill b1 is 1000 at rate 4, so 4000, and the return of 500 is 12.5% of it. b3 is dated
  // after the year and must not count as a second bill.
  const company: Company = newCompany({
    suppliers: ['mill', 'farm'].map(id => ({ id, name: id })),
    docs: [
      doc('b1', 'PB', 1000, { cur: 'USD', rate: 4 }),
      doc('r1', 'PR', 500),
      doc('b2', 'PB', 9000, { partyId: 'farm' }),
      doc('b3', 'PB', 100, { date: '2026-01-01' }),
    ],
    payments: [
      pay('p1', '2025-03-11', 300),
      pay('p2', '2025-04-10', 100),
      pay('p3', '2025-08-01', 400, { status: 'bounced' }),
      pay('p4', '2025-03-01', 125, { cnApp: 'r1' }),
    ],
  })
  openStore(storeWith(company))
  // The larger purchases come first, so farm with 9000 precedes mill. For mill the days are (300 ×
  // 10 + 100 × 40) / 400 = 17.5, and 300 of 400 was paid by the due date, which is 75%.
  const [farm, mill] = suppPerf(company, YEAR)
  // 300 after 10 days and 100 after 40.
  expect(mill).toEqual({
    id: 'mill',
    name: 'mill',
    bills: 1,
    value: 4000,
    ret: 500,
    retPct: 12.5,
    days: 17.5,
    onTimePct: 75,
  })
  // Nothing was paid to farm, so it has no days and no share paid on time, instead of zeros that
  // would look like prompt or late payment.
  expect(farm).toEqual({ id: 'farm', name: 'farm', bills: 1, value: 9000, ret: 0, retPct: 0 })
})
