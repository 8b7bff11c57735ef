/*
 * Enters rates with fxAdd and reads them back with fxRateOn, to check which entry holds on a day,
 * how corrections replace earlier ones, and what is refused.
 */
import { expect, test } from 'vitest'
import { newCompany } from '../company'
import { choose } from '../records/records'
import { openStore, storeWith } from '../store'
import { today } from '../values/dates'
import { fxAdd, fxRateOn } from './rates'

function begin() {
  const company = newCompany({})
  openStore(storeWith(company))
  return company
}

test('a rate holds from its day on, until another or a correction follows', () => {
  const company = begin()
  fxAdd(company, { cur: ' usd ', date: '2026-02-01', rate: 3.68 })
  // Entered second although its day is earlier, so the order of entry can't decide which one
  // holds.
  fxAdd(company, { cur: 'USD', date: '2026-01-01', rate: '3.67', src: 'CB' })
  const on = (date: string) => fxRateOn(company, 'USD', date)
  expect(on('2026-01-31')).toMatchObject({ rate: 3.67, date: '2026-01-01', src: 'CB' })
  expect([on('2025-12-31'), on('2026-02-01')?.rate]).toEqual([undefined, 3.68])
  fxAdd(company, { cur: 'USD', date: '2026-02-01', rate: 3.69, note: 'Slip' })
  // An empty day means today, read from the real clock.
  expect([on('2026-02-01')?.rate, on('')?.rate]).toEqual([3.69, 3.69])
  // Even if both corrections fall into one millisecond, the later one wins, because sorting is
  // stable.
  fxAdd(company, { cur: 'USD', date: '2026-02-01', rate: 3.7 })
  // The first two entries of the log are the plain additions.
  expect(company.audit.slice(2).map(({ action, detail }) => [action, detail])).toEqual([
    ['Exchange rate corrected', 'USD 2026-02-01 = 3.69 (was 3.68)'],
    ['Exchange rate corrected', 'USD 2026-02-01 = 3.7 (was 3.69)'],
  ])
  expect(fxRateOn(company, 'AED')).toEqual({ rate: 1, date: today(), src: 'base' })

  // Rates in dirhams say nothing to books in riyals.
  choose(company, { currency: 'SAR' })
  expect(on('')).toBeUndefined()
})

test.each([
  [{ cur: 'AED' }, 'Choose a foreign currency (3 letters)'],
  [{ cur: 'US' }, 'Choose a foreign currency (3 letters)'],
  [{ rate: 0 }, 'Rate must be above zero'],
  [{ date: '2026-02-30' }, 'Pick a date'],
])('%j is no rate', (given, reason) => {
  const company = begin()
  expect(() => fxAdd(company, { cur: 'USD', date: '2026-01-01', rate: 3.67, ...given })).toThrow(reason)
  // readRate throws before anything is stored.
  expect(company.settings.fxRates).toEqual([])
})
