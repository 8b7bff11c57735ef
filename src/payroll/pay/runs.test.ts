/*
 * Takes months of salaries through their whole course: people are hired, days and ledger entries
 * stored, then a run is started, approved, paid and reopened. The checks look at rows, balances,
 * payslips and refusals. The helpers share one `company`, which is replaced before each test.
 * Drafts are expected to follow later changes, whereas a final month has to be reopened first.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { balances } from '../../books/balances'
import { journal } from '../../books/journal'
import { signInAs } from '../../core/access/access'
import { newUser } from '../../core/access/users'
import { type Company, newCompany } from '../../core/company'
import { byId, choose, put } from '../../core/records/records'
import type { Employee, PayRun, PayRunRow } from '../../core/staff'
import { chooseMeta, openStore, storeWith } from '../../core/store'
import { num } from '../../core/values/values'
import { writeDays } from '../attendance/days'
import { tsPer, tsStatus } from '../attendance/months'
import { deleteEmployee, newEmployee, storeEmployee } from '../employees'
import { empBalance } from './calc'
import { changeEntry, deleteEntry, storeEntry } from './entries'
import { payslip } from './payslip'
import {
  approveAttendance,
  approveRun,
  ensureRun,
  leftToPay,
  payRun,
  recalculate,
  reopenRun,
  runOf,
  runState,
  typeFigure,
} from './runs'
import { salaryAt } from './salaries'
import { storeUniform } from './uniformissues'

let company: Company
// Payments that name no date get 30 June 2026. Noon in local time keeps that day in whatever time
// zone the tests run.
vi.useFakeTimers({ now: new Date('2026-06-30T12:00'), toFake: ['Date'] })

beforeEach(() => {
  signInAs('')
  company = newCompany({})
  openStore(storeWith(company))
})

/**
 * `more` is spread last, so a test can override the join date too. The name equals the id, so
 * refusals can be matched by it.
 */
const hire = (id: string, more: Partial<Employee>) =>
  storeEmployee(company, { ...newEmployee(company), id, name: id, joinDate: '2025-01-01', ...more })
const row = (month: string, id: string) => runOf(company, month)?.rows.find(({ empId }) => empId === id) as PayRunRow
const work = (id: string, month: string, ...days: string[]) =>
  writeDays(
    company,
    days.map(day => ({ empId: id, date: `${month}-${day}`, day: { s: 'P', h: 8, ot: 0 } })),
  )
/**
 * Attendance comes first, because approveRun locks a timesheet only if it finds it approved. A
 * month without days passes the first step untouched.
 */
const approve = (month: string) => {
  approveAttendance(company, month)
  approveRun(company, month)
}
const netOf = (month: string) => new Map(runOf(company, month)?.rows.map(({ empId, net }) => [empId, num(net)]))

test('what is approved is owed, what is paid is gone, and a reopened month leaves nothing behind', () => {
  hire('ali', { basic: 3000, installment: 100 })
  hire('sam', { basic: 2000 })
  storeEntry(company, 'ali', 'advance', {
    date: '2026-05-02',
    amount: 500,
    accountId: 'acCash',
    note: '',
    installment: 100,
  })
  ensureRun(company, '2026-05')
  typeFigure(company, '2026-05', 'sam', 'ded', 50)
  // Taken after the advance was given, so the 500 must still be there once the run is reopened.
  const before = balances(company)
  expect(() => payRun(company, '2026-05', netOf('2026-05'), {})).toThrow('Approve the pay run first')
  // 2000 less 2050 is a net of -50. approveRun refuses before it writes anything, so the run is
  // still a draft and the figure can be typed again.
  typeFigure(company, '2026-05', 'sam', 'ded', 2050)
  expect(() => approveRun(company, '2026-05')).toThrow('A net pay is below zero. Lower the deductions of sam first.')
  typeFigure(company, '2026-05', 'sam', 'ded', 50)
  approve('2026-05')
  // All of his advance was given this month, so it is taken back with it.
  expect([empBalance(company, 'ali'), empBalance(company, 'sam')]).toEqual([2500, 1950])
  expect(payRun(company, '2026-05', netOf('2026-05'), { accountId: 'acBank' })).toBe(2)
  expect([empBalance(company, 'ali'), empBalance(company, 'sam')]).toEqual([0, 0])
  expect(() => typeFigure(company, '2026-05', 'sam', 'ded', 0)).toThrow('This month is paid')
  reopenRun(company, '2026-05')
  // Accounts at zero are left out on both sides, so one that was posted to and emptied again
  // equals one that was never touched.
  expect([...balances(company)].filter(([, sum]) => sum)).toEqual([...before].filter(([, sum]) => sum))
})

test('what is approved is what stands in the draft: no salary of before, and nobody who is gone', () => {
  hire('ali', { basic: 3000, installment: 100 })
  hire('sam', { basic: 2000 })
  ensureRun(company, '2026-05')
  storeEmployee(company, byId(company.employees, 'ali') as Employee, { basic: 3500 }, { month: '2026-05', note: '' })
  // A row whose employee is no longer found is dropped when the draft is renewed, so ali is left
  // alone.
  deleteEmployee(company, 'sam')
  expect([...netOf('2026-05')]).toEqual([['ali', 3500]])
  const lent = { date: '2026-04-02', amount: 500, accountId: 'acCash', note: '' }
  // The loan names no installment of its own, so the 100 from his hiring applies.
  storeEntry(company, 'ali', 'loan', lent)
  expect(row('2026-05', 'ali').advRec).toBe(100)
  const [{ id } = { id: '' }] = company.empTx
  // Now 60 is owed in all, less than the installment of 100, so May takes back just 60.
  changeEntry(company, id, { amount: 60 })
  expect(row('2026-05', 'ali').advRec).toBe(60)
  deleteEntry(company, id)
  expect(row('2026-05', 'ali').net).toBe(3500)
})

test('a closed month is neither approved, reopened nor emptied of an employee', () => {
  hire('ali', { basic: 3000 })
  ensureRun(company, '2026-04')
  choose(company, { lockDate: '2026-05-31' })
  expect(() => approveRun(company, '2026-04')).toThrow('Books are locked')
  choose(company, { lockDate: '' })
  approve('2026-04')
  payRun(company, '2026-04', netOf('2026-04'), { date: '2026-05-02' })
  hire('omar', {})
  // Omar came after April's run was paid, so it is this entry of 2 May, inside the period closed
  // next, that stands against deleting him.
  storeEntry(company, 'omar', 'advance', { date: '2026-05-02', amount: 50, accountId: '', note: '' })
  choose(company, { lockDate: '2026-05-31' })
  // The lock is checked before the payments are removed, so a refusal leaves the paid month whole.
  expect(() => reopenRun(company, '2026-04')).toThrow('Books are locked')
  expect(() => deleteEmployee(company, 'omar')).toThrow('Books are locked')
})

test.each([
  ['2026-05', '2026-06'],
  ['2026-06', '2026-05'],
])('late hours are paid once, whichever month is approved first: %s, %s', (...order) => {
  choose(company, { payroll: { ...company.settings.payroll, hoursPeriod: 'tail', tailFrom: 25 } })
  hire('ali', { payType: 'hourly', hourlyRate: 10 })
  work('ali', '2026-05', '04', '26')
  ensureRun(company, '2026-05')
  ensureRun(company, '2026-06')
  // After May was worked out, and before it is approved.
  work('ali', '2026-05', '27')
  work('ali', '2026-06', '01')
  for (const month of order) approve(month)
  const gross = ['2026-05', '2026-06'].map(month => num(row(month, 'ali').gross))
  // A gross of 0 in either month would make the whole expression 0, so both must have earned
  // something. Four days of 8 hours at 10 make 320, however they are split.
  expect(gross[0] && gross[1] && gross[0] + gross[1]).toBe(4 * 80)
  // The other month stays final, so the days it has paid must not come back into this draft.
  reopenRun(company, order[0] ?? '')
  recalculate(company, order[0] ?? '')
  expect(['2026-05', '2026-06'].reduce((sum, month) => sum + num(row(month, 'ali').gross), 0)).toBe(4 * 80)
})

test('salaries follow approved attendance, which then stays as it is', () => {
  hire('ali', { basic: 3000 })
  work('ali', '2026-05', '04')
  ensureRun(company, '2026-05')
  // HR may edit but not approve, so approveAttendance refuses instead of approving on the spot.
  chooseMeta({ login: true, users: [{ ...newUser('HR'), id: 'hr', name: 'HR', perms: { hr: 'edit' }, rights: {} }] })
  signInAs('hr')
  expect(() => approveAttendance(company, '2026-05')).toThrow('Approve the timesheet of 2026-05 first')
  expect(() => tsStatus(company, '2026-05', 'approved')).toThrow('A draft timesheet cannot become approved')
  tsStatus(company, '2026-05', 'submitted')
  expect(() => tsStatus(company, '2026-05', 'approved')).toThrow('Only an Admin')
  expect(() => work('ali', '2026-05', '05')).toThrow(
    'submitted – waiting for approval – it cannot be changed. Reject it',
  )
  signInAs('')
  chooseMeta({ login: false })
  // The timesheet was submitted by hand, so it is only approved here, and then locked by the run.
  // From a draft, “submitted” would carry the payroll's reason as well.
  approve('2026-05')
  expect(tsPer(company, '2026-05').hist.map(({ to, why }) => `${to} ${why}`.trim())).toEqual([
    'submitted',
    'approved approved together with payroll',
    'locked',
  ])
  expect(() => tsStatus(company, '2026-05', 'draft', 'wrong')).toThrow('cannot become draft')
  // Reopening takes the timesheet from locked back to approved; from there it can become a draft,
  // whose days can be written again.
  reopenRun(company, '2026-05')
  tsStatus(company, '2026-05', 'draft', 'wrong')
  work('ali', '2026-05', '05')
  expect(row('2026-05', 'ali').att?.P).toBe(2)
})

test('a new salary counts from its month, and what it doesn’t name stays as it was then', () => {
  hire('ali', { basic: 3000, housing: 500 })
  // The employee is looked up for each raise, since an object from before would lack the history
  // stored meanwhile.
  const raise = (changes: Partial<Employee>, month: string) =>
    storeEmployee(company, byId(company.employees, 'ali') as Employee, changes, { month, note: 'raise' })
  // The later raise is stored first. Each history entry holds a whole salary, so September keeps
  // its housing of 500 when July gets 700, and July keeps the basic of 3000 that counted then.
  raise({ basic: 4000 }, '2026-09')
  raise({ housing: 700 }, '2026-07')
  const earns = (month: string) => {
    const { basic, housing } = salaryAt(byId(company.employees, 'ali') as Employee, month)
    return [basic, housing]
  }
  expect(['2026-06', '2026-07', '2026-09'].map(earns)).toEqual([
    [3000, 500],
    [3000, 700],
    [4000, 500],
  ])
  expect(byId(company.employees, 'ali')?.salHist).toHaveLength(3)
  ensureRun(company, '2026-06')
  approveRun(company, '2026-06')
  expect(() => raise({ basic: 1 }, '2026-05')).toThrow('from 2026-07 at the earliest')
  // The record itself carries the latest salary, that of September, and the refused 1 has left no
  // trace.
  expect(byId(company.employees, 'ali')?.basic).toBe(4000)
})

test('a uniform is charged in its month, whether its run was started before or not, and whatever was typed there', () => {
  hire('ali', { basic: 3000 })
  const give = (date: string, amount: number) =>
    storeUniform(company, 'ali', { id: `u${date}`, date, qty: 1, amount, note: '' })
  give('2026-05-03', 80)
  ensureRun(company, '2026-05')
  ensureRun(company, '2026-06')
  const charged = () => [row('2026-05', 'ali').heads?.uniform, row('2026-06', 'ali').heads?.uniform]
  expect(charged()).toEqual([80, 0])
  // A typed figure usually outlives a renewal, but a new uniform in the same month overrides it:
  // this 0 gives way to 50, and the 200 below to 80, though the uniform added then costs nothing.
  typeFigure(company, '2026-06', 'ali', 'h:uniform', 0)
  give('2026-06-03', 50)
  expect(charged()).toEqual([80, 50])
  typeFigure(company, '2026-05', 'ali', 'h:uniform', 200)
  give('2026-05-04', 0)
  expect(charged()).toEqual([80, 50])
})

test('a final month keeps how overtime was paid and its cost centre; one from before follows the employee', () => {
  hire('ali', { payType: 'hourly', hourlyRate: 10, cc: 'Showroom' })
  writeDays(company, [{ empId: 'ali', date: '2026-05-04', day: { s: 'P', h: 8, ot: 2 } }])
  ensureRun(company, '2026-05')
  approve('2026-05')
  // Changed after approval. The final row has its own `otPaid` and `cc`, so the wages still show 8
  // + 2 = 10 hours.
  storeEmployee(company, byId(company.employees, 'ali') as Employee, { otMode: 'paid', cc: 'Office' })
  const told = () => {
    const run = runOf(company, '2026-05') as PayRun
    return [payslip(company, run, run.rows[0] as PayRunRow).earnings[0]?.label, journal(company)[0]?.cc]
  }
  expect(told()).toEqual(['Wages (10 h × 10.00)', 'Showroom'])
  const run = runOf(company, '2026-05') as PayRun
  // Without the two fields the employee as he is now decides: overtime is paid for itself, so the
  // wages show 8 hours.
  put(company, 'payruns', { ...run, rows: run.rows.map(({ otPaid, cc, ...row }) => row) })
  expect(told()).toEqual(['Wages (8 h × 10.00)', 'Office'])
})

test('a gratuity that is set aside is owed when somebody leaves, and hides no loan before', () => {
  hire('ali', { basic: 3000 })
  const entry = { accountId: 'acCash', note: '' }
  storeEntry(company, 'ali', 'loan', { ...entry, date: '2026-04-02', amount: 600, installment: 100 })
  storeEntry(company, 'ali', 'gratuity', { ...entry, date: '2026-04-30', amount: 2100 })
  ensureRun(company, '2026-05')
  // The 2100 set aside must not offset the loan while he is employed, or its installment of 100
  // would not be taken.
  expect([empBalance(company, 'ali'), row('2026-05', 'ali').advRec]).toEqual([-600, 100])
  const ali = byId(company.employees, 'ali') as Employee
  storeEmployee(company, ali, { status: 'left', leaveDate: '2026-05-20' })
  // Until the day before he leaves it is -600, afterwards 2100 - 600 = 1500.
  expect([empBalance(company, 'ali', '2026-05-19'), empBalance(company, 'ali')]).toEqual([-600, 1500])
  expect(balances(company).get('GRAT_DUE') ?? 0).toBe(0)
})

test('a salary that was paid in part is paid to its end', () => {
  hire('ali', { basic: 3000 })
  hire('sam', { basic: 2000 })
  ensureRun(company, '2026-05')
  approve('2026-05')
  // Both are worked out from the payments at each call, so money from his own ledger counts
  // without payRun.
  const left = () => {
    const run = runOf(company, '2026-05') as PayRun
    return [runState(company, run), ...run.rows.map(row => leftToPay(company, run, row))]
  }
  expect(left()).toEqual(['approved', 3000, 2000])
  // From his own ledger.
  storeEntry(company, 'ali', 'salary', { date: '', amount: 1000.5, accountId: 'acCash', note: '' })
  expect(left()).toEqual(['part', 1999.5, 2000])
  payRun(company, '2026-05', new Map(Object.entries({ ali: 1999.5, sam: 2000 })), {})
  expect(left()).toEqual(['paid', 0, 0])
})

// Each person counts for himself. 300 - 299.997 leaves 0.003, still three coins. 200 and 300 make
// up the 500 owed, but sam's surplus doesn't cover ali's lack. 299.9996 rounds to 300.000, which
// leaves nothing.
test.each([
  ['a few fils', { ali: 299.997, sam: 200 }, 'part'],
  ['what somebody else got too much', { ali: 200, sam: 300 }, 'part'],
  ['less than a coin', { ali: 299.9996, sam: 200 }, 'paid'],
])('a month in dinars that lacks %s', (_, amounts, state) => {
  choose(company, { currency: 'KWD', decimals: 3 })
  hire('ali', { basic: 300 })
  hire('sam', { basic: 200 })
  ensureRun(company, '2026-05')
  approve('2026-05')
  payRun(company, '2026-05', new Map(Object.entries(amounts)), {})
  // payRun stores the status “paid” in all three cases, so only runState tells them apart.
  expect(runState(company, runOf(company, '2026-05') as PayRun)).toBe(state)
})
