import type { Company } from '../core/company'
import { fdate, monthsBetween, monthText, nameOfMonth, weekStart } from '../core/values/dates'
import type { Period } from '../core/values/periods'

export type Grouping = 'day' | 'week' | 'month' | 'year'

/** An empty day is no limit. */
export const inRange = (date: string, { from, to }: Period) => (!from || date >= from) && (!to || date <= to)

/** The days of a report, for its title. */
export const during = (company: Company, { from, to }: Period) => `${fdate(company, from)} – ${fdate(company, to)}`

/** Names the day, week, month or year of a date: these sort by themselves. */
export function periodKey(date: string, grouping: Grouping): string {
  if (grouping === 'day') return date
  if (grouping === 'week') return weekStart(date)
  return date.slice(0, grouping === 'year' ? 4 : 7)
}

/** A month where there is little room: "Jan 26". */
export const shortMonth = (month: string) => `${nameOfMonth(month)} ${month.slice(2, 4)}`

export function periodLabel(company: Company, key: string, grouping: Grouping): string {
  if (grouping === 'month') return monthText(key)
  if (grouping === 'year') return key
  return grouping === 'week' ? `Wk of ${fdate(company, key)}` : fdate(company, key)
}

/** More wouldn't fit on any paper. */
const MOST_MONTHS = 60

/** The months that a period touches. */
export const monthsIn = ({ from, to }: Period) => monthsBetween(from, to, MOST_MONTHS)

type Dated = { readonly date: string }

/** The months of a period that these records belong to, and what is said where there are too many. */
export function monthsOf(period: Period, records: readonly Dated[]): { months: string[]; note?: string } {
  const first = records.reduce((first, { date }) => (date >= period.from && date < first ? date : first), period.to)
  const months = monthsIn({ from: first, to: period.to })
  const isCut = months.at(-1) !== period.to.slice(0, 7)
  return {
    months,
    note: isCut ? `These are ${MOST_MONTHS} months. Choose a later start to see the others.` : undefined,
  }
}

/** The periods that are one click away, in their order. */
export const RANGES = ['today', 'yest', 'month', 'last', 'q', 'year', 'lyear', 'all'] as const
