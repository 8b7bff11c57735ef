/*
 * Checks how money is spread over open invoices, receipted, set against credit notes, corrected
 * and refused. Each test stores documents in a new company with one customer, pays them through
 * the functions under test and reads the result from that same company. An amount over several
 * items is in dirhams, while a payment of one document is in that document's currency. The rates
 * have to be in the table first, as foreign payments look them up by day.
 */
import { beforeEach, expect, test } from 'vitest'
import { type Company, newCompany } from '../../core/company'
import { fxAdd } from '../../core/money/rates'
import { allBy } from '../../core/records/records'
import { openStore, storeWith } from '../../core/store'
import { applyCredit, creditable, creditLeft } from '../../core/trade/crediting'
import { docTotals } from '../../core/trade/documents'
import { docBalance } from '../../core/trade/payments'
import { today } from '../../core/values/dates'
import { makeDocument } from '../../documents/making'
import { storeDocument } from '../../documents/storing'
import { allocate, payItems } from './allocating'
import { openItems } from './openitems'
import { changePayment, deletePayment, newEntry, payDocument } from './payments'

let company: Company
const amal = { side: 'c', partyId: 'amal' } as const

/** What one unit of each currency is worth in dirhams. */
const WORTH = { AED: 1, USD: 3.6725, EUR: 4.01, INR: 0.044 }

beforeEach(() => {
  company = newCompany({ customers: [{ id: 'amal', name: 'Amal' }] })
  openStore(storeWith(company))
  // Dirhams are the company's own currency and need no rate. One early date is enough: it serves
  // every later day that has no rate of its own.
  for (const [cur, rate] of Object.entries(WORTH)) if (rate !== 1) fxAdd(company, { cur, date: '2020-01-01', rate })
})

const make = (type: string, price: number, cur: keyof typeof WORTH = 'AED') => {
  const content = {
    partyId: 'amal',
    partyName: 'Amal',
    cur,
    rate: WORTH[cur],
    lines: [{ desc: 'Goods', qty: 1, price }],
  }
  return storeDocument(company, makeDocument(company, type, content))
}

// Each amount paid is in its invoice's currency, and what stays on account is a last payment in
// dirhams. Of 300, 100 pay the first invoice, 50 dollars cost 183.63, and 16.37 remain. Of 400,
// 100 dollars take 367.25, and the other 32.75 at 4.01 make 8.17 euros. A rest of half a fils
// makes no payment.
test.each<[string, Partial<typeof WORTH>, amount: number, paid: number[], advance: number]>([
  ['less than the oldest', { AED: 100, USD: 50 }, 60, [60], 0],
  ['more than all', { AED: 100, USD: 50 }, 300, [100, 50, 16.37], 16.37],
  ['a rest that is no coin', { AED: 100 }, 100.005, [100], 0],
  ['a part of a foreign invoice', { USD: 100, EUR: 50 }, 400, [100, 8.17], 0],
  // A fils is worth more than what it leaves open in rupees.
  ['all of an invoice in small coins', { INR: 1000.07 }, 44, [1000.07], 0],
  ['nothing open', {}, 80, [80], 80],
])('one amount pays the oldest first: %s', (_, invoices, amount, paid, advance) => {
  // The order in the row is the order of storing, so its first invoice is paid first.
  for (const [cur, price] of Object.entries(invoices)) make('TI', price, cur as keyof typeof WORTH)
  const spread = allocate(company, amal, openItems(company, 'c', 'amal'), newEntry(company, amount))
  expect(spread.payments.map(payment => payment.amount)).toEqual(paid)
  expect(spread.advance).toBe(advance)
})

test('a receipt is in the currency of its payments, or in the company’s where they have several', () => {
  // In dirhams, whatever the invoices are in.
  const pay = (amount: number) =>
    payItems(company, amal, openItems(company, 'c', 'amal'), newEntry(company, amount), { receipt: true })
  const receipts = () =>
    allBy(company.docs, 'type', 'RC').map(doc => ({
      cur: doc.cur,
      rate: doc.rate,
      ref: doc.ref,
      prices: doc.lines.map(({ price }) => price),
      total: docTotals(company, doc).total,
    }))
  const dollars = [make('TI', 100, 'USD'), make('TI', 20, 'USD')].map(({ number }) => number)
  // 120 dollars at 3.6725, which clears both invoices exactly.
  pay(440.7)
  const [first, second] = [make('TI', 10, 'USD'), make('TI', 10, 'EUR')]
  // 10 dollars are 36.73 and 10 euros 40.10. With two currencies the receipt falls back to
  // dirhams.
  pay(76.83)
  // Nothing may be open here, or the next 50 would pay an invoice and get a receipt.
  expect(openItems(company, 'c', 'amal')).toEqual([])
  // Money on account confirms no invoice.
  pay(50)
  // What stays on account of the same money stands below the invoices, in what it was paid.
  const more = make('TI', 100)
  payDocument(company, more, newEntry(company, 130), { receipt: true })
  const foreign = make('TI', 100, 'USD')
  // Here 120 are dollars. The 20 too many go on account as 73.45 dirhams, yet the receipt shows
  // them as 20 dollars.
  payDocument(company, foreign, newEntry(company, 120), { receipt: true })
  // Four receipts for five savings: the 50 on account made none.
  expect(receipts()).toEqual([
    { cur: 'USD', rate: 3.6725, ref: dollars.join(', '), prices: [100, 20], total: 120 },
    { cur: 'AED', rate: 1, ref: `${first.number}, ${second.number}`, prices: [36.73, 40.1], total: 76.83 },
    { cur: 'AED', rate: 1, ref: more.number, prices: [100, 30], total: 130 },
    { cur: 'USD', rate: 3.6725, ref: foreign.number, prices: [100, 20], total: 120 },
  ])
})

test('a credit note pays invoices in its currency, as far as nothing of it was given back', () => {
  const note = make('CN', 100)
  // The third invoice is in dollars and needs no name: it only has to be absent from what the
  // credit note can pay.
  const [small, large] = [make('TI', 60), make('TI', 500), make('TI', 70, 'USD')]
  expect(creditable(company, note)).toEqual([small, large])
  expect(applyCredit(company, note, small)).toBe(60)
  expect(creditable(company, note)).toEqual([large])
  // Paying a credit note gives money back. Of 100, 60 went to the small invoice and 15 to the
  // customer, so 25 are left.
  payDocument(company, note, newEntry(company, 15))
  // Limited by what is left of the note, not by the 500 that are open.
  expect(applyCredit(company, note, large)).toBe(25)
  expect(creditLeft(company, note)).toBe(0)
  expect(() => applyCredit(company, note, large)).toThrow('There is nothing left to take off')
  // Whichever of its two payments is deleted, the credit is there again and the invoice open.
  deletePayment(company, company.payments.find(({ docId }) => docId === small.id)?.id ?? '')
  // Deleting one half removes its counterpart on the note too, so 60 return to both. The 25 taken
  // off the large invoice stay: 500 less 25 is 475.
  expect([creditLeft(company, note), docBalance(company, small), docBalance(company, large)]).toEqual([60, 60, 475])
})

test('a cheque over several invoices is put off whole', () => {
  for (const price of [100, 50]) make('TI', price)
  // 200 pay 100 and 50, and the last 50 go on account: three payments with one cheque number.
  const entry = { ...newEntry(company, 200), chqNo: '7', chqDate: '2030-01-01' }
  payItems(company, amal, openItems(company, 'c', 'amal'), entry)
  const [first, ...others] = company.payments
  // The cheque's date passes to all three, while the note stays with the payment that was changed.
  changePayment(company, first?.id ?? '', { chqDate: '2030-02-01', note: 'Put off' })
  expect(company.payments.map(({ chqDate }) => chqDate)).toEqual(Array(3).fill('2030-02-01'))
  // A new number means another cheque, so not even the bank given with it reaches the other two.
  changePayment(company, first?.id ?? '', { chqNo: '8', bank: 'Dana' })
  expect(company.payments.slice(1)).toEqual(others.map(other => ({ ...other, chqDate: '2030-02-01' })))
})

test('what can’t have been paid isn’t stored', () => {
  const invoice = make('TI', 100)
  const entry = newEntry(company, 100)
  // Counted after the invoice is stored, so that only entries made by the refused payments could
  // change it.
  const audited = company.audit.length
  for (const [wrong, reason] of [
    [{ amount: '0' }, 'Enter an amount above zero'],
    [{ amount: -5 }, 'Enter an amount above zero'],
    [{ chqDate: '2030-01-01' }, 'Enter the cheque number'],
  ] as const)
    expect(() => payDocument(company, invoice, { ...entry, ...wrong })).toThrow(reason)
  expect([company.payments.length, company.audit.length]).toEqual([0, audited])
  // An empty date becomes today, the number loses its space, and having a number makes the method
  // a cheque, whatever was chosen.
  payDocument(company, invoice, { ...entry, date: '', chqNo: ' 77', method: 'Cash' })
  expect(company.payments).toMatchObject([{ date: today(), method: 'Cheque', chqNo: '77', docId: invoice.id }])
  const [{ id = '' } = {}] = company.payments
  const later = { chqDate: '2030-01-01' }
  // Emptying the number is refused while a cheque date is given. The date alone passes, because it
  // is checked together with the stored number.
  expect(() => changePayment(company, id, { ...later, chqNo: '' })).toThrow('Enter the cheque number')
  changePayment(company, id, later)
  expect(company.payments).toMatchObject([later])
})
