import type { Access } from '../core/access/access'
import { EMP_PAY_FIELDS } from '../core/staff'

// What people do and what they earn are two matters, often of two users.

/** How somebody is paid says what he earns, too. */
export const isPayField = (key: string) => key === 'payType' || key.startsWith('h_') || EMP_PAY_FIELDS.includes(key)

/** Salaries and timesheets need these as much as somebody's papers do. */
const SHARED: Readonly<Record<string, string>> = {
  otMode: 'payroll',
  molId: 'payroll',
  wpNo: 'payroll',
  c3Id: 'payroll',
  bioId: 'ts',
}

/** Who may change a field of an employee. */
export const toChange = (key: string): Access => ({
  edit: isPayField(key) ? 'payroll' : ['hr', SHARED[key] ?? 'hr'],
})
