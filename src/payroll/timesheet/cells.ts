import { Refusal } from '../../core/access/access'
import type { Company } from '../../core/company'
import { derivedFrom } from '../../core/records/derived'
import type { Timesheet, TimesheetDay } from '../../core/staff'
import { num, plainDigits, r2 } from '../../core/values/values'
import { type AttendanceCode, attCode, attCodes, attKind } from '../attendance/codes'
import { coded, hoursPerDay } from '../attendance/days'

// A cell of the timesheet says a whole day in a few letters: "P", "8+2", "HO+3".

/** What of a day can be said in a cell. */
type Worked = Pick<TimesheetDay, 's' | 'h' | 'ot'>

const NUMBER = String.raw`(\d+(?:\.\d+)?)`
const HOURS = new RegExp(String.raw`^${NUMBER}(?:\s*\+\s*${NUMBER})?$`)
const CODE = new RegExp(String.raw`^([A-Z]+)\s*${NUMBER}?(?:\s*\+\s*${NUMBER})?$`)

const codesOn = (company: Company) =>
  attCodes(company)
    .filter(({ off }) => !off)
    .map(({ code }) => code)
    .join(', ')

/** The code that somebody typed for a new entry. */
export function codeFor(company: Company, typed: string): AttendanceCode {
  const found = attCode(company, typed)
  if (!found) throw new Refusal(`“${typed}” is not an attendance code. Codes: ${codesOn(company)}`)
  if (found.off) throw new Refusal(`The code ${typed} is switched off`)
  return found
}

/** Refuses hours that no day has, or that nobody is paid for. */
export function demandHours(company: Company, { s, h, ot }: Worked) {
  if (num(h) + num(ot) > 24) throw new Refusal('More than 24 hours in a day')
  if (num(ot) && !['P', 'H', 'HO', 'W'].includes(attKind(company, s)))
    throw new Refusal('Overtime only on a worked day, holiday or weekly off')
}

/** Reads a cell; an empty one is a day without attendance. */
export function cellParse(company: Company, text: string): Worked | undefined {
  const typed = plainDigits(text).trim().toUpperCase().replace(/[,٫]/, '.')
  if (!typed) return
  const usual = hoursPerDay(company)
  const [isHours, hours, more] = HOURS.exec(typed) ?? []
  if (isHours) {
    const h = num(hours)
    const day = more === undefined ? { h: Math.min(h, usual), ot: Math.max(0, h - usual) } : { h, ot: num(more) }
    const worked = { s: 'P', h: r2(day.h), ot: r2(day.ot) }
    demandHours(company, worked)
    return worked
  }
  const [isCode, letters = '', given, overtime] = CODE.exec(typed) ?? []
  if (!isCode) throw new Refusal(`Type a code (${codesOn(company)}) or hours, e.g. 8 or 8+2`)
  const { code, kind } = codeFor(company, letters)
  const h = given === undefined ? coded(company, code).h : num(given)
  demandHours(company, { s: code, h, ot: num(overtime) })
  return { s: code, h: kind === 'P' || kind === 'H' ? r2(h) : 0, ot: r2(num(overtime)) }
}

/** What a cell says of a day. Read again, it means the same. */
export function cellText(company: Company, day?: TimesheetDay): string {
  if (!day?.s) return ''
  const [hours, overtime] = [r2(num(day.h)), r2(num(day.ot))]
  const isUsual = hours === hoursPerDay(company)
  const more = overtime ? `+${overtime}` : ''
  if (day.s === 'P') return isUsual && !more ? 'P' : `${hours}${more}`
  return day.s + (attKind(company, day.s) === 'P' && hours && !isUsual ? ` ${hours}` : '') + more
}

/** All cells of somebody's month. */
export const monthTexts = derivedFrom(
  (_, sheet: Timesheet) => [sheet],
  (company, { days }) => Object.entries(days).map(([key, day]) => [key, cellText(company, day)] as const),
)

/** A day that is typed again keeps its note, and its times while somebody was there. */
export function retyped(before: TimesheetDay | undefined, day: Worked | undefined): TimesheetDay | undefined {
  if (!day || !before) return day
  if (before.s === day.s && num(before.h) === day.h && num(before.ot) === day.ot) return before
  const { in: begun, out, note } = before
  return { ...day, ...(begun && day.s === 'P' && { in: begun, out }), ...(note && { note }) }
}
