/*
 * Runs regCheck on numbers that are right, misspelt or have wrong check digits.
 */
import { expect, test } from 'vitest'
import { regCheck } from './taxnumbers'

test.each([
  ['IN', '27AAPFU0939F1ZV', undefined],
  ['IN', '27aapfu0939f1zv', undefined],
  ['IN', '27AAPFU0939F1ZW', 'GSTIN check character is wrong'],
  ['IN', '27AAPFU0939', 'GSTIN format looks wrong: 15 characters'],
  ['GB', 'GB 980 780 684', undefined],
  ['GB', 'GB980780684001', undefined],
  ['GB', 'GBGD123', undefined],
  ['GB', 'GB980780685', 'UK VAT number check digits are wrong'],
  ['PK', '1234567.8', undefined],
  ['AE', '10012345670000', 'TRN format looks wrong: 15 digits (Tax Registration Number) (e.g. 100123456700003)'],
  ['AE', ' ', undefined],
  ['KW', 'anything', undefined],
])('in %s, %s is a tax number: %s', (iso, number, reason) => {
  // Compares only as much of the message as the case gives. Where no message is expected, slice
  // has no end, so any complaint makes the test fail.
  expect(regCheck(iso, number)?.slice(0, reason?.length)).toBe(reason)
})
