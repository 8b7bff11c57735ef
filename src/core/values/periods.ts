import type { Company } from '../company'
import { addDays, addMonths, monthEnd, monthStart, p2, today, weekStart } from './dates'

/** Both days count. */
export interface Period {
  from: string
  to: string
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

/** The financial year of a day, or one so many years later. */
export function fyRange(_: Company, day = today(), later = 0): Period {
  const from = `${Number(day.slice(0, 4)) + later}-01-01`
  return { from, to: addDays(addMonths(from, 12), -1) }
}

/** A period as it is seen from a day. */
export function periodOf(key: PeriodKey, day = today()): Period {
  const year = Number(day.slice(0, 4))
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
      return { from: `${year}-${p2(Math.floor((Number(day.slice(5, 7)) - 1) / 3) * 3 + 1)}-01`, to: day }
    case 'year':
      return { from: `${year}-01-01`, to: day }
    case 'lyear':
      return { from: `${year - 1}-01-01`, to: `${year - 1}-12-31` }
    case 'all':
      return { from: '2000-01-01', to: day }
  }
}
