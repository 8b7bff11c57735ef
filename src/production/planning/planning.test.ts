/*
 * Checks planning against small firms built in memory: what is short must be planned, ordered and
 * used up with numbers that come out right. The first test plays a whole random firm through to
 * the end, and the others follow cases counted by hand, from planning rows and purchase orders to
 * the monthly plan, the board with its hours and the tracing of batches. The tests share the
 * variable company, which is replaced before each of them, and the helpers read it when they are
 * called. A test that needs other items therefore calls begin before it adds orders or documents.
 */
import { beforeEach, expect, test } from 'vitest'
import { type Company, newCompany } from '../../core/company'
import { loadSteps, normalize } from '../../core/normalize'
import { byId, choose, put } from '../../core/records/records'
import { chance } from '../../core/sample/chance'
import type { Item, ItemPart } from '../../core/stock/items'
import { stockQty } from '../../core/stock/stock'
import { openStore, storeWith } from '../../core/store'
import type { Doc, DocLine } from '../../core/trade/documents'
import { addDays, monthEnd, today, weekStart } from '../../core/values/dates'
import { num } from '../../core/values/values'
import { bomSet, lotOf, lowLevel, type Operation } from '../bom/bom'
import type { LotEntry } from '../orders/completing'
import { woComplete } from '../orders/completing'
import { openOrders, type WorkOrder, woLeft, woMake, woTime } from '../orders/orders'
import { woCancel } from '../orders/undoing'
import { boardBars } from './board'
import { capacity } from './capacity'
import { install, mpsMake, mpsMonths, mpsOf, mpsSet } from './mps'
import { mrp, mrpBuy, mrpMake, woExplode } from './mrp'
import { batchesNamed, type Made, traceBack, traceFwd } from './tracing'

const item = (id: string, more: Partial<Item> = {}): Item => ({ id, name: id, track: true, cost: 10, ...more })
const part = (itemId: string, qty: number, scrap = 0): ItemPart => ({ itemId, qty, scrap })
const make = (id: string, bom: ItemPart[], more: { route?: Operation[]; lot?: number } = {}) =>
  bomSet(company, id, { bom, route: [], lot: 1, ...more })
/**
 * A lot is final unless told otherwise, and then closes its order even if fewer pieces were made
 * than planned. A test that goes on with the order has to pass final: false.
 */
const lot = (good: number, more: Partial<LotEntry> = {}): LotEntry => ({
  ...{ good, scrap: 0, date: '', batch: '', exp: '', serials: '', final: true },
  ...more,
})
const day = (n: number) => addDays(today(), n)

let company: Company
function begin(items: Item[], suppliers: Company['suppliers'] = []) {
  company = newCompany({ items, suppliers })
  openStore(storeWith(company))
}
beforeEach(() => begin(['plank', 'leg', 'table'].map(id => item(id))))

/**
 * The id counts the documents that exist, so the first sales order is SO-0 and the next document
 * of any type ends in 1. What is given as line goes over the defaults of the single line, and the
 * remaining fields go over those of the document.
 */
function doc(type: string, itemId: string, qty: number, more: Partial<Doc> & { line?: Partial<DocLine> } = {}): string {
  const id = `${type}-${company.docs.length}`
  const { line, ...fields } = more
  const lines = [{ itemId, qty, price: 1, ...line }]
  put(company, 'docs', { id, type, number: id, date: today(), partyName: 'Amal', lines, ...fields })
  return id
}

/**
 * Keeps the order in which mrp gives its rows, so comparing with a list checks that order, too.
 */
const told = () => mrp(company).map(({ id, act, gross, net, why }) => [id, act, gross, net, why.join(', ')])

test.each([1, 2, 3, 4, 5, 6])('what is planned is enough for all that is ordered, and no more: firm %i', seed => {
  const draw = chance()
  // Skips a stretch of the random series, 2991 draws for firm 3, so that the firms differ while a
  // failing one can be run again by its number.
  for (let i = 0; i < 997 * seed; i++) draw(0, 1)
  const pick = <Value>(values: readonly Value[]) => values[draw(0, values.length - 1)] as Value
  const stockOn = pick(['invoice', 'delivery'] as const)
  // Gives a0 to a5, b0 to b4, c0 to c3 and d0 to d2. The a items are bought, and those of the
  // other levels are made.
  const levels = [6, 5, 4, 3].map((count, level) => Array.from({ length: count }, (_, at) => `${'abcd'[level]}${at}`))
  const [bought = [], ...made] = levels
  const all = levels.flat()
  const openQty = () => pick([0, draw(0, 4000)])
  begin(
    [
      ...all.map(id => item(id, { openQty: openQty(), reorder: pick([0, 0, 5, 12.5]), supplierId: 'sami' })),
      item('kit', { track: false, kit: [part('a0', 3), part('b0', 2)] }),
    ],
    [{ id: 'sami', name: 'Sami' }],
  )
  choose(company, { stockOn, allowNeg: true })
  for (const [at, ids] of made.entries())
    for (const id of ids) {
      // One part comes from the level right below, one from any lower level and, from the c items
      // on, one is the kit or a1. The kit holds b0, so a b item must not contain it, or b0 could
      // end up inside itself. For the b items, at is 0, which the next line drops along with
      // undefined, and the Set merges a part that was drawn twice.
      const parts = new Set([pick(levels[at] ?? []), pick(levels.slice(0, at + 1).flat()), at && pick(['kit', 'a1'])])
      const bom = [...parts].flatMap(id => (id ? part(id, draw(1, 40) / 10, pick([0, 0, 10])) : []))
      make(id, bom, { lot: pick([1, 1, 4, 10]) })
    }

  // The firm is in the middle of its work. What is to come later is noted here, by hand.
  const arrivals: (() => unknown)[] = []
  const deliveries: (() => unknown)[] = []
  // The type of document that moves stock under the chosen setting: delivery notes or invoices.
  const out = stockOn === 'delivery' ? 'DN' : 'TI'
  for (let i = 0; i < 30; i++) {
    const [id, qty, gone] = [pick([...all, 'kit']), draw(5, 60), draw(0, 5)]
    const more = pick<Partial<Doc>>([{}, {}, {}, { dropShip: true }, { status: 'cancelled' }, { status: 'closed' }])
    const from = doc('SO', id, qty, more)
    // A cancelled or closed order gets no delivery later, so planning must not count it. If it
    // did, too much would be left in stock at the end.
    if (more.status) continue
    if (gone) doc(out, id, gone, { ...more, from })
    // It is gone, too, and leaves the stock with its invoice.
    else if (stockOn === 'invoice') doc('DN', id, 3, { ...more, from })
    // The rest leaves only after planning, and up to then planning has to see it as open demand.
    // Of 40 ordered with 5 gone, 35 follow here.
    deliveries.push(() => doc(out, id, qty - gone, { ...more, from }))
  }
  const arrive = (id: string, qty: number, from: string) => doc('PB', id, qty, { from })
  for (let i = 0; i < 20; i++) {
    const [id, qty, came] = [pick(bought), draw(5, 60), draw(1, 5)]
    const more = pick<Partial<Doc>>([
      {},
      {},
      { appr: 'pending' },
      { appr: 'rejected' },
      { blanket: true },
      { dropShip: true },
    ])
    const from = doc('PO', id, qty, more)
    // An order that waits for approval has to count as supply already, since its whole quantity
    // arrives later. Rejected, blanket and drop-shipped ones bring nothing into stock, and the
    // next line passes over them.
    if (more.appr === 'pending') arrivals.push(() => arrive(id, qty, from))
    if (Object.keys(more).length) continue
    arrive(id, came, from)
    arrivals.push(() => arrive(id, qty - came, from))
  }
  for (let i = 0; i < 20; i++) {
    // At least 8 are ordered and at most 5 good and 2 scrapped come from the lot below, so an
    // order that isn't closed still has something left to make. One drawn as done closes short,
    // and what it lacks must be planned anew.
    const { id } = woMake(company, pick(made.flat()), draw(8, 30), today())
    const what = pick(['planned', 'part', 'part', 'cancelled', 'done'])
    try {
      if (what !== 'planned') woComplete(company, id, lot(draw(1, 5), { scrap: draw(0, 2), final: what === 'done' }))
    } catch {
      // Not all of its materials are there yet.
    }
    if (what === 'cancelled') woCancel(company, id)
  }

  // The same ids go to both calls below: mrpMake picks the items that are made and mrpBuy those
  // that are bought. The number of documents is read between the two, so that the slice further
  // down holds just the new purchase orders.
  const ids = mrp(company).map(({ id }) => id)
  mrpMake(company, ids)
  const { length } = company.docs
  // One order is enough because all items name the same supplier, and for the same reason nothing
  // is left without one.
  expect(mrpBuy(company, ids)).toEqual({ made: 1, left: [] })
  expect(mrp(company)).toEqual([])

  for (const { id, lines } of company.docs.slice(length))
    for (const { itemId = '', qty } of lines) arrive(itemId, num(qty), id)
  for (const run of arrivals) run()
  // The level grows with the depth in the bills of materials, so sorting from high to low finishes
  // parts before the goods that contain them.
  const depth = ({ itemId }: WorkOrder) => lowLevel(company).get(itemId) ?? 0
  // No order lacks a part that was to be made before.
  for (const order of openOrders(company).toSorted((a, b) => depth(b) - depth(a)))
    woComplete(company, order.id, lot(woLeft(order)))
  for (const run of deliveries) run()

  expect(mrp(company)).toEqual([])
  for (const id of all) {
    const found = byId(company.items, id)
    // What is there beyond the reorder level after everything came, was made and went out. It may
    // not fall below zero, apart from rounding. Items that were planned also have an upper bound:
    // bought ones end right at the level, and made ones less than one batch above it, since
    // quantities are rounded up to whole batches.
    const over = stockQty(company, id) - num(found?.reorder)
    expect(over, id).toBeGreaterThan(-0.01)
    if (ids.includes(id)) expect(over, id).toBeLessThan(bought.includes(id) ? 0.01 : lotOf(found))
  }
})

test('each item has one row, with all that it is needed for, in whole batches', () => {
  make('leg', [part('plank', 2, 10)], { lot: 4 })
  make('table', [part('leg', 0.5), part('plank', 1)])
  put(company, 'items', item('nail', { openQty: 2, reorder: 5, supplierId: 'gone' }))
  const order = doc('SO', 'table', 5)
  doc('SO', 'plank', 1)
  // Five tables take 2.5 legs, which becomes a batch of 4. Planks are wanted by the order for 1,
  // by the tables for 5 and by the legs for 4 × 2 plus 10% scrap, or 8.8. The nails have no
  // demand, but 2 are there and 5 should be. A row follows those that need it, because its gross
  // quantity is known only after theirs.
  expect(told()).toEqual([
    ['table', 'make', 5, 5, `Order ${order}`],
    ['nail', 'buy', 0, 3, 'Below reorder level'],
    ['leg', 'make', 2.5, 4, 'Planned table'],
    ['plank', 'buy', 1 + 5 + 8.8, 14.8, 'Order SO-1, Planned table, Planned leg'],
  ])
  // An error comes when none of the given items is of the right kind; planks are bought and tables
  // are made.
  expect(() => mrpMake(company, ['plank'])).toThrow('Tick the items to make')
  expect(() => mrpBuy(company, ['table'])).toThrow('Tick the items to buy')
  mrpMake(company, ['table'])
  expect(company.workOrders).toMatchObject([{ qty: 5, due: day(7), note: `From planning: Order ${order}` }])
  // The tables have become a work order, so their row is gone and the legs now move up to second
  // place. Their quantities stay, but the reason is now the number of that order.
  expect(told()[1]).toEqual(['leg', 'make', 2.5, 4, company.workOrders[0]?.number])
})

test('an order makes no parts that were planned already, nor leaves out what others need of them', () => {
  put(company, 'items', item('leg', { openQty: 40 }))
  make('leg', [part('plank', 1)])
  make('table', [part('leg', 4)])
  const [one, other] = [1, 2].map(() => woMake(company, 'table', 10, today()).id) as [string, string]
  // Both orders together take 80 legs and 40 are there, so 40 are made for the first. These cover
  // the second as well, which therefore makes none.
  expect(woExplode(company, one).map(({ qty }) => qty)).toEqual([40])
  expect(woExplode(company, other)).toEqual([])
  // The five legs sold come on top of the 80, and planning makes them. After that, neither order
  // may ask for legs again, and only the planks for them are still to be bought.
  doc('SO', 'leg', 5)
  mrpMake(company, ['leg'])
  expect([woExplode(company, one), woExplode(company, other), told().map(([id]) => id)]).toEqual([[], [], ['plank']])
})

test('each supplier gets one order, and what nobody usually sends is named', () => {
  const suppliers = ['sami', 'omar'].map(id => ({ id, name: id }))
  begin(
    [
      item('ink', { reorder: 5, supplierId: 'sami' }),
      item('nail', { reorder: 5 }),
      item('silk', { reorder: 5, supplierId: 'omar' }),
      item('pen', { reorder: 5, supplierId: 'sami', cost: 0, price: 99 }),
    ],
    suppliers,
  )
  // One pen is there at a cost of 7, so 4 are missing from the 5 wanted. They are ordered at 7,
  // not at the item's own cost of 0 or its price of 99.
  put(company, 'stockAdj', { id: 'found', itemId: 'pen', date: day(-1), qty: 1, cost: 7 })
  const { made, left } = mrpBuy(company, ['ink', 'pen', 'silk', 'nail'])
  // Ink and pen share an order, silk gets the second. The nails have no supplier: they come back
  // in left and stay in the plan.
  expect([made, left.map(({ id }) => id), told().map(([id]) => id)]).toEqual([2, ['nail'], ['nail']])
  expect(
    company.docs.map(({ partyId, lines }) => [partyId, lines.map(({ itemId, qty, price }) => [itemId, qty, price])]),
  ).toEqual([
    [
      'sami',
      [
        ['ink', 5, 10],
        ['pen', 4, 7],
      ],
    ],
    ['omar', [['silk', 5, 10]]],
  ])
})

test('two thousand items with five levels are planned within a second', () => {
  const idOf = (level: number, at: number) => `i${level}-${at}`
  // An item above the lowest level takes 2 each of three items below it, and each item below is
  // used by three above. Demand thus grows sixfold per level: 1 for the top items, then 6, 36, 216
  // and 1296 at the bottom, which is the 6 ** 4 expected of the last row.
  const items = Array.from({ length: 5 }, (_, level) =>
    Array.from({ length: 400 }, (_, at) =>
      item(idOf(level, at), level ? { bom: [1, 7, 31].map(step => part(idOf(level - 1, (at + step) % 400), 2)) } : {}),
    ),
  )
  begin(items.flat())
  for (let at = 0; at < 400; at++) doc('SO', idOf(4, at), 1)
  const start = performance.now()
  const rows = mrp(company)
  expect(performance.now() - start).toBeLessThan(1000)
  expect(rows).toHaveLength(2000)
  expect(rows.at(-1)?.gross).toBe(6 ** 4)
})

test('a production plan is made once, whatever became of its orders, and says what is there at the end of each month', () => {
  const [now = '', next = ''] = mpsMonths()
  const months = () =>
    mpsOf(company, 'table')
      .slice(0, 2)
      .map(({ needed, made, left, end }) => [needed, made + left, end])
  make('table', [part('plank', 1)])
  put(company, 'items', { ...(byId(company.items, 'table') as Item), openQty: 10 })
  put(company, 'items', item('plank', { openQty: 1000 }))
  // What is late is still to come.
  const late = woMake(company, 'table', 20, '2026-01-05').id
  doc('SO', 'table', 25, { due: '2026-01-05' })
  doc('SO', 'table', 40, { due: `${next}-03` })
  mpsSet(company, 'table', next, '30')
  // This month starts with 10, gets 20 from the late order and gives 25, which leaves 5. Next
  // month gives 40 and counts the 30 that are only planned: 5 + 30 - 40 = -5. No order exists for
  // those yet, so made and left are 0 there.
  expect(months()).toEqual([
    [25, 20, 5],
    [40, 0, -5],
  ])
  mpsSet(company, 'table', now, '50')
  expect(() => mpsSet(company, 'table', now, '5o')).toThrow('“5o” is no quantity')
  // The plan of 50 has 20 on the late order already, so one order for 30 is made, and a second
  // call finds nothing to add. The 30 planned for next month stay a plan.
  expect([mpsMake(company), mpsMake(company)]).toEqual([1, 0])
  const [, more] = company.workOrders
  expect(more).toMatchObject({ qty: 30, due: monthEnd(today()), note: `From the production plan ${now}` })
  const planned = months()
  expect(planned[0]).toEqual([25, 50, 35])
  woComplete(company, late, lot(20))
  woComplete(company, more?.id ?? '', lot(10, { final: false }))
  // Finishing moves pieces from left to made, so their sum stays at 50 and no new order is due.
  expect([months(), mpsMake(company)]).toEqual([planned, 0])
  woCancel(company, more?.id ?? '')
  // The stopped order had made 10 of its 30. With the 20 of the late one, 30 of the 50 exist, and
  // a new order makes up the other 20.
  expect([mpsMake(company), company.workOrders.at(-1)?.qty]).toEqual([1, 20])
  // The planks that it takes are needed this month.
  expect(mpsOf(company, 'plank')[0]?.needed).toBe(20)
  // An empty text takes the entry out of the list altogether.
  mpsSet(company, 'table', next, '')
  expect(company.mps.map(({ month }) => month)).toEqual([now])
})

test('the plan of an older file is read once', () => {
  install()
  try {
    const store = storeWith({
      ...company,
      mps: { leg: { '2027-01': 5, '2027-02': 0 }, table: { '2027-03': '2' } } as never,
    })
    // The first round turns the nested form into rows, dropping the zero and reading the text as a
    // number. The second gets rows already and must leave them as they are.
    for (let i = 0; i < 2; i++) {
      normalize(store)
      expect(Object.values(store.cos)[0]?.mps.map(({ itemId, month, qty }) => [itemId, month, qty])).toEqual([
        ['leg', '2027-01', 5],
        ['table', '2027-03', 2],
      ])
    }
  } finally {
    // Takes the last load step off again, even after a failed expectation, so that it isn't left
    // behind for tests that follow.
    loadSteps.pop()
  }
})

test('operations follow each other on the board, and their hours count in the week in which they are due', () => {
  const step = (name: string, wc: string, setup: number, mins: number) => ({ name, wc, setup, mins, qc: false })
  put(company, 'workCenters', [
    { id: 'saw', name: 'Saw', costHr: 0, hrsDay: 8, days: 5 },
    { id: 'hand', name: 'Hand', costHr: 0, hrsDay: 10, days: 5 },
  ])
  const route = [
    step('Cut', 'saw', 100, 50),
    step('Sand', 'saw', 0, 30),
    step('Pack', 'gone', 0, 3),
    step('Sign', 'hand', 0, 60),
  ]
  make('table', [part('plank', 1)], { route })
  const bars = () => boardBars(company, today()).map(({ name, wc, from, days, late }) => [name, wc, from, days, late])
  const { id } = woMake(company, 'table', 10, day(2))
  // Cut takes 100 + 10 × 50 = 600 minutes, more than one day of 8 hours, so it fills two. Sand
  // takes 300 minutes and fits into the third. Pack names a work center that doesn't exist and
  // still gets a day. Signing takes 10 hours, exactly one day by hand. The order is due on day 2,
  // so what lies on days 3 and 4 is late.
  expect(bars()).toEqual([
    ['Cut', 'saw', 0, 2, false],
    ['Sand', 'saw', 2, 1, false],
    ['Pack', '', 3, 1, true],
    ['Sign', 'hand', 4, 1, true],
  ])
  woMake(company, 'table', 10, day(99), { start: day(13) })
  // Only the first operation is on the board: Cut takes days 13 and 14, and Sand would begin on
  // day 15.
  expect(bars().slice(4)).toEqual([['Cut', 'saw', 13, 2, false]])

  const hours = () => ['saw', 'hand'].map(id => capacity(company, day(2)).get(id))
  expect(hours()).toEqual([
    [15, 0, 0, 0],
    [10, 0, 0, 0],
  ])
  // More time than planned takes none from another operation, and what was made needs none.
  woTime(company, id, [{ mins: 700, qty: 0 }])
  put(company, 'items', item('plank', { openQty: 1000 }))
  woComplete(company, id, lot(4, { final: false }))
  // Six tables are left. Cut has 700 minutes booked against 600 planned and counts as zero, not as
  // minus 100. Sand needs 6 × 30 minutes, which is 3 hours, and signing 6 × 60.
  expect(hours()).toEqual([
    [3, 0, 0, 0],
    [6, 0, 0, 0],
  ])
  // One order is due the day before the four weeks begin and the other the day after they end, so
  // the first week stays at 3 hours.
  for (const due of [addDays(weekStart(day(2)), -1), addDays(weekStart(day(2)), 28)]) woMake(company, 'table', 10, due)
  expect(hours()[0]?.[0]).toBe(3)
})

test('a batch is followed to where it came from and to who got it, also where nobody named it', () => {
  choose(company, { features: { ...company.settings.features, batch: true } })
  // Both batches of planks hold 10, but P1 expires sooner and is used up first. The 12 legs
  // therefore take 10 of P1 and 2 of P2.
  const come = (id: string, itemId: string, exp: string) =>
    put(company, 'stockAdj', { id, itemId, date: day(-9), qty: 10, cost: 1, batch: id, exp })
  come('P1', 'plank', '2098-01-01')
  come('P2', 'plank', '2099-01-01')
  make('leg', [part('plank', 1)])
  make('table', [part('leg', 4)])
  const done = (itemId: string, qty: number, more: Partial<LotEntry>) => {
    const { id } = woMake(company, itemId, qty, today())
    return woComplete(company, id, lot(qty, more)).number
  }
  const legs = done('leg', 12, { batch: 'L1' })
  const tables = done('table', 2, { batch: 'P1', serials: 'T-1, T-2' })
  const [sold, given, rest] = [
    doc('TI', 'leg', 3),
    doc('TI', 'table', 1),
    doc('TI', 'plank', 1, { line: { batch: 'P2' } }),
  ]
  doc('TI', 'table', 1, { status: 'cancelled' })

  // Turns the nested result into plain lists: the number of an order, then for each part its
  // batch, its quantity and the orders that it came from.
  const back = (made: readonly Made[]): unknown[] =>
    made.map(({ order, parts }) => [order.number, ...parts.map(({ batch, qty, from }) => [batch, qty, ...back(from)])])
  // Two tables took 8 legs of L1, although the whole batch of 12 legs is followed back to its
  // planks.
  expect(back(traceBack(company, 'T-2'))).toEqual([[tables, ['L1', 8, [legs, ['P1', 10], ['P2', 2]]]]])
  expect(batchesNamed(company, 'T-2')).toEqual([{ itemId: 'table', batch: 'P1' }])
  // Tables have a batch of the same name as the planks.
  expect(batchesNamed(company, 'P1').map(({ itemId }) => itemId)).toEqual(['plank', 'table'])
  // Shows the orders that took the batch with the sales of what they made, but goes no deeper; the
  // sales of the batch itself come last.
  const went = (itemId: string, batch: string): unknown[] => {
    const { orders, docs } = traceFwd(company, { itemId, batch })
    return [
      ...orders.flatMap(({ order, made }) => [order.number, made.map(({ went }) => went.docs.map(({ id }) => id))]),
      ...docs.map(({ id }) => id),
    ]
  }
  expect(went('plank', 'P1')).toEqual([legs, [[sold]]])
  expect(went('plank', 'P2')).toEqual([legs, [[sold]], rest])
  // The leg invoice names no batch. It is found by the stock movement, while the cancelled table
  // invoice stays out.
  expect(went('leg', 'L1')).toEqual([tables, [[given]], sold])
  expect([traceBack(company, 'none'), batchesNamed(company, 'none')]).toEqual([[], []])
})
