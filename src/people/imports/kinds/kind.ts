import type { Access } from '../../../core/access/access'
import type { Company } from '../../../core/company'
import type { Cell } from '../../../core/output/sheets'
import type { Employee } from '../../../core/staff'
import { today } from '../../../core/values/dates'
import type { DayChange } from '../../../payroll/attendance/days'
import { type EmployeeDraft, empGone } from '../../../payroll/employees'
import type { PayHead } from '../../../payroll/pay/components'
import type { TypedFigure } from '../../../payroll/pay/runs'
import { coded, codeKey } from '../../../payroll/sheet/columns'
import type { ImportField, Value } from '../fields'

/** One sort of file: what stands in it, and what its rows do. */
export interface ImportKind {
  name: string
  /** The screen that it belongs to. */
  area: 'hr' | 'payroll'
  about: string
  /** What it is part of, where a company may do without. */
  feature?: 'ts'
  /** Who may bring it in, besides the right to import. */
  access(): Access
  fields(company: Company): ImportField[]
  /** What its template is filled with. */
  filled(company: Company): Cell[][]
  /** Says what a row does, and what speaks against it. */
  check(company: Company, row: ImportRow, check: Check): void
}

/** What employees a file may bring. */
export type ImportMode = 'both' | 'new' | 'upd'

/** What a row says and does. */
export interface ImportRow {
  id: string
  /** As numbered in the sheet. */
  row: number
  /** What its cells say, by field; empty ones say nothing. */
  given: Readonly<Record<string, Value>>
  employee?: Employee
  /** Any of these keeps it out. */
  errs: string[]
  warns: string[]
  act: 'new' | 'update' | 'set' | 'change' | 'same' | ''
  changes?: Changes
}

/** What rows may change. */
export interface Changes {
  person?: EmployeeDraft
  days?: readonly DayChange[]
  figures?: readonly TypedFigure[]
  head?: PayHead
}

/** What the rows of a file have in common. */
export interface Check {
  mode: ImportMode
  /** The last row before this one that is about the same. */
  before(...about: Value[]): number | undefined
  /** Employees as the rows before leave them. */
  known: Map<string, Employee>
}

export const CODE: ImportField = {
  key: 'code',
  name: 'Employee code',
  required: true,
  also: ['Emp code', 'Code', 'Emp no', 'Employee no', 'Staff no', 'ID', 'Employee ID'],
}

/** The columns with which a row names somebody. */
export const WHO: readonly ImportField[] = [CODE, { key: '_name', name: 'Name (not read)', kind: 'info' }]

/** Whom the code in a row means. */
export function whoIs({ employees }: Company, row: ImportRow): Employee | undefined {
  const code = String(row.given.code ?? '')
  const [employee, another] = code ? coded(employees, codeKey(code)) : []
  if (another) row.errs.push(`Two or more employees have code ${code} – fix the codes first`)
  return employee
}

/** The same, where a row can't be about anybody else. */
export function knownBy(company: Company, row: ImportRow): Employee | undefined {
  const employee = whoIs(company, row)
  if (!employee && row.given.code) row.errs.push(`No employee with code ${row.given.code}`)
  return employee
}

/** Those whom templates name. */
export const here = ({ employees }: Company) => employees.filter(employee => !empGone(employee, today()))
