/*
 * Gives amounts, currency names and dates as other programs write them to their readers, one test
 * for each row.
 */
import { expect, test } from 'vitest'
import { newCompany } from '../core/company'
import type { Cell } from '../core/output/sheets'
import { type DateOrder, foreignIn, migDate, migNum } from './cells'

// With “,” as the mark, points are dropped first: “1.250” is 1250 and “1,250” is 1.25. In “(20.00)
// Cr” the brackets and the side each turn the sign, which gives 20.
test.each<[Cell, number | 'bad' | 'empty', mark?: '.' | ',']>([
  ['1,250.50', 1250.5],
  ['1.250,50', 1250.5],
  ['12,5', 12.5],
  ['1.250', 1250, ','],
  ['1,250', 1.25, ','],
  ['(300)', -300],
  ['300-', -300],
  ['1,200 Cr', -1200],
  ['1200Cr.', -1200],
  ['500 Dr', 500],
  ['Cr. 500', -500],
  ['500 Credit', -500],
  ['AED (500)', -500],
  ['(20.00) Cr', 20],
  ['AED 1,000', 1000],
  ['1000 USD', 1000],
  ['Dhs. 500', 500],
  ['12 kg', 12],
  ['Rs. 1,26,000/-', 126_000],
  ['GST@18%', 18],
  [' ', 'empty'],
  ['—', 'empty'],
  [0, 0],
  ['abc', 'bad'],
  ['12 apples', 'bad'],
  ['Cr', 'bad'],
  ['1.2.3', 'bad'],
])('the amount %s is %s', (cell, expected, mark) => {
  // Bad and empty cells have 0 in v, too, so only the flags tell them from a real 0.
  const { v, bad, empty } = migNum(cell, mark)
  expect(bad ? 'bad' : empty ? 'empty' : v).toBe(expected)
})

// “Rs” may mean four currencies, so it stays RS instead of becoming a code.
test.each([
  ['Dhs', undefined],
  ['aed', undefined],
  ['USD', 'USD'],
  ['₹', 'INR'],
  ['Rs', 'RS'],
])('in the Emirates, %s is %s', (name, foreign) => {
  expect(foreignIn(newCompany({}), name)).toBe(foreign)
})

// Numbers count as days only above 20_000, so that row tests the limit itself.
test.each<[Cell, string, order?: DateOrder]>([
  [45_000, '2023-03-15'],
  [20_000, ''],
  ['2026-4-3', '2026-04-03'],
  ['03/04/2026', '2026-04-03'],
  ['03/04/2026', '2026-03-04', 'mdy'],
  ['3-Apr-26', '2026-04-03', 'mdy'],
  ['Apr 3, 2026', '2026-04-03'],
  ['31/13/2026', ''],
  ['30/02/2026', ''],
  ['Invoice 12, 2026', ''],
  ['Tomorrow', ''],
])('the date %s is %s', (cell, expected, order) => {
  const { v, bad } = migDate(cell, order)
  expect([v, Boolean(bad)]).toEqual([expected, !expected])
})
