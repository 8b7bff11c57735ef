import { lockMsg } from '../../../core/access/lock'
import type { Company } from '../../../core/company'
import type { Employee, TimesheetDay } from '../../../core/staff'
import { addDays, minsOf } from '../../../core/values/dates'
import { groupBy, inOrder } from '../../../core/values/values'
import { coded, timed, tsDay } from '../../../payroll/attendance/days'
import { whyLocked } from '../../../payroll/attendance/months'
import { storeEmployees } from '../../../payroll/employees'
import type { Punch } from './punches'

declare module '../../../core/staff' {
  interface Employee {
    /** What time clocks know him by, where somebody said so; commas part several. */
    bioId?: string
  }
}

const bioKey = (text: string) => text.trim().toLowerCase()
const idsOf = ({ bioId = '' }: Employee) => bioId.split(',').map(bioKey).filter(Boolean)
const digitsIn = (text: string) => text.replace(/\D/g, '').replace(/^0+/, '')

/** A number in the clock's file, and whom it may mean: one, nobody, or several of whom the user chooses. */
export interface ClockId {
  id: string
  punches: number
  fits: readonly Employee[]
}

/** Finds people by what a clock calls them: as somebody linked it, else by code, else by the digits in that. */
function finder({ employees }: Company): (id: string) => readonly Employee[] {
  const pairs = (idsOf: (employee: Employee) => readonly string[]) =>
    groupBy(
      employees.flatMap(employee => idsOf(employee).map(id => ({ id, employee }))),
      ({ id }) => id,
    )
  const linked = pairs(idsOf)
  const coded = pairs(({ code }) => [bioKey(code)])
  const numbered = pairs(({ code }) => [digitsIn(code)])
  return id => {
    const digits = digitsIn(id)
    const found = linked.get(bioKey(id)) ?? coded.get(bioKey(id)) ?? (digits ? numbered.get(digits) : undefined)
    return found?.map(({ employee }) => employee) ?? []
  }
}

/** Links a number of the clock with somebody, and with nobody else. */
export function linkClock(company: Company, machineId: string, empId: string) {
  const id = machineId.trim()
  const others = (employee: Employee) => idsOf(employee).filter(other => other !== bioKey(id))
  storeEmployees(
    company,
    company.employees.flatMap(employee => {
      const isHis = employee.id === empId
      if (isHis === idsOf(employee).includes(bioKey(id))) return []
      return [[employee, { bioId: [...others(employee), ...(isHis ? [id] : [])].join(', ') }] as const]
    }),
  )
}

/** From when to when somebody was there. Whoever forgot to say goodbye has no end. */
interface Shift {
  date: string
  in: string
  out?: string
  isNight?: boolean
  isLong?: true
}

/** In minutes. Nobody works longer at a stretch: such a day has the end of one night in it, and another's beginning. */
const LONGEST = 14 * 60
/** The longest night that looks like the day between two: guards take turns at eight in the morning and evening. */
const TURN = 12.5 * 60
/** Many press twice. */
const TWICE = 3

const spanOf = (times: readonly string[]) => minsOf(times.at(-1) ?? '') - minsOf(times[0] ?? '')
/** How long it is from the last punch of a day until one on the next. */
const overnight = (times: readonly string[], time = '') => 24 * 60 + minsOf(time) - minsOf(times.at(-1) ?? '')

function shiftsOf(punches: readonly Punch[]): Shift[] {
  const days = new Map(
    [...groupBy(punches, ({ date }) => date)].map(([date, day]) => {
      const times = day.map(({ time }) => time).sort()
      return [date, times.filter((time, at) => !at || minsOf(time) - minsOf(times[at - 1] ?? '') > TWICE)]
    }),
  )
  const isOdd = (times: readonly string[]) => times.length === 1 || spanOf(times) > LONGEST
  /** Whether the turns from a day on end with a single punch. Begun with one, they are nights, and none lacks a punch. */
  function endAlone(date: string): boolean {
    const [times = [], next] = [days.get(date), days.get(addDays(date, 1))]
    return times.length === 1 || (next !== undefined && overnight(times, next[0]) <= TURN && endAlone(addDays(date, 1)))
  }
  return [...days]
    .sort(([one], [other]) => inOrder(one, other))
    .flatMap(([date, times]): Shift[] => {
      const [first, last] = [times[0], times.at(-1)]
      if (!first || !last) return []
      const next = days.get(addDays(date, 1)) ?? []
      // With breaks, a night has several of them.
      const ends = next.filter(time => overnight(times, time) <= LONGEST)
      const isWhole = ends.length === next.length || (overnight(times, next[0]) <= TURN && endAlone(addDays(date, 1)))
      const isNight = isOdd(next) ? isOdd(times) : times.length === 1 && isWhole
      if (ends.length && isNight) {
        // They belong to this night, not to the day on which it ended.
        next.splice(0, ends.length)
        return [{ date, in: last, out: ends.at(-1), isNight }]
      }
      if (times.length === 1) return [{ date, in: first }]
      return [{ date, in: first, out: last, ...(spanOf(times) > LONGEST && { isLong: true }) }]
    })
}

/** A day of somebody as the clock tells it. */
export interface ClockDay extends Shift {
  id: string
  employee: Employee
  day: TimesheetDay
  /** What the timesheet says now. */
  before?: TimesheetDay
  /** Why it stays as it is. */
  why?: string
}

function dayOf(company: Company, { date, ...times }: Shift, before?: TimesheetDay): TimesheetDay {
  const day = { ...before, s: 'P', h: 0, ot: 0, in: times.in, out: times.out, src: 'machine' }
  return times.out ? timed(company, day) : coded(company, 'P', day)
}

const isSame = (one: TimesheetDay | undefined, other: TimesheetDay) =>
  ['s', 'h', 'ot', 'in', 'out'].every(key => one?.[key as 'in'] === other[key as 'in'])

export interface ClockPlan {
  ids: readonly ClockId[]
  days: readonly ClockDay[]
  /** Days that the timesheet has already. */
  known: number
}

/** What a clock's file would change. Several numbers of one person, of two clocks for one, are put together. */
export function planClock(company: Company, punches: readonly Punch[]): ClockPlan {
  const find = finder(company)
  const ids = [...groupBy(punches, ({ id }) => id)].map(([id, own]) => ({ id, punches: own.length, fits: find(id) }))
  const whose = new Map(ids.flatMap(({ id, fits }) => (fits[0] && !fits[1] ? [[id, fits[0]] as const] : [])))
  const found = [...groupBy(punches, ({ id }) => whose.get(id))].flatMap(([employee, own]) =>
    employee
      ? shiftsOf(own).map((shift): ClockDay => {
          const before = tsDay(company, employee.id, shift.date)
          const why = shift.isLong
            ? 'More than 14 hours – type this day yourself'
            : (lockMsg(company, shift.date) ?? whyLocked(company, shift.date.slice(0, 7)))
          const id = `${employee.id} ${shift.date}`
          return { ...shift, id, employee, before, why, day: dayOf(company, shift, before) }
        })
      : [],
  )
  const days = found
    .filter(({ before, day }) => !isSame(before, day))
    .sort((a, b) => inOrder(a.employee.name, b.employee.name) || inOrder(a.date, b.date))
  return { ids, days, known: found.length - days.length }
}
