/*
 * Bins documents, then restores, purges or cleans them, and checks what that leaves of payments,
 * numbers, back orders and balances. The tests build their own companies from a few bare documents
 * and call the functions on them directly. What one step leaves in docs, payments or bin is what
 * the next one starts from, so the order of the calls matters.
 */
import { beforeEach, expect, test } from 'vitest'
import { balances } from '../../books/balances'
import { newCompany } from '../../core/company'
import { byId, choose, put, remove } from '../../core/records/records'
import { openStore, storeWith } from '../../core/store'
import type { BinEntry, Doc } from '../../core/trade/documents'
import { nextNumber } from '../../core/trade/numbering'
import { docBalance } from '../../core/trade/payments'
import { addDays, today } from '../../core/values/dates'
import { backorders } from '../../inventory/ordering/backorders'
import { binDocument, cleanBin, purgeDocuments, restoreDocument } from './binning'

beforeEach(() => openStore(storeWith(newCompany({}))))

const date = '2026-05-10'
/**
 * The id doubles as the number, and the single line comes to 100, so the balances below are 100
 * less what was paid.
 */
const doc = (id: string, type: string): Doc => ({
  id,
  type,
  number: id,
  date,
  partyId: 'amal',
  partyName: 'Amal',
  lines: [{ qty: 1, price: 100 }],
})

test.each(['invoice', 'note'])('a credit note leaves an invoice with either of them, and comes back: %s', id => {
  const docs = [doc('invoice', 'TI'), doc('note', 'CN'), doc('other', 'TI')]
  // One credit of 60 is two payments that point at each other. Whichever document goes, one is
  // found by docId and the other by cnApp, so both leave with it.
  const payments = [
    { id: '1', docId: 'invoice', cnApp: 'note', date, amount: 60 },
    { id: '2', docId: 'note', cnApp: 'invoice', date, amount: 60 },
    { id: '3', docId: 'other', date, amount: 7 },
  ]
  const company = newCompany({ docs, payments })
  const open = () => company.docs.map(doc => docBalance(company, doc)).sort()
  binDocument(company, id)
  expect(company.payments.map(({ id }) => id)).toEqual(['3'])
  // What remains of the pair owes its full 100 again, the other invoice 100 − 7 = 93. Sorting
  // without a comparer goes by text, which puts 100 before 93.
  expect(open()).toEqual([100, 93])
  restoreDocument(company, id)
  expect(open()).toEqual([40, 40, 93])
  expect(company.bin).toEqual([])
})

test('the number of a deleted document is free once that is gone for good', () => {
  const number = 'TI-2026-0001'
  const company = newCompany({ docs: [{ ...doc('a', 'TI'), number }] })
  binDocument(company, 'a')
  expect(nextNumber(company, 'TI', date)).toBe('TI-2026-0002')
  remove(company, 'bin', 'a')
  expect(nextNumber(company, 'TI', date)).toBe(number)
})

test('a number that was taken meanwhile isn’t given twice', () => {
  const company = newCompany({ docs: [doc('a', 'TI')] })
  for (const id of ['b', 'c']) {
    binDocument(company, company.docs.at(-1)?.id ?? '')
    // Each round bins the only document left and gives its number to the next, so c holds 'a'
    // while a and b are in the bin. Restoring a makes it a-R; then that is taken too, and b needs
    // a second suffix.
    put(company, 'docs', { ...doc(id, 'TI'), number: 'a' })
  }
  expect(restoreDocument(company, 'a')?.number).toBe('a-R')
  expect(restoreDocument(company, 'b')?.number).toBe('a-R-R')
})

test.each([
  ['note', 'slip'],
  ['slip', 'note'],
])('an order stays delivered, whatever between it and its invoice is deleted for good', (...gone) => {
  const way = ['SO order', 'SO second order', 'DN note second', 'PS slip note', 'TI invoice slip'].map(text => {
    const [type = '', id = '', from] = text.split(' ')
    return { ...doc(id, type), from, lines: [{ itemId: 'pen', qty: 1 }] }
  })
  const company = newCompany({ docs: way, items: [{ id: 'pen', name: 'Pen', track: true }] })
  const open = () => backorders(company).map(({ so }) => so.id)
  for (const id of gone) binDocument(company, id)
  expect(open()).toEqual(['order'])
  // Both orders have to end alike. With note first, the binned slip is linked to second and the
  // invoice then takes that over; with slip first, the invoice is linked to note and then to
  // second.
  purgeDocuments(company, ...gone)
  expect(open()).toEqual(['order'])
  // What was delivered for another order that was filled from this one was never delivered for this one.
  binDocument(company, 'second')
  purgeDocuments(company, 'second')
  expect([open(), company.bin]).toEqual([['order'], []])
})

test('what was deleted long enough ago leaves the bin for good, and the books stay as they were', () => {
  const docs = ['old', 'edge', 'new', 'kept'].map(id => doc(id, 'TI'))
  const company = newCompany({ docs, payments: [{ id: '1', docId: 'old', date, amount: 5 }] })
  for (const [id, day] of [
    ['old', -31],
    ['edge', -30],
    ['new', 0],
  ] as const) {
    binDocument(company, id)
    // Binning stamps today, so the day is set afterwards. With 30 days, −31 lies before the limit,
    // while −30 is the limit itself and stays.
    put(company, 'bin', { ...(byId(company.bin, id) as BinEntry), deletedAt: addDays(today(), day) })
  }
  const left = () => company.bin.map(({ id }) => id)
  const books = balances(company)
  cleanBin(company)
  expect(left()).toEqual(['old', 'edge', 'new'])
  choose(company, { binDays: 30 })
  cleanBin(company)
  // The second run finds nothing old enough and writes no audit entry, hence the single one below.
  cleanBin(company)
  expect(left()).toEqual(['edge', 'new'])
  expect(balances(company)).toEqual(books)
  expect(company.audit.filter(({ action }) => action === 'bin').map(({ detail }) => detail)).toEqual([
    'Recycle bin auto-clean: 1 document(s) older than 30 days removed',
  ])
})
