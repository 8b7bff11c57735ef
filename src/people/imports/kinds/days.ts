/*
 * Defines two kinds of file that fill timesheets: attendance with one row per day, and leave with
 * one row per range of dates. Both checks find the employee, look for the same day in earlier
 * rows, gather errors and warnings on the row, and end by putting the finished days into its
 * changes. Problems that leave nothing to work with, such as a range without working days, are
 * thrown as Refusal instead of gathered.
 */
import { allOf, Refusal } from '../../../core/access/access'
import type { Company } from '../../../core/company'
import { inText } from '../../../core/kinds/collections'
import type { Employee, TimesheetDay } from '../../../core/staff'
import { addDays, daysBetween, fdate, monthsBetween } from '../../../core/values/dates'
import { attCodes } from '../../../payroll/attendance/codes'
import { coded, isEmployedOn, isWeekOff, timed, tsDay } from '../../../payroll/attendance/days'
import { TS_ST, tsEditable, tsPer } from '../../../payroll/attendance/months'
import { typedDay } from '../../../payroll/sheet/typing'
import { demandHours } from '../../../payroll/timesheet/cells'
import type { ImportField } from '../fields'
import { here, type ImportKind, type ImportRow, knownBy, WHO } from './kind'

/** Whoever types days may bring them in. */
const access = () => allOf({ edit: 'hr' }, { edit: 'ts' })

export const codesOn = (company: Company) => attCodes(company).filter(({ off }) => !off)

const leaveCodes = (company: Company) =>
  Object.fromEntries(
    codesOn(company).flatMap(({ code, kind }) => (['L', 'S', 'U'].includes(kind) ? [[code, code]] : [])),
  )

/** Months that were handed in stay as they are. */
function checkMonths(company: Company, row: ImportRow, months: readonly string[]) {
  // Adds one error per month that can’t be edited, so leave over a month end may get two.
  for (const month of months)
    if (!tsEditable(company, month))
      row.errs.push(`Timesheet of ${month} is ${inText(TS_ST[tsPer(company, month).status].text)} – cannot be changed`)
}

function warnUnpaid(company: Company, row: ImportRow, employee: Employee, dates: readonly string[]) {
  const away = dates.filter(date => !isEmployedOn(employee, date))
  // Names just the first such date, and only warns: the row can still be imported.
  if (away[0]) row.warns.push(`${fdate(company, away[0])} isn’t paid: it is before joining or after leaving`)
}

/** A day as a row tells it. Hours follow from the times where nobody says them, as in the timesheet. */
function dayOf(company: Company, { val, ot, in: begun, out }: ImportRow['given'], before?: TimesheetDay) {
  // Without a code or hours the stored day is the base, so a row with only overtime 2 on a day
  // that already has a status keeps that day and sets ot to 2.
  let day = val === undefined ? before : typedDay(company, String(val), before)
  if (!day?.s) day = coded(company, 'P', day)
  if (begun) day = { ...day, in: String(begun) }
  if (out) day = { ...day, out: String(out) }
  // Typed hours win over times; without them the hours come from in and out. Overtime is set after
  // this, so a typed figure replaces what the times gave.
  if (val === undefined && (begun || out)) day = timed(company, day)
  if (ot !== undefined) day = { ...day, ot: Number(ot) }
  demandHours(company, day)
  return day
}

export const att: ImportKind = {
  name: 'Attendance & overtime (day by day)',
  area: 'hr',
  about:
    'One row per employee per day. “Code or hours” = an attendance code (see HR settings) or hours worked (e.g. 8 or 10; hours over the normal day become overtime). “Overtime hours” sets the overtime of that day.',
  feature: 'ts',
  access,
  fields: (): ImportField[] => [
    ...WHO,
    { key: 'date', name: 'Date', kind: 'date', required: true, also: ['Day'] },
    { key: 'val', name: 'Code or hours', kind: 'day', also: ['Value', 'Hours', 'Attendance', 'Status'] },
    { key: 'ot', name: 'Overtime hours', kind: 'number', also: ['OT'] },
    { key: 'in', name: 'Time in (HH:MM)', kind: 'time', also: ['In'] },
    { key: 'out', name: 'Time out (HH:MM)', kind: 'time', also: ['Out'] },
  ],
  filled: company => here(company).map(({ code, name }) => [code, name]),
  check(company, row, { before }) {
    const employee = knownBy(company, row)
    const { date, ...given } = row.given
    Object.assign(row, { employee, act: 'set' })
    if (!employee || !date) return
    const day = String(date)
    const earlier = before(employee.id, day)
    if (earlier) row.errs.push(`Same employee and date twice in the file (row ${earlier})`)
    checkMonths(company, row, [day.slice(0, 7)])
    // Compared with undefined, because an overtime of 0 is something said and must pass.
    if (given.val === undefined && given.ot === undefined && !given.in && !given.out)
      throw new Refusal('Give a code / hours, overtime hours or a time in')
    // Equal times warn too: in 22:00 and out 06:00 is taken as a possible night shift, not
    // refused.
    if (given.in && given.out && given.out <= given.in) row.warns.push('Time out is before time in (night shift?)')
    warnUnpaid(company, row, employee, [day])
    row.changes = {
      days: [{ empId: employee.id, date: day, day: dayOf(company, given, tsDay(company, employee.id, day)) }],
    }
  },
}

export const leave: ImportKind = {
  name: 'Leave',
  area: 'hr',
  about:
    'Leave from a date to a date. Every working day in between gets the leave code in the timesheet (weekly off days are left alone).',
  feature: 'ts',
  access,
  fields: company => [
    ...WHO,
    { key: 'from', name: 'From date', kind: 'date', required: true, also: ['From', 'Start'] },
    { key: 'to', name: 'To date', kind: 'date', required: true, also: ['To', 'End'] },
    { key: 'type', name: 'Leave code', kind: 'listed', required: true, options: leaveCodes(company) },
    { key: 'note', name: 'Note', also: ['Reason', 'Remarks'] },
  ],
  filled: att.filled,
  check(company, row, { before }) {
    const employee = knownBy(company, row)
    const [from, to, code, note] = ['from', 'to', 'type', 'note'].map(key => String(row.given[key] ?? ''))
    Object.assign(row, { employee, act: 'set' })
    if (!employee || !from || !to || !code) return
    if (to < from) throw new Refusal('“To date” is before “From date”')
    // Stands before the list is built. From 2026-01-01, a “to” of 2027-01-02 is 366 days on and
    // passes, 2027-01-03 doesn’t.
    if (daysBetween(from, to) > 366) throw new Refusal('More than one year – split it')
    // Both ends count: 1 to 3 June is 2 days apart and gives 3 dates, less the weekly off days.
    const dates = Array.from({ length: daysBetween(from, to) + 1 }, (_, days) => addDays(from, days)).filter(
      date => !isWeekOff(company, date),
    )
    if (!dates.length) throw new Refusal('No working days in this range')
    checkMonths(company, row, monthsBetween(from, to))
    for (const date of dates) {
      // Asked for each date instead of the range, so 1–5 June and 5–8 June collide on the 5th, if
      // that is a working day.
      const earlier = before(employee.id, date)
      if (earlier) row.errs.push(`${fdate(company, date)} already in row ${earlier}`)
    }
    // A day that is empty, P or already this code loses nothing worth a warning.
    const others = dates.filter(date => !['', 'P', code].includes(tsDay(company, employee.id, date)?.s ?? ''))
    if (others.length) row.warns.push(`${others.length} day(s) already have another code – they will be replaced`)
    warnUnpaid(company, row, employee, dates)
    row.changes = {
      days: dates.map(date => {
        // Built on the stored day; a note is put over it only if the row has one.
        const day = coded(company, code, tsDay(company, employee.id, date))
        return { empId: employee.id, date, day: note ? { ...day, note } : day }
      }),
    }
  },
}
