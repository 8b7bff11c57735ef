import type { Company } from '../../core/company'
import type { Employee } from '../../core/staff'
import { p2, stepMonth, today } from '../../core/values/dates'
import { num } from '../../core/values/values'
import { coded, type DayChange, isEmployedOn, isWeekOff, monthDays, tsDay, tsRec } from '../attendance/days'

// What fills many days at once. Days that say something already stay, and so do those on which somebody wasn't there.

const present = (company: Company) => ({ ...coded(company, 'P'), in: '08:00', out: '17:00' })

export const daysOfMonth = (month: string): string[] =>
  Array.from({ length: monthDays(month) }, (_, at) => `${month}-${p2(at + 1)}`)

/** Whether somebody may have worked on a day: he is employed, and neither on leave since then nor without a visa. */
function mayBeThere(employee: Employee, date: string): boolean {
  const { status, statusDate = '' } = employee
  const isAway = (status === 'leave' && date >= statusDate) || (status === 'cancel' && date > statusDate)
  return !isAway && isEmployedOn(employee, date)
}

/** Everybody was there on a day, but for those of whom something else is known. */
export const allPresent = (company: Company, employees: readonly Employee[], date: string): DayChange[] =>
  employees
    .filter(employee => mayBeThere(employee, date) && !tsDay(company, employee.id, date)?.s)
    .map(({ id }) => ({ empId: id, date, day: { ...tsDay(company, id, date), ...present(company) } }))

/** The same for a month, as far as it is over, with its weekly days off. */
export const emptyDays = (company: Company, employees: readonly Employee[], month: string): DayChange[] =>
  daysOfMonth(month)
    .filter(date => date <= today())
    .flatMap(date =>
      allPresent(company, employees, date).map(change =>
        isWeekOff(company, date) ? { ...change, day: coded(company, 'W', change.day) } : change,
      ),
    )

/** The overtime of last month on the same days, where somebody was present and has none yet. */
export function lastOvertime(company: Company, employees: readonly Employee[], month: string): DayChange[] {
  const last = stepMonth(month, -1)
  return employees.flatMap(({ id }) => {
    const days = tsRec(company, id, month)?.days ?? {}
    return Object.entries(tsRec(company, id, last)?.days ?? {}).flatMap(([key, { ot }]) => {
      const day = days[key]
      return num(ot) && day?.s === 'P' && !num(day.ot)
        ? [{ empId: id, date: `${month}-${key}`, day: { ...day, ot } }]
        : []
    })
  })
}
