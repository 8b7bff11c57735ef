import { demand } from '../../core/access/access'
import type { Company } from '../../core/company'
import { choose } from '../../core/records/records'
import type { PayrollSettings } from '../../core/staff'
import type { Figure } from '../../core/values/values'
import type { PayHead } from './components'

declare module '../../core/staff' {
  interface PayrollSettings {
    /** The company's salary components, once it has changed them. */
    heads?: readonly PayHead[]
    /** How often uniforms are given, for how much, and whether that is taken off the salary. */
    uniform?: { months: Figure; amount: Figure; mode: 'remind' | 'deduct' }
    /** Whether fines follow from absent days: not by themselves, by day, or by a table. */
    fineMode?: 'manual' | 'auto' | 'ladder'
    /** By absent days, beginning with none. */
    fineLadder?: readonly number[]
    /** Whether hours of the month before, from a day on, are paid with a month. */
    hoursPeriod?: 'month' | 'tail'
    tailFrom?: number
    /** Whether overtime is paid for itself, for those of whom nobody said so. */
    hourlyOT?: boolean
    monthlyOT?: boolean
    /** Advances are taken back with the salary of their month, unless this is off. */
    advThisAuto?: boolean
  }
}

export const UNIFORM = { months: 6, amount: 0, mode: 'remind' } as const

/** Changes how salaries are worked out. Drafts follow when they are worked out anew. */
export function changePayroll(company: Company, changes: Partial<PayrollSettings>) {
  demand({ edit: ['payroll', 'set'] })
  choose(company, { payroll: { ...company.settings.payroll, ...changes } })
}
