/*
 * Runs the stock screens as a user would, through named actions on a rendered page, and reads back
 * the fields, messages and saved records. Modules and listeners are set up once, while each test
 * gets a new company, closed dialogs and a fresh page.
 */
import { beforeAll, beforeEach, expect, test } from 'vitest'
import { newCompany } from '../core/company'
import { choose, put, remove } from '../core/records/records'
import { openStore, storeWith } from '../core/store'
import { closeAllModals } from '../core/ui/dialogs'
import { listen, render } from '../core/ui/page'
import { CO } from '../core/ui/state'
import { run, said, texts } from '../core/ui/testing'
import { install } from '../modules'

beforeAll(() => {
  install()
  listen()
})
beforeEach(() => {
  // The pin's tiny cost would show as 0.01 if it were rounded to two decimals, and its stock lies
  // outside the first godown.
  const items = [
    { id: 'pen', name: 'Pen', unit: 'pcs', track: true, cost: 10, openQty: 90 },
    { id: 'pin', name: 'Pin', unit: 'pcs', track: true, cost: 0.0148, openQty: 5000, openWh: 'wh3' },
  ]
  const named = (id: string, name: string) => ({ id, name, address: '' })
  const warehouses = [named('wh1', 'Main store'), named('wh2', 'Van'), named('wh3', 'Main yard')]
  const company = newCompany({ items, warehouses })
  choose(company, { features: { wh: true } })
  openStore(storeWith(company))
  closeAllModals()
  render()
})

const cost = () => document.querySelector<HTMLInputElement>('#adj-cost')?.value

test('the dialog proposes what goes with the item and the change, and tells what a count does', async () => {
  await run('adjModal')
  await run('adjSet', 'itemId', 'pin')
  expect(cost()).toBe('0.0148')
  await run('adjSet', 'cost', '0.02')
  await run('adjSet', 'way', 'count')
  await run('adjSet', 'wh', 'wh3')
  await run('adjSet', 'qty', '4990')
  expect(texts('dialog .in p')).toEqual([
    'Now in stock: 5,000 pcs (Main yard 5,000)',
    'This count replaces 5,000 pcs: change −10',
  ])
  // A cost that was typed survives a change of item; only a proposed one gives way to the new
  // item's.
  await run('adjSet', 'itemId', 'pen')
  expect(cost()).toBe('0.02')
  await run('saveAdj')
  expect(said()).toBe('Stock updated')
  // No pens are in wh3, so the whole count of 4,990 is posted as the change.
  expect(CO().stockAdj).toMatchObject([{ itemId: 'pen', qty: 4990, wh: 'wh3', cost: 0.02, reason: 'Count correction' }])
})

test('two godowns can’t have one name', async () => {
  await run('whModal')
  await run('typeWh', ' Van ')
  await run('addWh')
  expect(said()).toBe('There is a godown “Van” already')
  // A name of blanks counts as empty. Neither refusal may leave a trace in the list.
  await run('setWh', 'wh1', 'name', ' ')
  expect(said()).toBe('Name is required')
  expect(CO().warehouses.map(({ name }) => name)).toEqual(['Main store', 'Van', 'Main yard'])
})

test('what was sold below zero can’t be sold again: it lowers no possible profit', async () => {
  put(CO(), 'items', { id: 'cap', name: 'Cap', track: true, cost: 3, price: 8, openQty: -100 })
  put(CO(), 'items', { ...CO().items[0], id: 'pen', name: 'Pen', price: 12 })
  remove(CO(), 'items', 'pin')
  await run('go', 'stock')
  // Stock value takes in the shortage: 90 × 10 − 100 × 3 = 600. Sale value leaves it out: 90 × 12
  // = 1,080, and 1,080 − 900 gives the profit of 180.
  expect(texts('.kpi').slice(0, 2)).toEqual([
    'Stock value (cost)AED 600.002 items tracked',
    'Value at sale priceAED 1,080.00Possible profit AED 180.00',
  ])
})
