import type { Access } from '../core/access/access'
import { EMP_PAY_FIELDS } from '../core/staff'

// What people do and what they earn are two matters, often of two users.

/** How somebody is paid says what he earns, too. */
export const isPayField = (key: string) => key === 'payType' || key.startsWith('h_') || EMP_PAY_FIELDS.includes(key)

/** Begins lines of the audit log that say what somebody earns or got. Also the company server reads this pattern. */
export const PAY_NOTE =
  /^(Salary changed|Employee (advance|loan|salary|repay|bonus|deduction|gratuity|entry)([^a-z]|$))/
export const isPayNote = (action: string) => PAY_NOTE.test(action)

const WITH_PAY = ['hr', 'payroll']
/** Salaries and timesheets need these as much as somebody's papers do. */
const SHARED: Readonly<Record<string, string[]>> = {
  ...{ otMode: WITH_PAY, molId: WITH_PAY, wpNo: WITH_PAY, c3Id: WITH_PAY },
  bioId: ['hr', 'ts'],
}

/** Who may change a field of an employee. */
export const toChange = (key: string): Access => ({
  edit: isPayField(key) ? 'payroll' : (SHARED[key] ?? 'hr'),
})
