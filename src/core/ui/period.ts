import { addDays, addMonths, today } from '../dates'
import { wrappable } from '../wrappable'
import { S } from './state'

declare module './state' {
  interface ScreenState {
    /** The period of the figures on screens. */
    dashP?: 'today' | 'month' | 'last' | 'year'
  }
}

export interface Period {
  /** Both days count. */
  from: string
  to: string
  lbl: string
}

export const dashRange = wrappable((): Period => {
  const to = today()
  const month = `${to.slice(0, 7)}-01`
  switch (S.dashP) {
    case 'today':
      return { from: to, to, lbl: 'Today' }
    case 'last':
      return { from: addMonths(month, -1), to: addDays(month, -1), lbl: 'Last month' }
    case 'year':
      return { from: `${to.slice(0, 4)}-01-01`, to, lbl: 'This year' }
    default:
      return { from: month, to, lbl: 'This month' }
  }
})
