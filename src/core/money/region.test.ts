/*
 * Checks that the usual tax follows the day and the country, unless the company typed its own.
 */
import { expect, test } from 'vitest'
import { newCompany } from '../company'
import { defaultTaxRate } from './region'

// 2017-06-01 lies before the first SA entry, which counts all the same.
test.each([
  ['SA', '2017-06-01', 5],
  ['SA', '2020-06-30', 5],
  ['SA', '2020-07-01', 15],
  ['BH', '2021-12-31', 5],
  ['BH', '2022-01-01', 10],
  ['BD', '2026-01-01', 15],
  ['unheard of', '2026-01-01', 5],
])('the usual tax in %s on %s is %d%%', (country, day, rate) => {
  expect(defaultTaxRate(newCompany({ settings: { country } }), day)).toBe(rate)
  expect(defaultTaxRate(newCompany({ settings: { country, taxRate: 7, taxRateManual: true } }), day)).toBe(7)
})
