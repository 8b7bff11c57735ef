import type { Access } from '../core/access/access'
import { EMP_PAY_FIELDS } from '../core/staff'

// What people do and what they earn are two matters, often of two users.

/** How somebody is paid says what he earns, too. */
export const isPayField = (key: string) => key === 'payType' || key.startsWith('h_') || EMP_PAY_FIELDS.includes(key)

/** Salaries need these as much as somebody's papers do. */
const SHARED = ['otMode', 'molId', 'wpNo', 'c3Id']

/** Who may change a field of an employee. */
export const toChange = (key: string): Access => ({
  edit: isPayField(key) ? 'payroll' : SHARED.includes(key) ? ['hr', 'payroll'] : 'hr',
})
