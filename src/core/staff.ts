import { collection } from './kinds/collections'
import type { Figure } from './values/values'

export interface Employee {
  id: string
  code: string
  name: string
  designation: string
  dept: string
  payType: 'monthly' | 'daily' | 'hourly'
  /** Monthly pay. */
  basic: number
  housing: number
  transport: number
  dailyRate?: number
  hourlyRate?: number
  /** For each day of absence; 0 takes the company's. */
  fine?: number
  /** What is taken back of an advance each month. */
  installment?: number
  joinDate: string
  status: 'active' | 'leave' | 'cancel' | 'left'
  contract: 'unlimited' | 'limited'
  nationality: string
  cc: string
  /** What was owed to the employee before the first record. */
  openBal?: Figure
  /** Number of the person at the labour ministry. */
  molId: string
  emiratesId: string
  passportNo: string
  eidExpiry: string
  passportExpiry: string
  visaExpiry: string
  /** Of the labour card. */
  lcExpiry?: string
  /** Number of the bank in salary files. */
  routing: string
  iban: string
}

/** What only users of the payroll see of an employee. */
export const EMP_PAY_FIELDS: readonly string[] = [
  ...['basic', 'housing', 'transport', 'otherAllow', 'dailyRate', 'hourlyRate', 'otRate', 'fine', 'installment'],
  ...['openBal', 'iban', 'routing', 'cardNo', 'payChannel'],
]

collection('employees', {
  one: 'Employee',
  many: 'Employees',
  modules: 'hr',
  refs: ['empId', 'employeeId'],
  ledger: 'E:',
  tell: ['code', 'designation'],
  dates: [],
  fixed: ['payType', 'status', 'contract'],
  guarded: [{ fields: EMP_PAY_FIELDS, access: { view: 'payroll' } }],
})

/** An employee's attendance in one month. */
export interface Timesheet {
  id: string
  empId: string
  month: string
  /** By day of the month, "01" to "31". */
  days: Record<string, TimesheetDay>
}

collection('timesheets', { one: 'Timesheet', many: 'Timesheets', modules: 'hr', apart: true, binds: true })

export interface TimesheetDay {
  /** Present, absent, half day, leave, weekly off … */
  s: string
  /** Hours. */
  h: number
  /** Hours of overtime. */
  ot: number
  in?: string
  out?: string
  /** Project. */
  proj?: string
}

/** The salaries of one month. */
export interface PayRun {
  id: string
  month: string
  status: 'draft' | 'approved' | 'paid'
  rows: PayRunRow[]
}

collection('payruns', {
  one: 'Pay run',
  many: 'Pay runs',
  modules: 'hr',
  apart: true,
  binds: true,
  lacking: { rows: [] },
})

export interface PayRunRow {
  empId: string
  earned: number
  /** Fines, other deductions, and what is taken off for missing hours. */
  fine?: number
  ded?: number
  hDed?: number
}

/** An advance, a salary or another amount between the company and an employee. */
export interface StaffTransaction {
  id: string
  empId: string
  date: string
  type: 'advance' | 'loan' | 'salary' | 'repay' | 'bonus' | 'deduction' | 'gratuity'
  amount: number
  accountId: string
  note: string
}

collection('empTx', {
  one: 'Employee entry',
  many: 'Employee entries',
  modules: 'hr acc',
  apart: true,
  binds: true,
  dates: ['date'],
})
