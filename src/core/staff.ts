import type { Figure } from './values'

declare module './company' {
  interface Collections {
    employees: Employee
    timesheets: Timesheet
    payruns: PayRun
    empTx: StaffTransaction
  }
}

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
  /** Number of the bank in salary files. */
  routing: string
  iban: string
}

/** An employee's attendance in one month. */
export interface Timesheet {
  id: string
  empId: string
  month: string
  /** By day of the month, "01" to "31". */
  days: Record<string, TimesheetDay>
}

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
