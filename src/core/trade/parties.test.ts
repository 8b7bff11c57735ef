/*
 * Checks what customers and suppliers owe, and the status of documents and expenses, against sums
 * worked out by hand. Small builders make documents and payments that share one date; each test
 * puts them into a company of its own and reads the figures back. Only the status table needs a
 * fixed clock.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { newCompany } from '../company'
import { put } from '../records/records'
import type { Doc } from './documents'
import { type Expense, expStatus, expTotals } from './expenses'
import { custBalance, suppBalance } from './parties'
import { docBalance, docStatus, type Payment, payDate, payDir } from './payments'

const date = '2026-01-10'
/**
 * With a single line and no tax, the total of a document is simply its price.
 */
const doc = (id: string, type: string, partyId: string, price: number, more: Partial<Doc> = {}): Doc => ({
  id,
  type,
  number: id,
  date,
  partyId,
  lines: [{ qty: 1, price }],
  ...more,
})
const paid = (id: string, amount: number, more: Partial<Payment>): Payment => ({ id, date, amount, ...more })

afterEach(() => {
  // The status table sets the clock, which would otherwise stay set for later tests.
  vi.useRealTimers()
})

test('balances in the books of the company', () => {
  const company = newCompany({
    customers: [{ id: 'cu', name: 'Amal', openBal: '50' }],
    suppliers: [{ id: 'su', name: 'Badr', openBal: 10 }],
    docs: [
      doc('dollars', 'TI', 'cu', 100, { cur: 'USD', rate: 3.6725 }),
      doc('void', 'TI', 'cu', 900, { status: 'cancelled' }),
      doc('credit', 'CN', 'cu', 30),
      doc('bill', 'PB', 'su', 200),
      doc('return', 'PR', 'su', 40),
    ],
    expenses: [
      { id: 'ex', number: '1', date, category: 'Fuel', supplierId: 'su', lines: [{ price: 20, tax: 5 }] },
      { id: 'open', number: '2', date, category: 'Fuel', supplierId: 'su', lines: [{ price: 8 }] },
    ],
    payments: [
      paid('1', 10, { docId: 'dollars' }),
      paid('2', 5, { docId: 'void' }),
      paid('3', 12, { docId: 'credit' }),
      paid('4', 7, { partyId: 'cu', ptype: 'c' }),
      paid('5', 999, { docId: 'dollars', status: 'bounced' }),
      paid('6', 60, { docId: 'bill' }),
      paid('7', 15, { docId: 'return' }),
      paid('8', 21, { expId: 'ex' }),
      paid('9', 3, { partyId: 'su', ptype: 's' }),
      paid('10', 500, { partyId: 'su', ptype: 's', status: 'bounced' }),
      paid('11', 0.5, { partyId: 'cu', docId: 'dollars' }),
    ],
  })
  // The cancelled invoice bills nothing, but the 5 paid for it still counts. Payment 11 names a
  // party and a document, so it counts once, at the document's rate.
  expect(custBalance(company, 'cu')).toBeCloseTo(50 + 367.25 - 10.5 * 3.6725 - 5 - 30 + 12 - 7, 9)
  // Expense 'ex' is missing here because it cancels out: 20 plus 5% tax is 21, all paid by payment
  // 8.
  expect(suppBalance(company, 'su')).toBeCloseTo(10 + 200 - 60 - 40 + 15 + 8 - 3, 9)
  // The direction ignores status, so bounced payments have one too. Refunds turn it round: -1 for
  // the credit note, 1 for the return.
  expect(company.payments.map(payment => payDir(company, payment))).toEqual([1, 1, -1, 1, 1, -1, 1, -1, -1, -1, 1])

  // The same id replaces the payment of 10. It names no party, so the balance only follows if the
  // customer is found through the document.
  put(company, 'payments', paid('1', 20, { docId: 'dollars' }))
  expect(custBalance(company, 'cu')).toBeCloseTo(50 + 367.25 - 20.5 * 3.6725 - 5 - 30 + 12 - 7, 9)
})

// Due today isn't overdue yet, and 0.004 left of 100 counts as paid.
test.each<[string, Doc, number]>([
  ['unpaid', doc('d', 'TI', '', 100, { due: date }), 0],
  ['partial', doc('d', 'TI', '', 100, { due: date }), 40],
  ['paid', doc('d', 'TI', '', 100, { due: '2026-01-01' }), 99.996],
  ['overdue', doc('d', 'TI', '', 100, { due: '2026-01-09' }), 40],
  ['unpaid', doc('d', 'TI', '', 0), 0],
  ['cancelled', doc('d', 'TI', '', 100, { status: 'cancelled' }), 100],
  ['pending', doc('d', 'TI', '', 100, { due: '2026-01-01', appr: 'pending' }), 0],
  ['sent', doc('d', 'QT', '', 100, { status: 'sent', due: '2026-01-01' }), 0],
  ['draft', doc('d', 'CN', '', 100), 0],
])('a document is %s', (status, document, amount) => {
  vi.setSystemTime(new Date(`${date}T12:00`))
  const company = newCompany({ docs: [document], payments: [paid('p', amount, { docId: 'd' })] })
  expect(docStatus(company, document)).toBe(status)
  // A cancelled document has no balance, which fits here only because its row pays the full 100.
  expect(docBalance(company, document)).toBeCloseTo(Number(document.lines[0]?.price) - amount, 9)
})

test('expenses: an empty quantity is one, and nothing to pay is paid', () => {
  const company = newCompany({})
  const expense = (...lines: Expense['lines']): Expense => ({ id: 'ex', number: '1', date, category: 'Fuel', lines })
  expect(expTotals(company, expense({ qty: '', price: '10.111', tax: 5 }, { qty: 2, price: 5 }))).toEqual({
    net: 20.11,
    tax: 0.51,
    total: 20.62,
  })
  // Without lines the total is 0, which is paid for an expense, though a document of 0 is unpaid.
  expect([expStatus(company, expense()), expStatus(company, expense({ price: 1 }))]).toEqual(['paid', 'unpaid'])
})

test('a post-dated cheque counts from its own date', () => {
  const cheque = paid('p', 1, { chqDate: '2026-02-01' })
  // A cheque date before the payment's own changes nothing.
  expect([payDate(cheque), payDate({ ...cheque, chqDate: '2025-12-01' })]).toEqual(['2026-02-01', date])
})
