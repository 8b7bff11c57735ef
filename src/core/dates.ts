import type { Company } from './company'

// A date is the text "YYYY-MM-DD" of the local calendar, a month "YYYY-MM": texts compare and sort by themselves.
// An empty text is no date. Dates are worked out at noon, so that no change of the clock moves a result to another day.

export const MONTHS = ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun', 'Jul', 'Aug', 'Sep', 'Oct', 'Nov', 'Dec'] as const

const DAY = 86_400_000

export const p2 = (n: number | string) => String(n).padStart(2, '0')

export function ymd(time: Date | number): string {
  const date = new Date(time)
  return `${date.getFullYear()}-${p2(date.getMonth() + 1)}-${p2(date.getDate())}`
}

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

/** The Monday on or before a date. */
export const weekStart = (date: string) => addDays(date, -((noon(...parts(date)).getDay() + 6) % 7))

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
