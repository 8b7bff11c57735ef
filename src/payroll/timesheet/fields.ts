/*
 * Turns the text typed into one field of a day into that day's next state. typeField trims the
 * text and branches by field: codes go to coded, times to timed, hours through hoursOf to
 * demandHours. Text that can't be read throws a Refusal, so the caller never gets a half-changed
 * day.
 */
import { Refusal } from '../../core/access/access'
import type { Company } from '../../core/company'
import type { TimesheetDay } from '../../core/staff'
import { offeredCentres } from '../../core/trade/projects'
import { p2 } from '../../core/values/dates'
import { r2, readNumber } from '../../core/values/values'
import { coded, timed } from '../attendance/days'
import { codeFor, demandHours } from './cells'

/** What is told of a day, field by field. */
export type DayField = 's' | 'in' | 'out' | 'h' | 'ot' | 'proj' | 'note'

/** "8", "830" and "8:30" are times, too. */
export function timeOf(typed: string): string {
  // For 830 the first group gives back a digit so that 30 can be the minutes: 08:30. A lone 8 has
  // no minutes and takes 00.
  const [isTime, hour = '', minute = '00'] = /^(\d{1,2})[:.]?(\d{2})?$/.exec(typed) ?? []
  if (!isTime || Number(hour) > 23 || Number(minute) > 59)
    throw new Refusal(`“${typed}” is no time. Type it like 08:00 or 17:30`)
  return `${p2(hour)}:${minute}`
}

function hoursOf(typed: string): number {
  const hours = typed ? readNumber(typed) : 0
  // Written as a negation, the test also refuses NaN, which a plain hours < 0 would let through.
  if (!(hours >= 0)) throw new Refusal(`“${typed}” is no number of hours`)
  return r2(hours)
}

/** The beginning of its name is enough. */
function projectOf(company: Company, typed: string): string {
  if (!typed) return ''
  const names = offeredCentres(company)
  const begins = (name: string) => name.toLowerCase().startsWith(typed.toLowerCase())
  // A full match goes first, so that a name which is also the beginning of a longer one can still
  // be chosen.
  const found = names.find(name => name.toLowerCase() === typed.toLowerCase()) ?? names.find(begins)
  if (!found) throw new Refusal(`“${typed}” is no cost centre. There are: ${names.join(', ')}`)
  return found
}

/** A day after one of its fields was typed. Hours follow from times; whoever worked was there. */
export function typeField(
  company: Company,
  before: TimesheetDay | undefined,
  field: DayField,
  text: string,
): TimesheetDay | undefined {
  const typed = text.trim()
  if (!typed && !before) return
  if (field === 's') {
    const code = typed.toUpperCase()
    if (code) return coded(company, codeFor(company, code).code, before)
    // An emptied code leaves a day behind only if a note or a cost centre hangs on it.
    return before?.note || before?.proj ? coded(company, '', before) : undefined
  }
  if (field === 'note') return { ...(before ?? { s: '', h: 0, ot: 0 }), note: typed }
  if (field === 'proj') return { ...(before ?? coded(company, 'P')), proj: projectOf(company, typed) }
  // An emptied time stays '' and skips timeOf, which would refuse it.
  if (field === 'in' || field === 'out')
    return timed(company, { ...(before ?? { s: 'P', h: 0, ot: 0 }), [field]: typed && timeOf(typed) })
  const hours = hoursOf(typed)
  // Hours typed on a day without a code make it P first.
  const start = before?.s ? before : coded(company, 'P', before)
  const day = { ...start, [field]: hours }
  demandHours(company, day)
  return day
}
