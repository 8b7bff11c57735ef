import type { Company } from '../../core/company'
import type { Employee } from '../../core/staff'
import { stepMonth } from '../../core/values/dates'
import { type Figure, inOrder, num } from '../../core/values/values'
import { UNIFORM } from './settings'

export interface UniformIssue {
  id: string
  date: string
  /** Sets. */
  qty: Figure
  /** What the employee pays for it. */
  amount: Figure
  note: string
}

declare module '../../core/staff' {
  interface Employee {
    uniforms?: readonly UniformIssue[]
  }
}

export interface UniformState {
  due: boolean
  /** The month in which he gets the next one. */
  next: string
  last?: string
  /** Whether he got one in the month. */
  given: boolean
}

/** Whether somebody should get a new uniform in a month. */
export function uniformDue({ settings }: Company, { uniforms = [], joinDate }: Employee, month: string): UniformState {
  const cycle = Math.max(1, num(settings.payroll.uniform?.months) || UNIFORM.months)
  const last = [...uniforms].sort((a, b) => inOrder(b.date, a.date))[0]?.date
  const base = last ?? joinDate
  if (!base) return { due: false, next: '', given: false }
  const first = stepMonth(base.slice(0, 7), cycle)
  // Who joined long ago and never got one has waited long enough.
  const isForgotten = !last && first < stepMonth(month, -cycle)
  const next = isForgotten ? month : first
  const given = uniforms.some(({ date }) => date.startsWith(month))
  return { due: !given && next <= month, next, last, given }
}

/** What a month's salary pays for uniforms: what was given for money, or else the usual amount once one is due. */
export function uniformCharge(company: Company, employee: Employee, month: string): number {
  const { mode, amount } = company.settings.payroll.uniform ?? UNIFORM
  const { due, given } = uniformDue(company, employee, month)
  if (given)
    return (employee.uniforms ?? [])
      .filter(({ date }) => date.startsWith(month))
      .reduce((sum, issue) => sum + num(issue.amount), 0)
  return due && mode === 'deduct' ? num(amount) : 0
}
