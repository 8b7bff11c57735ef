/*
 * Writes documents to a real spreadsheet file, reads it back and compares the cells, once for a
 * list of documents and once for a single one.
 */
import { beforeAll, expect, test } from 'vitest'
import { newCompany } from '../../core/company'
import { type LongSheet, readSheets, xlsxBlob } from '../../core/output/sheets'
import { openStore, storeWith } from '../../core/store'
import type { Doc } from '../../core/trade/documents'
import { docRows, docSheet } from './docsheet'

/**
 * Prices hold their tax: 3 × 1.05 = 3.15, which is 3 without 5 %. Less 10 % that is 2.7, the tax
 * on it is 0.135, and with 3 for shipping the total is 5.835. The rate of 12 must not touch these
 * amounts.
 */
const invoice: Doc = {
  id: 'd1',
  type: 'TI',
  number: 'TI-1',
  date: '2026-03-31',
  due: '2026-04-15',
  status: 'sent',
  cur: 'KWD',
  partyName: 'Amal',
  partyTax: '100',
  rate: 12,
  taxInc: true,
  shipping: 3,
  lines: [{ desc: 'Pen', qty: '3', price: 1.05, disc: 10, tax: 5 }],
}
const company = newCompany({ docs: [invoice, { ...invoice, id: 'd2', type: 'DN' }] })
/**
 * Empty cells come back as null. Without any sheet the fallback gives no rows, so the expectations
 * fail instead of the destructuring.
 */
const written = async (...sheet: LongSheet) => (await readSheets(await xlsxBlob([sheet])))[0] ?? ['', []]
beforeAll(() => openStore(storeWith(company)))

test('a list of documents tells the amounts in the currency of each', async () => {
  const [, [head, sale, delivery]] = await written('Documents', docRows(company, company.docs))
  expect(Object.fromEntries(head?.map((name, at) => [name, sale?.[at]]) ?? [])).toEqual({
    Number: 'TI-1',
    Type: 'Tax Invoice',
    Date: '2026-03-31',
    Due: '2026-04-15',
    Party: 'Amal',
    TRN: '100',
    Reference: null,
    Salesperson: null,
    Currency: 'KWD',
    Rate: 12,
    Subtotal: 3,
    Discount: 0.3,
    Tax: 0.135,
    Shipping: 3,
    Total: 5.835,
    Paid: 0,
    Balance: 5.835,
    Status: 'overdue',
  })
  // The same content as a delivery note has no balance, because nobody pays by it.
  expect(delivery?.slice(-2)).toEqual([0, 'sent'])
  const [, [, cancelled]] = await written('Documents', docRows(company, [{ ...invoice, status: 'cancelled' }]))
  expect(cancelled?.slice(-3)).toEqual([0, 0, 'cancelled'])
})

test('the sheet of a document adds up, in its own currency', async () => {
  const [name, rows] = await written(...docSheet(company, invoice))
  expect(name).toBe('TI-1')
  // Seven rows stand above the heading of the lines, so the first line has index 8. Its price is
  // as typed, with tax, and its amount is without.
  expect(rows[8]?.join()).toBe('1,Pen,,,3,,,,,1.05,10,5,2.7')
  expect(rows.slice(-5).map(row => row.slice(11))).toEqual([
    ['Subtotal', 3],
    ['Discount', 0.3],
    ['VAT', 0.135],
    ['Shipping', 3],
    ['Total', 5.835],
  ])
})
