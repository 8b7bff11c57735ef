/*
 * Checks that a lock date also guards figures without a date of their own: opening balances,
 * opening stock and the cost of items already sold. `open` builds a small company around the lock
 * date, and the test changes, bins and restores its records.
 */
import { expect, test } from 'vitest'
import { newCompany } from '../company'
import { choose } from '../records'
import { openStore, storeWith } from '../store'
import { changeRecord } from './fields'
import { binRecord, restoreRecord } from './recordbin'

/**
 * The id also names the item, so `old` is sold on the locked 31 January and `new` a day later.
 */
const sold = (id: string, date: string) => ({
  ...{ id, type: 'TI', number: id, date },
  lines: [{ itemId: id, qty: 1, price: 9 }],
})

function open(lockDate: string) {
  const company = newCompany({
    customers: [{ id: 'amal', name: 'Amal', openBal: 50 }],
    accounts: [{ id: 'cash', name: 'Cash', type: 'cash', number: '', opening: 10 }],
    items: ['old', 'new'].map(id => ({ id, name: id, track: true, cost: 5 })),
    docs: [sold('old', '2026-01-31'), sold('new', '2026-02-01')],
    settings: { lockDate },
  })
  openStore(storeWith(company))
  return company
}

test('closed books keep their opening balances, their stock and what it cost', () => {
  const company = open('2026-01-31')
  const refused = 'would change closed books'
  expect(() => changeRecord(company, 'customers', 'amal', { openBal: 0 })).toThrow(refused)
  expect(() => changeRecord(company, 'accounts', 'cash', { opening: 20 })).toThrow(refused)
  for (const changes of [{ cost: 6 }, { track: false }, { openQty: 3 }])
    expect(() => changeRecord(company, 'items', 'old', changes), JSON.stringify(changes)).toThrow(refused)
  expect(() => binRecord(company, 'customers', 'amal')).toThrow(refused)

  changeRecord(company, 'customers', 'amal', { name: 'Amal & Sons' })
  changeRecord(company, 'items', 'old', { price: 8 })
  // `new` was first sold on 1 February, so its cost touches no closed day.
  changeRecord(company, 'items', 'new', { cost: 6 })
  choose(company, { lockDate: '' })
  binRecord(company, 'customers', 'amal')
  choose(company, { lockDate: '2026-01-31' })
  // Restoring would bring the opening balance of 50 back into closed books; the customer stays in
  // the bin.
  expect(() => restoreRecord(company, company.binRec[0]?.id ?? '')).toThrow(refused)
  expect([company.customers.length, company.binRec.length]).toEqual([0, 1])
})
