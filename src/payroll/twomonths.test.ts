/*
 * Plays a clerk's work on May and June 2026 for 300 generated people and one who joins in
 * mid-June, then checks what was booked against a separate sum over single days. Every written day
 * goes both to the company and to the test's own sheet, and the sum reads only that sheet. The
 * order matters: May is approved and paid, the hours period changes, June is filled, approved and
 * paid, and then May is reopened, corrected and paid again. At the end each person's transactions
 * must equal what he earned, less contributions, plus what he still owes.
 */
import { expect, test, vi } from 'vitest'
import { balances } from '../books/balances'
import { SALARIES } from '../books/ledgers'
import { byId, choose } from '../core/records/records'
import { chance } from '../core/sample/chance'
import type { Employee, PayRun, TimesheetDay } from '../core/staff'
import { num } from '../core/values/values'
import { type DayChange, writeDays } from './attendance/days'
import { tsStatus } from './attendance/months'
import { newEmployee, storeEmployee } from './employees'
import { empBalance } from './pay/calc'
import { storeEntry } from './pay/entries'
import { approveAttendance, approveRun, ensureRun, leftToPay, payRun, reopenRun, runOf, runState } from './pay/runs'
import { usualFrom } from './pay/salaries'
import { firm } from './sheet/testing'
import { emptyDays } from './timesheet/filling'

// What a clerk does in two months, against sums that know nothing of months: each day earns what it earns.

const [MAY, JUNE] = ['2026-05', '2026-06'] as const
/**
 * The padded ISO form makes text order the same as date order, which all comparisons with < and >
 * below rely on.
 */
const DAYS = [
  ...Array.from({ length: 31 }, (_, at) => `${MAY}-${String(at + 1).padStart(2, '0')}`),
  ...Array.from({ length: 30 }, (_, at) => `${JUNE}-${String(at + 1).padStart(2, '0')}`),
]
/**
 * Noon without a zone is local time, so the weekday is right in every time zone. A bare date would
 * be read as midnight UTC, which is still the day before in the west.
 */
const isSunday = (date: string) => new Date(`${date}T12:00`).getDay() === 0

const draw = chance()
/**
 * Both ends of the range must be possible results of draw. Naming a value several times makes it
 * likelier.
 */
const pick = <Value>(...values: Value[]) => values[draw(0, values.length - 1)] as Value

/** All kinds of pay; every tenth joins in these months, and every tenth leaves. */
function person(at: number): Partial<Employee> {
  // All three kinds are built for each person, but at % 3 keeps just one: 0 is monthly, 1 daily, 2
  // hourly. Hourly rates are drawn in hundredths, so 1234 becomes 12.34.
  const pay: Partial<Employee>[] = [
    { basic: draw(1000, 9000), housing: draw(0, 2000), nat: pick('AE', 'IN') },
    { payType: 'daily', dailyRate: draw(50, 300) },
    { payType: 'hourly', hourlyRate: draw(500, 3000) / 100 },
  ]
  // Spreading false adds no field. As 3 and 10 have no common factor, people who join or leave
  // occur with each kind of pay: p1 is daily, p11 hourly and p21 monthly.
  return {
    ...pay[at % 3],
    otMode: pick('none', 'paid'),
    ...(at % 10 === 1 && { joinDate: pick('2026-05-12', '2026-05-28', '2026-06-09') }),
    ...(at % 10 === 2 && { status: 'left', leaveDate: pick('2026-05-20', '2026-06-02', '2026-06-23') }),
  }
}

const dayOf = (date: string): TimesheetDay => {
  // On other days than Sunday, eight of the thirteen values are P, so about five days in thirteen
  // are something else.
  const s = isSunday(date) ? 'W' : pick('P', 'P', 'P', 'P', 'P', 'P', 'P', 'P', 'A', 'H', 'L', 'S', 'U')
  return { s, h: s === 'P' ? 8 : s === 'H' ? 4 : 0, ot: s === 'P' ? pick(0, 0, 0, 1.5, 2) : 0 }
}

/** What somebody earned in both months, day by day. */
function earnedByDays(employee: Employee, days: ReadonlyMap<string, TimesheetDay>): number {
  // A missing pay type counts as monthly.
  const { payType = 'monthly', basic, housing, dailyRate, hourlyRate, otMode, joinDate, leaveDate } = employee
  const month = num(basic) + num(housing)
  let earned = 0
  for (const date of DAYS) {
    // The day of joining and the day of leaving both still count: who leaves on 2026-05-20 earns
    // for the 20th.
    if (date < joinDate || (leaveDate && date > leaveDate)) continue
    const { s = '', h = 0, ot = 0 } = days.get(date) ?? {}
    // The share of a day that is paid. What is not listed, such as A, U, W or a day never written,
    // gives 0.
    const paid = { P: 1, H: 0.5, L: 1, S: 1 }[s] ?? 0
    // Overtime for monthly pay rests on basic alone, without housing: 3000 / 30 / 8 is 12.50 an
    // hour.
    const hour = { monthly: num(basic) / 30 / 8, daily: num(dailyRate) / 8, hourly: num(hourlyRate) }[payType]
    // Divided by the calendar length, so a full month adds up to exactly one salary, be it 31 days
    // or 30.
    if (payType === 'monthly') earned += month / (date < JUNE ? 31 : 30)
    // Absence costs thirtieths in either month: of 3000, A or U takes 100 and H takes 50. The dash
    // replaces an empty status because every string includes the empty one, which would dock days
    // that nobody wrote.
    if (payType === 'monthly' && 'AUH'.includes(s || '-')) earned -= ((1 - paid) * month) / 30
    if (payType === 'daily') earned += paid * num(dailyRate)
    if (payType === 'hourly') earned += h * hour
    // With paid overtime, 2 hours at 10 earn 25. Without it, hourly people still get the plain 20,
    // and the others nothing.
    if (otMode === 'paid') earned += ot * hour * 1.25
    else if (payType === 'hourly') earned += ot * hour
  }
  return earned
}

test('two months of 300 people come to what their days come to, whatever was changed and corrected meanwhile', () => {
  // Only Date is faked, so real timers keep running.
  vi.useFakeTimers({ now: new Date('2026-07-04T12:00'), toFake: ['Date'] })
  const company = firm(Object.fromEntries(Array.from({ length: 300 }, (_, at) => [`p${at}`, person(at)])))
  const of = (id: string) => byId(company.employees, id) as Employee
  const sheet = new Map(company.employees.map(({ id }) => [id, new Map<string, TimesheetDay>()]))
  // Later changes replace earlier ones in the sheet, so a corrected day counts once, as corrected.
  // An id that the sheet lacks is skipped silently.
  const write = (changes: readonly DayChange[]) => {
    writeDays(company, changes)
    for (const { empId, date, day } of changes) if (day) sheet.get(empId)?.set(date, day)
  }
  const enter = (type: 'loan' | 'advance' | 'salary', id: string, date: string, amount: number, installment?: number) =>
    storeEntry(company, id, type, { date, amount, accountId: 'acCash', note: '', installment })
  const approve = (month: string) => {
    ensureRun(company, month)
    approveAttendance(company, month)
    approveRun(company, month)
  }
  // What is left is worked out for all rows before anything is paid. When May is paid a second
  // time this must come to the difference only, or the sums at the end would not fit.
  const pay = (month: string, date: string) => {
    const run = runOf(company, month) as PayRun
    const left = run.rows.map(row => [row.empId, leftToPay(company, run, row)] as const)
    payRun(company, month, new Map(left), { date, accountId: 'acBank' })
  }

  // Days are drawn for both months at once, also outside somebody's employment. Those from 16 June
  // on are never written.
  const days = company.employees.flatMap(({ id }) => DAYS.map(date => ({ empId: id, date, day: dayOf(date) })))
  write(days.filter(({ date }) => date < JUNE))
  // Some are lent money for months, others get an advance or a part of their salary before it is worked out.
  const lent = company.employees.filter((_, at) => at % 15 === 0).map(({ id }) => id)
  for (const id of lent) enter('loan', id, '2026-05-10', 900, 300)
  for (const id of ['p3', 'p4', 'p33']) enter('advance', id, '2026-05-11', 200)
  // One of each kind of pay: p6 is monthly, p7 daily and p8 hourly.
  for (const id of ['p6', 'p7', 'p8']) enter('salary', id, '2026-05-25', 100)
  approve(MAY)
  pay(MAY, '2026-06-01')

  // Late hours are paid with the next month from now on. Half of June was written down, the rest is filled.
  choose(company, { payroll: { ...company.settings.payroll, hoursPeriod: 'tail', tailFrom: 26 } })
  write(days.filter(({ date }) => date >= JUNE && date < '2026-06-16'))
  // Somebody new was entered with a wrong salary, and is corrected while June is being paid.
  storeEmployee(company, { ...newEmployee(company), id: 'new', name: 'New', basic: 300, joinDate: '2026-06-15' })
  // The sheet was made before this person existed. Without this entry, his filled days would be
  // missing from the expected sum.
  sheet.set('new', new Map())
  // The run exists before the salary is corrected, so the correction has to reach a run that is
  // already there.
  ensureRun(company, JUNE)
  storeEmployee(company, of('new'), { basic: 3000 }, { month: usualFrom(company, of('new'), JUNE), note: '' })
  // The filled days pass through write as well, so the expected sum counts whatever the filling
  // chose.
  write(emptyDays(company, company.employees, JUNE))
  approve(JUNE)
  // Some get all that they are owed at once.
  for (const id of ['p10', 'p11', 'p13']) enter('salary', id, '2026-07-01', empBalance(company, id))
  pay(JUNE, '2026-07-02')

  // May was wrong: a day, also a late one, was no absence.
  vi.setSystemTime('2026-07-05')
  reopenRun(company, MAY)
  tsStatus(company, MAY, 'draft', 'Days were missing')
  const present = { s: 'P', h: 8, ot: 0 }
  // Six changes for two hourly people and a daily one. The 4th lies before the new cut-off on the
  // 26th, the 29th after it.
  write(
    ['p20', 'p23', 'p25'].flatMap(empId => ['04', '29'].map(day => ({ empId, date: `${MAY}-${day}`, day: present }))),
  )
  approve(MAY)
  pay(MAY, '2026-07-03')

  // Worked out only now, when the sheet holds all corrections.
  const byDays = new Map(
    company.employees.map(employee => [employee.id, earnedByDays(employee, sheet.get(employee.id) ?? new Map())]),
  )
  const contributed = (id: string) =>
    company.payruns.reduce((sum, { rows }) => sum + num(rows.find(({ empId }) => empId === id)?.statEmp), 0)
  for (const { id, nat, basic, housing, joinDate, leaveDate } of company.employees) {
    const got = company.empTx.reduce((sum, { empId, amount }) => sum + (empId === id ? amount : 0), 0)
    const due = num(byDays.get(id)) - contributed(id)
    // What is still lent: two of three instalments were taken back.
    const owes = 0 - empBalance(company, id)
    // Who earned 6000 after contributions and still owes 300 must have got 6300. The tolerance
    // leaves room for rounding.
    expect(Math.abs(got - due - owes), `${id} got ${got}, earned ${due} and owes ${owes}`).toBeLessThan(0.05)
    // Only people employed throughout both months have such a simple sum: 11% of 6000 is 660 a
    // month, so 1320.
    if (nat === 'AE' && joinDate < MAY && !leaveDate)
      expect(contributed(id), id).toBeCloseTo(2 * 0.11 * (num(basic) + num(housing)), 1)
    // toBe tells 0 from -0, which is why owes is 0 minus the balance and not the balance with its
    // sign turned. For a loan, 900 less two instalments of 300 leaves 300.
    if (!lent.includes(id)) expect(owes, id).toBe(0)
    else if (!leaveDate) expect(owes, id).toBe(300)
  }
  expect(company.payruns.map(run => runState(company, run))).toEqual(['paid', 'paid'])
  // Contributions are not taken off here, because the ledger is compared with the full earnings.
  const all = [...byDays.values()].reduce((sum, amount) => sum + amount, 0)
  expect(Math.abs(num(balances(company).get(SALARIES)) - all)).toBeLessThan(1)
})
