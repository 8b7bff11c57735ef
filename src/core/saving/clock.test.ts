/*
 * Moves a faked clock around the last change of one store to see when the date counts as odd. The
 * steps build on each other: `changedAt` stays unset until a change comes after `watchDate`.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { emptyCo } from '../company'
import { changeListeners, chooseMeta, openStore, ST, storeWith } from '../store'
import { isDateOdd, trustDate, watchDate } from './clock'

afterEach(() => {
  vi.useRealTimers()
  changeListeners.length = 0
})

test('the date is odd long after the last change or before it, and stays so until somebody says that it is right', () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  const at = (day: string) => {
    vi.setSystemTime(`${day}T12:00Z`)
    return isDateOdd()
  }
  at('2026-03-01')
  openStore(storeWith(emptyCo('Amal')))
  expect(isDateOdd()).toBe(false)
  watchDate()
  // Days on which nobody changes anything don't count.
  expect([at('2026-03-20'), ST.meta.changedAt]).toEqual([false, undefined])
  at('2026-03-05')
  chooseMeta({ login: false })
  // Counted from 5 March, 4 May is exactly 60 days and still fine, 5 May is 61; one whole day back
  // is odd already.
  expect(['2026-05-04', '2026-05-05', '2026-03-04', '2026-03-05'].map(at)).toEqual([false, true, true, false])

  // Work goes on while the question is open, and is no answer.
  at('2028-03-05')
  // Were this to move `changedAt` to 2028, the question would vanish unanswered.
  chooseMeta({ login: true })
  expect(isDateOdd()).toBe(true)
  trustDate()
  expect([isDateOdd(), at('2026-03-05')]).toEqual([false, true])
})
