/*
 * Checks how much stock open sales orders hold back, what is left to sell, and when a sale is
 * questioned for taking it. Each test starts with 40 pens and one order for 24 of them, and
 * changes documents or settings from there. The check for reserved stock is registered around each
 * test, so that storing a document runs it as well.
 */
import { beforeEach, expect, test } from 'vitest'
import { type Company, newCompany } from '../../core/company'
import { choose, put } from '../../core/records/records'
import type { Item } from '../../core/stock/items'
import { openStore, storeWith } from '../../core/store'
import type { Doc, DocLine } from '../../core/trade/documents'
import { docChecks, storeDocument } from '../../documents/storing'
import { availQty, checkReserved, reservedQty, sellQty, soOpenLines } from './available'

/**
 * The set has no stock of its own: selling one takes three pens.
 */
const items: Item[] = [
  { id: 'pen', name: 'Pen', track: true, openQty: 40 },
  { id: 'set', name: 'Set', kit: [{ itemId: 'pen', qty: 3 }] },
]
/**
 * Each line is one pen at price 1 unless told otherwise, and the number equals the id, which is
 * why the log entry below begins with "sale".
 */
const doc = (id: string, type: string, from: string, lines: Partial<DocLine>[], more: Partial<Doc> = {}): Doc => ({
  id,
  type,
  from,
  number: id,
  date: '2026-01-05',
  partyName: 'Amal',
  lines: lines.map(line => ({ itemId: 'pen', qty: 1, price: 1, ...line })),
  ...more,
})
const carton = { unit: 'carton', uf: 12 }

let company: Company
beforeEach(() => {
  company = newCompany({ items, docs: [doc('order', 'SO', '', [{ qty: 2, ...carton }])] })
  openStore(storeWith(company))
  // The list of checks is shared by all tests. Vitest runs the function returned here after each
  // one, so the check is never registered twice.
  docChecks.push(checkReserved)
  return () => void docChecks.splice(docChecks.indexOf(checkReserved), 1)
})

test('an order holds its goods until they leave the stock, by note or by invoice', () => {
  // Two cartons of 12 hold 24, which leaves 16 of 40. For the order itself its own 24 don't count,
  // so it sees 40.
  expect([reservedQty(company, 'pen'), availQty(company, 'pen'), availQty(company, 'pen', 'order')]).toEqual([
    24, 16, 40,
  ])
  put(company, 'docs', doc('note', 'DN', 'order', [{ qty: 10 }]))
  // Stock goes out with invoices at first, so the note alone releases nothing.
  expect(reservedQty(company, 'pen')).toBe(24)
  put(company, 'docs', doc('invoice', 'TI', 'note', [{ qty: 10 }]))
  // The invoice takes 10 out of stock: 30 are there, 14 are still held, and 16 stay free as
  // before.
  expect([reservedQty(company, 'pen'), availQty(company, 'pen')]).toEqual([14, 16])
  choose(company, { stockOn: 'delivery' })
  // Now the note moves the 10 instead of the invoice. They must be counted once, so nothing
  // changes.
  expect([reservedQty(company, 'pen'), availQty(company, 'pen')]).toEqual([14, 16])
  // The way back.
  put(company, 'docs', doc('note', 'DN', 'order', [{ qty: 10 }], { status: 'cancelled' }))
  expect([reservedQty(company, 'pen'), availQty(company, 'pen')]).toEqual([24, 16])
})

test('nothing is held for orders that are done with, drafts, services and what a supplier sends himself', () => {
  const others: Partial<Doc>[] = [
    { status: 'closed' },
    { status: 'cancelled' },
    { draftOnly: true },
    { dropShip: true },
  ]
  put(
    company,
    'docs',
    others.map((more, at) => doc(`o${at}`, 'SO', '', [{ qty: 5 }], more)),
  )
  // Neither line holds anything: the set isn't tracked, and the fitting names no item.
  put(company, 'docs', doc('service', 'SO', '', [{ itemId: 'set' }, { itemId: '', desc: 'Fitting' }]))
  expect(soOpenLines(company)).toMatchObject([{ so: { id: 'order' }, itemId: 'pen', qty: 24 }])
})

test('goods on hold and at a customer’s are there, but nobody can sell them', () => {
  put(company, 'warehouses', [
    { id: 'hold', name: 'Quarantine', address: '', hold: true },
    { id: 'shop', name: 'Their shop', address: '', consign: 'amal' },
  ])
  const moved = (wh: string, qty: number) => ({ id: wh, date: '2026-01-02', itemId: 'pen', qty, wh })
  put(company, 'stockAdj', [moved('hold', 4), moved('shop', 3)])
  // The adjustments raise the stock to 47. The 24 held and the 7 in the two special places come
  // off; for the order itself only the 7 do.
  expect([sellQty(company, 'pen'), sellQty(company, 'pen', 'order')]).toEqual([47 - 24 - 7, 40])
})

test('whoever sells what others have ordered is asked, and the log tells that he did', () => {
  const sale = (id: string, qty: number, more: Partial<Doc> = {}) => doc(id, 'TI', '', [{ qty }], more)
  const doubt = (sale: Doc) => checkReserved(company, sale)?.details
  expect(doubt(sale('sale', 17))).toBeUndefined()
  choose(company, { reserveWarn: true })
  // Taking exactly the 16 that are free is fine; the 17th pen raises the question.
  expect(doubt(sale('sale', 16))).toBeUndefined()
  const told = 'Pen: 40 in stock, 24 reserved for sales orders, 16 free – you are selling 17'
  expect(doubt(sale('sale', 17))).toEqual([told])
  // Six sets are counted as the 18 pens in them.
  expect(doubt(doc('sets', 'TI', '', [{ itemId: 'set', qty: 6 }]))?.[0]).toContain('you are selling 18')
  // It is for the order itself, also by way of a delivery note.
  put(company, 'docs', doc('note', 'DN', 'order', [{ qty: 24 }]))
  // The live note behind the invoice ends the check before any quantities are compared.
  expect(doubt(doc('invoice', 'TI', 'note', [{ qty: 24 }]))).toBeUndefined()
  // Whichever moves the stock, the first of the two is asked about.
  put(company, 'docs', doc('note', 'DN', 'order', [{ qty: 24 }], { status: 'cancelled' }))
  for (const stockOn of ['delivery', 'invoice'] as const) {
    choose(company, { stockOn })
    for (const [first, next] of [
      ['DN', 'TI'],
      ['TI', 'DN'],
    ] as const) {
      const source = doc('first', first, '', [{ qty: 17 }])
      expect(doubt(source)).toHaveLength(1)
      const following = doc('next', next, 'first', [{ qty: 17 }])
      put(company, 'docs', source)
      // The source is stored and live, so its follower isn't asked about again.
      expect(doubt(following)).toBeUndefined()
      put(company, 'docs', { ...source, status: 'cancelled' })
      // A cancelled source no longer answers for the sale, so the follower is asked about itself.
      expect(doubt(following)).toHaveLength(1)
    }
  }

  storeDocument(company, sale('sale', 17))
  expect(company.audit.at(-1)).toMatchObject({ action: 'Reserved stock sold', detail: `sale · ${told}` })
  const { length } = company.audit
  // The sale is stored already, so the check gets a previous version and stays silent, even though
  // 18 are taken now.
  storeDocument(company, sale('sale', 18))
  expect(company.audit.slice(length).map(({ action }) => action)).toEqual(['Edited Tax Invoice'])
})
