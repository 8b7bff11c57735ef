import { derivedFrom } from '../core/records/derived'
import type { Employee } from '../core/staff'
import { addDays, daysBetween } from '../core/values/dates'

/** The papers that an employee needs to work here. */
const PAPERS = [
  ['Visa', 'visaExpiry'],
  ['Emirates ID', 'eidExpiry'],
  ['Passport', 'passportExpiry'],
  ['Labour card', 'lcExpiry'],
] as const

export interface ExpiringPaper {
  employee: Employee
  paper: string
  expiry: string
  /** Below zero it has expired. */
  days: number
}

/** Papers that expire within 30 days, or already have: the most urgent first. */
export const hrAlerts = derivedFrom(
  ({ employees }) => [employees],
  ({ employees }, day: string): readonly ExpiringPaper[] =>
    employees
      .filter(({ status }) => status !== 'left')
      .flatMap(employee => PAPERS.map(([paper, field]) => ({ employee, paper, expiry: employee[field] ?? '' })))
      .filter(({ expiry }) => expiry && expiry <= addDays(day, 30))
      .map(found => ({ ...found, days: daysBetween(day, found.expiry) }))
      .sort((a, b) => a.days - b.days),
)
