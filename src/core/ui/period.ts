import { addDays, addMonths, monthStart, today, weekStart } from '../dates'
import { wrappable } from '../wrappable'
import { S } from './state'

/** Periods that everybody knows by name. */
export const PERIODS = {
  today: 'Today',
  week: 'This week',
  month: 'This month',
  last: 'Last month',
  year: 'This year',
} as const
export type PeriodKey = keyof typeof PERIODS

declare module './state' {
  interface ScreenState {
    /** The period of the figures on screens. */
    dashP?: PeriodKey
  }
}

/** The first and the last day of a period, seen from a day. Both count. */
export function periodOf(key: PeriodKey, day: string): { from: string; to: string } {
  const month = monthStart(day)
  switch (key) {
    case 'today':
      return { from: day, to: day }
    case 'week':
      return { from: weekStart(day), to: day }
    case 'month':
      return { from: month, to: day }
    case 'last':
      return { from: addMonths(month, -1), to: addDays(month, -1) }
    case 'year':
      return { from: `${day.slice(0, 4)}-01-01`, to: day }
  }
}

/** The period that the user chose for figures, with its name. */
export const dashRange = wrappable((): { from: string; to: string; lbl: string } => {
  const key = S.dashP ?? 'month'
  return { ...periodOf(key, today()), lbl: PERIODS[key] }
})
