/*
 * Runs whole payrolls through months of work, loans, raises, payments and reopened runs, and
 * checks after each step that all accounts of the same money agree. The first test plays fourteen
 * fixed months and knows what must be recovered and left at the end; the second makes 300 drawn
 * changes and also works out each draft anew. Both rest on agree, which compares payslips, bank
 * file, journal and employee ledgers for the final runs. All tests share the one company that is
 * built afresh before each of them.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { balances } from '../../books/balances'
import { journal } from '../../books/journal'
import { SALARIES } from '../../books/ledgers'
import { Refusal, signInAs } from '../../core/access/access'
import { type Company, newCompany } from '../../core/company'
import { byId, choose } from '../../core/records/records'
import { chance } from '../../core/sample/chance'
import type { Employee, PayRunRow } from '../../core/staff'
import { openStore, storeWith } from '../../core/store'
import { addMonths, monthEnd } from '../../core/values/dates'
import { num } from '../../core/values/values'
import { coded, isEmployedOn, isWeekOff, monthDays, writeDays } from '../attendance/days'
import { newEmployee, storeEmployee } from '../employees'
import { calcPay, empBalance, rowOv } from './calc'
import { deleteEntry, storeEntry } from './entries'
import { payslip } from './payslip'
import { approveAttendance, approveRun, ensureRun, paymentsOf, payRun, reopenRun, runOf, typeFigure } from './runs'
import { wpsBuild } from './sif'

let company: Company

beforeEach(() => {
  // Today is the last day of the last of the fourteen months. Only Date is faked, so real timers
  // go on working.
  vi.useFakeTimers({ now: new Date('2026-04-30T12:00'), toFake: ['Date'] })
  signInAs('')
  company = newCompany({})
  openStore(storeWith(company))
  choose(company, {
    payroll: {
      ...company.settings.payroll,
      hoursPeriod: 'tail',
      tailFrom: 26,
      fineMode: 'auto',
      fine: 35,
      advThisAuto: false,
    },
  })
})

const hire = (id: string, more: Partial<Employee>) =>
  storeEmployee(company, { ...newEmployee(company), id, name: id, joinDate: '2024-01-01', ...more })

/** Everybody works, but for some codes: "sam 05A". */
function work(month: string, others: readonly string[] = []) {
  // The last character is the code and the rest is the key: "sam 05A" becomes "sam 05" with A. The
  // day needs two digits, or the lookup below misses it.
  const coding = new Map(others.map(other => [other.slice(0, -1), other.slice(-1)]))
  const days = company.employees.flatMap(employee =>
    Array.from({ length: monthDays(month) }, (_, at) => {
      // at counts from 0, so the overtime below falls on the 5th, 14th and 23rd, unless the day
      // has another code than P.
      const key = String(at + 1).padStart(2, '0')
      const date = `${month}-${key}`
      // A code given for the day wins over the weekly day off, and that wins over P.
      const code = coding.get(`${employee.id} ${key}`) ?? (isWeekOff(company, date) ? 'W' : 'P')
      // Some overtime now and then, also such that doesn't come out in whole coins.
      const ot = code === 'P' && at % 9 === 4 ? 1.25 : 0
      return {
        empId: employee.id,
        date,
        day: isEmployedOn(employee, date) ? { ...coded(company, code), ot } : undefined,
      }
    }),
  )
  // Days before somebody joined or after he left have no day and are dropped, so nothing is
  // written for them.
  writeDays(
    company,
    days.filter(({ day }) => day),
  )
}

/**
 * Adding many amounts leaves tiny errors of floating point, so amounts may differ by less than a
 * millionth, far below a coin.
 */
const isClose = (one: number, other: number, what: string) => expect(one, what).toBeCloseTo(other, 6)
const sum = <Row>(rows: readonly Row[], amountOf: (row: Row) => unknown) =>
  rows.reduce((total, row) => total + num(amountOf(row)), 0)
const finalRuns = () => company.payruns.filter(({ status }) => status !== 'draft')
const rowsOf = (empId?: string): PayRunRow[] =>
  finalRuns().flatMap(({ rows }) => rows.filter(row => !empId || row.empId === empId))
/**
 * Absent days are missing here because earned is already without them. Advances are missing
 * because they only change when money is paid, not what somebody has earned.
 */
const taken = ({ fine, ded, hDed, statEmp }: PayRunRow) => num(fine) + num(ded) + num(hDed) + num(statEmp)

/** What payslips, the bank's file, payments and the books say of the same money. */
function agree() {
  // Drafts are left out on both sides: rowsOf, which the sums for the books are built from, also
  // takes final runs only.
  for (const run of finalRuns()) {
    for (const row of run.rows) {
      const { earnings, deductions, advPay, net } = payslip(company, run, row)
      // An advance that comes with the salary stands apart from the earnings, so it has to be
      // added to reach the net.
      const told = sum(earnings, ({ amount }) => amount) - sum(deductions, ({ amount }) => amount) + advPay
      isClose(told, net, `payslip of ${row.empId} for ${run.month}`)
    }
    const nets = sum(run.rows, ({ net }) => net)
    isClose(wpsBuild(company, run).total, nets, `bank file of ${run.month}`)
  }
  const lines = journal(company).flatMap(({ lines }) => lines)
  const ledger = (id: string) => balances(company).get(id) ?? 0
  // Both shares are owed to the authority, the employee's and the employer's, though only the
  // first is taken off the salary.
  const shares = sum(rowsOf(), ({ statEmp, statEr }) => num(statEmp) + num(statEr))
  isClose(sum(lines, ({ dr }) => dr) - sum(lines, ({ cr }) => cr), 0, 'all entries')
  isClose(
    ledger(SALARIES),
    sum(rowsOf(), ({ earned }) => earned),
    'salaries',
  )
  // Balances count debits as positive. What is owed stands on the credit side, hence the minus.
  isClose(-ledger('STAT_PAY'), shares, 'social security')
  for (const { id } of company.employees) {
    const entries = company.empTx.filter(({ empId }) => empId === id)
    // What an employee pays back raises what he is owed, and all other entries of these tests
    // lower it. With 3,000 earned and 1,000 paid, 2,000 are left.
    const moved = sum(entries, ({ type, amount }) => (type === 'repay' ? amount : -amount))
    isClose(empBalance(company, id), sum(rowsOf(id), row => row.earned - taken(row)) + moved, `ledger of ${id}`)
  }
}

function approve(month: string) {
  approveAttendance(company, month)
  approveRun(company, month)
  agree()
}

function pay(month: string, date: string) {
  const run = runOf(company, month)
  // Starts from each net and takes off what was already paid through this run, so a second call
  // pays only the rest. Without a run the map stays empty.
  const open = new Map(run?.rows.map(({ empId, net }) => [empId, num(net)]))
  for (const { empId, amount } of run ? paymentsOf(company, run) : []) open.set(empId, num(open.get(empId)) - amount)
  payRun(company, month, open, { date, accountId: 'acBank' })
  agree()
}

/** What happens in some months besides the usual. */
const EVENTS: Record<string, { days?: string[]; typed?: [empId: string, key: string, value: number][] }> = {
  '2025-03': { days: ['ali 04A', 'sam 05H', 'joy 06U'] },
  '2025-06': { days: ['ali 10U', 'ali 11U', 'eva 12A', 'max 27A'], typed: [['sam', 'bonus', 155.55]] },
  '2025-08': {
    days: ['ali 05L', 'sam 06S'],
    typed: [
      ['ali', 'ded', 49.99],
      ['ali', 'h:gas', 25.4],
    ],
  },
  '2025-12': {
    typed: [
      ['joy', 'advPay', 200],
      ['max', 'fine', 12.34],
    ],
  },
}

test('fourteen months: payslips, bank file, payments and books say the same after every step', () => {
  hire('ali', { basic: 3000, housing: 1000, transport: 333.33, installment: 250, nat: 'AE', otMode: 'paid' })
  hire('sam', { payType: 'daily', dailyRate: 110.55, installment: 100 })
  hire('joy', { payType: 'hourly', hourlyRate: 13.37, installment: 75 })
  hire('max', { payType: 'hourly', hourlyRate: 21, otMode: 'paid', joinDate: '2025-05-10' })
  hire('eva', { basic: 2500, leaveDate: '2025-09-17', installment: 300, status: 'left' })
  // Counting from the first of a month avoids days that the next month doesn't have. The months go
  // from 2025-03 to 2026-04.
  const months = Array.from({ length: 14 }, (_, at) => addMonths('2025-03-01', at).slice(0, 7))
  const raise = (id: string, changes: Partial<Employee>, month: string) =>
    storeEmployee(company, byId(company.employees, id) as Employee, changes, { month, note: '' })

  for (const [at, month] of months.entries()) {
    const { days, typed = [] } = EVENTS[month] ?? {}
    work(month, days)
    // From the second month on, the run was already begun at the end of the round before, ahead of
    // its attendance. Its draft therefore has to take in the days, loans and raises that come
    // later.
    ensureRun(company, month)
    if (month === '2025-04')
      for (const empId of ['ali', 'sam', 'eva'])
        storeEntry(company, empId, 'loan', { date: '2025-04-11', amount: 900.1, accountId: 'acCash', note: '' })
    // One new salary is agreed ahead, the other for a month that was worked out already.
    if (month === '2025-07') raise('ali', { basic: 3456.78 }, '2025-09')
    if (month === '2025-10') raise('sam', { dailyRate: 120.25 }, '2025-10')
    for (const [empId, key, value] of typed) typeFigure(company, month, empId, key, value)

    approve(month)
    // This is so for 2025-06, 2025-10 and 2026-02: the month is paid, reopened and approved again,
    // which must bring each balance back to where it was before the payment.
    if (at % 4 === 3) {
      // A new map holds on to the figures of this moment for the comparison below.
      const before = new Map(balances(company))
      pay(month, monthEnd(month))
      reopenRun(company, month)
      approve(month)
      for (const [ledger, balance] of balances(company)) expect(balance, ledger).toBeCloseTo(before.get(ledger) ?? 0, 6)
    }
    // The next month was begun when this one is paid, in two steps.
    if (months[at + 1]) ensureRun(company, months[at + 1] as string)
    const date = addMonths(`${month}-03`, 1)
    // Ali gets an uneven part in cash first, and pay then has to find what is left of his salary
    // and pay it from the bank with the others.
    payRun(company, month, new Map([['ali', 1000.01]]), { date, accountId: 'acCash' })
    agree()
    pay(month, date)
  }

  const recovered = (id: string) =>
    rowsOf(id)
      .map(({ advRec }) => num(advRec))
      .filter(Boolean)
  // The loan of 900.10 comes back in installments with a smaller last one: 3 × 250 + 150.10 for
  // Ali, 9 × 100 + 0.10 for Sam and 3 × 300 + 0.10 for Eva. Joy had no loan, but the 200 typed as
  // advPay for December return as 75 + 75 + 50.
  expect(recovered('ali')).toEqual([250, 250, 250, 150.1])
  expect(recovered('sam')).toEqual([...Array(9).fill(100), 0.1])
  expect(recovered('eva')).toEqual([300, 300, 300, 0.1])
  expect(recovered('joy')).toEqual([75, 75, 50])
  // toBe allows no tolerance, so even a tiny remainder in somebody's balance fails here.
  for (const { id } of company.employees) expect(empBalance(company, id), id).toBe(0)
})

test('after any change, books agree and drafts are what they would be if they were worked out anew', () => {
  const draw = chance()
  const pick = <Value>(values: readonly Value[]) => values[draw(0, values.length - 1)] as Value
  const month = () => `2025-0${draw(3, 7)}`
  // Whole hundredths from 0.01 to 300.
  const amount = () => draw(1, 30_000) / 100
  choose(company, { country: 'IN' })
  hire('ali', { basic: 30_000, installment: 250, otMode: 'paid' })
  hire('sam', { payType: 'daily', dailyRate: 110.55, installment: 100, joinDate: '2025-04-10' })
  hire('joy', { payType: 'hourly', hourlyRate: 13.37, installment: 75 })
  const anybody = () => pick(company.employees)
  const changes: (() => unknown)[] = [
    () => work(month(), [`ali 0${draw(1, 9)}U`, `joy 2${draw(1, 8)}A`]),
    () => ensureRun(company, month()),
    () => approveRun(company, month()),
    () => reopenRun(company, month()),
    () => payRun(company, month(), new Map([[anybody().id, amount()]]), { date: `${month()}-0${draw(1, 9)}` }),
    () => typeFigure(company, month(), anybody().id, pick(['bonus', 'ded', 'h:gas', 'advPay']), amount()),
    () => storeEmployee(company, anybody(), { basic: amount() }, { month: month(), note: '' }),
    () => deleteEntry(company, pick(company.empTx)?.id ?? ''),
    () => {
      const type = pick(['loan', 'advance', 'repay', 'salary'] as const)
      // Drawn for each type but passed on for loans only, since spreading false adds nothing. A
      // loan that gets undefined has no installment of its own.
      const installment = pick([undefined, amount()])
      storeEntry(company, anybody().id, type, {
        ...{ date: `${month()}-11`, amount: amount(), accountId: '', note: '' },
        ...(type === 'loan' && { installment }),
      })
    },
  ]
  for (let i = 0; i < 300; i++) {
    try {
      pick(changes)()
    } catch (error) {
      // Many drawn changes don't fit the state of the company, and a Refusal is then a proper
      // answer. Any other error fails the test. The checks below run after a refusal too, so one
      // that left half a change behind would show.
      if (!(error instanceof Refusal)) throw error
    }
    agree()
    // Final months are skipped because they keep what they were approved with, even when salaries
    // or attendance change later.
    for (const { month, status, rows } of company.payruns)
      for (const row of status === 'draft' ? rows : []) {
        const employee = byId(company.employees, row.empId) as Employee
        // rowOv hands over what the row itself overrides, so that typed figures enter the new
        // calculation too. Only fields that calcPay returns are compared.
        expect(row, `change ${i}`).toMatchObject(calcPay(company, employee, month, rowOv(company, row)))
      }
  }
})
