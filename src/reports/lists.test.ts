/*
 * Builds stock, price, asset, reminder and contact reports from small companies and compares their
 * rows with results worked out by hand. Stock worth and asset values are also held against the
 * balances of the books on the same day. The reports must be installed before the first test,
 * because they are looked up by key. The store and the sign-in are shared, so tests that depend on
 * them set them first.
 */
import { beforeAll, expect, test } from 'vitest'
import { mixedCompany } from '../../bench/mixed'
import { balances } from '../books/balances'
import '../calendar/tasks'
import { signInAs } from '../core/access/access'
import { newUser } from '../core/access/users'
import { type Company, newCompany } from '../core/company'
import { choose } from '../core/records/records'
import { chooseMeta, openStore, storeWith } from '../core/store'
import { addDays, today } from '../core/values/dates'
import { install as assetBooks } from '../finance/assets/booking'
import { install as assets } from './books/assets'
import { buildReport, hasReport, reportMenu, reportsOf } from './reports'
import { install as movement } from './stock/movement'
import { install as tasks } from './tasks'
import { install as lists } from './trade/lists'

beforeAll(() => {
  for (const install of [assetBooks, assets, movement, lists, tasks]) install()
})

/**
 * The default period is the first quarter of 2026, so ages and values are those of 31 March unless
 * a test passes other days.
 */
const rowsOf = (company: Company, key: string, from = '2026-01-01', to = '2026-03-31') =>
  buildReport(company, key, { from, to }).rows.map(({ cells }) => cells)
/**
 * Each piece costs 2 and sells for 100, which the expected worths and prices build on.
 */
const item = (id: string, more = {}) => ({ id, name: id, unit: 'pcs', track: true, cost: 2, price: 100, ...more })
/**
 * The id is made of item, day and quantity, so two equal movements on one day would share an id.
 */
const moved = (itemId: string, date: string, qty: number) => ({ id: `${itemId}${date}${qty}`, itemId, date, qty })

test('stock is as old as what is left of it, and worth what the books say', () => {
  const company = newCompany({
    items: [item('pen'), item('cap', { openQty: 4, openDate: '2025-01-01' })],
    stockAdj: [moved('pen', '2026-02-19', 10), moved('pen', '2026-03-26', 10), moved('pen', '2026-03-20', -5)],
  })
  // The 5 pens that went out come off the oldest lot. That leaves 10 that are 5 days old and 5
  // that are 40 days old, together 15 worth 30. The caps have lain there since the start of 2025,
  // so all 4 are in the oldest group.
  expect(rowsOf(company, 'stockage')).toEqual([
    ['pen', 'pcs', 10, 5, undefined, undefined, undefined, 15, 30, 0],
    ['cap', 'pcs', undefined, undefined, undefined, undefined, 4, 4, 8, 8],
  ])
  const mixed = mixedCompany('AED', 200)
  openStore(storeWith(mixed))
  // The date of the 101st document in order of time, so that stock is valued partway through the
  // history and later documents must be ignored.
  const day = mixed.docs.map(({ date }) => date).sort()[100] ?? ''
  // Position 8 is the worth, as in the rows above.
  const worth = Number(buildReport(mixed, 'stockage', { to: day }).foot?.[8])
  expect(worth).toBeCloseTo(balances(mixed, '', day).get('STOCK') ?? 0, 2)
})

test('an item is fast or slow by what went out, wherever it lies', () => {
  const company = newCompany({
    items: ['fast', 'normal', 'slow', 'still'].map(id => item(id, { openQty: 70, openDate: '2025-01-01' })),
    stockAdj: [
      ...[moved('fast', '2026-03-05', -40), moved('normal', '2026-03-05', -20), moved('slow', '2026-03-05', -1)],
      ...[-9, 9].map(qty => ({ ...moved('still', '2026-03-06', qty), kind: 'transfer', ref: 'T', wh: `w${qty}` })),
    ],
  })
  // The period has 30 days. 40 pieces out leave 30, which last 30 / (40 / 30) = 22.5 days, shown
  // as 23. With 20 out, 50 left last 75 days, and with 1 out, 69 left last 2070. The transfer sets
  // the date of the last movement but counts neither as in nor as out, so that item has no number
  // of days.
  expect(rowsOf(company, 'movement', '2026-03-02', '2026-03-31')).toEqual([
    ['fast', 0, 40, 30, '05 Mar 2026', 23, 'Fast'],
    ['normal', 0, 20, 50, '05 Mar 2026', 75, 'Normal'],
    ['slow', 0, 1, 69, '05 Mar 2026', 2070, 'Slow'],
    ['still', 0, 0, 70, '06 Mar 2026', undefined, 'Not moving'],
  ])
})

test('prices of all lists, and assets as they are in the books', () => {
  const company = newCompany({
    items: [item('pen'), item('cap')],
    settings: {
      priceLists: [
        { id: 'a', name: 'Wholesale', pct: 10, items: { cap: 95 } },
        { id: 'b', name: 'Staff', pct: 0, items: {} },
      ],
    },
    assets: [
      { id: 'van', name: 'Van', cat: 'Vehicles', date: '2025-06-10', cost: 60_000, method: 'slm', life: 5, salvage: 0 },
      { id: 'new', name: 'New', cat: 'Tools', date: '2026-05-01', cost: 900, method: 'none' },
    ] as never,
  })
  openStore(storeWith(company))
  // The first list adds 10% to 100 and gives 110, but its own price of 95 for the cap goes before
  // the percentage. The second list adds nothing.
  expect(rowsOf(company, 'pricelist')).toEqual([
    ['pen', undefined, 'pcs', 100, 110, 100],
    ['cap', undefined, 'pcs', 100, 95, 100],
  ])
  const [van, ...others] = rowsOf(company, 'assetreg')
  // 60,000 over 5 years is 1000 a month: 3000 for the quarter and 9000 so far, which leaves
  // 51,000. The other asset is bought in May, after the period, so no second row may appear.
  expect([van?.slice(3), others]).toEqual([[60_000, 3000, 9000, 51_000, 'In use'], []])
  // Depreciation stands in the books as a negative balance, so adding both accounts gives the
  // value that is left.
  const books = balances(company, '', '2026-03-31')
  expect((books.get('FA_COST') ?? 0) + (books.get('FA_DEP') ?? 0)).toBe(51_000)
})

test('reminders without a day are in every period', () => {
  // The user gone doesn't exist, and the report is expected to show such tasks as for everyone.
  const task = { title: 'Call', due: '', pri: 'normal', repeat: '', user: 'gone', done: false, doneAt: '' }
  const company = newCompany({
    tasks: [
      { ...task, id: '1', due: addDays(today(), -1) },
      { ...task, id: '2' },
      { ...task, id: '3', due: '2020-01-01', done: true },
    ] as never,
  })
  openStore(storeWith(company))
  // The days are counted from today, because whether a task is overdue depends on the day the test
  // runs. The finished task of 2020 lies outside the period and must not appear.
  const rows = rowsOf(company, 'taskrep', addDays(today(), -1), today())
  expect(rows.map(([, due, , , who, status]) => [due, who, status])).toEqual([
    ['', 'Everyone', 'Open'],
    [addDays(today(), -1), 'Everyone', 'OVERDUE'],
  ])
})

test('a hidden report is gone everywhere, but can be chosen again; a user sees those of his modules', () => {
  const company = newCompany({ customers: [{ id: 'c', name: 'Amal' }], suppliers: [{ id: 's', name: 'Maker' }] })
  openStore(storeWith(company))
  // The default menu is worked out anew at each call, so keys() follows what was hidden or who
  // signed in since the last one.
  const keys = (menu = reportMenu(company)) => menu.flatMap(({ reports }) => reports.map(({ key }) => key))
  choose(company, { repHide: ['contacts'] })
  // Hidden, the report is gone for hasReport and the menu, while reportsOf still lists it, and
  // from there it can be chosen again.
  expect([
    hasReport(company, 'contacts'),
    keys().includes('contacts'),
    keys(reportsOf(company)).includes('contacts'),
  ]).toEqual([false, false, true])
  choose(company, { repHide: [] })
  // This user may view customers and reports but not suppliers. The contacts report therefore
  // stays in the menu, and the supplier's row is missing from it.
  const clerk = { ...newUser('Sales'), id: 'u', name: 'Sara', perms: { cust: 'view', rep: 'view' } }
  chooseMeta({ login: true, users: [clerk as never] })
  signInAs('u')
  expect(keys()).toEqual(['contacts'])
  expect(rowsOf(company, 'contacts').map(([type]) => type)).toEqual(['Customer'])
  // Signs out again, as the sign-in would otherwise last beyond this test.
  signInAs('')
})
