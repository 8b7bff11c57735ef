/*
 * Checks the codes given to new parties and the commission of a salesperson, on small companies
 * made in memory.
 */
import { expect, test } from 'vitest'
import { newCompany } from '../core/company'
import { makeDocument } from '../documents/making'
import { newParty } from './parties'
import { commissionOf, soldBy } from './salespersons'

test('a new party gets a code that nobody has', () => {
  // Three customers make the count begin after 103. C-104 and C-105 are taken, so C-106 is the
  // first free one; without suppliers it begins after 100.
  const customers = ['C-101', 'C-104', 'C-105'].map((code, i) => ({ id: `c${i}`, code, name: code }))
  const company = newCompany({ customers })
  expect(newParty(company, 'c').code).toBe('C-106')
  expect(newParty(company, 's').code).toBe('S-101')
})

test('commission follows from what was sold, less what came back', () => {
  const company = newCompany({ settings: { taxRate: 5 } })
  const doc = (id: string, type: string, price: number, more = {}) => {
    const made = makeDocument(company, type)
    const lines = made.lines.map(line => ({ ...line, desc: 'Bolts', qty: 1, price, tax: 5 }))
    return { ...made, id, lines, status: 'sent' as const, spId: 'sp1', ...more }
  }
  const sp = { id: 'sp1', name: 'Nadia', phone: '', email: '', commission: 2 }
  // Sales include tax: (1000 − 100) × 1.05 = 945, and 2 % of that is 18.9. The quotation, the
  // cancelled invoice and the one of sp2 add nothing, which leaves two documents.
  const docs = [
    doc('d1', 'TI', 1000),
    doc('d2', 'CN', 100),
    doc('d3', 'QT', 500),
    doc('d4', 'TI', 300, { status: 'cancelled' }),
    doc('d5', 'TI', 400, { spId: 'sp2' }),
  ]
  const books = newCompany({ docs, salespersons: [sp] })
  expect(soldBy(books, 'sp1')).toEqual({ docs: 2, sales: 945 })
  expect(commissionOf(books, sp)).toBeCloseTo(18.9)
})
