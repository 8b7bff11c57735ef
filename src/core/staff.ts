import { collection } from './kinds/collections'
import { firstSettings } from './settings/settings'
import type { Figure } from './values/values'

/** What somebody is paid. Each month is paid as it was agreed for that month. */
export interface Salary {
  /** Monthly if nothing is said. */
  payType?: 'monthly' | 'daily' | 'hourly'
  /** For a month. */
  basic?: Figure
  housing?: Figure
  transport?: Figure
  otherAllow?: Figure
  dailyRate?: Figure
  hourlyRate?: Figure
  /** For an hour of overtime; 0 follows from the rest. */
  otRate?: Figure
}

export interface Employee extends Salary {
  id: string
  code: string
  name: string
  designation: string
  dept: string
  site?: string
  trade?: string
  /** Who holds his visa. */
  sponsor?: string
  /** Whether overtime is paid for itself. Who chose neither follows older settings of the company. */
  otMode?: '' | 'none' | 'paid'
  /** What an hour on projects costs where that isn't his pay, what it is billed at, and how many he has a week. */
  costHr?: Figure
  billRate?: Figure
  hrsWeek?: Figure
  /** For each day of absence; 0 takes the company's. */
  fine?: Figure
  /** What is taken back of an advance each month. */
  installment?: Figure
  joinDate: string
  /** The last working day of somebody who left. */
  leaveDate?: string
  /** On leave, visa cancelled … */
  status: 'active' | 'leave' | 'cancel' | 'left'
  /** Since when. */
  statusDate?: string
  contract: 'unlimited' | 'limited'
  nationality: string
  phone?: string
  /** For messages about his salary. */
  phone2?: string
  email?: string
  cc: string
  /** What was owed to the employee before the first record. */
  openBal?: Figure
  /** How he gets his money, and on which card. */
  payChannel?: '' | 'c3' | 'lulu' | 'bank' | 'cash'
  cardNo?: string
  /** Number of the person at the labour ministry. */
  molId: string
  /** Work permit. */
  wpNo?: string
  /** Where the card company knows him by another code. */
  c3Id?: string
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
  notes?: string
  /** His own monthly amount of a salary component, by its key. */
  [component: `h_${string}`]: Figure | undefined
}

/** What only users of the payroll see of an employee. */
export const EMP_PAY_FIELDS: readonly string[] = [
  ...['basic', 'housing', 'transport', 'otherAllow', 'dailyRate', 'hourlyRate', 'otRate', 'fine', 'installment'],
  'costHr',
  ...['openBal', 'iban', 'routing', 'cardNo', 'payChannel'],
  // What he earned before, and what else says how much.
  ...['salHist', 'ssWage', 'itDed', 'pin'],
  // What the law takes of it.
  ...['nat', 'ssJoin', 'statOff', 'taxOff', 'pf', 'pfFull', 'esi', 'taxRegime', 'eobi', 'taxCode', 'niOff'],
]

collection('employees', {
  one: 'Employee',
  many: 'Employees',
  modules: 'hr',
  refs: ['empId', 'employeeId', 'tech', 'driver', 'chargedTo'],
  ledger: 'E:',
  tell: ['code', 'designation'],
  lacking: { name: '', code: '' },
  dates: [],
  fixed: ['payType', 'status', 'contract'],
  guarded: [{ fields: [...EMP_PAY_FIELDS, 'h_*'], access: { view: 'payroll' } }],
})

/** An employee's attendance in one month. */
export interface Timesheet {
  id: string
  empId: string
  month: string
  /** By day of the month, "01" to "31". */
  days: Record<string, TimesheetDay>
  note?: string
}

collection('timesheets', {
  one: 'Timesheet',
  many: 'Timesheets',
  modules: 'hr',
  unbooked: true,
  apart: true,
  binds: true,
})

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
  note?: string
  /** Who wrote it, where nobody typed it: "machine". */
  src?: string
}

/** The salaries of one month. */
export interface PayRun {
  id: string
  month: string
  status: 'draft' | 'approved' | 'paid'
  rows: PayRunRow[]
  created?: string
  /** The day of the latest payment. */
  paidDate?: string
}

collection('payruns', {
  one: 'Pay run',
  many: 'Pay runs',
  modules: 'payroll',
  apart: true,
  binds: true,
  // Whoever approves or reopens a month asks whether it is locked. What was paid has dates of its own.
  dates: [],
  lacking: { rows: [] },
})

export interface PayRunRow {
  empId: string
  earned: number
  /** Fines, other deductions, and what is taken off for missing hours. */
  fine?: number
  ded?: number
  hDed?: number
  /** What the law takes: the employee's share, the tax in it, and the employer's share. */
  statEmp?: number
  statTax?: number
  statEr?: number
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
  /** The run that a salary was paid for. */
  payrunId?: string
  /** An advance that isn't taken back in its month. */
  noAuto?: true
}

/** Whether an employee got money that he pays back. */
export const isLent = ({ type }: Pick<StaffTransaction, 'type'>) => type === 'advance' || type === 'loan'

collection('empTx', {
  one: 'Employee entry',
  many: 'Employee entries',
  modules: 'payroll',
  apart: true,
  binds: true,
  dates: ['date'],
})

/** How salaries are worked out. */
export interface PayrollSettings {
  /** Days by which a month's salary is divided: those of the month itself, or a number. */
  dayBasis: number | 'month'
  otMult: number
  otHolidayMult: number
  /** For each day of absence. */
  fine: number
  absentDeduct: boolean
  /** Days of the week, Sunday 0. */
  weekOff: number[]
  leavePerYear: number
  hoursPerDay: number
  /** What half a day is paid of a whole one. */
  halfDayFactor: number
}

declare module './settings/settings' {
  interface Settings {
    payroll: PayrollSettings
    /** Whom the bank knows the company by when it pays salaries. */
    wpsEmployerId: string
    wpsBankCode: string
  }
}
firstSettings({
  payroll: {
    dayBasis: 30,
    otMult: 1.25,
    otHolidayMult: 1.5,
    fine: 0,
    absentDeduct: true,
    weekOff: [0],
    leavePerYear: 30,
    hoursPerDay: 8,
    halfDayFactor: 0.5,
  },
  wpsEmployerId: '',
  wpsBankCode: '',
})
