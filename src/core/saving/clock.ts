import { changeListeners, chooseMeta, META_LOCAL, ST } from '../store'

declare module '../store' {
  interface StoreMeta {
    /** When the store was last changed, in ms and to the hour, by a clock that was right. */
    readonly changedAt?: number
  }
}
META_LOCAL.push('changedAt')

const HOUR = 3_600_000
const DAY = 24 * HOUR

/** Whether the clock may be wrong: it is long after the last save, or before it. */
export function isOdd(lastSave: number): boolean {
  const passed = Date.now() - lastSave
  return passed > 60 * DAY || passed <= -DAY
}

/** Until the user has said that the date is right, nothing is made or deleted because of it. */
export const isDateOdd = () => ST?.meta.changedAt !== undefined && isOdd(ST.meta.changedAt)

export const trustDate = () => chooseMeta({ changedAt: Date.now() })

/** Remembers from now on when the store was last changed. */
export const watchDate = () =>
  changeListeners.push(() => {
    if (!isDateOdd() && Date.now() - (ST.meta.changedAt ?? 0) > HOUR) trustDate()
  })
