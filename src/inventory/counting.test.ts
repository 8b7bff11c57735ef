/*
 * Checks that countSave() posts the difference between counted and booked stock, for the day and
 * godown of the count. Each test starts with a new company, so no posting carries over.
 */
import { beforeEach, expect, test } from 'vitest'
import { balances } from '../books/balances'
import { type Company, newCompany } from '../core/company'
import { put } from '../core/records/records'
import type { Item } from '../core/stock/items'
import { stockQty } from '../core/stock/stock'
import { openStore, storeWith } from '../core/store'
import { addDays, today } from '../core/values/dates'
import { countSave } from './counting'

const pen: Item = { id: 'pen', name: 'Pen', track: true, openQty: 10, openDate: '2026-01-01', cost: 4 }
let company: Company
beforeEach(() => {
  company = newCompany({ items: [pen, { ...pen, id: 'ink', name: 'Ink', openQty: 3, openWh: 'shop' }] })
  openStore(storeWith(company))
})
const count = (counted: Record<string, string>, more = {}) =>
  countSave(company, { date: today(), counted: new Map(Object.entries(counted)), ...more })

test('the differences that were typed are posted, at what the goods cost', () => {
  // A count equal to the stock and a blank one both post nothing.
  expect(count({ pen: '10', ink: ' ' })).toBe(0)
  expect(count({ pen: '8', ink: '٣٫٥' })).toBe(2)
  expect([stockQty(company, 'pen'), stockQty(company, 'ink')]).toEqual([8, 3.5])
  expect(company.stockAdj).toMatchObject([
    { qty: -2, cost: 4, kind: 'count' },
    { qty: 0.5, cost: 4 },
  ])
  // 8 pens and 3.5 inks at 4 each make 46.
  expect(balances(company).get('STOCK')).toBeCloseTo(11.5 * 4, 9)
  // One bad quantity refuses the whole count: the pen stays at 8, though its 7 was valid.
  expect(() => count({ pen: '7', ink: '-1' })).toThrow('“-1” is no quantity: Ink')
  expect(stockQty(company, 'pen')).toBe(8)
})

test('a count is compared with the stock of its own day and godown', () => {
  const yesterday = addDays(today(), -1)
  put(company, 'stockAdj', { id: 'in', date: today(), itemId: 'pen', qty: 5 })
  // Yesterday had 10, so counting 9 posts -1. Today's 5 come on top: 9 + 5 = 14.
  expect(count({ pen: '9' }, { date: yesterday })).toBe(1)
  expect([stockQty(company, 'pen', yesterday), stockQty(company, 'pen')]).toEqual([9, 14])
  // The shop has 3 inks, as counted, and no pens, so only the 2 pens are posted. The 14 in wh1
  // stay.
  expect(count({ pen: '2', ink: '3' }, { wh: 'shop' })).toBe(1)
  expect([stockQty(company, 'pen', undefined, 'shop'), stockQty(company, 'pen', undefined, 'wh1')]).toEqual([2, 14])
})
