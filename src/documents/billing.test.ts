/*
 * Checks that something billed belongs to one invoice at a time, and is free again once that
 * invoice no longer counts. The helpers store and change documents in a company made anew for each
 * test, which sends them past the guard that `install` adds; `billed` then tells which invoice
 * holds an id.
 */
import { beforeAll, beforeEach, expect, test } from 'vitest'
import { type Company, newCompany } from '../core/company'
import { byId, put } from '../core/records/records'
import { openStore, storeWith } from '../core/store'
import type { Doc } from '../core/trade/documents'
import { billedOn, install } from './billing'
import { binDocument, restoreDocument } from './changes/binning'
import { convert, duplicate } from './changes/copying'
import { makeDocument } from './making'
import { storeDocument } from './storing'

// Once for all tests: `install` pushes the guard onto a shared list, so a second call would add it
// twice.
beforeAll(install)

let company: Company
beforeEach(() => {
  company = newCompany({ customers: [{ id: 'amal', name: 'Amal' }] })
  openStore(storeWith(company))
})

const bill = (...bills: string[]) => {
  const party = { partyId: 'amal', partyName: 'Amal' }
  const lines = bills.map(id => ({ desc: `Work ${id}`, qty: 1, price: 100, bills: [id] }))
  return storeDocument(company, makeDocument(company, 'TI', { ...party, lines }))
}
const change = ({ id }: Doc, changes: Partial<Doc>) =>
  put(company, 'docs', { ...(byId(company.docs, id) as Doc), ...changes })
const billed = (id = 'a') => billedOn(company, id)?.number

// Both steps get the invoice as first stored. That is why `doc.lines` can bring back the line for
// `a` after `slice(1)` took it out.
test.each<[string, (doc: Doc) => unknown, (doc: Doc) => unknown]>([
  ['deleted', ({ id }) => binDocument(company, id), ({ id }) => restoreDocument(company, id)],
  ['cancelled', doc => change(doc, { status: 'cancelled' }), doc => change(doc, { status: 'sent' })],
  ['rejected', doc => change(doc, { appr: 'rejected' }), doc => change(doc, { appr: 'pending' })],
  ['a draft again', doc => change(doc, { draftOnly: true }), doc => change(doc, { draftOnly: undefined })],
  ['a quotation', doc => change(doc, { type: 'QT' }), doc => change(doc, { type: 'TI' })],
  ['without the line', doc => change(doc, { lines: doc.lines.slice(1) }), doc => change(doc, { lines: doc.lines })],
])('what an invoice billed is free once that is %s, and billed again only if nobody else did', (_, leave, back) => {
  const first = bill('a', 'b')
  leave(first)
  expect(billed()).toBeUndefined()
  back(first)
  expect(billed()).toBe(first.number)
  leave(first)
  const second = bill('a')
  // On its return the invoice did not bill `a` just before, so `a` is looked up again and found on
  // the second one.
  expect(() => back(first)).toThrow(`Already billed on ${second.number}: Work a`)
  expect(billed()).toBe(second.number)
})

test('nothing is billed twice, but an invoice that waits for approval can be changed', () => {
  const first = bill('a')
  change(first, { appr: 'pending' })
  expect(billed()).toBe(first.number)
  // `b` is still free, but one taken id is enough to refuse the whole invoice.
  expect(() => bill('b', 'a')).toThrow(`Already billed on ${first.number}`)
  change(first, { notes: 'Thanks' })
  for (const copy of [duplicate(company, first), convert(company, first, 'DBN')]) storeDocument(company, copy)
  expect(company.docs).toHaveLength(3)
})
