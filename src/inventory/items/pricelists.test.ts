/*
 * Takes one price list from a percentage to a fixed price and back, then deletes it, and checks
 * what two customers pay after each step. The second customer has a list that stays unchanged, so
 * a change that spilled over would show.
 */
import { expect, test } from 'vitest'
import { newCompany } from '../../core/company'
import { byId, put } from '../../core/records/records'
import { openStore, storeWith } from '../../core/store'
import { CO } from '../../core/ui/state'
import { priceFor } from '../../documents/prices'
import { addPriceList, changePriceList, deletePriceList, fixPrice } from './pricelists'

const pen = { id: 'pen', name: 'Pen', price: 10 }

test('a price list counts for its customers until it is deleted', () => {
  openStore(storeWith(newCompany({ items: [pen] })))
  const company = CO()
  const { id } = addPriceList(company)
  const other = addPriceList(company)
  const customers = [
    { id: 'amal', name: 'Amal', priceList: id },
    { id: 'badr', name: 'Badr', priceList: other.id },
  ]
  // Looks the customers up at each call, so the price follows when deleting a list changes them.
  const price = () => customers.map(({ id }) => priceFor(company, pen, 1, byId(company.customers, id)))
  put(company, 'customers', customers)

  changePriceList(company, id, { pct: -10 })
  expect(price()).toEqual([9, 10])
  // Free of charge is a price, too.
  fixPrice(company, id, 'pen', 0)
  expect(price()).toEqual([0, 10])
  // Leaving the price out removes the fixed one, so the −10% counts again: 10 becomes 9.
  fixPrice(company, id, 'pen')
  expect(price()).toEqual([9, 10])

  deletePriceList(company, id)
  expect(price()).toEqual([10, 10])
  expect(company.customers.map(({ priceList }) => priceList)).toEqual(['', other.id])
  expect(company.settings.priceLists).toEqual([other])
})
