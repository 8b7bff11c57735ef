import type { Company } from '../../core/company'
import { allBy, byId } from '../../core/records/records'
import type { Employee, TimesheetDay } from '../../core/staff'
import { p2, stepMonth } from '../../core/values/dates'
import type { Period } from '../../core/values/periods'
import { num, r2 } from '../../core/values/values'
import { finalRow } from '../pay/final'
import { salaryAt } from '../pay/salaries'
import { type AttendanceKind, attKind } from './codes'
import { halfDay, hoursPerDay, isEmployedOn, tsRec } from './days'

/** How many days of each kind somebody had, and his hours. Own codes also count under their own letters. */
export interface AttendanceSummary extends Record<AttendanceKind, number> {
  hours: number
  ot: number
  /** Days with any code. */
  marked: number
  own?: Readonly<Record<string, number>>
  /** Where hours are paid from a day of the month before: which days of this month and of that one are in here. */
  cd?: readonly string[]
  tail?: readonly string[]
  /** Days of that month that were paid with it. */
  tailPaid?: number
  fromTail?: number
}

type Day = readonly [key: string, day: TimesheetDay]

const DAYS = Array.from({ length: 31 }, (_, at) => p2(at + 1))

/**
 * Days that say something, in their order. Those before somebody joined or after his last one are nobody's, whatever
 * they say.
 */
function daysOf(company: Company, empId: string, month: string): Day[] {
  const days = tsRec(company, empId, month)?.days ?? {}
  const employee = byId(company.employees, empId)
  const found: Day[] = []
  // Reports go through hundreds of thousands of them.
  for (const key of DAYS) {
    const day = days[key]
    if (day?.s && (!employee || isEmployedOn(employee, `${month}-${key}`))) found.push([key, day])
  }
  return found
}

function count(company: Company, days: readonly Day[]): AttendanceSummary {
  const sum = { P: 0, A: 0, H: 0, L: 0, S: 0, U: 0, HO: 0, W: 0, hours: 0, ot: 0, marked: days.length }
  const own: Record<string, number> = {}
  for (const [, { s, h, ot }] of days) {
    const kind = attKind(company, s)
    if (Object.hasOwn(sum, kind)) sum[kind as AttendanceKind]++
    if (kind !== s) own[s] = (own[s] ?? 0) + 1
    sum.hours += num(h)
    sum.ot += num(ot)
  }
  return { ...sum, ...(Object.keys(own).length && { own }) }
}

export const attSummary = (company: Company, { id }: Pick<Employee, 'id'>, month: string): AttendanceSummary =>
  count(company, daysOf(company, id, month))

/** Somebody's days of any period, by their dates. */
export function daysWithin(company: Company, empId: string, { from, to }: Period): Day[] {
  const months = new Set(allBy(company.timesheets, 'empId', empId).map(({ month }) => month))
  const found: Day[] = []
  for (const month of [...months].sort())
    if (month >= from.slice(0, 7) && month <= to.slice(0, 7))
      for (const [key, day] of daysOf(company, empId, month)) {
        const date = `${month}-${key}`
        if (date >= from && date <= to) found.push([date, day])
      }
  return found
}

/** The days of any period, with how many of them were worked and how many hours are paid. */
export function xlTot(company: Company, { id }: Pick<Employee, 'id'>, dates: readonly string[]) {
  const sum = count(company, daysWithin(company, id, { from: dates[0] ?? '', to: dates.at(-1) ?? '' }))
  const free = (sum.L + sum.S + sum.HO) * hoursPerDay(company)
  return { ...sum, worked: sum.P + sum.H * halfDay(company), payH: r2(sum.hours + free) }
}

/** After all days of a month. */
const NEVER = 32

const isHourly = ({ payType }: Employee) => payType === 'hourly'

/** The day of a month from which hours are paid with the next one. Months of another pay are paid as they are. */
function lateFrom({ settings }: Company, employee: Employee, month: string): number {
  const { hoursPeriod, tailFrom = 25 } = settings.payroll
  const isPaidLater = hoursPeriod === 'tail' && tailFrom > 0
  return isPaidLater && isHourly(salaryAt(employee, month)) ? tailFrom : NEVER
}

/**
 * The days that a month is paid for. Each is paid once, whichever of two months is approved first. What a final month
 * was paid for stays so, whatever the rule was then and is now: all its days, or those that it names and all before them.
 */
export function attPeriod(company: Company, employee: Employee, month: string): AttendanceSummary {
  const { id } = employee
  const [last, next] = [stepMonth(month, -1), stepMonth(month, 1)]
  const since =
    (from: number) =>
    ([key]: Day) =>
      Number(key) >= from

  const taken = finalRow(company, id, next)?.att?.tail ?? []
  const own = daysOf(company, id, month).filter(([key]) => !taken.includes(key))
  const late = Math.min(lateFrom(company, employee, month), ...taken.map(Number))

  const paid = finalRow(company, id, last)
  const open = paid ? (paid.att?.fromTail ?? NEVER) : lateFrom(company, employee, last)
  const before = isHourly(employee) ? daysOf(company, id, last).filter(since(open)) : []
  const tail = before.filter(([key]) => !paid?.att?.cd?.includes(key))
  return {
    ...count(company, [...own, ...tail]),
    ...(late < NEVER && { cd: own.filter(since(late)).map(([key]) => key), fromTail: late }),
    ...(before.length && { tail: tail.map(([key]) => key), tailPaid: before.length - tail.length }),
  }
}
