/*
 * Checks what happens to the books and to the pay list when an employee leaves, comes back, gets a
 * raise or is to be deleted. Each test builds its own company with one employee, changes him
 * through storeEmployee, and then reads balances, ledger or gratuity back. The order of the steps
 * matters: a period is closed between two changes to show that closed balances keep their amounts.
 */
import { beforeAll, expect, test, vi } from 'vitest'
import { balances } from '../books/balances'
import { install as keepClosed } from '../books/closing/closed'
import { byId, choose } from '../core/records/records'
import type { Employee } from '../core/staff'
import { deleteEmployee, empsForMonth, storeEmployee } from './employees'
import { gratuity } from './leave'
import { empBalance } from './pay/calc'
import { deleteEntry, storeEntry } from './pay/entries'
import { staffLedger } from './pay/ledger'
import { approveRun, ensureRun } from './pay/runs'
import { firm } from './sheet/testing'

beforeAll(keepClosed)
// Only Date is faked, so today() is 2026-07-10 while real timers keep running.
vi.useFakeTimers({ now: new Date('2026-07-10T12:00'), toFake: ['Date'] })

function shop() {
  const company = firm({ ali: { basic: 3000 } })
  // Looked up anew at each call, since storing an employee builds a new object.
  const ali = () => byId(company.employees, 'ali') as Employee
  return {
    company,
    ali,
    change: (changes: Partial<Employee>) => storeEmployee(company, ali(), changes),
    // Sets an amount aside for his gratuity. It isn't owed to him before he leaves.
    setAside: (date: string, amount: number) =>
      storeEntry(company, 'ali', 'gratuity', { date, amount, accountId: '', note: '' }),
    owed: (...days: string[]) => days.map(day => empBalance(company, 'ali', day)),
  }
}

test('whoever leaves was here until today, if nobody says otherwise, and has no last day once he is back', () => {
  const { company, ali, change } = shop()
  change({ status: 'left' })
  expect([ali().leaveDate, empsForMonth(company, '2026-07').length]).toEqual(['2026-07-10', 1])
  change({ status: 'active' })
  expect(ali().leaveDate).toBe('')
  // With a last day of 30 June he is gone before 1 July, so July doesn't pay him.
  change({ status: 'left', leaveDate: '2026-06-30' })
  expect([ali().leaveDate, empsForMonth(company, '2026-07').length]).toEqual(['2026-06-30', 0])
})

test.each([['closedTo'], ['lockDate']])(
  'a gratuity is owed from the last day on, or from the first that is open (%s), however much is closed later',
  key => {
    const { company, change, setAside, owed } = shop()
    setAside('2026-04-30', 2100)
    setAside('2026-06-10', 100)
    choose(company, { [key]: '2026-05-31' })
    // He left in a month that is closed.
    change({ status: 'left', leaveDate: '2026-05-20' })
    // His last day, 20 May, is closed, so the 2100 counts from 1 June, the first open day. The 100
    // of 10 June adds up to 2200.
    expect(owed('2026-05-31', '2026-06-01', '2026-06-10')).toEqual([0, 2100, 2200])
    choose(company, { [key]: '2026-06-30' })
    expect(owed('2026-05-31', '2026-06-01', '2026-06-10')).toEqual([0, 2100, 2200])
    // What was closed stays, also when he comes back and leaves again.
    change({ status: 'active' })
    setAside('2026-07-02', 300)
    // While he is active the new 300 isn't owed, but the 2200 in closed books stays.
    expect(owed('2026-06-30', '2026-12-31')).toEqual([2200, 2200])
    change({ status: 'left', leaveDate: '2026-07-09' })
    // Leaving again adds only the 300, from his new last day on: 2200 + 300 = 2500.
    expect(owed('2026-07-08', '2026-07-09')).toEqual([2200, 2500])
    expect(balances(company).get('GRAT_DUE') ?? 0).toBe(0)
  },
)

test('what was set aside stands in the employee’s ledger, and can be taken back', () => {
  const { company, change, setAside, owed } = shop()
  setAside('2026-06-10', 100)
  const listed = () =>
    staffLedger(company, 'ali', '2026-01-01', '2026-12-31').map(({ type, cr, balance }) => [type, cr, balance])
  // The first row is there even without entries, so it is skipped here, and one row remains after
  // the deletion below.
  expect(listed().slice(1)).toEqual([['Gratuity', 0, 0]])
  change({ status: 'left', leaveDate: '2026-07-09' })
  // What the company owes him is negative in the ledger, but positive in empBalance.
  expect(listed().slice(1)).toEqual([['Gratuity', 100, -100]])
  deleteEntry(company, company.empTx[0]?.id ?? '')
  expect([listed().length, owed('2026-12-31'), balances(company).get('GRAT_DUE') ?? 0]).toEqual([1, [0], 0])
})

test('a gratuity follows the salary of its day, not a raise that is agreed ahead', () => {
  const { company, ali } = shop()
  const before = gratuity(company, ali()).amount
  storeEmployee(company, ali(), { basic: 9000 }, { month: '2026-09', note: '' })
  // Today's gratuity still follows the basic of 3000; on 1 September a day is worth 9000 / 30 =
  // 300.
  expect([gratuity(company, ali()).amount, gratuity(company, ali(), '2026-09-01').daily]).toEqual([before, 300])
})

test('whoever stands in a final month stays', () => {
  const { company } = shop()
  ensureRun(company, '2026-05')
  approveRun(company, '2026-05')
  expect(() => deleteEmployee(company, 'ali')).toThrow('ali Khan stands in the final salaries of May 2026')
})
