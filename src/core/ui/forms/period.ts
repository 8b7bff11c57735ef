import { PERIODS, type Period, type PeriodKey, periodOf } from '../../values/periods'
import { wrappable } from '../../wrappable'
import { CO, S } from '../state'

declare module '../state' {
  interface ScreenState {
    /** The period of the figures on screens. */
    dashP?: PeriodKey
  }
}

/** The period that the user chose for figures, with its name. */
export const dashRange = wrappable((): Period & { lbl: string } => {
  const key = S.dashP ?? 'month'
  return { ...periodOf(CO(), key), lbl: key === 'year' ? 'This financial year' : PERIODS[key] }
})
