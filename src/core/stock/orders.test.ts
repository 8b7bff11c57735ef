/*
 * Checks how the goods of an order are counted off against documents made from it, directly or by
 * way of others. Small companies are built around one shared order, and what is done and open of
 * its lines is compared.
 */
import { expect, test } from 'vitest'
import { newCompany } from '../company'
import type { Doc, DocLine } from '../trade/documents'
import { live } from '../trade/documents'
import { orderLines } from './orders'

const doc = (id: string, type: string, from: string, lines: Partial<DocLine>[], more: Partial<Doc> = {}): Doc => ({
  id,
  type,
  from,
  number: id,
  date: '2026-01-05',
  lines: lines.map(line => ({ itemId: 'pen', qty: 1, ...line })),
  ...more,
})
/**
 * Two lines share an item, so 26 delivered units fill the first with 2 × 12 = 24 and leave 2 for
 * the second. The third has no item and is matched by its description.
 */
const order = doc('order', 'SO', '', [{ qty: 2, uf: 12 }, { qty: 5 }, { itemId: '', desc: 'Fitting', qty: 3 }])
/**
 * What fails this isn't counted, but the search goes on through it unless it is another order.
 */
const isDelivery = (doc: Doc) => live(doc) && ['DN', 'TI'].includes(doc.type)
const open = (...docs: Doc[]) =>
  orderLines(newCompany({ docs: [order, ...docs] }), order, isDelivery).map(({ done, open }) => [done, open])

test('what is still open of an order, in base units and line by line', () => {
  const note = doc('note', 'DN', 'order', [{ qty: 26 }])
  // The invoice of a delivery delivers nothing more.
  const invoice = doc('invoice', 'TI', 'note', [{ qty: 26 }])
  const rest = [[0, 3]]
  expect(open()).toEqual([[0, 24], [0, 5], ...rest])
  expect(open(note, invoice)).toEqual([[24, 0], [2, 3], ...rest])
  // Too much counts on the last line, so that somebody may notice.
  expect(open(note, doc('more', 'DN', 'order', [{ qty: 9 }, { itemId: '', desc: 'Fitting', qty: 1 }]))).toEqual([
    [24, 0],
    [11, 0],
    [1, 2],
  ])
  // Delivered after all, though the note was cancelled; and by way of a proforma.
  expect(open({ ...note, status: 'cancelled' }, invoice)).toEqual([[24, 0], [2, 3], ...rest])
  // The invoice names only the note as its source, so its 26 units are found by way of the bin.
  const bin = [{ ...note, deletedAt: '2026-01-06', _payments: [] }]
  const withoutNote = newCompany({ docs: [order, invoice], bin })
  expect(orderLines(withoutNote, order, isDelivery).map(({ open }) => open)).toEqual([0, 3, 3])
  expect(open(doc('proforma', 'PI', 'order', []), doc('sale', 'TI', 'proforma', [{ qty: 4 }]))[0]).toEqual([4, 20])
})

test('another order that was filled from this one has deliveries of its own, and a circle ends', () => {
  const next = doc('next', 'SO', 'order', [{ qty: 24 }])
  expect(open(next, doc('note', 'DN', 'next', [{ qty: 24 }]))[0]).toEqual([0, 24])
  const offers = [doc('offer', 'QT', 'later', []), doc('later', 'QT', 'order', []), doc('again', 'QT', 'later', [])]
  // This copy closes the circle. It is another object than `order`, so its equal type ends the
  // search, not the set of documents already visited.
  expect(open(...offers, { ...order, from: 'again' })[0]).toEqual([0, 24])
})
