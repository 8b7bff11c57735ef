import type { Company } from '../company'
import { plainDigits } from './values'

// A date is the text "YYYY-MM-DD" of the local calendar, a month "YYYY-MM": texts compare and sort by themselves.
// An empty text is no date. Dates are worked out at noon, so that no change of the clock moves a result to another day.

export const MONTHS = ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun', 'Jul', 'Aug', 'Sep', 'Oct', 'Nov', 'Dec'] as const
export const WEEKDAYS = ['Sunday', 'Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday', 'Saturday'] as const

const DAY = 86_400_000

export const p2 = (n: number | string) => String(n).padStart(2, '0')

/** Minutes since midnight: "08:30" is 510. */
export const minsOf = (time: string) => {
  const [hour = 0, minute = 0] = time.split(':').map(Number)
  return 60 * hour + minute
}

/** The same the other way round. What ends after midnight has more than 24 hours. */
export const toHM = (mins: number) => `${p2(Math.floor(mins / 60))}:${p2(mins % 60)}`

export function ymd(time: Date | number): string {
  const date = new Date(time)
  return `${date.getFullYear()}-${p2(date.getMonth() + 1)}-${p2(date.getDate())}`
}

/** "2026-08-07" is 7-8-26; whatever else was written stays. */
export const shortDay = (text: string) => text.replace(/^\d\d(\d\d)-0?(\d+)-0?(\d+).*/, '$3-$2-$1')

export const today = () => ymd(Date.now())

/** Days and months may lie outside their range: day 0 is the last one of the month before. */
const noon = (year: number, month: number, day: number) => new Date(year, month - 1, day, 12)

const parts = (date: string) => [+date.slice(0, 4), +date.slice(5, 7), +date.slice(8, 10)] as const

export function addDays(date: string, days: number): string {
  if (!date) return ''
  const [year, month, day] = parts(date)
  return ymd(noon(year, month, day + days))
}

/** The same day of another month, or its last day where it has fewer. */
export function addMonths(date: string, months: number): string {
  if (!date) return ''
  const [year, month, day] = parts(date)
  const lastDay = noon(year, month + months + 1, 0).getDate()
  return ymd(noon(year, month + months, Math.min(day, lastDay)))
}

export const daysBetween = (from: string, to: string) =>
  Math.round((noon(...parts(to)).getTime() - noon(...parts(from)).getTime()) / DAY)

/** The days from one date to another, both counted. */
export const daysIn = (from: string, to: string) => daysBetween(from, to) + 1

/** The first day of a date's month. */
export const monthStart = (date: string) => `${date.slice(0, 7)}-01`

/** The last day of a date's month, or of a month. */
export const monthEnd = (date: string) => addDays(addMonths(monthStart(date), 1), -1)

/** The month that comes so many months later, or before. */
export const stepMonth = (month: string, step: number) => addMonths(`${month}-01`, step).slice(0, 7)

/** The months that the days from one to another belong to, but no more than `most`. */
export function monthsBetween(from: string, to: string, most = Number.POSITIVE_INFINITY): string[] {
  const months: string[] = []
  const last = to.slice(0, 7)
  for (let month = from.slice(0, 7); month && month <= last && months.length < most; ) {
    months.push(month)
    const next = stepMonth(month, 1)
    // Nothing comes after what is no month.
    if (next <= month) break
    month = next
  }
  return months
}

/** The first days of the last months, this one included. */
export const lastMonths = (count: number): string[] =>
  Array.from({ length: count }, (_, i) => addMonths(monthStart(today()), i + 1 - count))

/** "Jan", for any day of it. */
export const nameOfMonth = (date: string): string => MONTHS[Number(date.slice(5, 7)) - 1] ?? ''

/** "Jan 2027" */
export const monthText = (month: string) => (month ? `${nameOfMonth(`${month}-01`)} ${month.slice(0, 4)}` : '—')

/** The last day of so many months that begin on a day. */
export const periodEnd = (start: string, months: number) => addDays(addMonths(start, months), -1)

/** The number of a date's weekday; Sunday is 0. */
export const dayOfWeek = (date: string) => noon(...parts(date)).getDay()

/** "Sunday" */
export const weekday = (date: string): string => WEEKDAYS[dayOfWeek(date)] ?? ''

/** The Monday on or before a date. */
export const weekStart = (date: string) => addDays(date, -((dayOfWeek(date) + 6) % 7))

/** A date as the company writes it. */
export function fdate({ settings }: Company, date: unknown): string {
  if (typeof date !== 'string' || !date) return ''
  const [year, month, day] = date.split('-')
  if (!day) return date
  switch (settings.dateFmt) {
    case 'dd/mm/yyyy':
      return `${day}/${month}/${year}`
    case 'mm/dd/yyyy':
      return `${month}/${day}/${year}`
    case 'yyyy-mm-dd':
      return date
    default:
      return `${day} ${MONTHS[Number(month) - 1]} ${year}`
  }
}

/** A moment on the clock of this computer: the day as the company writes it, and the time. Some want its seconds, too. */
export function ftime(company: Company, moment: string | number | Date, withSeconds = false): string {
  const time = new Date(moment)
  if (Number.isNaN(time.getTime())) return String(moment ?? '')
  return `${fdate(company, ymd(time))} ${time.toTimeString().slice(0, withSeconds ? 8 : 5)}`
}

/** The day of a calendar, if there is one. */
function dayOf(year: number, month: number, day: number): string | undefined {
  const date = `${year}-${p2(month)}-${p2(day)}`
  return year >= 1900 && year <= 9999 && ymd(noon(year, month, day)) === date ? date : undefined
}

/** Without a year, the nearest such day is meant: in December, "5/1" is next month. */
function nearestDay(month: number, day: number): string | undefined {
  const now = today()
  const distance = (date: string) => Math.abs(daysBetween(now, date))
  return [-1, 0, 1]
    .flatMap(years => dayOf(parts(now)[0] + years, month, day) ?? [])
    .sort((a, b) => distance(a) - distance(b))[0]
}

/**
 * The date that a user typed in the company's order, with or without marks and year: "5/1", "5.1.26", "050126" or
 * "5 Jan 2026". Empty when nothing was typed, and nothing when it is no date.
 */
export const readDate = ({ settings }: Company, typed: string): string | undefined =>
  dateIn(typed, { 'mm/dd/yyyy': 'mdy', 'yyyy-mm-dd': 'ymd' }[settings.dateFmt] ?? 'dmy', nearestDay)

/** The month that a user typed: "12/2026", "2026-12", "1226" or "Dec 26". Empty and nothing as for a date. */
export function readMonth(typed: string): string | undefined {
  const text = plainDigits(typed)
    .trim()
    .replace(/^(\d\d)(\d\d|\d{4})$/, '$1/$2')
  return dateIn(text && (/^\d{4}/.test(text) ? `${text}-1` : `1/${text}`), 'dmy', nearestDay)?.slice(0, 7)
}

/** The time that a user typed, as "09:30": "9", "930", "9:30" or "9.30 pm". Empty and nothing as for a date. */
export function readTime(typed: string): string | undefined {
  const text = plainDigits(typed).trim().toLowerCase()
  if (!text) return ''
  const [, hours, minutes = '0', half] = /^(\d\d?)[:. ]?(\d\d)?\s*([ap])?\.?m?\.?$/.exec(text) ?? []
  const hour = half ? (Number(hours) % 12) + (half === 'p' ? 12 : 0) : Number(hours)
  return hour < 24 && Number(minutes) < 60 && !(half && Number(hours) > 12) ? `${p2(hour)}:${p2(minutes)}` : undefined
}

/** `own` is the order that is usual there; `guess` finds the day of a date without a year. */
function dateIn(typed: string, own: string, guess: (month: number, day: number) => string | undefined) {
  const text = plainDigits(typed).trim().toLowerCase()
  if (!text) return ''
  const run = own === 'ymd' ? /^(\d\d(?:\d\d)?)(\d\d)(\d\d)$/ : /^(\d\d)(\d\d)(\d\d(?:\d\d)?)$/
  const numbers = run.exec(text)?.slice(1) ?? text.match(/\d+/g) ?? []
  const [word, more] = text.match(/\p{L}+/gu) ?? []
  const named = word ? MONTHS.findIndex(month => word.startsWith(month.toLowerCase())) + 1 : undefined
  if (more || named === 0) return
  // A year with four digits tells the order.
  const order = numbers[0]?.length === 4 ? 'ymd' : own === 'ymd' && numbers[2]?.length === 4 ? 'dmy' : own
  const names = [...order].filter(name => !(named && name === 'm'))
  const isShort = numbers.length === names.length - 1
  const given = new Map(names.filter(name => !(isShort && name === 'y')).map((name, at) => [name, numbers[at] ?? '']))
  if (given.size !== numbers.length) return
  const [month, day, year] = [named ?? Number(given.get('m')), Number(given.get('d')), given.get('y')]
  if (year === undefined) return guess(month, day)
  // Papers and goods expire later than anybody's first ones were written.
  return dayOf(Number(year) + (year.length > 2 ? 0 : Number(year) < 50 ? 2000 : 1900), month, day)
}

/** The time behind a day. */
const TIME = /[ t,]+\d{1,2}:\d\d.*$/i

/** A day without marks that begins with its year. "20122026" is another one. */
const RUN = /^(20\d\d)(0[1-9]|1[0-2])(\d\d)$/

/** The day in a cell of a file from elsewhere, where the day usually comes first; an empty text where there is none. */
export function xDate(cell: unknown, order: 'dmy' | 'mdy' = 'dmy'): string {
  // Sheets count days, and know no time zones.
  const time = typeof cell === 'number' ? new Date((Math.floor(cell) - 25_569) * DAY) : cell
  if (time instanceof Date) return Number.isNaN(time.getTime()) ? '' : time.toISOString().slice(0, 10)
  const text = String(cell ?? '').replace(TIME, '')
  return dateIn(text.replace(RUN, '$1-$2-$3'), order, () => undefined) ?? ''
}
