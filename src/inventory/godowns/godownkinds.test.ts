/*
 * Checks how a godown changes its kind, which document is made of goods that a customer sold, and
 * that the costing method is fixed once a period is closed.
 */
import { expect, test } from 'vitest'
import { newCompany } from '../../core/company'
import { byId, choose, put } from '../../core/records/records'
import { whKind } from '../../core/stock/warehouses'
import { openStore, storeWith } from '../../core/store'
import { costMethodSet } from '../costmethod'
import { consInvoice, whKindSet } from './godownkinds'

test('a godown is for sale, on hold or at a customer’s; what he sold is invoiced from there', () => {
  const company = newCompany({ items: [{ id: 'pen', name: 'Pen', price: 5, track: true }] })
  openStore(storeWith(company))
  put(company, 'warehouses', { id: 'shop', name: 'Their shop', address: 'Souq' })
  // Looked up anew at each call, because `whKindSet` puts a new record in place of the old one.
  const shop = () => byId(company.warehouses, 'shop') as (typeof company.warehouses)[0]
  whKindSet(company, 'shop', 'consign')
  // There are no customers yet, so nobody can hold the goods and the godown stays normal.
  expect(whKind(shop())).toBe('normal')
  put(company, 'customers', [
    { id: 'amal', name: 'Amal', address: 'Souq 1' },
    { id: 'badr', name: 'Badr' },
  ])
  whKindSet(company, 'shop', 'hold')
  whKindSet(company, 'shop', 'consign')
  // Exact equality shows that `hold` is gone too. Amal is there because the first customer is
  // taken when none is named.
  expect(shop()).toEqual({ id: 'shop', name: 'Their shop', address: 'Souq', consign: 'amal' })
  const sold = () => consInvoice(company, shop(), new Map([['pen', 3]]))
  expect(sold()).toMatchObject({
    type: 'TI',
    partyName: 'Amal',
    partyAddr: 'Souq 1',
    wh: 'shop',
    notes: 'Consignment stock sold – Their shop',
    lines: [{ itemId: 'pen', qty: 3, price: 5 }],
  })
  // An invoice would leave the goods where they are.
  choose(company, { stockOn: 'delivery' })
  expect(sold().type).toBe('DN')
})

test('the costs of closed months aren’t worked out in another way', () => {
  const company = newCompany({})
  openStore(storeWith(company))
  costMethodSet(company, 'fifo')
  expect(company.settings.costMethod).toBe('fifo')
  // The second round empties `lockDate`, so that `closedTo` alone has to cause the refusal.
  for (const settings of [{ lockDate: '2026-01-31' }, { lockDate: '', closedTo: '2026-01-31' }]) {
    choose(company, settings)
    expect(() => costMethodSet(company, 'avg')).toThrow('The books are closed up to 31 Jan 2026')
  }
})
