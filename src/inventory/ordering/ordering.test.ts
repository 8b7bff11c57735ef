/*
 * Follows sales orders through partial delivery, picking and reordering, with the quantities
 * worked out by hand. Each test begins with a fresh company and its own items, then stores
 * documents and looks at what is still open, listed or due to be ordered. Where stock goes out
 * with invoices, a stored note leaves it as it is; tests that need the note to move it choose so
 * first.
 */
import { expect, test } from 'vitest'
import { type Company, newCompany } from '../../core/company'
import { choose, put } from '../../core/records/records'
import type { Item } from '../../core/stock/items'
import { openStore, storeWith } from '../../core/store'
import { type Doc, type DocLine, docTotals } from '../../core/trade/documents'
import { convert } from '../../documents/changes/copying'
import { storeDocument } from '../../documents/storing'
import { backorders, deliverNow, pickRows, soOpen } from './backorders'
import { makeOrder, toOrder } from './reorder'

const item = (id: string, more: Partial<Item> = {}): Item => ({ id, name: id, track: true, unit: 'pcs', ...more })
const order = (id: string, ...lines: Partial<DocLine>[]): Doc => ({
  id,
  type: 'SO',
  number: id,
  date: '2026-12-05',
  partyName: 'Amal',
  partyId: 'amal',
  lines: lines.map(line => ({ itemId: 'pen', qty: 1, price: 1, ...line })),
})
/**
 * 120 a carton is 10 a piece, which matters when a carton has to be split.
 */
const carton = { unit: 'carton', uf: 12, price: 120 }
const uoms = [{ u: 'carton', f: 12 }]

let company: Company
/**
 * Has to come first in each test: it replaces the shared company and opens a store on it.
 */
function begin(...items: Item[]) {
  company = newCompany({ items })
  openStore(storeWith(company))
  return company
}
const linesOf = (doc: Doc) => doc.lines.map(({ itemId, qty, unit, price, uf }) => [itemId, qty, unit, price, uf])

test('an order is delivered as far as there is stock, and the rest stays open', () => {
  begin(item('pen', { openQty: 30, uoms }), item('service', { track: false }))
  const sold = order('SO-1', { qty: 2, ...carton }, { qty: 4 }, { qty: 4 }, { itemId: 'service', qty: 3 })
  // Another order holds a part of it.
  put(company, 'docs', [sold, order('SO-2', { qty: 1 })])
  const note = deliverNow(company, sold)
  expect(note).toMatchObject({ type: 'DN', from: 'SO-1', ref: 'SO-1', partyName: 'Amal' })
  expect(linesOf(note)).toEqual([
    ['pen', 2, 'carton', 120, 12],
    ['pen', 4, undefined, 1, undefined],
    ['pen', 1, undefined, 1, undefined],
    ['service', 3, undefined, 1, undefined],
  ])
  // The 30 pens stay in stock, as no invoice has moved them. That 29 of them have left shows only
  // in the order: it holds 32 but has 3 open. Taking off those 29 and the one for SO-2 leaves
  // nothing for a second note.
  storeDocument(company, note)
  expect(
    backorders(company).map(({ so, lines }) => [so.id, lines.map(({ at, done, open }) => [at, done, open])]),
  ).toEqual([
    ['SO-1', [[2, 1, 3]]],
    ['SO-2', [[0, 0, 1]]],
  ])
  // The goods have left, though they are in stock until their invoice.
  expect(() => deliverNow(company, sold)).toThrow('Nothing in stock for this order yet')
  // A cancelled note delivers nothing, so all lines are open again, the two cartons as 24 pieces.
  put(company, 'docs', { ...note, status: 'cancelled' })
  expect(soOpen(company, sold).map(({ open }) => open)).toEqual([24, 4, 4, 3])
})

test('deliveries of a part add up to their order, with its discount and shipping', () => {
  begin(item('pen', { openQty: 4 }))
  choose(company, { stockOn: 'delivery' })
  const sold = { ...order('SO-1', { qty: 10, price: 10 }), discount: 10, shipping: 5 }
  put(company, 'docs', sold)
  // The first note takes the 4 pens there are, then 6 more arrive for the second. The second round
  // replaces the same adjustment by its id.
  const invoices = [6, 0].map(more => {
    const note = storeDocument(company, deliverNow(company, sold))
    put(company, 'stockAdj', { id: 'more', date: '2026-12-06', itemId: 'pen', qty: more })
    return convert(company, note, 'TI')
  })
  // Four pens carry 4 of the discount of 10, and the first invoice bears the shipping: 40 - 4 + 5
  // = 41. The other six give 60 - 6 = 54, and both add up to the 95 of the order.
  expect(invoices.map(invoice => docTotals(company, invoice).total)).toEqual([41, 54])
  expect(docTotals(company, sold).total).toBe(95)
})

test('a part of a carton is delivered in pieces: nothing of it stays open for ever', () => {
  begin(item('pen', { openQty: 10, uoms }))
  choose(company, { stockOn: 'delivery' })
  const sold = order('SO-1', { qty: 1, ...carton })
  put(company, 'docs', sold)
  const note = deliverNow(company, sold)
  // Ten pieces don't fill a carton of 12, so the line changes to pieces, at 120 / 12 = 10 each.
  expect(linesOf(note)).toEqual([['pen', 10, 'pcs', 10, undefined]])
  storeDocument(company, note)
  // Progress is counted in pieces, so 2 of the carton's 12 remain.
  expect(soOpen(company, sold)).toMatchObject([{ done: 10, open: 2 }])
  expect(() => deliverNow(company, sold)).toThrow('Nothing in stock for this order yet')
})

test('a pick list goes along the shelves, and names the parts of kits', () => {
  begin(
    item('pen', { bin: 'B-10', openQty: 5 }),
    item('ink', { bin: 'B-9', code: 'I' }),
    item('box'),
    item('set', {
      track: false,
      kit: [
        { itemId: 'ink', qty: 2 },
        { itemId: 'box', qty: 1 },
      ],
    }),
  )
  const sold = order('SO-1', { qty: 3 }, { itemId: 'set', qty: 4 }, { itemId: '', desc: 'Fitting' })
  put(company, 'docs', sold)
  // Numbers in shelf names are compared as numbers, so B-9 comes before B-10, and what has no
  // shelf goes last. Four sets need 8 ink and 4 boxes. The fitting names no item and isn't picked.
  expect(pickRows(company, [sold]).map(({ bin, name, q, have, doc }) => [bin, name, q, have, doc])).toEqual([
    ['B-9', 'ink', 8, 0, 'SO-1'],
    ['B-10', 'pen', 3, 5, 'SO-1'],
    ['', 'box', 4, 0, 'SO-1'],
  ])
})

test('what runs low is ordered once, from its usual supplier', () => {
  begin(
    item('pen', { openQty: 3, reorder: 10, supplierId: 's', cost: 2 }),
    item('ink', { reorder: 0.3, openQty: 0.3 }),
    item('box', { reorder: 5, reorderQty: 50, supplierId: 'gone' }),
    item('full', { reorder: 5, openQty: 6 }),
  )
  put(company, 'suppliers', { id: 's', name: 'Sami' })
  const names = () => [...toOrder(company)].map(([supplier, items]) => [supplier, ...items.map(({ id }) => id)])
  // Ink is listed although its stock only equals its reorder level, while 6 of 5 is enough for the
  // last item. The supplier of the box doesn't exist, so it is grouped with those that have none.
  expect(names()).toEqual([
    ['s', 'pen'],
    ['', 'ink', 'box'],
  ])
  // The box has a fixed reorder quantity of 50; ink is ordered as a whole piece, not as 0.3.
  expect(linesOf(makeOrder(company, '')).map(([id, qty]) => [id, qty])).toEqual([
    ['ink', 1],
    ['box', 50],
  ])
  const made = makeOrder(company, 's')
  // The price on the order is the item's cost.
  expect([made.type, made.partyName, linesOf(made)]).toEqual(['PO', 'Sami', [['pen', 17, 'pcs', 2, undefined]]])
  // Only what was saved is on its way.
  expect(names()).toHaveLength(2)
  storeDocument(company, made)
  expect(names()).toEqual([['', 'ink', 'box']])
  // An order that waits for approval still counts as on its way.
  put(company, 'docs', { ...made, status: 'sent', appr: 'pending' })
  expect(names()).toHaveLength(1)
  // The bill is for one pen of the 17, yet the order no longer counts as on its way, and the pen
  // is listed again.
  put(company, 'docs', { ...order('bill', {}), type: 'PB', from: made.id })
  expect(names()).toHaveLength(2)
})
