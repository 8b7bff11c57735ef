/*
 * Fills three months of payroll for the demo staff. salaries() stores raises and advances first,
 * locks the attendance of two months, and then types, approves and pays the salaries month by
 * month, leaving the current month as a draft. It needs the employees of the demo to be in the
 * company already, since it looks them up by their ids.
 */
import type { Company } from '../core/company'
import { byId, put } from '../core/records/records'
import type { PayRun, StaffTransaction } from '../core/staff'
import { addDays, today } from '../core/values/dates'
import type { TimesheetPeriod } from '../payroll/attendance/months'
import { employeeOf, storeEmployee } from '../payroll/employees'
import { newHead, type PayHead } from '../payroll/pay/components'
import { approveRun, ensureRun, leftToPay, payRun, runOf, typeFigures } from '../payroll/pay/runs'
import type { SalaryChange } from '../payroll/pay/salaries'
import { monthBack } from './staff'

/**
 * The heads with method 'emp' have no amount of their own: it stands with the employee, in a field
 * named h_ and then k, such as h_mobile_allowance. Changing a k here means changing staff.ts as
 * well.
 */
export const HEADS: readonly PayHead[] = [
  { ...newHead(), k: 'food_allowance', n: 'Food allowance', method: 'flat', val: 200, depts: ['Workshop', 'Stores'] },
  { ...newHead(), k: 'mobile_allowance', n: 'Mobile allowance', method: 'emp', val: 0 },
  { ...newHead('ded'), k: 'accommodation', n: 'Accommodation deduction', method: 'emp', val: 0 },
  { ...newHead(), k: 'night_shift', n: 'Night shift', val: 0 },
]

/** What somebody typed into the salaries of a month: by employee, the names of figures. */
type Typed = Record<string, Record<string, unknown>>

/**
 * The recoveries go with the advances lent below: dem5 got 1,200 and gives back 600 and then 300,
 * so 300 stay open, while dem8 gives back 500 in two halves.
 */
const BEFORE: Typed = {
  dem2: { bonus: 1500 },
  dem5: { advRec: 600 },
  dem8: { advRec: 250 },
  dem9: { fine: 50, 'h:night_shift': 240 },
}
const LAST: Typed = {
  dem3: { bonus: 500 },
  dem5: { advRec: 300 },
  dem6: { fine: 100, ded: 150, dedNote: 'Damaged tool' },
  dem8: { advRec: 250 },
  dem9: { 'h:night_shift': 300 },
}

/** Two raises, what was lent to people, and the salaries of three months: paid, partly paid and in the making. */
export function salaries(company: Company) {
  const [now, last, before] = [monthBack(0), monthBack(1), monthBack(2)]
  const raise = (id: string, change: SalaryChange, note: string) =>
    storeEmployee(company, employeeOf(company, id), change, { month: last, note })
  // Both raises start last month, between the two approved months: dem3 goes from 4,500 to 4,800
  // basic.
  raise('dem3', { basic: 4800 }, 'Annual increment')
  raise('dem7', { basic: 4000, housing: 1300 }, 'Promotion to senior technician')

  // Read again after the raise, so that the new salary isn't overwritten by an older copy. At 500
  // a month the loan of 3,000 takes six instalments.
  put(company, 'employees', { ...employeeOf(company, 'dem7'), installment: 500 })
  put(company, 'empTx', [
    lent('dem5', 'advance', `${before}-06`, 1200, 'Salary advance (demo)'),
    lent('dem8', 'advance', `${before}-18`, 500, 'Advance (demo)'),
    lent('dem7', 'loan', `${before}-02`, 3000, 'Personal loan – 6 instalments (demo)'),
  ])
  put(
    company,
    'tsPeriods',
    [before, last].map(month => locked(company, month)),
  )

  approve(company, before, BEFORE)
  pay(company, before, `${last}-03`, () => true)
  approve(company, last, LAST)
  // The later of the 28th and the day before yesterday, as ISO dates sort as text. On 15 July that
  // is 13 July; on 1 March it is 28 February, so the payday never lies ahead.
  const [, payday = ''] = [`${last}-28`, addDays(today(), -2)].sort()
  // Counted from 0, rows 2, 5, 8 and 11 of the 14 stay unpaid.
  pay(company, last, payday, at => at % 3 !== 2)
  type(company, now, { dem2: { bonus: 750 } })
}

/** It is paid back over some months, and not at once. */
function lent(empId: string, type: 'advance' | 'loan', date: string, amount: number, note: string): StaffTransaction {
  const accountId = type === 'loan' ? 'acBank' : 'acCash'
  // The id holds only the employee, so a second entry for the same person would clash with the
  // first.
  return { id: `det-${empId}`, empId, type, date, amount, accountId, note, noAuto: true }
}

/** When the attendance and the salaries of a month were approved. */
const approval = (month: string) => `${month}-28T17:00:00.000Z`

function locked(company: Company, month: string): TimesheetPeriod {
  const [manager, officer] = ['dem0', 'dem10'].map(id => employeeOf(company, id).name) as [string, string]
  const step = { d: approval(month), why: '' }
  return {
    id: month,
    status: 'locked',
    hist: [
      { ...step, by: officer, from: 'draft', to: 'submitted' },
      { ...step, by: manager, from: 'submitted', to: 'approved' },
      { ...step, by: manager, from: 'approved', to: 'locked' },
    ],
  }
}

function type(company: Company, month: string, typed: Typed) {
  ensureRun(company, month)
  // Turns the nested figures into a flat list: dem9 with a fine and a night shift gives two
  // entries, one for each key.
  typeFigures(
    company,
    Object.entries(typed).flatMap(([empId, figures]) =>
      Object.entries(figures).map(([key, value]) => ({ empId, month, key, value })),
    ),
  )
}

function approve(company: Company, month: string, typed: Typed) {
  type(company, month, typed)
  approveRun(company, month)
  const approved = approval(month)
  // The run is read after approveRun, so the approved state is kept, and only its dates are moved
  // back to the 28th of its own month.
  put(company, 'payruns', { ...(runOf(company, month) as PayRun), approved, created: approved.slice(0, 10) })
}

/** Pays the salaries of a month, or of those rows that are meant: some people get cash. */
function pay(company: Company, month: string, date: string, isMeant: (at: number) => boolean) {
  const run = runOf(company, month) as PayRun
  const rows = run.rows.filter((_, at) => isMeant(at))
  // Cash people are paid from acCash and the others from acBank, so one month can give two
  // payments. Each row gets what is left to pay, not its whole net.
  for (const accountId of ['acBank', 'acCash']) {
    const paid = rows.filter(
      ({ empId }) => (byId(company.employees, empId)?.payChannel === 'cash') === (accountId === 'acCash'),
    )
    payRun(company, month, new Map(paid.map(row => [row.empId, leftToPay(company, run, row)])), { date, accountId })
  }
}
