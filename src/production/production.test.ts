/*
 * Checks that production, stock and the books stay in step through issuing, finishing, stopping
 * and deleting work orders. One test runs hundreds of random steps under both cost methods and
 * compares the totals after each. The others follow single cases with amounts that can be worked
 * out by hand, and check that refused changes leave things as they were. Each test starts from the
 * same company, and the helpers for buying, selling and ordering act on whatever it holds at that
 * moment.
 */
import { beforeEach, expect, test } from 'vitest'
import { balances, ledgerBal } from '../books/balances'
import { type Company, newCompany } from '../core/company'
import { binRecord } from '../core/kinds/recordbin'
import { byId, choose, put } from '../core/records/records'
import { chance } from '../core/sample/chance'
import { avgCost, stockSummary } from '../core/stock/costing'
import { batchList, stockQty } from '../core/stock/stock'
import { openStore, storeWith } from '../core/store'
import { addDays, today } from '../core/values/dates'
import { changeEntry, deleteEntry } from '../inventory/entries'
import { storeItem } from '../inventory/items/items'
import { bomExplode, bomSet, lowLevel, type Recipe, stdCost } from './bom/bom'
import * as books from './entries'
import { wipRows } from './entries'
import { prodSave } from './floor/daily'
import { woSub } from './floor/subcontracting'
import { type LotEntry, woComplete } from './orders/completing'
import { woIssue } from './orders/materials'
import { type WorkOrder, woCost, woMake, woQc, woTime } from './orders/orders'
import { woCancel, woDelete } from './orders/undoing'
import { woExplode } from './planning/mrp'

// Runs once as the module loads, ahead of all tests; only the company is renewed between them.
books.install()

const item = (id: string, more: object = {}) => ({ id, name: id, track: true, cost: 10, ...more })
const part = (itemId: string, qty: number, scrap = 0) => ({ itemId, qty, scrap })
/**
 * At 40 an hour, the setup of 60 minutes costs 40 and each piece of 15 minutes costs 10. Most
 * amounts for labor below follow from this.
 */
const saw = { name: 'Saw', wc: 'saw', setup: 60, mins: 15, qc: false }
const recipe = (bom: Recipe['bom'], more: Partial<Recipe> = {}): Recipe => ({ bom, route: [], lot: 1, ...more })
const day = (n: number) => addDays(today(), n)

let company: Company
// The stock is worth 10100 at the start: 1000 planks at 10 and 1000 nails at 0.10. Glue and the
// kit are not tracked and add nothing.
beforeEach(() => {
  company = newCompany({
    items: [
      item('plank', { openQty: 1000 }),
      item('nail', { openQty: 1000, cost: 0.1 }),
      item('glue', { track: false, cost: 2 }),
      item('kit', { track: false, kit: [part('nail', 8), part('glue', 0.5)] }),
      item('leg'),
      item('table'),
      item('dust'),
    ],
    suppliers: [{ id: 'dana', name: 'Dana' }],
    workCenters: [{ id: 'saw', name: 'Saw', costHr: 40, hrsDay: 8, days: 5 }],
    warehouses: ['wh1', 'wh2'].map(id => ({ id, name: id, address: '' })),
  })
  openStore(storeWith(company))
})

const lot = (good: number, more: Partial<LotEntry> = {}): LotEntry => ({
  ...{ good, scrap: 0, date: '', batch: '', exp: '', serials: '', final: true },
  ...more,
})
const order = (itemId: string, qty: number) => woMake(company, itemId, qty, today()).id
/**
 * Looks the order up anew each time, so that a test sees it as the last step left it.
 */
const at = (id: string) => byId(company.workOrders, id) as WorkOrder
const buy = (itemId: string, qty: number, price: number, date = today()) =>
  put(company, 'docs', { id: `b${company.docs.length}`, type: 'PB', number: '', date, lines: [{ itemId, qty, price }] })
const sell = (itemId: string, qty: number, date = today(), batch = '') =>
  put(company, 'docs', {
    id: `s${company.docs.length}`,
    type: 'TI',
    number: '',
    date,
    lines: [{ itemId, qty, price: 1, batch }],
  })
const worth = () => stockSummary(company).reduce((sum, { value }) => sum + value, 0)
/**
 * Rounds to four decimals, so that sums of fractions can be compared exactly.
 */
const ledgers = (...ids: string[]) => ids.map(id => Math.round(ledgerBal(company, id) * 1e4) / 1e4)

test.each(['avg', 'fifo'] as const)('stock, work in progress and the books agree after every step: %s', costMethod => {
  choose(company, { costMethod })
  bomSet(company, 'leg', recipe([part('plank', 1, 5)], { by: [{ itemId: 'dust', qty: 0.3, share: 7 }] }))
  const by = [
    { itemId: 'dust', qty: 0.7, share: 3.3 },
    { itemId: 'plank', qty: 0.11, share: 0 },
  ]
  bomSet(company, 'table', recipe([part('leg', 4), part('plank', 2), part('kit', 1, 10)], { route: [saw], by }))
  const draw = chance()
  const pick = <Value>(values: readonly Value[]) => values[draw(0, values.length - 1)] as Value
  // Gives undefined when no order is open. The step is then refused, which the loop expects.
  const open = () => pick(company.workOrders.filter(({ status }) => /released|progress|planned/.test(status)))?.id
  const steps: Record<string, () => unknown> = {
    buy: () => buy(pick(['plank', 'nail', 'glue', 'leg']), draw(20, 90), draw(100, 2000) / 100, day(-draw(0, 3))),
    sell: () => sell(pick(['table', 'leg', 'plank', 'dust']), draw(1, 5)),
    order: () => order(pick(['leg', 'table', 'leg']), draw(1, 30)),
    issue: () => woIssue(company, open(), day(-draw(0, 3))),
    time: () => woTime(company, open(), [{ mins: draw(0, 300), qty: 1 }]),
    part: () =>
      woComplete(company, open(), lot(draw(1, 9), { scrap: draw(0, 2), final: false, date: day(-draw(0, 3)) })),
    last: () => woComplete(company, open(), lot(draw(1, 9), { date: day(-draw(0, 3)) })),
    away: () => woSub(company, open(), 'dana', draw(1, 900) / 100),
    daily: () =>
      prodSave(company, {
        ...{ itemId: pick(['leg', 'table']), good: draw(1, 9), scrap: draw(0, 1) },
        ...{ date: day(-draw(0, 2)), wh: '', note: '' },
      }),
    cancel: () => woCancel(company, open()),
    // Deletes in only one of four cases, so that orders live long enough for other steps to reach
    // them.
    drop: () => draw(0, 3) || woDelete(company, pick(company.workOrders)?.id),
  }
  let done = 0
  for (let i = 0; i < 400; i++) {
    const name = pick(Object.keys(steps))
    try {
      steps[name]?.()
      done++
    } catch (error) {
      // Only these refusals are expected; another error fails the test. The checks below run after
      // a refusal as well, so a step that stopped halfway would be noticed.
      expect(String(error)).toMatch(/Not enough stock|no longer there|is gone|left of batch|can’t be finished before/)
    }
    const told = `step ${i}, ${name}`
    const all = balances(company)
    expect(all.get('STOCK') ?? 0, told).toBeCloseTo(worth(), 5)
    const rows = wipRows(company, today())
    expect(all.get('WIP') ?? 0, told).toBeCloseTo(
      rows.reduce((sum, { value }) => sum + value, 0),
      5,
    )
    // An order that has not begun, or is closed, may hold no value in progress.
    for (const { order } of rows) expect(order?.status, told).toBe('progress')
    for (const { itemId, cost } of company.stockAdj)
      expect(Number(cost ?? 0), `${told} ${itemId}`).toBeGreaterThan(-1e-9)
  }
  // Without this, a run in which nearly every step was refused would pass and show little.
  expect(done).toBeGreaterThan(250)
})

test.each([
  // 10 planks at 5 and 10 at 8 are there. An order takes 10 and lots of 4, 3 and 2 are made of them, with one lost.
  { costMethod: 'avg' as const, unit: 6.5 },
  { costMethod: 'fifo' as const, unit: 5 },
])('lots share what was issued, at what it was issued at: $costMethod', ({ costMethod, unit }) => {
  choose(company, { costMethod })
  put(company, 'items', item('plank', { openQty: 10, cost: 5 }))
  buy('plank', 10, 8)
  bomSet(company, 'table', recipe([part('plank', 1)], { route: [saw] }))
  const id = order('table', 10)
  woIssue(company, id, '')
  // The planks are worth 50 + 80 = 130 and the nails 100. Issuing moves ten units of cost out of
  // stock: 65 by average, 50 by FIFO.
  expect(ledgers('STOCK', 'WIP')).toEqual([130 + 100 - 10 * unit, 10 * unit])
  woComplete(company, id, lot(4, { final: false }))
  woComplete(company, id, lot(3, { final: false }))
  expect(wipRows(company, today()).map(({ value }) => value)).toEqual([3 * unit])
  // The last lot takes the three planks that are left, though only two tables are good. The two
  // bear the cost of the lost one: (3 × 6.5 + 30) / 2 = 24.75 by average.
  woComplete(company, id, lot(2, { scrap: 1 }))
  // The hour of setup falls on the first lot. Ten tables take 15 minutes each, at 40 an hour.
  expect(at(id).outputs.map(({ mat, conv, unit }) => [mat, conv, unit])).toEqual([
    [4 * unit, 80, unit + 20],
    [3 * unit, 30, unit + 10],
    [3 * unit, 30, (3 * unit + 30) / 2],
  ])
  expect(woCost(at(id))).toEqual({ mat: 10 * unit, conv: 140, unit: (10 * unit + 140) / 9 })
  expect(avgCost(company, 'table')).toBeCloseTo((10 * unit + 140) / 9)
  // Stock holds the former 230 plus 140 of labor. The same 140 stands against it as absorbed cost,
  // and nothing is left over as variance.
  expect(ledgers('STOCK', 'WIP', 'MFG_ABS', 'MFG_VAR')).toEqual([230 + 140, 0, -140, 0])
})

test('what is bought without stock goes back from its expense, free goods cost nothing, and less time than planned is variance', () => {
  put(company, 'items', item('waste', { cost: 0 }))
  bomSet(company, 'leg', recipe([part('glue', 3), part('kit', 2)]))
  const glued = order('leg', 10)
  woComplete(company, glued, lot(10))
  // Glue costs 2: 3 for each leg and a half in each of two kits. 16 nails cost 1.60.
  expect(ledgers('PURCH', 'STOCK', 'WIP')).toEqual([-80, 10100 - 16 + 96, 0])
  expect(woCost(at(glued))?.unit).toBeCloseTo(9.6)

  bomSet(company, 'table', recipe([part('waste', 1)], { route: [saw] }))
  const free = order('table', 2)
  const stock = ledgerBal(company, 'STOCK')
  put(company, 'stockAdj', { id: 'found', itemId: 'waste', date: today(), qty: 9 })
  woComplete(company, free, lot(1, { final: false }))
  woTime(company, free, [{ mins: 15, qty: 2 }])
  // The two tables took 10 of labor by the time booked, but the first lot already bears 50. The
  // last lot corrects this with -40, which goes to variance, since a unit cost may not fall below
  // zero.
  woComplete(company, free, lot(1))
  // 75 minutes were counted at first, and 15 booked in the end.
  expect(at(free).outputs.map(({ conv, unit }) => [conv, unit])).toEqual([
    [50, 50],
    [-40, 0],
  ])
  expect(ledgerBal(company, 'STOCK') - stock).toBeCloseTo(50)
  expect(ledgers('MFG_ABS', 'MFG_VAR', 'WIP')).toEqual([-10, -40, 0])
  put(company, 'items', item('table', { cost: 99 }))
  // Two tables are worth 50 together, so each costs 25, whatever cost the item itself names.
  expect(avgCost(company, 'table')).toBe(25)
})

test('an order that is stopped gives back what no lot used, into its batch and at its cost', () => {
  choose(company, { features: { ...company.settings.features, batch: true }, costMethod: 'fifo' })
  const come = (id: string, qty: number, cost: number, exp: string) =>
    put(company, 'stockAdj', { id, itemId: 'plank', date: day(-9), qty, cost, batch: id, exp })
  put(company, 'items', item('plank'))
  // This batch is entered first but expires last. Cost follows the order of entry and batches
  // follow the expiry, so the two rules give different answers here.
  come('late', 10, 8, '2099-01-01')
  come('soon', 3, 5, '2098-01-01')
  bomSet(company, 'leg', recipe([part('plank', 1)]))
  const id = order('leg', 5)
  woIssue(company, id, '')
  const batches = () => batchList(company, 'plank').map(({ batch, qty }) => `${batch} ${qty}`)
  // Five planks were issued: all 3 that expire sooner and 2 of the others.
  expect(batches()).toEqual(['late 8'])
  woComplete(company, id, lot(2, { final: false }))
  woCancel(company, id)
  // The two legs used two planks of the batch that expires sooner. Three come back: 1 to that
  // batch and 2 to the other.
  expect(batches()).toEqual(['soon 1', 'late 10'])
  expect(at(id)).toMatchObject({ status: 'cancelled', done: today() })
  // FIFO took the five planks from those that came first.
  expect(ledgers('WIP', 'MFG_VAR', 'STOCK')).toEqual([0, 0, 100 + 95])
  expect(() => woComplete(company, id, lot(1))).toThrow('This work order is closed')
})

test('an order goes away with all that it moved, while its days are open and its goods there', () => {
  const before = balances(company)
  bomSet(company, 'leg', recipe([part('plank', 1)]))
  const id = order('leg', 5)
  woComplete(company, id, lot(5, { date: day(-1) }))
  sell('leg', 1)
  // Five legs were made and one is sold, so taking back the five would leave stock short. Once the
  // invoice is cancelled, this reason is gone.
  expect(() => woDelete(company, id)).toThrow(/is gone: leg has 4 left/)
  put(company, 'docs', { ...(company.docs[0] as (typeof company.docs)[0]), status: 'cancelled' })
  const [entry] = company.stockAdj
  for (const change of [
    () => deleteEntry(company, entry?.id ?? ''),
    () => changeEntry(company, entry?.id ?? '', { qty: 1 }),
  ])
    expect(change).toThrow(/This belongs to WO-.*: change it there/)
  // The lock covers its own day. The legs were made on it, so deleting has to wait until the lock
  // is lifted.
  choose(company, { lockDate: day(-1) })
  expect(() => woDelete(company, id)).toThrow('Books are locked')
  choose(company, { lockDate: '' })
  woDelete(company, id)
  // Comparing all balances with those from before shows that no entry of the order, or of the
  // cancelled invoice, stays behind.
  expect([company.workOrders, company.stockAdj, balances(company)]).toEqual([[], [], before])
})

test('an order that was begun before a lock goes on after it', () => {
  bomSet(company, 'leg', recipe([part('plank', 1)]))
  const id = order('leg', 5)
  woIssue(company, id, day(-3))
  choose(company, { lockDate: day(-1) })
  // Only the day of the new lot counts. The issue lies before the lock and stays untouched, so
  // finishing today works, and the order keeps its first day as its start.
  expect(() => woComplete(company, id, lot(5, { date: day(-1) }))).toThrow('Books are locked')
  woComplete(company, id, lot(2, { final: false }))
  woComplete(company, id, lot(3))
  expect(at(id)).toMatchObject({ status: 'done', started: day(-3), done: today() })
})

test('goods aren’t finished before their materials were issued, and what was made over the plan takes its own', () => {
  bomSet(company, 'leg', recipe([part('plank', 1)]))
  const id = order('leg', 5)
  woIssue(company, id, '')
  expect(() => woComplete(company, id, lot(5, { date: day(-1) }))).toThrow(
    /were issued on .*: it can’t be finished before/,
  )
  woComplete(company, id, lot(5))
  expect(stockQty(company, 'plank')).toBe(995)

  const more = order('leg', 10)
  woComplete(company, more, lot(4, { final: false }))
  // Four and eight make 12 pieces for a plan of 10, scrap included. The last lot takes 8 planks,
  // two beyond the plan: 995 - 12 = 983, at 40 and 80.
  woComplete(company, more, lot(6, { scrap: 2, date: day(-1) }))
  expect([stockQty(company, 'plank'), at(more).outputs.map(({ mat }) => mat)]).toEqual([983, [40, 80]])

  // Nor does an order end before something moved for it.
  const later = order('leg', 5)
  woIssue(company, later, day(5))
  woCancel(company, later)
  // The order ends today although its last lot is dated yesterday, because its first lot moved
  // goods today. The stopped one ends on day 5, when its materials were issued, and on day 4
  // nothing of it is in progress yet.
  expect([at(more).done, at(later).done, wipRows(company, day(4))]).toEqual([today(), day(5), []])
})

test('materials are there on their day and now, in the godown of the order, or nothing is taken', () => {
  choose(company, { features: { ...company.settings.features, wh: true } })
  bomSet(company, 'leg', recipe([part('plank', 1, 10), part('nail', 1)]))
  put(company, 'items', item('plank', { openQty: 10 }))
  // Five legs take 5.5 planks with 10% scrap. Yesterday 10 were there, but 4 are now, so dating
  // the lot back doesn't help.
  const id = order('leg', 5)
  sell('plank', 6)
  for (const date of [day(-1), ''])
    expect(() => woComplete(company, id, lot(5, { date }))).toThrow('Not enough stock: plank (need 5.5, have 4)')
  // Fifty planks in the other godown change nothing for this order, which still finds 4.
  put(company, 'stockAdj', { id: 'other', itemId: 'plank', date: day(-9), qty: 50, wh: 'wh2' })
  expect(() => woIssue(company, id, '')).toThrow('have 4')
  // The nails would have been enough, yet none were taken: a shortage of one material stops the
  // whole issue.
  expect([at(id).status, stockQty(company, 'nail')]).toEqual(['planned', 1000])
  // Only as much as was made needs.
  woComplete(company, id, lot(2, { scrap: 1 }))
  // Two good legs and one scrapped take 3 × 1.1 = 3.3 of the 4 planks.
  expect(stockQty(company, 'plank', '', 'wh1')).toBeCloseTo(0.7)
  expect(stockQty(company, 'nail')).toBe(997)
})

test('what can’t be finished is refused, and changes nothing', () => {
  bomSet(company, 'leg', recipe([part('plank', 1)], { route: [{ ...saw, qc: true }] }))
  const id = order('leg', 2)
  // Keeps the lists that the company holds now, so that one replaced by a refused call shows up in
  // the comparison.
  const before = { ...company }
  const refused: [() => unknown, string][] = [
    [() => woMake(company, 'plank', 1, ''), 'This item has no bill of materials'],
    [() => woMake(company, 'leg', 0, ''), 'Quantity must be above zero'],
    [() => woComplete(company, id, lot(0)), 'Enter the good quantity made'],
    [() => woComplete(company, id, lot(2)), 'A passed quality check is needed'],
    [() => woQc(company, id, false, ' '), 'Write what failed'],
    [() => binRecord(company, 'items', 'leg'), 'leg is needed for WO-'],
    [() => binRecord(company, 'items', 'plank'), 'leg is made of it. Change its bill of materials first.'],
    [() => binRecord(company, 'workCenters', 'saw'), 'Used in a routing'],
  ]
  for (const [change, text] of refused) expect(change).toThrow(text)
  expect(company).toEqual(before)
  woQc(company, id, true, '')
  // Commas and semicolons both separate serial numbers, so three are given here for two legs.
  expect(() => woComplete(company, id, lot(2, { serials: 'a, b; c' }))).toThrow('Give one serial number per unit (2)')
  // The latest check counts: a failure after a pass blocks the order again.
  woQc(company, id, false, 'Too short')
  expect(() => woComplete(company, id, lot(2))).toThrow('A passed quality check is needed')
})

test('parts of parts are ordered once, less what is there', () => {
  bomSet(company, 'leg', recipe([part('plank', 1)]))
  bomSet(company, 'table', recipe([part('leg', 4, 5)]))
  put(company, 'stockAdj', { id: 'legs', itemId: 'leg', date: today(), qty: 2 })
  const id = order('table', 10)
  // Ten tables take 40 legs, or 42 with 5% scrap. Two are there, so 40 are ordered.
  expect(woExplode(company, id).map(({ number, qty, parent }) => [number.slice(-4), qty, parent])).toEqual([
    ['0002', 40, id],
  ])
  expect(woExplode(company, id)).toEqual([])
  const [, legs] = company.workOrders
  woComplete(company, legs?.id ?? '', lot(30, { final: false }))
  // Thirty finished, ten still to come and the first two again make 42, so a partly finished order
  // doesn't lead to a second one.
  expect(woExplode(company, id)).toEqual([])
})

test('a bill of materials says what all levels take and cost, and leads nowhere back', () => {
  // The part without an item and the one with no quantity are dropped: neither appears in the
  // levels or the cost below.
  bomSet(company, 'leg', recipe([part('plank', 3), part('', 5), part('nail', 0)], { route: [saw], lot: 4 }))
  bomSet(company, 'table', recipe([part('leg', 2, 10), part('kit', 1), part('plank', 1)]))
  // Five tables take 5 × 2 × 1.1 = 11 legs, and these take 33 planks. The kit has no line of its
  // own: its nails and glue stand on its level, 40 and 2.5.
  expect(bomExplode(company, 'table', 5).map(({ item, lvl, qty }) => [item.id, lvl, Number(qty.toFixed(9))])).toEqual([
    ['leg', 1, 11],
    ['plank', 2, 33],
    ['nail', 1, 40],
    ['glue', 1, 2.5],
    ['plank', 1, 5],
  ])
  // The setup is spread over a batch of 4, which gives 15 minutes per leg. With 15 more for the
  // piece, that is half an hour, or 20.
  expect(stdCost(company, 'leg')).toEqual({ mat: 30, conv: 20, unit: 50 })
  expect(stdCost(company, 'table').unit).toBeCloseTo(2.2 * 50 + 0.8 + 1 + 10)
  // Planks go into tables directly and through legs. The deepest place counts, so they are planned
  // after both.
  expect(['table', 'leg', 'plank'].map(id => lowLevel(company).get(id))).toEqual([0, 1, 2])
  const leg = byId(company.items, 'leg') as (typeof company.items)[0]
  const kit = byId(company.items, 'kit') as (typeof company.items)[0]
  const refused: [() => unknown, string][] = [
    [() => bomSet(company, 'leg', recipe([part('leg', 1)])), 'An item cannot be its own component'],
    [() => bomSet(company, 'leg', recipe([part('table', 1)])), 'Loop in bills of materials: leg → table → leg'],
    [() => storeItem(company, leg, { bom: [part('table', 1)] }), 'Loop in bills of materials: leg → table → leg'],
    [() => storeItem(company, kit, { kit: [part('table', 1)] }), 'Loop in bills of materials: kit → table → kit'],
  ]
  for (const [change, text] of refused) expect(change).toThrow(text)
})
