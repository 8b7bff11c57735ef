import { demand } from '../../core/access/access'
import { audit } from '../../core/audit'
import type { Company } from '../../core/company'
import { choose, whole } from '../../core/records/records'
import type { Settings } from '../../core/settings/settings'
import type { PayrollSettings } from '../../core/staff'
import { WEEKDAYS } from '../../core/values/dates'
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

const EDIT = { edit: ['payroll', 'set'] }

export const UNIFORM = { months: 6, amount: 0, mode: 'remind' } as const

/** What the audit log calls the rules of pay, and what each is before somebody chooses it. */
const RULES: Partial<Record<keyof PayrollSettings, readonly [name: string, usual?: unknown]>> = {
  dayBasis: ['Daily rate'],
  hoursPerDay: ['Normal hours per day'],
  otMult: ['Overtime multiplier (normal days)'],
  otHolidayMult: ['Overtime multiplier (holidays)'],
  fine: ['Default fine per absence'],
  halfDayFactor: ['Half day counts as'],
  leavePerYear: ['Annual leave days per year'],
  absentDeduct: ['Deduct pay for absent & unpaid days'],
  weekOff: ['Weekly off days'],
  fineMode: ['Fines mode', 'manual'],
  fineLadder: ['Absent-days fine table'],
  hoursPeriod: ['Working hours period', 'month'],
  tailFrom: ['Last days of previous month from', 25],
  hourlyOT: ['Hourly staff: pay overtime premium', false],
  advThisAuto: ['Take back advances given this month', true],
  uniform: ['Uniforms', UNIFORM],
  statOff: ['No statutory contributions', false],
  minWage: ['Minimum wage for EOBI'],
  ssPct: ['Provincial social security – employer %'],
  dayStart: ['Normal start time', '08:00'],
  lateGrace: ['Grace (minutes)', 0],
}

function words(key: string, value: unknown): string {
  if (key === 'weekOff') return (value as number[]).map(day => WEEKDAYS[day]).join(', ')
  if (typeof value === 'boolean') return value ? 'yes' : 'no'
  return typeof value === 'object' ? Object.values(value ?? {}).join(', ') : String(value ?? '')
}

/** Columns of the salary sheet that are shown now and weren't before, or the other way round. */
function* columnsChanged(
  before: PayrollSettings,
  after: PayrollSettings,
): Generator<[column: string, isShown: boolean]> {
  for (const [field, isShown] of [['msShow', true] as const, ['msOff', false] as const]) {
    const [was = {}, is = {}] = [before[field], after[field]]
    for (const column of new Set([...Object.keys(was), ...Object.keys(is)]))
      if (Boolean(was[column]) !== Boolean(is[column])) yield [column, Boolean(is[column]) === isShown]
  }
}

/** Stores settings of the payroll. The audit log tells which rules are others now. */
export function choosePayroll(company: Company, changes: Partial<PayrollSettings>) {
  const before = company.settings.payroll
  const payroll = { ...before, ...changes }
  whole(company, () => {
    choose(company, { payroll })
    for (const [key, [name, usual]] of Object.entries(RULES)) {
      const [was, is] = [before, payroll].map(settings => words(key, settings[key as keyof PayrollSettings] ?? usual))
      if (was !== is) audit(company, name, was ? `${was} → ${is}` : is)
    }
    for (const [column, isShown] of columnsChanged(before, payroll))
      audit(company, `Master Sheet column ${isShown ? 'shown' : 'hidden'}`, column)
  })
}

/** Changes how salaries are worked out. Drafts follow when they are worked out anew. */
export function changePayroll(company: Company, changes: Partial<PayrollSettings>) {
  demand(EDIT)
  choosePayroll(company, changes)
}

/** Changes the employer's numbers in salary files. */
export function changeWps(company: Company, changes: Partial<Pick<Settings, 'wpsEmployerId' | 'wpsBankCode'>>) {
  demand(EDIT)
  whole(company, () => {
    choose(company, changes)
    audit(company, 'WPS numbers changed', Object.values(changes).join(', '))
  })
}
