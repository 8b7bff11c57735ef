import type { Company } from '../core/company'
import { addDays, addMonths, fdate, MONTHS, p2, today, weekStart } from '../core/dates'

/** Both days count; an empty one is no limit. */
export interface Period {
  from: string
  to: string
}

export type Grouping = 'day' | 'week' | 'month' | 'year'

export const inRange = (date: string, { from, to }: Period) => (!from || date >= from) && (!to || date <= to)

/** Names the day, week, month or year of a date: these sort by themselves. */
export function periodKey(date: string, grouping: Grouping): string {
  if (grouping === 'day') return date
  if (grouping === 'week') return weekStart(date)
  return date.slice(0, grouping === 'year' ? 4 : 7)
}

export const monthName = (month: string) => `${MONTHS[Number(month.slice(5, 7)) - 1]} ${month.slice(0, 4)}`

/** The same where there is little room: "Jan 26". */
export const shortMonth = (month: string) => `${monthName(month).slice(0, 3)} ${month.slice(2, 4)}`

export function periodLabel(company: Company, key: string, grouping: Grouping): string {
  if (grouping === 'month') return monthName(key)
  if (grouping === 'year') return key
  return grouping === 'week' ? `Wk of ${fdate(company, key)}` : fdate(company, key)
}

/** More wouldn't fit on any paper. */
const MOST_MONTHS = 60

/** The months that a period touches. */
export function monthsIn({ from, to }: Period): string[] {
  const months: string[] = []
  for (let month = from.slice(0, 7); month <= to.slice(0, 7); month = addMonths(`${month}-01`, 1).slice(0, 7)) {
    if (months.length === MOST_MONTHS) break
    months.push(month)
  }
  return months
}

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
export const RANGES = {
  today: 'Today',
  yest: 'Yesterday',
  month: 'This month',
  last: 'Last month',
  q: 'This quarter',
  year: 'This year',
  lyear: 'Last year',
  all: 'All time',
} as const
export type Range = keyof typeof RANGES

export function periodOf(range: Range, to = today()): Period {
  const year = Number(to.slice(0, 4))
  const month = `${to.slice(0, 7)}-01`
  switch (range) {
    case 'today':
      return { from: to, to }
    case 'yest':
      return { from: addDays(to, -1), to: addDays(to, -1) }
    case 'month':
      return { from: month, to }
    case 'last':
      return { from: addMonths(month, -1), to: addDays(month, -1) }
    case 'q':
      return { from: `${year}-${p2(Math.floor((Number(to.slice(5, 7)) - 1) / 3) * 3 + 1)}-01`, to }
    case 'year':
      return { from: `${year}-01-01`, to }
    case 'lyear':
      return { from: `${year - 1}-01-01`, to: `${year - 1}-12-31` }
    case 'all':
      return { from: '2000-01-01', to }
  }
}
