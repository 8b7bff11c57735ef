/*
 * Runs bulk price changes on a small company and checks what is stored. A fresh company is built
 * before each test, so a change made in one row is not the starting price of the next. The helpers
 * fill in a full change and read prices back by id.
 */
import { beforeEach, expect, test } from 'vitest'
import { install as closedMonths } from '../../books/closing/closed'
import { type Company, newCompany } from '../../core/company'
import { byId, choose } from '../../core/records/records'
import { openingValue } from '../../core/stock/items'
import { openStore, storeWith } from '../../core/store'
import { changePrices, type PriceChange } from './bulkprices'

let company: Company
beforeEach(() => {
  company = newCompany({
    items: [
      { id: 'drill', name: 'Drill', category: 'Tools', price: 9.99, cost: 100, track: true, openQty: 3 },
      { id: 'nail', name: 'Nail', price: 0.004, cost: 0 },
    ],
  })
  openStore(storeWith(company))
})
const change = (by: number, step = 0.01, more: Partial<PriceChange> = {}) =>
  changePrices(company, { category: '', field: 'price', by, step, ...more })
/**
 * Looks the item up again at each call, since repriced works on copies of the items and not on the
 * objects given above.
 */
const [price, cost] = (['price', 'cost'] as const).map(field => (id: string) => byId(company.items, id)?.[field])

// With 5 % the drill comes to 10.4895: 10.49 in steps of 0.01, 10.5 in steps of 0.5, 10 in steps
// of 5. With -90 % it comes to 0.999, which is no whole step of 5, so rounding to the price
// decimals gives 1. The nail rounds to zero both ways and keeps its unrounded 0.0042 or 0.0004.
test.each([
  [5, 0.01, 10.49, 0.0042],
  [5, 0.5, 10.5, 0.0042],
  [5, 5, 10, 0.0042],
  [-90, 5, 1, 0.0004],
])('prices changed by %d %% in steps of %d never become nothing', (by, step, drill, nail) => {
  expect(change(by, step)).toBe(2)
  expect([price?.('drill'), price?.('nail')]).toEqual([drill, expect.closeTo(nail, 9)])
})

test('a category alone, and closed months keep what things cost', () => {
  closedMonths()
  choose(company, { closedTo: '2025-12-31' })
  // Only the drill is in Tools, so the answer is 1 and the nail is left alone.
  expect(change(-10, 1, { category: 'Tools', field: 'cost' })).toBe(1)
  expect([cost?.('drill'), cost?.('nail')]).toEqual([90, 0])
  // The opening stock stays at 3 × 100 although the cost price is now 90; valued at the new cost
  // it would be 270.
  expect(openingValue(byId(company.items, 'drill') as never)).toBe(300)
  expect(() => change(0)).toThrow('Enter a %')
  // A category without items is no error: nothing is stored and the answer is 0.
  expect(change(5, 1, { category: 'Gone' })).toBe(0)
})
