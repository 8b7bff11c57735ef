import type { Company } from '../../core/company'
import { allBy, byId, put, whole } from '../../core/records/records'
import { feature } from '../../core/settings/features'
import type { Employee, Timesheet, TimesheetDay } from '../../core/staff'
import { dayOfWeek, minsOf, monthEnd } from '../../core/values/dates'
import { type Figure, groupBy, num } from '../../core/values/values'
import { attCode, attKind } from './codes'
import { demandEditable } from './months'

declare module '../../core/staff' {
  interface PayrollSettings {
    /** When the working day begins, "08:00" if nobody says otherwise; and how many minutes later is still in time. */
    dayStart?: string
    lateGrace?: Figure
  }
}

feature('ts', { group: 'People', label: 'Timesheets & attendance' })

export const monthDays = (month: string) => Number(monthEnd(month).slice(8))

export const hoursPerDay = ({ settings }: Company) => num(settings.payroll.hoursPerDay) || 8

/** How much of a day a half one counts. */
export const halfDay = ({ settings }: Company) => num(settings.payroll.halfDayFactor ?? 0.5)

export const tsRec = ({ timesheets }: Company, empId: string, month: string): Timesheet | undefined =>
  byId(timesheets, `${empId}_${month}`) ?? allBy(timesheets, 'empId', empId).find(sheet => sheet.month === month)

export const tsDay = (company: Company, empId: string, date: string): TimesheetDay | undefined =>
  tsRec(company, empId, date.slice(0, 7))?.days[date.slice(8)]

/** What a day of an employee becomes; nothing clears it. */
export interface DayChange {
  empId: string
  date: string
  day: TimesheetDay | undefined
}

/** Hear of days that changed, in the same step: drafts of pay runs follow them. */
export const daysChanged: ((company: Company, changes: readonly DayChange[]) => void)[] = []

/** Writes attendance, from wherever it comes. A month that was handed in refuses all of it. */
export function writeDays(company: Company, changes: readonly DayChange[]) {
  for (const month of new Set(changes.map(({ date }) => date.slice(0, 7)))) demandEditable(company, month)
  whole(company, () => {
    const sheets = [...groupBy(changes, ({ empId, date }) => `${empId}_${date.slice(0, 7)}`)].map(([id, changes]) => {
      const [{ empId, date } = { empId: '', date: '' }] = changes
      const month = date.slice(0, 7)
      const sheet = tsRec(company, empId, month) ?? { id, empId, month, days: {} }
      const days = { ...sheet.days }
      for (const { date, day } of changes)
        if (day) days[date.slice(8)] = day
        else delete days[date.slice(8)]
      return { ...sheet, days }
    })
    put(company, 'timesheets', sheets)
    for (const hear of daysChanged) hear(company, changes)
  })
}

/** What is to be remembered of an employee's month. */
export function noteMonth(company: Company, empId: string, month: string, note: string) {
  demandEditable(company, month)
  const sheet = tsRec(company, empId, month) ?? { id: `${empId}_${month}`, empId, month, days: {} }
  put(company, 'timesheets', { ...sheet, note: note.trim().slice(0, 300) })
}

const NO_HOURS = { h: 0, ot: 0 }

/** A day that gets another code: what was worked stays only where the code is for work. */
export function coded(company: Company, code: string, before?: TimesheetDay): TimesheetDay {
  const kind = attKind(company, code)
  const usual = hoursPerDay(company)
  if (kind !== 'P' && kind !== 'H') return { ...before, ...NO_HOURS, s: code, in: undefined, out: undefined }
  const own = num(attCode(company, code)?.hours)
  const hours = own || (kind === 'H' ? usual / 2 : num(before?.h) || usual)
  return { ...before, s: code, h: hours, ot: num(before?.ot) }
}

/** When a working day begins, and how many minutes later nobody is late yet. */
export const workStart = ({ settings }: Company) => ({
  start: settings.payroll.dayStart || '08:00',
  grace: num(settings.payroll.lateGrace),
})

/**
 * How many minutes after the start of the day somebody came; 0 where he wasn't late, or his time can't be read. A night
 * that ends on the next day has a start of its own.
 */
export function minutesLate(company: Company, { in: came = '', out }: Pick<TimesheetDay, 'in' | 'out'>): number {
  const { start, grace } = workStart(company)
  const late = minsOf(came) - minsOf(start)
  const isNight = out && minsOf(out) < minsOf(came)
  return late > grace && !isNight ? late : 0
}

/** A day with the hours between its times: an hour of break is taken off long ones, and the rest is overtime. */
export function timed(company: Company, day: TimesheetDay): TimesheetDay {
  if (!day.in || !day.out) return day
  const span = (minsOf(day.out) - minsOf(day.in)) / 60
  const worked = span < 0 ? span + 24 : span
  const net = worked > 6 ? worked - 1 : worked
  const usual = hoursPerDay(company)
  const kind = attKind(company, day.s)
  return {
    ...day,
    s: !day.s || kind === 'A' ? 'P' : day.s,
    h: Math.min(net, usual),
    ot: Math.max(0, Math.round((net - usual) * 4) / 4),
  }
}

/** Whether somebody is employed on a day. */
export const isEmployedOn = ({ joinDate, leaveDate }: Employee, date: string) =>
  !(joinDate && date < joinDate) && !(leaveDate && date > leaveDate)

export const isWeekOff = ({ settings }: Company, date: string) => settings.payroll.weekOff.includes(dayOfWeek(date))
