/*
 * Checks the cash forecast through the report and through moneyAhead, with the clock held on one
 * day. One test compares the forecast with the balances of the books in three currencies, one
 * checks which dues and schedules appear and on which day, and one follows salaries as they are
 * paid in parts. Each test builds its own company and opens a store on it before writing records.
 * The later steps of a test build on the records of the earlier ones.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { mixedCompany } from '../../../bench/mixed'
import { install as schedules } from '../../automation/schedules'
import { bounce } from '../../books/accounting/cheques'
import { usedLedgers } from '../../books/journal'
import { type Company, newCompany } from '../../core/company'
import { put } from '../../core/records/records'
import { openStore, storeWith } from '../../core/store'
import type { RecurringRule } from '../../core/trade/documents'
import { payable, receivable } from '../../core/trade/parties'
import { install as dues } from '../../finance/payments/dues'
import { storeEntry } from '../../payroll/pay/entries'
import { install as salaries } from '../../payroll/pay/expected'
import { approveRun, ensureRun, payRun } from '../../payroll/pay/runs'
import { firm } from '../../payroll/sheet/testing'
import { buildReport } from '../reports'
import { install, moneyAhead } from './forecast'

const DAY = '2026-01-10'
beforeAll(() => {
  // Just the Date is replaced, so real timers keep running. The time has no zone and is therefore
  // local, and noon keeps it well away from a change of day.
  vi.useFakeTimers({ now: new Date(`${DAY}T12:00`), toFake: ['Date'] })
  // The report has to be registered before it can be built by key, and the other three installs
  // belong to the dues, salaries and schedules whose money the tests expect to see.
  for (const connect of [install, dues, salaries, schedules]) connect()
})
afterAll(() => void vi.useRealTimers())

const total = (amounts: Iterable<number>) => [...amounts].reduce((sum, amount) => sum + amount, 0)
/**
 * Rows are reduced to their cells: date, text, amount and expected balance. The first row is the
 * money held today, which is why later checks slice it off.
 */
const told = (company: Company) => buildReport(company, 'cashfc').rows.map(({ cells }) => cells)

// The rule under test: money held today plus everything still to move equals the balances of the
// accounts, plus what customers owe, less what is owed to suppliers. The accounts already include
// entries dated ahead, so both sides count those once.
test.each(['AED', 'INR', 'KWD'] as const)('it ends at what accounts hold and everybody owes, in %s', currency => {
  const company = mixedCompany(currency)
  openStore(storeWith(company))
  put(company, 'payments', { id: 'early', partyId: 'cu0', ptype: 'c', date: '2025-02-03', amount: 9000 })
  // The cheque came in on 5 January but is dated 1 March, after the day of the test. It is thus
  // money that is booked but has yet to arrive.
  const cheque = { chqNo: '7', chqDate: '2026-03-01', method: 'Cheque', date: '2026-01-05' }
  put(company, 'payments', { ...cheque, id: 'dated', partyId: 'cu1', ptype: 'c', amount: 50 })
  const compare = () => {
    // The far end date keeps the horizon from cutting anything off; with the report's 90 days,
    // later dues would be missing from the sum.
    const money = moneyAhead(company, DAY, '9999-12-31')
    const accounts = company.accounts.map(({ id }) => usedLedgers(company).get(`A:${id}`) ?? 0)
    const today = Number(told(company)[0]?.at(-1))
    expect(today + total(money.map(({ amount }) => amount))).toBeCloseTo(
      total(accounts) + receivable(company) - payable(company),
      2,
    )
  }
  compare()
  // Bouncing takes the cheque's money back, and the customer's debt has to change with it, so the
  // same equation must hold again.
  bounce(company, 'dated')
  compare()
})

test('money stands on the day on which it is due, and what is late today', () => {
  const company = newCompany({ customers: [{ id: 'amal', name: 'Amal' }], suppliers: [{ id: 'dana', name: 'Dana' }] })
  openStore(storeWith(company))
  expect(told(company)).toEqual([[DAY, 'Cash & bank today', undefined, 0]])
  // Number and party name are both the id, which is why the expected texts repeat it, as in
  // 'Collect late · late'.
  const doc = (id: string, type: string, due: string, price: number, more = {}) => ({
    ...{ id, type, due, number: id, date: '2026-01-01', partyId: type === 'PB' ? 'dana' : 'amal', partyName: id },
    ...{ lines: [{ qty: 1, price }], ...more },
  })
  // Four cases: an overdue invoice moves to today; one due on 20 April lies past the horizon of 10
  // April; a bill of 100 at 3.67 goes out as 367; a quotation is no expected money.
  put(company, 'docs', [
    doc('late', 'TI', '2025-12-31', 500),
    doc('far', 'TI', '2026-04-20', 70),
    doc('usd', 'PB', '2026-02-01', 100, { cur: 'USD', rate: 3.67 }),
    doc('offer', 'QT', '2026-02-01', 900),
  ])
  const rule: Omit<RecurringRule, 'id' | 'name' | 'next' | 'snap'> = {
    kind: 'exp',
    freq: 'weekly',
    every: 1,
    count: 0,
    log: [],
    active: true,
    end: '',
  }
  // Two at 10 make 20, and 5% tax brings that to the 21 expected for each run.
  const snap = { category: 'Fuel', lines: [{ qty: 2, price: 10, tax: 5 }] }
  // The monthly rule ends on 1 March and still runs on that day, so it gives two visits. The
  // schedule of quotations and the inactive one must leave no trace.
  put(company, 'recurring', [
    { ...rule, id: 'week', name: 'Fuel', next: '2026-01-13', snap },
    {
      ...rule,
      id: 'month',
      name: 'Visits',
      kind: 'doc',
      freq: 'monthly',
      next: '2026-02-01',
      end: '2026-03-01',
      snap: doc('', 'TI', '', 40),
    },
    { ...rule, id: 'offers', name: 'Offers', kind: 'doc', next: '2026-01-13', snap: doc('', 'QT', '', 40) },
    { ...rule, id: 'off', name: 'Off', active: false, next: '2026-01-13', snap },
  ])
  // Weekly from 13 January, cut off after six runs: 24 February would be within the 90 days but is
  // not counted.
  const fuel = ['2026-01-13', '2026-01-20', '2026-01-27', '2026-02-03', '2026-02-10', '2026-02-17']
  expect(
    told(company)
      .slice(1)
      .map(cells => cells.slice(0, 3)),
  ).toEqual([
    [DAY, 'Collect late · late', 500],
    ...fuel.slice(0, 3).map(day => [day, 'Auto: Fuel', -21]),
    ['2026-02-01', 'Pay usd · usd', -367],
    ['2026-02-01', 'Auto: Visits', 40],
    ...fuel.slice(3).map(day => [day, 'Auto: Fuel', -21]),
    ['2026-03-01', 'Auto: Visits', 40],
  ])
})

test('of salaries, only what is left to be paid is expected', () => {
  const company = firm({ ali: { basic: 3000 }, badr: { payType: 'daily', dailyRate: 100 } })
  openStore(storeWith(company))
  const expected = () =>
    told(company)
      .slice(1)
      .map(cells => cells.slice(0, 3))
  // The salary of a month is expected on the 3rd of the next one. The estimate is 3000, from the
  // monthly pay of one person; the one on daily pay adds nothing here.
  const [january, february] = [
    ['2026-02-03', 'Salaries 2026-01 (estimate)', -3000],
    ['2026-03-03', 'Salaries 2026-02 (estimate)', -3000],
  ]
  const march = ['2026-04-03', 'Salaries 2026-03 (estimate)', -3000]
  expect(expected()).toEqual([january, february, march])
  // Once a run for December exists, its pay is already late, so it stands on today's date in front
  // of the coming months.
  ensureRun(company, '2025-12')
  expect(expected()[0]).toEqual([DAY, 'Salaries 2025-12 (estimate)', -3000])
  approveRun(company, '2025-12')
  // Paying 1000 of 3000 lowers today's balance at once and leaves 2000 to come. The approved run
  // is also no longer called an estimate.
  payRun(company, '2025-12', new Map([['ali', 1000]]), { date: DAY, accountId: 'acCash' })
  expect(told(company)[0]?.at(-1)).toBe(-1000)
  expect(expected()).toEqual([[DAY, 'Salaries 2025-12', -2000], january, february, march])
  // What he got of this month's salary has left the account already.
  storeEntry(company, 'ali', 'salary', { date: DAY, amount: 2700, accountId: 'acCash', note: '' })
  storeEntry(company, 'ali', 'advance', { date: DAY, amount: 300, accountId: 'acCash', note: '' })
  expect(told(company)[0]?.at(-1)).toBe(-4000)
  // The 2700 first covers the 2000 left of December, whose line disappears, and 700 goes to
  // January. With the advance of 300, January falls by 1000 to 2000.
  expect(expected()).toEqual([[january[0], january[1], -2000], february, march])
})
