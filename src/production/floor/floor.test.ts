/*
 * Runs work orders from start to end against a small company and checks quantities, costs and
 * ledgers together: work given to a subcontractor, production entered in one go, the clock of
 * operations and the figures of work centres. A fresh company is built before each test, with the
 * date held still, and the helpers below change it in place. Expected amounts are written as sums
 * so that they can be followed by hand. After the important steps expectAgreed compares the books
 * with the stock and with the unfinished orders.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import * as holding from '../../approvals/holding'
import { balances, ledgerBal } from '../../books/balances'
import { signInAs } from '../../core/access/access'
import { newUser } from '../../core/access/users'
import { type Company, newCompany } from '../../core/company'
import { byId, choose, put } from '../../core/records/records'
import { stockSummary } from '../../core/stock/costing'
import { stockQty } from '../../core/stock/stock'
import { chooseMeta, openStore, storeWith } from '../../core/store'
import type { Doc } from '../../core/trade/documents'
import { suppBalance } from '../../core/trade/parties'
import { convert } from '../../documents/changes/copying'
import { storeDocument } from '../../documents/storing'
import { bomSet } from '../bom/bom'
import * as books from '../entries'
import { wipRows } from '../entries'
import { type LotEntry, woComplete } from '../orders/completing'
import { woIssue } from '../orders/materials'
import { type WorkOrder, woCost, woMake, woRelease, woTime } from '../orders/orders'
import { woCancel, woDelete } from '../orders/undoing'
import { type DailyEntry, lotsIn, prodNeed, prodSave } from './daily'
import { oeeRows } from './oee'
import { floorEv, opState } from './operations'
import { woSub } from './subcontracting'

// The modules for books and approvals must be installed before a test runs, since the tests rely
// on their postings and on documents being held for approval.
for (const module of [books, holding]) module.install()

const DAY = '2027-03-10'
/**
 * Moves the faked time. It stays where it is put until the next call, so minutes between two
 * events are exact.
 */
const clock = (time: string, day = DAY) => vi.setSystemTime(`${day}T${time}`)

const item = (id: string, more: object = {}) => ({ id, name: id, track: true, ...more })
/**
 * One hour of setup and 15 minutes a piece. At 40 an hour, 10 pieces take 60 + 150 = 210 minutes
 * and cost 140.
 */
const saw = { name: 'Saw', wc: 'saw', setup: 60, mins: 15, qc: false }

let company: Company
beforeEach(() => {
  // Only Date is faked; timers and promises go on as usual.
  vi.useFakeTimers({ now: new Date(`${DAY}T12:00`), toFake: ['Date'] })
  company = newCompany({
    items: [item('plank', { openQty: 10, cost: 5 }), item('table')],
    suppliers: [{ id: 'dana', name: 'Dana' }],
    workCenters: [{ id: 'saw', name: 'Saw', costHr: 40, hrsDay: 8, days: 5 }],
    warehouses: ['wh1', 'wh2'].map(id => ({ id, name: id, address: '' })),
    settings: { taxRate: 5 },
  })
  openStore(storeWith(company))
  // With the opening stock this gives 30 planks worth 10 × 5 + 20 × 8 = 210, or 7 each on average.
  // Many expected figures below rest on these numbers.
  const lines = [{ itemId: 'plank', qty: 20, price: 8 }]
  put(company, 'docs', { id: 'bought', type: 'PB', number: '1', date: '2027-03-01', lines })
  // What beforeEach returns is run after the test: a user signed in by one test must not limit the
  // next.
  return () => signInAs('')
})

/**
 * Gives the table a bill of one plank a piece, with the route passed in. Calling it again replaces
 * the earlier bill and route.
 */
const made = (route: object[] = []) =>
  bomSet(company, 'table', { bom: [{ itemId: 'plank', qty: 1 }], route: route as never, lot: 1 })
/**
 * Completes the order unless told otherwise, as final is true. Pass final: false for a part of it.
 */
const lot = (good: number, more: Partial<LotEntry> = {}): LotEntry => ({
  ...{ good, scrap: 0, date: '', batch: '', exp: '', serials: '', final: true },
  ...more,
})
const order = (qty: number) => woMake(company, 'table', qty, DAY).id
const at = (id: string) => byId(company.workOrders, id) as WorkOrder
/**
 * Rounded to four places so that sums of fractions can be compared exactly.
 */
const ledgers = (...ids: string[]) => ids.map(id => Number(ledgerBal(company, id).toFixed(4)))
const worth = () => stockSummary(company).reduce((sum, { value }) => sum + value, 0)
/** The books agree with stock and with what lies in the orders. */
function expectAgreed() {
  // Adds up what still lies in open orders on DAY; this must equal the WIP ledger, just as the
  // value of stock must equal STOCK.
  const wip = wipRows(company, DAY).reduce((sum, { value }) => sum + value, 0)
  const [stock, work] = [ledgerBal(company, 'STOCK'), ledgerBal(company, 'WIP')]
  expect([stock, work]).toEqual([expect.closeTo(worth(), 6), expect.closeTo(wip, 6)])
  // Every posting has two sides, so the balances of all ledgers together come to nothing.
  expect([...balances(company).values()].reduce((sum, value) => sum + value, 0)).toBeCloseTo(0, 6)
}

// Each half of the order uses 5 planks. By average cost that is 5 × 7 = 35; by first in, first out
// the 10 planks issued are the old ones at 5, so each half takes 25.
test.each([
  // 10 planks at 5 and 20 at 8 are there.
  { costMethod: 'avg' as const, first: 5 * 7, second: 5 * 7 },
  { costMethod: 'fifo' as const, first: 5 * 5, second: 5 * 5 },
])(
  'a subcontractor’s price stays on what he made, and is counted once: $costMethod',
  ({ costMethod, first, second }) => {
    choose(company, { costMethod })
    made([saw])
    const id = order(10)
    const po = woSub(company, id, 'dana', 2.5)
    expect(po).toMatchObject({
      type: 'PO',
      partyId: 'dana',
      due: DAY,
      woId: id,
      notes: `For work order ${at(id).number}`,
    })
    // The line carries the whole quantity of the order and the tax rate of the settings.
    expect(po.lines).toMatchObject([
      { desc: `Subcontract work: table (${at(id).number})`, qty: 10, price: 2.5, tax: 5 },
    ])
    // An order to a supplier is no debt yet; that comes with his bill.
    expect(suppBalance(company, 'dana')).toBe(0)

    woIssue(company, id, '')
    expectAgreed()
    // Four good and one lost use up 5 of the 10 planks issued. As final is false, the order stays
    // open for the rest.
    woComplete(company, id, lot(4, { scrap: 1, final: false }))
    expectAgreed()
    // Another price counts from now on.
    expect(woSub(company, id, 'dana', 3).id).not.toBe(po.id)
    // The remaining five are paid at the new price: 5 × 3 = 15, while the first four stay at 4 ×
    // 2.5 = 10.
    woComplete(company, id, lot(5))
    expectAgreed()
    // The hour of setup and 15 minutes for each table cost 40 an hour. What was lost is in the good ones, and isn't paid for.
    expect(at(id).outputs.map(({ mat, conv, sub, unit }) => [mat, conv, sub, unit])).toEqual([
      [first, 90 + 10, 10, (first + 100) / 4],
      [second, 50 + 15, 15, (second + 65) / 5],
    ])
    // Over both lots the unit cost is the materials plus 100 and 65, shared by the 9 good tables.
    expect(woCost(at(id))?.unit).toBeCloseTo((first + second + 165) / 9)
    // Nothing is left in work once the order is complete. The 165 of work taken into the goods
    // stand as a credit in MFG_ABS, with no variance.
    expect(ledgers('WIP', 'MFG_ABS', 'MFG_VAR')).toEqual([0, -165, 0])

    // His bill is the expense that the goods took over.
    const bill = storeDocument(company, convert(company, po, 'PB'))
    expect(bill).not.toHaveProperty('woId')
    // Ten at 2.5 are 25, and 5% tax makes 26.25. The tax is owed to him but isn't part of the
    // purchase expense.
    expect([suppBalance(company, 'dana'), ledgerBal(company, 'PURCH')]).toEqual([26.25, 25])
    expectAgreed()

    // Taken before the refused call, to show that asking for work on a closed order posts nothing.
    const before = ledgers('STOCK', 'WIP', 'MFG_ABS')
    expect(() => woSub(company, id, 'dana', 2)).toThrow('This work order is closed')
    expect(ledgers('STOCK', 'WIP', 'MFG_ABS')).toEqual(before)
    // Deleting the order puts its planks back and takes its goods and postings away. The bill is a
    // document of its own, so the debt to the supplier stays.
    woDelete(company, id)
    expect([worth(), ...ledgers('STOCK', 'WIP', 'MFG_ABS')]).toEqual([210, 210, 0, 0])
    expect(suppBalance(company, 'dana')).toBe(26.25)
  },
)

test('what comes out beside subcontracted goods takes its share of his price, too', () => {
  put(company, 'items', item('dust'))
  // A table leaves 2 dust beside it, and the dust takes 10% of the cost.
  bomSet(company, 'table', {
    ...{ bom: [{ itemId: 'plank', qty: 1 }], route: [], lot: 1 },
    by: [{ itemId: 'dust', qty: 2, share: 10 }],
  })
  const id = order(10)
  woSub(company, id, 'dana', 3)
  woComplete(company, id, lot(10))
  // 10 planks at 7 and 30 for his work come to 100.
  expect(at(id).outputs).toMatchObject([{ mat: 70, conv: 30, sub: 30, unit: expect.closeTo(9) }])
  // Its share is 10 of the 100; the other 90 fall on ten tables, which gives the 9 each above.
  expect(stockSummary(company).find(({ id }) => id === 'dust')?.value).toBeCloseTo(10)
  expectAgreed()
})

test('who gives work away chooses a supplier and a price, and may buy', () => {
  made()
  const id = order(10)
  // Neither an empty supplier nor a price of zero or below is taken, also when the price comes as
  // text.
  for (const [supplier, price] of [
    ['', 5],
    ['dana', 0],
    ['dana', '-1'],
  ] as const)
    expect(() => woSub(company, id, supplier, price)).toThrow('Choose the subcontractor and the price')
  // Each user may edit just the area that his id names, so "stock" can't buy and "purch" can.
  const user = (id: string) => ({ ...newUser('Viewer'), id, name: id, perms: { [id]: 'edit' as const } })
  chooseMeta({ login: true, users: [user('stock'), user('purch')] })
  signInAs('stock')
  expect(() => woSub(company, id, 'dana', 5)).toThrow('You can only view')
  signInAs('purch')
  // The lock date itself is locked, too: work of that very day is refused.
  choose(company, { lockDate: DAY })
  expect(() => woSub(company, id, 'dana', 5)).toThrow('Books are locked')
  // After all the refusals there is still just the one purchase from the setup, and the order
  // knows of no subcontractor.
  expect([company.docs.length, at(id).sub]).toEqual([1, undefined])

  // The work goes on while his order waits for its approval.
  const steps = [{ who: ['role:Accountant'], mode: 'any' as const }]
  const rule = { id: 'purch', name: 'Orders', kind: 'purch' as const, min: 0, disc: 0, esc: 0, steps }
  choose(company, { lockDate: '', apprRules: [rule] })
  // The order to the supplier is stored at once but marked as pending.
  expect(woSub(company, id, 'dana', 5)).toMatchObject({ type: 'PO', appr: 'pending' })
  woComplete(company, id, lot(4, { final: false }))
  // Once that is cancelled, nobody gets anything for the rest.
  const po = company.docs.find(({ id: doc }) => doc === at(id).sub?.poId) as Doc
  // Stored again under the same id, so it replaces the earlier document.
  put(company, 'docs', { ...po, status: 'cancelled' })
  woComplete(company, id, lot(6))
  // The bill has no route, so conv holds nothing but the subcontractor's part: 4 × 5 = 20 for the
  // first lot, none for the second.
  expect(at(id).outputs.map(({ conv, sub }) => [conv, sub])).toEqual([
    [20, 20],
    [0, undefined],
  ])
})

/**
 * Eight good and one lost make an order for 9. The blanks around the note are there to show that
 * it is trimmed.
 */
const entry = (more: Partial<DailyEntry> = {}): DailyEntry => ({
  ...{ itemId: 'table', date: DAY, good: 8, scrap: 1, wh: 'wh1', note: ' Night shift ' },
  ...more,
})

test.each([
  { costMethod: 'avg' as const, mat: 9 * 2 * 1.1 * 7 },
  { costMethod: 'fifo' as const, mat: 10 * 5 + 9.8 * 8 },
])('one entry makes an order, takes its materials and books them: $costMethod', ({ costMethod, mat }) => {
  choose(company, { costMethod })
  bomSet(company, 'table', { bom: [{ itemId: 'plank', qty: 2, scrap: 10 }], route: [saw], lot: 1 })
  expect(prodNeed(company, entry())).toMatchObject([{ item: { id: 'plank' }, qty: expect.closeTo(19.8), there: 30 }])
  const { id, number } = prodSave(company, entry())
  // The work is 60 minutes of setup and 9 × 15 for the pieces, 195 minutes in all, which at 40 an
  // hour is 130. Lost pieces take time as well.
  expect(at(id)).toMatchObject({
    ...{ daily: 1, status: 'done', qty: 9, start: DAY, due: DAY, released: DAY, done: DAY, note: 'Night shift' },
    outputs: [{ good: 8, scrap: 1, mat: expect.closeTo(mat, 2), conv: 130 }],
  })
  expect([stockQty(company, 'plank'), stockQty(company, 'table')]).toEqual([expect.closeTo(10.2), 8])
  // The cost of all nine is borne by the eight good ones.
  expect(lotsIn(company, DAY, DAY)).toMatchObject([{ order: { number }, unit: expect.closeTo((mat + 130) / 8) }])
  expectAgreed()
  expect(ledgers('WIP', 'MFG_ABS', 'MFG_VAR')).toEqual([0, -130, 0])
  // Taking the entry back returns the 19.8 planks at the value they had.
  woDelete(company, id)
  expect([worth(), stockQty(company, 'plank')]).toEqual([210, 30])
  expectAgreed()
})

test('an entry that can’t be made leaves nothing behind', () => {
  made()
  // Stock is now kept by godown, and days up to the 5th are locked.
  choose(company, { features: { ...company.settings.features, wh: true }, lockDate: '2027-03-05' })
  // Dated a day after the entry tried below: stock that leaves later must count against an earlier
  // day as well, or it would go below zero afterwards.
  put(company, 'stockAdj', { id: 'later', itemId: 'plank', date: DAY, qty: -12, wh: 'wh1' })
  const yesterday = { date: '2027-03-09', good: 25, scrap: 0 }
  // Yesterday there were 30, but 12 have gone since.
  expect(prodNeed(company, entry(yesterday))).toMatchObject([{ there: 18, isShort: true }])
  const before = { ...company }
  // One cause for each entry: no quantity, too little stock on the day, too little in the godown,
  // a locked day and a product without a bill.
  const refused: [Partial<DailyEntry>, string][] = [
    [{ good: '' }, 'Enter the good quantity'],
    [yesterday, 'Not enough stock: plank (need 25, have 18)'],
    [{ wh: 'wh2' }, 'Not enough stock: plank (need 9, have 0)'],
    [{ date: '2027-03-05' }, 'Books are locked'],
    [{ itemId: 'plank' }, 'This item has no bill of materials'],
  ]
  for (const [more, text] of refused) expect(() => prodSave(company, entry(more))).toThrow(text)
  // A route with a quality check can't be completed in one go, since nobody has passed the check
  // yet.
  made([{ ...saw, qc: true }])
  expect(() => prodSave(company, entry())).toThrow('A passed quality check is needed')
  // Items and audit are taken from the earlier copy, so they aren't compared; the other parts must
  // be as before.
  expect({ ...company, items: before.items, audit: before.audit }).toEqual(before)
  made()
  // The first number is still free: the refused entries used none up.
  expect(prodSave(company, entry()).number).toBe('WO-2027-0001')
})

test('an operation counts the time in which it ran, and why it stood still', () => {
  // Two operations, of which just the first is run; the second shows that events stay with their
  // own operation.
  made([saw, { ...saw, name: 'Glue', wc: '' }])
  const id = order(50)
  woRelease(company, id)
  // Sets the clock before noting the event, as floorEv is given no time here.
  const note = (time: string, ...event: [ev: Parameters<typeof floorEv>[3], more?: object]) => {
    clock(time)
    return floorEv(company, id, 0, ...event)
  }
  const minutes = () => at(id).ops.map(({ mins, qty }) => [mins, qty])
  expect(() => note('07:59', 'pause')).toThrow('Not possible now (idle)')
  note('08:00', 'start')
  expect(at(id)).toMatchObject({ status: 'progress', started: DAY })
  expect(() => note('08:00', 'start')).toThrow('Not possible now (running)')
  note('09:00', 'pause', { reason: 'Machine breakdown' })
  clock('09:10')
  // Ran from 8 to 9, then stood for ten minutes so far. A pause that is still open counts up to
  // now.
  expect(opState(at(id), 0)).toMatchObject({
    state: 'paused',
    run: 60,
    down: 10,
    last: { reason: 'Machine breakdown' },
  })
  note('09:30', 'resume')
  note('11:00', 'finish', { qty: 50 })
  // The run is 60 minutes before the pause and 90 after it; the 30 between go to the reason given.
  expect(opState(at(id), 0)).toMatchObject({ state: 'done', run: 150, down: 30, downBy: { 'Machine breakdown': 30 } })
  expect(minutes()).toEqual([
    [150, 50],
    [0, 0],
  ])
  // Ten more were booked by hand; half an hour is added when it runs again, and what stopped it ends with it.
  woTime(company, id, [{ mins: 160, qty: 50 }])
  note('12:00', 'start')
  note('12:30', 'pause', { reason: 'Break' })
  note('12:50', 'finish', { qty: 0 })
  // Finishing adds to what is booked: 160 + 30 = 190 minutes, and 50 + 0 pieces.
  expect(minutes()[0]).toEqual([190, 50])
  clock('18:00')
  // Counts events alone: 150 + 30 minutes run and 30 + 20 stopped. The ten booked by hand aren't
  // in it, nor the hours since the finish.
  expect(opState(at(id), 0)).toMatchObject({ run: 180, down: 50 })
  expect(opState(at(id), 1)).toMatchObject({ state: 'idle', run: 0 })
  woCancel(company, id)
  expect(() => note('18:00', 'start')).toThrow('This work order is closed')
})

test('a work centre is as good as its time, its pace and its goods', () => {
  made([{ ...saw, setup: 0, mins: 1 }])
  // Puts a larger stock in place of the first, so that planks for 100 tables are there.
  put(company, 'items', item('plank', { openQty: 1000, cost: 5 }))
  const id = order(100)
  const note = (day: string, time: string, ...event: [ev: Parameters<typeof floorEv>[3], more?: object]) => {
    clock(time, day)
    return floorEv(company, id, 0, ...event)
  }
  // The night before midnight and after it.
  note('2027-03-09', '23:00', 'start')
  note(DAY, '01:00', 'pause', { reason: 'No operator' })
  note(DAY, '01:30', 'finish', { qty: 100 })
  woComplete(company, id, lot(95, { scrap: 5 }))
  const row = (from: string, to = from) => oeeRows(company, from, to)[0]
  // It ran from 23:00 to 01:00 and stood for 30 minutes. At one minute a piece, 100 pieces should
  // take 100.
  expect(row('2027-03-09', DAY)).toMatchObject({ wc: 'saw', run: 120, down: 30, std: 100, good: 95, scrap: 5 })
  // A is 120 of 150 minutes, P is 100 of 120, Q is 95 of 100, and oee is their product: 63.3%.
  const share = ({ A, P, Q, oee }: NonNullable<ReturnType<typeof row>>) =>
    [A, P, Q, oee].map(part => Math.round(part * 1000) / 10)
  expect(share(row('2027-03-09', DAY) as never)).toEqual([80, 83.3, 95, 63.3])
  // A run over midnight is split between its days, one hour each. A centre without events in the
  // period has no row.
  expect([row('2027-03-09')?.run, row(DAY)?.run, row('2027-03-11')]).toEqual([60, 60, undefined])

  // Nobody finished this one: it counts to the end of the period, or of the day on which its order was closed.
  const left = order(5)
  clock('20:00', '2027-03-20')
  floorEv(company, left, 0, 'start')
  clock('12:00', '2027-03-25')
  // From 20:00 to midnight: a period that ends earlier cuts the run off there.
  expect(row('2027-03-20')?.run).toBe(240)
  // Four hours on the 20th, four full days and twelve hours on the 25th. The period goes on to the
  // 31st, but time that is still to come doesn't count.
  expect(row('2027-03-20', '2027-03-31')?.run).toBe(240 + 4 * 1440 + 720)
  woCancel(company, left, '2027-03-21')
  // The order closed on the 21st, so that day counts to its end and nothing after it.
  expect(row('2027-03-20', '2027-03-31')?.run).toBe(240 + 1440)
})
