/*
 * Stores one bill, alters a second one that is otherwise equal, and checks whether checkDuplicate
 * asks about it. In each row the first object changes the new bill, the second changes the stored
 * one, and the last value is what the question should name.
 */
import { expect, test } from 'vitest'
import { newCompany } from '../../core/company'
import type { Doc } from '../../core/trade/documents'
import { checkDuplicate } from './duplicates'

const bill: Doc = {
  id: 'old',
  type: 'PB',
  number: 'PB-1',
  date: '2026-03-01',
  partyName: 'Torqline',
  ref: 'A-77',
  lines: [{ desc: 'Drill', qty: 1, price: 100 }],
}
const other = { date: '2026-03-05', lines: [{ desc: 'Saw', qty: 1, price: 90 }] }

// From 'itself' on, reference, date and amount stay alike, so only what the row changes can keep
// the question away.
test.each<[string, Partial<Doc>, Partial<Doc>, string | undefined]>([
  ['the same reference', other, {}, 'reference'],
  ['the same amount on one day', { ref: '' }, {}, 'amount and date'],
  ['neither', { ...other, ref: '' }, { ref: '' }, undefined],
  ['itself', { id: 'old' }, {}, undefined],
  ['another supplier', { partyName: 'Petrosanda' }, {}, undefined],
  ['one that was cancelled', {}, { status: 'cancelled' }, undefined],
  ['a draft', { status: 'draft', draftOnly: true }, {}, undefined],
  ['sales at the counter', { type: 'TI', pos: true }, { type: 'TI', pos: true }, undefined],
  ['an order', { type: 'PO' }, { type: 'PO' }, undefined],
])('a bill that is entered twice is noticed: %s', (_, change, before, what) => {
  const company = newCompany({ docs: [{ ...bill, ...before }] })
  const question = `This looks like a duplicate of PB-1 (01 Mar 2026, same ${what}). Save anyway?`
  // Where `what` is undefined, `&&` yields undefined, which is the answer expected when nothing is
  // alike.
  expect(checkDuplicate(company, { ...bill, id: 'new', ...change })).toBe(what && question)
})
