/*
 * Follows bills of materials from saving to the books: what by-products cost, how versions are
 * kept, how changes wait for approval and what happens when something they need is deleted. Before
 * each test a new company is opened with a few items and one work centre, and Ann is signed in.
 * The tests share that company and the signed-in user through module state, so whoever signs in as
 * Bob stays Bob until the next signInAs. Results are read from the items, the stock, the ledger
 * and the logs.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { balances, ledgerBal } from '../../books/balances'
import { signInAs } from '../../core/access/access'
import { newUser } from '../../core/access/users'
import { type Company, newCompany } from '../../core/company'
import { binRecord, restoreRecord } from '../../core/kinds/recordbin'
import { normalize } from '../../core/normalize'
import { byId, choose, put } from '../../core/records/records'
import { avgCost, stockSummary } from '../../core/stock/costing'
import type { Item } from '../../core/stock/items'
import { stockQty } from '../../core/stock/stock'
import { chooseMeta, openStore, storeWith } from '../../core/store'
import { today } from '../../core/values/dates'
import { importList, listIn } from '../../imports/importing'
import { storeItem } from '../../inventory/items/items'
import { varMake } from '../../inventory/items/variants'
import * as books from '../entries'
import { woComplete } from '../orders/completing'
import { type WorkOrder, woCost, woMake } from '../orders/orders'
import { woCancel, woDelete } from '../orders/undoing'
import { bomSet, type Recipe } from './bom'
import * as changes from './changes'
import { ecoApprove, ecoReject } from './changes'
import { bomRestore } from './versions'

books.install()
changes.install()

/**
 * The id is also the name and the code, so messages can be compared with plain ids. What is given
 * in the second argument overrides the defaults.
 */
const item = (id: string, more: object = {}) => ({ id, name: id, code: id, track: true, cost: 10, ...more })
/**
 * Serves as input and as expectation: toMatchObject overlooks the scrap of 0 that bomSet adds to
 * each part.
 */
const parts = (...ids: string[]) => ids.map(itemId => ({ itemId, qty: 1 }))
const of = (bom: Recipe['bom'], more: Partial<Recipe> = {}): Recipe => ({ bom, route: [], ...more })
const saw = { name: 'Saw', wc: 'saw', setup: 0, mins: 15, qc: false }

let company: Company
beforeEach(() => {
  // Wood alone has stock: 500 at 50 are the 25,000 that worth has to find again later, however
  // much of it was turned into something else.
  const items = [
    item('wood', { openQty: 500, cost: 50 }),
    item('steel'),
    ...['pallet', 'frame', 'dust'].map(id => item(id)),
  ]
  company = newCompany({ items, workCenters: [{ id: 'saw', name: 'Saw', costHr: 40, hrsDay: 8, days: 5 }] })
  openStore(storeWith(company))
  // Two users, because a change has to be approved by somebody other than the one who raised it.
  // They must exist before Ann signs in.
  chooseMeta({
    login: true,
    users: ['Ann', 'Bob'].map(name => ({ ...newUser('Admin'), id: name.toLowerCase(), name })),
  })
  signInAs('ann')
})
afterEach(() => signInAs(''))

/**
 * Looks the item up anew on each call, so that an expectation sees what was stored last and not an
 * earlier object.
 */
const at = (id: string) => byId(company.items, id) as Item
const madeOf = (id: string) => at(id).bom?.map(({ itemId }) => itemId)
const lot = (good: number, final = true) => ({
  ...{ good, scrap: 0, date: '', batch: '', exp: '', serials: '', final },
})
/** What the books and the stock say of it, which has to be the same. */
function worth() {
  // Adds up the stock and demands the same amount on the ledger. It answers the stock value and
  // what is still in work in progress, rounded to a millionth so that toEqual doesn't trip over
  // floating point.
  const value = stockSummary(company).reduce((sum, { value }) => sum + value, 0)
  expect(ledgerBal(company, 'STOCK')).toBeCloseTo(value, 6)
  return [value, ledgerBal(company, 'WIP')].map(amount => Math.round(amount * 1e6) / 1e6)
}

// Both cost methods must give the same figures here, as the wood has a single cost.
test.each(['avg', 'fifo'] as const)('by-products take over their share of the cost: %s', costMethod => {
  choose(company, { costMethod })
  const before = balances(company)
  const by = [{ itemId: 'dust', qty: 0.5, share: 5 }]
  bomSet(company, 'pallet', of(parts('wood'), { by }))
  const { id } = woMake(company, 'pallet', 120, today())
  // Later changes don't touch the order.
  bomSet(company, 'pallet', of(parts('wood'), { by: [{ itemId: 'steel', qty: 1, share: 95 }] }))
  // The 95 that was asked for is cut to 90, the most that one by-product can take.
  expect(at('pallet')).toMatchObject({ byProducts: [{ share: 90 }] })
  woComplete(company, id, lot(100, false))
  const order = () => byId(company.workOrders, id) as WorkOrder
  // 100 pallets use wood for 5,000. The dust takes 5 % of it, 250 for 50 pieces or 5 each, and the
  // pallets keep 4,750, which is 47.5 each. Had the order followed the later recipe, steel would
  // stand here.
  expect(order().outputs[0]).toMatchObject({
    ...{ mat: 5000, conv: 0, unit: 47.5 },
    by: [{ itemId: 'dust', qty: 50, value: 250 }],
  })
  expect([avgCost(company, 'pallet'), avgCost(company, 'dust'), stockQty(company, 'dust')]).toEqual([47.5, 5, 50])
  // 400 wood for 20,000, pallets for 4,750 and dust for 250 make 25,000 again, with nothing left
  // in progress.
  expect(worth()).toEqual([25000, 0])
  woComplete(company, id, lot(20))
  expect(woCost(order())?.unit).toBeCloseTo(47.5)
  expect(worth()).toEqual([25000, 0])

  // What came out beside it goes back, too, as long as it is there.
  put(company, 'stockAdj', { id: 'lost', itemId: 'dust', date: today(), qty: -1 })
  // Both lots together brought 60 dust. With one written off, 59 are left, too few to take back
  // what the order put in.
  expect(() => woDelete(company, id)).toThrow('dust has 59 left')
  // The same id replaces the adjustment, so all 60 are there again and the order can be deleted.
  put(company, 'stockAdj', { id: 'lost', itemId: 'dust', date: today(), qty: 0 })
  woDelete(company, id)
  expect([stockQty(company, 'dust'), stockQty(company, 'wood')]).toEqual([0, 500])
  expect(balances(company)).toEqual(before)
})

test('an order that is cancelled keeps the by-products of its finished lots', () => {
  bomSet(company, 'pallet', of(parts('wood')))
  const { id } = woMake(company, 'pallet', 10, today())
  // The order was made before its item had any.
  const by = [
    { itemId: 'dust', qty: 2, share: 0 },
    { itemId: 'steel', qty: 1, share: 10 },
  ]
  // The order has no by-products of its own, and the lot below still brings those that the item
  // has by then. An order that was made with some keeps its own, as the test above shows.
  bomSet(company, 'pallet', of(parts('wood'), { by }))
  woComplete(company, id, lot(4, false))
  woCancel(company, id)
  const rows = ['wood', 'pallet', 'dust', 'steel'].map(id => [stockQty(company, id), avgCost(company, id)])
  // Four pallets use wood for 200. Steel takes 10 % of that, 20 for 4 pieces or 5 each; the
  // pallets keep 180, or 45 each. Dust comes in at no value, 2 for each pallet. The six pallets
  // that were never made leave no trace.
  expect(rows).toEqual([
    [496, 50],
    [4, 45],
    [8, 0],
    [4, 5],
  ])
  expect(worth()).toEqual([25000, 0])
  // Each share of 60 would pass on its own, so the second case fails by the sum.
  const refused: [Recipe['by'], string][] = [
    [[{ itemId: 'pallet', qty: 1, share: 0 }], 'An item cannot be its own by-product'],
    [by.map(each => ({ ...each, share: 60 })), 'By-products can’t take 120% of the cost'],
  ]
  for (const [by, text] of refused) expect(() => bomSet(company, 'pallet', of(parts('wood'), { by }))).toThrow(text)
})

test('versions tell who changed what and when, and come back', () => {
  bomSet(company, 'pallet', of(parts('wood'), { note: 'First' }))
  // The first recipe replaces nothing, so there is no history yet.
  expect(at('pallet').bomHist).toBeUndefined()
  // Another lot size with the same parts starts no new version: it changes version 1 in place, and
  // so does its note.
  bomSet(company, 'pallet', of(parts('wood'), { lot: 5, note: 'Five at once' }))
  expect(at('pallet')).toMatchObject({ bomNote: 'Five at once', lot: 5 })
  bomSet(company, 'pallet', of(parts('wood', 'steel'), { note: 'Stronger' }))
  signInAs('bob')
  // The dialog of items is another way to the same.
  storeItem(company, at('pallet'), { bom: parts('steel') })
  // A history entry names the user who replaced the version, not the one who wrote it: version 2
  // is Ann's, yet it carries Bob's name. Its note is the one it had while it was in use.
  expect(at('pallet')).toMatchObject({
    ...{ bomV: 3, bomNote: '' },
    bomHist: [
      { v: 1, until: today(), bom: parts('wood'), lot: 5, note: 'Five at once', user: 'Ann' },
      { v: 2, until: today(), bom: parts('wood', 'steel'), note: 'Stronger', user: 'Bob' },
    ],
  })
  expect(woMake(company, 'pallet', 1, today()).bomV).toBe(3)
  // Going back doesn't rewind the number. The old recipe becomes version 4, and version 3 joins
  // the history.
  bomRestore(company, 'pallet', 1)
  expect(at('pallet')).toMatchObject({ bomV: 4, bomNote: 'Back to v1', bom: parts('wood') })
  expect(at('pallet').bomHist).toHaveLength(3)
  expect(
    company.audit.filter(({ action }) => action === 'BOM version').map(({ user, detail }) => [user, detail]),
  ).toEqual([
    ['Ann', 'pallet v2 · Stronger'],
    ['Bob', 'pallet v3'],
    ['Bob', 'pallet v4 · Back to v1'],
  ])
  // A variant begins with a past of its own.
  varMake(company, 'pallet', { name: 'Size', values: 'XL' }, { name: '', values: '' })
  const variant = company.items.at(-1)
  expect(variant).toMatchObject({ variantOf: 'pallet', bom: parts('wood') })
  for (const field of ['bomV', 'bomHist', 'bomNote']) expect(variant).not.toHaveProperty(field)
})

test('a change waits for somebody else, whichever way it comes', async () => {
  choose(company, { ecoOn: true })
  // A first bill of materials doesn't wait, even with approval switched on, and neither does the
  // change of lot and note that follows.
  bomSet(company, 'pallet', of(parts('wood')))
  expect(at('pallet').bomPending).toBeUndefined()
  bomSet(company, 'pallet', of(parts('wood'), { lot: 5, note: 'Only five' }))
  expect(at('pallet')).toMatchObject({ lot: 5, bomNote: 'Only five' })

  const by = [{ itemId: 'dust', qty: 1, share: 1 }]
  // Functions, so that each change is tried in turn on the item as the one before left it. The
  // last one takes the components away altogether, which has to wait as well.
  const doors: (() => string | undefined)[] = [
    () => bomSet(company, 'pallet', of(parts('steel'), { note: 'Lighter' })),
    () => bomSet(company, 'pallet', of(parts('wood'), { route: [saw] })),
    () => bomSet(company, 'pallet', of(parts('wood'), { by })),
    () => storeItem(company, at('pallet'), { name: 'Pallet', bom: parts('steel') }),
    () => storeItem(company, at('pallet'), { bom: [] }),
  ]
  // Each request takes the next number and replaces the one before, while the item keeps its wood,
  // its lot and its empty routing and counts no version.
  for (const [i, change] of doors.entries()) {
    expect(change()).toBe(`ECO-000${i + 1}: the BOM change waits for approval (Production → Engineering changes)`)
    expect(at('pallet')).toMatchObject({
      bom: parts('wood'),
      lot: 5,
      bomPending: { no: `ECO-000${i + 1}`, userId: 'ann' },
    })
    expect([at('pallet').route, at('pallet').byProducts, at('pallet').bomV]).toEqual([[], [], undefined])
  }
  // Whatever else somebody changes is stored, and the request stays as it is.
  expect(at('pallet').name).toBe('Pallet')
  const waiting = at('pallet').bomPending
  const rows = [
    ['Code', 'Name', 'Price'],
    ['pallet', 'Pallet', 7],
  ]
  // The list has no column for components, so the import may set the price but must leave the
  // waiting request alone.
  await importList(company, 'items', await listIn(company, 'items', [['Items', rows]]), { overwrite: true })
  expect(at('pallet')).toMatchObject({ price: 7, bomPending: waiting })
  varMake(company, 'pallet', { name: 'Size', values: 'XL' }, { name: '', values: '' })
  expect(company.items.at(-1)).toMatchObject({ variantOf: 'pallet', bom: parts('wood') })
  expect(company.items.at(-1)?.bomPending).toBeUndefined()
})

test('whoever wanted a change doesn’t approve it, and nobody approves a loop', () => {
  bomSet(company, 'pallet', of(parts('wood')))
  bomSet(company, 'frame', of(parts('wood')))
  bomSet(company, 'pallet', of(parts('steel')))
  choose(company, { ecoOn: true })
  // Each of the two requests is harmless while the other one waits. The loop would only arise once
  // both are approved, so approving has to look for it again.
  bomSet(company, 'pallet', of(parts('frame'), { note: 'With a frame' }))
  bomSet(company, 'frame', of(parts('pallet')))
  // Nothing that is stored uses the frame yet; the waiting change alone is enough to keep it.
  expect(() => binRecord(company, 'items', 'frame')).toThrow('in the bill of materials of pallet, or in a change')
  expect(() => ecoApprove(company, 'pallet')).toThrow('Someone else must approve a change you raised')
  // Another name makes nobody another one.
  chooseMeta({
    users: [
      { ...newUser('Admin'), id: 'ann', name: 'Anna' },
      { ...newUser('Admin'), id: 'bob', name: 'Ann' },
    ],
  })
  // Ann is now called Anna, and Bob has taken the name Ann. The refusal has to go by the id, as
  // the names would say that these are two different people.
  expect(() => ecoApprove(company, 'pallet')).toThrow('Someone else')
  signInAs('bob')
  ecoApprove(company, 'pallet')
  // The approver "Ann" is Bob's account under its new name.
  expect(at('pallet')).toMatchObject({
    ...{ bom: parts('frame'), bomV: 3, bomNote: 'With a frame · ECO-0001 approved by Ann' },
    bomHist: [{ v: 1 }, { v: 2, until: today(), bom: parts('steel'), user: 'Ann' }],
  })
  expect(() => ecoApprove(company, 'frame')).toThrow('Loop in bills of materials: frame → pallet → frame')
  expect(madeOf('frame')).toEqual(['wood'])
  signInAs('ann')
  // Rejecting is open to the one who raised the change, unlike approving.
  ecoReject(company, 'frame')
  for (const id of ['pallet', 'frame']) expect(at(id)).not.toHaveProperty('bomPending')
  // The log keeps names as they were at the time: Ann raised both changes, and rejected the second
  // as Anna.
  expect(company.ecoLog.map(({ no, item, by, ok, res }) => [no, item, by, ok, res])).toEqual([
    ['ECO-0001', 'pallet', 'Ann', 'Ann', 'approved'],
    ['ECO-0002', 'frame', 'Ann', 'Anna', 'rejected'],
  ])
  // An old version comes back on the same way.
  expect(bomRestore(company, 'pallet', 1)).toMatch('ECO-0003')
  expect(at('pallet')).toMatchObject({
    bomV: 3,
    bom: parts('frame'),
    bomPending: { bom: parts('wood'), note: 'Back to v1' },
  })
})

test('nothing is made of what was deleted meanwhile', () => {
  bomSet(company, 'pallet', of(parts('wood'), { route: [saw] }))
  // The second version has no routing, so nothing that is stored uses the saw any more and it can
  // be deleted below, although version 1 and the waiting request still name it.
  bomSet(company, 'pallet', of(parts('steel')))
  choose(company, { ecoOn: true })
  bomSet(company, 'pallet', of(parts('steel'), { route: [saw] }))
  binRecord(company, 'workCenters', 'saw')
  // Ann raised the request and would be refused for that reason, before or instead of the one that
  // is tested here.
  signInAs('bob')
  expect(() => bomRestore(company, 'pallet', 1)).toThrow('Some of what v1 needs is no longer there')
  expect(() => ecoApprove(company, 'pallet')).toThrow('Some of what ECO-0001 needs is no longer there')
  ecoReject(company, 'pallet')

  // The pallet goes first, because steel can't be deleted while a pallet is made of it. Restoring
  // the pallet alone then leaves it with a component that is gone.
  for (const id of ['pallet', 'steel']) binRecord(company, 'items', id)
  restoreRecord(company, company.binRec.find(({ rec }) => rec.id === 'pallet')?.id ?? '')
  expect(() => woMake(company, 'pallet', 1, today())).toThrow('Some of what pallet needs is no longer there')
})

test('decisions of older files are read once', () => {
  const old = { no: 'ECO-0007', item: 'pallet', by: 'Ann', ok: 'Bob', at: '2026-01-01', res: 'rejected' }
  // The older form keeps the decisions inside the settings, where the type doesn't know them;
  // hence the cast.
  const store = storeWith({ ...company, settings: { ...company.settings, ecoLog: [old] } as never })
  // The second round shows that reading again adds no duplicates. The id is taken from the number
  // of the decision.
  for (let i = 0; i < 2; i++) {
    normalize(store)
    expect(Object.values(store.cos)[0]?.ecoLog).toEqual([{ ...old, id: 'ECO-0007' }])
  }
})
