import type { Company } from '../company'
import { addDays, addMonths, monthEnd, monthStart, p2, today, weekStart } from './dates'
import { num } from './values'

/** Both days count. */
export interface Period {
  from: string
  to: string
}

/** The part of a month that lies in a period. */
export function within({ from, to }: Period, month: string): Period {
  const [first, last] = [monthStart(month), monthEnd(month)]
  return { from: first < from ? from : first, to: last > to ? to : last }
}

/** Periods that everybody knows by name. */
export const PERIODS = {
  today: 'Today',
  yest: 'Yesterday',
  week: 'This week',
  month: 'This month',
  last: 'Last month',
  q: 'This quarter',
  year: 'This year',
  lyear: 'Last year',
  all: 'All time',
} as const
export type PeriodKey = keyof typeof PERIODS

/** The year of a day that begins with a month, or one so many years later. */
export function yearFrom(month: number, day: string, later = 0): Period {
  const year = Number(day.slice(0, 4)) - (Number(day.slice(5, 7)) < month ? 1 : 0) + later
  const from = `${year}-${p2(month)}-01`
  return { from, to: addDays(addMonths(from, 12), -1) }
}

/** The financial year of a day, or one so many years later. */
export const fyRange = ({ settings }: Company, day = today(), later = 0): Period =>
  yearFrom(num(settings.fyStart) || 1, day, later)

/** This year so far, and in its first month the one before, too: a new year has little to tell of anybody. */
export const lately = (company: Company, day = today()): Period => ({
  from: fyRange(company, addMonths(day, -1)).from,
  to: day,
})

/** A period as it is seen from a day. Years are those of the company's books. */
export function periodOf(company: Company, key: PeriodKey, day = today()): Period {
  switch (key) {
    case 'today':
      return { from: day, to: day }
    case 'yest':
      return { from: addDays(day, -1), to: addDays(day, -1) }
    case 'week':
      return { from: weekStart(day), to: day }
    case 'month':
      return { from: monthStart(day), to: day }
    case 'last': {
      const from = addMonths(monthStart(day), -1)
      return { from, to: monthEnd(from) }
    }
    case 'q':
      return { from: `${day.slice(0, 4)}-${p2(Math.floor((Number(day.slice(5, 7)) - 1) / 3) * 3 + 1)}-01`, to: day }
    case 'year':
      return { from: fyRange(company, day).from, to: day }
    case 'lyear':
      return fyRange(company, day, -1)
    case 'all':
      return { from: '2000-01-01', to: day }
  }
}
