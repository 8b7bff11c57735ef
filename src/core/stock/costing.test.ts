/*
 * Checks what goods in stock cost, by moving average and by FIFO, on small companies built in
 * memory. Builders make the documents, adjustments and landed costs, and each test asks the
 * costing and stock functions for figures that can be worked out by hand. Without a cost method in
 * its settings a company here uses the average. The last test instead changes one company at
 * random and compares its figures with those of a fresh copy.
 */
import { expect, test } from 'vitest'
import { type Company, newCompany } from '../company'
import { choose, put, remove } from '../records/records'
import type { Settings } from '../settings/settings'
import type { Doc, DocLine } from '../trade/documents'
import { custBalance, suppBalance } from '../trade/parties'
import { avgCost, costAt, costTimeline, lineStockCost, stockSummary } from './costing'
import type { Item } from './items'
import type { LandedCost } from './landed'
import { batchList, type StockAdjustment, stockMoves, stockQty } from './stock'

/**
 * Its cost of 10 counts as long as nothing has come in.
 */
const pen: Item = { id: 'pen', name: 'Pen', track: true, cost: 10 }
/**
 * The day isn't padded and dates are compared as text, so it needs two digits: "2026-01-9" would
 * come after "2026-01-12". Costs are found by the id, so it has to be unique within a company.
 */
const doc = (id: string, type: string, day: number, ...lines: Partial<DocLine>[]): Doc => ({
  id,
  type,
  number: id,
  date: `2026-01-${day}`,
  partyId: 'amal',
  lines: lines.map(line => ({ itemId: 'pen', qty: 1, price: 0, ...line })),
})
/**
 * Some tests pass a cost that must not count, such as 99 on a transfer.
 */
const adjusted = (id: string, day: number, qty: number, cost: number, more: Partial<StockAdjustment> = {}) => ({
  id,
  date: `2026-01-${day}`,
  itemId: 'pen',
  qty,
  cost,
  ...more,
})
/**
 * What is in "more" replaces the single pen or the documents, but never the settings, which come
 * last.
 */
const company = (docs: Doc[], settings: Partial<Settings> = {}, more: Partial<Company> = {}) =>
  newCompany({ items: [pen], docs, ...more, settings })
const fifo = { costMethod: 'fifo' } as const
/**
 * The whole amount falls on the pen in the bill's first line. The id follows from the bill, so
 * another one for the same bill replaces the first.
 */
const landed = (billId: string, day: number, amt: number): LandedCost => ({
  id: `lc ${billId}`,
  date: `2026-01-${day}`,
  billId,
  billNo: billId,
  amount: amt,
  basis: 'qty',
  ledger: 'X:Freight',
  note: '',
  alloc: [{ line: 0, itemId: 'pen', qty: 1, amt }],
})

test('a sale costs what the goods cost on its day; purchases of the day count first', () => {
  const sold = [doc('early', 'TI', 10, { qty: 2 }), doc('same day', 'TI', 12, { qty: 5 })]
  const bought = doc('bill', 'PB', 12, { qty: 10, price: 20, disc: 10 })
  const stocked = company([...sold, { ...bought, discount: 18 }], {}, { items: [{ ...pen, openQty: 12 }] })
  expect(costAt(stocked, 'pen', { docId: 'early' })).toBe(10)
  // 10 at 10, and 10 at 20 less 10 % and again 10 %.
  expect(costAt(stocked, 'pen', { docId: 'same day' })).toBeCloseTo(13.1, 9)
  // 12 - 2 + 10 - 5 = 15. Without a reorder or safety level nothing is low.
  expect(stockSummary(stocked)).toMatchObject([{ qty: 15, low: false }])
})

test('goods sold before they came in', () => {
  const docs = [doc('sale', 'TI', 10, { qty: 5 }), doc('bill', 'PB', 11, { qty: 10, price: 12 })]
  // The sale leaves -5 worth -50; the bill makes that 5 worth 70, so 14 each.
  expect(avgCost(company(docs), 'pen')).toBeCloseTo(14, 9)
  // What was missing had cost more than all that came: 5 at 10.
  expect(avgCost(company([docs[0] as Doc, doc('cheap', 'PB', 11, { qty: 6, price: 2 })]), 'pen')).toBe(2)
  // FIFO settles the missing 5 at the 10 they were sold at, so the other 5 keep the bill's 12.
  expect(costTimeline(company(docs, fifo), 'pen').layers).toEqual([{ q: 5, c: 12 }])
})

test('returns come back, and assemblies leave, at what the goods cost', () => {
  const stockAdj = [adjusted('in', 10, 10, 6), adjusted('used', 13, -2, 9, { kind: 'bom' })]
  const docs = [doc('credit', 'CN', 12, { qty: 2, price: 50 }), doc('sale', 'TI', 14, { qty: 10, price: 50 })]
  // Only one cost ever came in, so both methods must agree. Neither the selling price of 50 nor
  // the assembly's 9 may change it, and 6 remains the cost when nothing is left.
  for (const settings of [{}, fifo]) {
    const traded = company(docs, settings, { stockAdj })
    const costs = ['credit', 'sale'].map(docId => costAt(traded, 'pen', { docId }))
    expect([...costs, avgCost(traded, 'pen'), stockQty(traded, 'pen')]).toEqual([6, 6, 6, 0])
  }
})

test('with FIFO, freight raises what is there, and what was never there costs as the last receipt did', () => {
  const bill = doc('bill', 'PB', 10, { qty: 4, price: 5 })
  const landCosts = [landed('bill', 10, 8)]
  const traded = company([bill, doc('sale', 'TI', 11, { qty: 6 })], fifo, { landCosts })
  // Freight makes the 4 pens 5 + 8 / 4 = 7 each. The 2 that were never there cost 5, since freight
  // raises layers but not the cost of the last receipt: 28 + 10 = 38 for 6.
  expect([costAt(traded, 'pen', { docId: 'sale' }), avgCost(traded, 'pen')]).toEqual([38 / 6, 38 / 6])
  expect(costTimeline(traded, 'pen').layers).toEqual([{ q: -2, c: 5 }])
})

test('FIFO takes the oldest layers, and all lines of a document share their cost', () => {
  const bills = [doc('a', 'PB', 10, { qty: 10, price: 5 }), doc('b', 'PB', 11, { qty: 10, price: 7 })]
  const sets: Item = { id: 'set', name: 'Set', kit: [{ itemId: 'pen', qty: 2 }] }
  const sale = doc('sale', 'TI', 12, { qty: 5 }, { itemId: 'set', qty: 5 })
  const traded = company([...bills, sale], fifo, { items: [pen, sets] })
  expect(costTimeline(traded, 'pen')).toMatchObject({ avg: 7, layers: [{ q: 5, c: 7 }] })
  const costs = sale.lines.map(line => lineStockCost(traded, line, sale))
  // The document takes 15 pens, 5 alone and 10 in sets: 10 at 5 and 5 at 7 are 85. Each line bears
  // its share of that, whichever pens would have gone first.
  expect(costs[0]).toBeCloseTo(85 / 3, 9)
  expect(costs[1]).toBeCloseTo((85 / 3) * 2, 9)
  expect(avgCost(traded, 'set')).toBe(14)
  expect(stockMoves(traded, 'pen').map(({ qty, type }) => [qty, type])).toEqual([
    [10, 'Purchase Bill'],
    [10, 'Purchase Bill'],
    [-5, 'Tax Invoice'],
    [-10, 'Tax Invoice (kit Set)'],
  ])
})

test('other units, freight and foreign money end in the cost of one base unit', () => {
  const bill = { ...doc('bill', 'PB', 10, { qty: 2, uf: 12, unit: 'carton', price: 120 }), cur: 'USD', rate: 2 }
  const bought = company([bill, doc('sale', 'TI', 10, { qty: 5 })], {}, { landCosts: [landed('bill', 10, 48)] })
  // 2 cartons at 120, at a rate of 2, are 480 for 24 pens, or 20 each; freight adds 48 / 24 = 2.
  expect(stockMoves(bought, 'pen')).toMatchObject([{ qty: 24, cost: 22, unitNote: 'carton' }, { qty: -5 }])
  expect([costAt(bought, 'pen', { docId: 'sale' }), stockQty(bought, 'pen')]).toEqual([22, 19])
  // The figures were already asked for above, so this also shows that a changed bill reaches them.
  // Its freight goes with it.
  put(bought, 'docs', { ...bill, status: 'cancelled' })
  expect([avgCost(bought, 'pen'), stockQty(bought, 'pen')]).toEqual([10, -5])
})

test('what moves stock depends on the company and the document', () => {
  // Each type moves another power of ten, so the sum tells which of them counted.
  const docs = ['TI', 'DN', 'CN', 'PB', 'PR', 'QT'].map((type, i) => doc(type, type, 10, { qty: 10 ** i }))
  expect(stockQty(company(docs), 'pen')).toBe(-1 + 100 + 1000 - 10000)
  expect(stockQty(company(docs, { stockOn: 'delivery' }), 'pen')).toBe(-10 + 100 + 1000 - 10000)
  expect(stockQty(company(docs.map(each => ({ ...each, dropShip: true }))), 'pen')).toBe(0)
})

test('stock by warehouse, day and batch', () => {
  const moved = { kind: 'transfer', ref: 'TRF-1' }
  const stockAdj = [
    adjusted('in', 10, 20, 15, { batch: 'B', exp: '2027-01-01' }),
    adjusted('from', 11, -5, 99, { ...moved, batch: 'B' }),
    adjusted('to', 11, 5, 99, { ...moved, wh: 'wh2', batch: 'B' }),
    adjusted('more', 12, 1, 15, { batch: 'A', exp: '2026-06-01' }),
  ]
  const stocked = company([], {}, { stockAdj })
  expect([stockQty(stocked, 'pen', undefined, 'wh1'), stockQty(stocked, 'pen', '2026-01-10', 'wh1')]).toEqual([16, 20])
  // The transfer's 99 is ignored: moved goods keep their cost.
  expect(avgCost(stocked, 'pen')).toBe(15)
  expect(batchList(stocked, 'pen').map(({ batch, qty }) => [batch, qty])).toEqual([
    ['A', 1],
    ['B', 20],
  ])
  // The entry that brought them here names no expiry date, and the one from the other warehouse
  // isn't taken over.
  expect(batchList(stocked, 'pen', 'wh2')).toEqual([{ batch: 'B', exp: '', qty: 5 }])
})

// A level counts once stock is at it, not only below, and the higher of the two decides: 4 is
// above 3 but within 5.
test.each([
  [{ safety: 5 }, 5, true],
  [{ safety: 5 }, 6, false],
  [{ reorder: 3, safety: 5 }, 4, true],
  [{}, 0, false],
])('%j with %d in stock is low: %s', (levels, openQty, low) => {
  const items = [{ ...pen, ...levels, openQty }]
  expect(stockSummary(company([], {}, { items }))[0]?.low).toBe(low)
})

test('after any change, kept figures are those of a company that is seen for the first time', () => {
  let state = 1
  const draw = (below: number) => {
    // The fixed start gives the same changes on every run, so a failure can be repeated. The
    // product stays below 2^53 and is therefore exact.
    state = (state * 48271) % 2147483647
    return state % below
  }
  const pick = (...texts: string[]) => texts[draw(texts.length)] as string
  const items: Item[] = [pen, { ...pen, id: 'cap' }, { id: 'set', name: 'Set', kit: [{ itemId: 'pen', qty: 2 }] }]
  const changing = company([], {}, { items })
  // "amal" is both a customer and a supplier, so that every change may reach both balances.
  const figures = (of: Company) => [
    custBalance(of, 'amal'),
    suppBalance(of, 'amal'),
    ...items.flatMap(({ id }) => [stockQty(of, id), stockQty(of, id, undefined, 'wh2'), costTimeline(of, id)]),
  ]
  const anyLine = () => ({
    itemId: pick('pen', 'cap', 'set'),
    qty: 1 + draw(5),
    price: draw(90),
    wh: pick('wh1', 'wh2'),
  })
  const paidFor = () =>
    [{ docId: `d${draw(12)}` }, { expId: `e${draw(3)}` }, { partyId: 'amal', ptype: pick('c', 's') as 'c' }][draw(3)]
  // Ids come from small ranges, so that changes often replace or remove earlier records, or refer
  // to some that don't exist.
  const changes = [
    () => put(changing, 'docs', doc(`d${draw(12)}`, pick('TI', 'PB', 'CN', 'PR'), 10 + draw(9), anyLine(), anyLine())),
    () => remove(changing, 'docs', `d${draw(12)}`),
    () => put(changing, 'payments', { id: `p${draw(9)}`, date: '2026-01-20', amount: draw(50), ...paidFor() }),
    () =>
      put(changing, 'expenses', {
        id: `e${draw(3)}`,
        number: '',
        date: '2026-01-20',
        category: '',
        supplierId: pick('amal', ''),
        lines: [{ price: draw(90) }],
      }),
    () => put(changing, 'stockAdj', adjusted(`a${draw(5)}`, 10 + draw(9), draw(9) - 4, draw(20))),
    () => put(changing, 'landCosts', landed(`d${draw(12)}`, 10 + draw(9), draw(90))),
    () => put(changing, 'items', { ...pen, id: pick('pen', 'cap'), cost: draw(30), openQty: draw(9) }),
    () => put(changing, 'items', { id: 'set', name: 'Set', kit: [{ itemId: pick('pen', 'cap'), qty: 1 + draw(3) }] }),
    () => put(changing, pick('customers', 'suppliers') as 'customers', { id: 'amal', name: '', openBal: draw(99) }),
    () => choose(changing, { costMethod: draw(2) ? 'fifo' : 'avg', stockOn: draw(2) ? 'invoice' : 'delivery' }),
  ]
  for (let i = 0; i < 1000; i++) {
    changes[draw(changes.length)]?.()
    // Asking after every change leaves figures that the next one has to bring up to date. The copy
    // holds the same records but is a new object, so its figures are worked out afresh.
    expect(figures(changing), `change ${i}`).toEqual(figures({ ...changing }))
  }
})
