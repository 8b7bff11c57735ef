/*
 * Follows money that a party has with the company: how it pays invoices, bills and expenses, comes
 * free when those go away, and is paid back. The tests use the real functions for storing, paying
 * and binning on one shared `company`, which is built anew before each test. Then they compare
 * what is free, what is open and what the books say. Within a test the steps build on each other,
 * so a figure often includes what an earlier step left behind.
 */
import { beforeEach, expect, test } from 'vitest'
import { balances } from '../../books/balances'
import { type Company, newCompany } from '../../core/company'
import { byId, choose, put, remove } from '../../core/records/records'
import { openStore, storeWith } from '../../core/store'
import { applyCredit } from '../../core/trade/crediting'
import type { Doc } from '../../core/trade/documents'
import { custBalance } from '../../core/trade/parties'
import { freeOnAccount } from '../../core/trade/partymoves'
import { docBalance } from '../../core/trade/payments'
import { addDays, today } from '../../core/values/dates'
import { r2 } from '../../core/values/values'
import { binDocument, restoreDocument } from '../../documents/changes/binning'
import { makeDocument } from '../../documents/making'
import { refundable } from '../../documents/refundable'
import { storeDocument } from '../../documents/storing'
import { deleteExpense, newExpense, payExpense, storeExpense } from '../expenses/expenses'
import { payItems } from './allocating'
import { dueOf } from './onaccount'
import { openItems } from './openitems'
import { accountFor, changeMoney, deletePayment, newEntry, payDocument } from './payments'
import { refund } from './refunds'

let company: Company
const amal = { side: 'c', partyId: 'amal' } as const
const RATES = { AED: 1, USD: 3.6725, INR: 0.0439 }
/**
 * Earlier than the lock date that some tests set 30 days back, so that an advance of this day lies
 * in the locked time.
 */
const lastYear = addDays(today(), -365)

beforeEach(() => {
  company = newCompany({
    customers: ['amal', 'badr'].map(id => ({ id, name: id })),
    suppliers: [{ id: 'dana', name: 'dana' }],
  })
  // The store has to hold this very company, since the tests go on to change and read it directly.
  openStore(storeWith(company))
})

/**
 * Stores a finished document of one line for amal, at the fixed rate of its currency; `more` goes
 * last and can change the party.
 */
const make = (type: string, price: number, more: Partial<Doc> = {}) => {
  const cur = (more.cur ?? 'AED') as keyof typeof RATES
  const party = { partyId: 'amal', partyName: 'amal', rate: RATES[cur] }
  const lines = [{ desc: 'Goods', qty: 1, price }]
  return storeDocument(company, makeDocument(company, type, { ...party, lines, ...more }))
}
/**
 * Without a document the payment is money on account. It is put straight into the records, so none
 * of the checks for entering a payment apply.
 */
const advance = (id: string, amount: number, date = lastYear) =>
  put(company, 'payments', { id, partyId: 'amal', ptype: 'c', date, amount, accountId: 'acBank', method: 'Cheque' })
const free = () => r2(freeOnAccount(company, 'c', 'amal'))
const bank = () => r2(balances(company).get('A:acBank') ?? 0)
/**
 * No new money: with `fromAccount`, whatever gets paid then comes from the account.
 */
const nothing = () => newEntry(company, 0)
const pay = (doc: Doc, amount = 0) => payDocument(company, doc, newEntry(company, amount), { fromAccount: true })

// Each row ends with what is open of the invoice, in its currency, and what is left on account.
// Three advances of 150 together leave 30 after an invoice of 120. An opening balance of 450 takes
// its part of 500 first, so 50 is left for the 120. In dollars, 1000 / 3.6725 pays 272.29 of 500.
// The rupee invoice is worth 44.001, so 44 settles it, though two hundredths of a rupee would
// remain by plain division.
test.each<
  [string, advances: number[], openBal: number, invoice: number, keyof typeof RATES, open: number, left: number]
>([
  ['a larger one is divided', [500], 0, 120, 'AED', 0, 380],
  ['smaller ones go after each other', [50, 40, 60], 0, 120, 'AED', 0, 30],
  ['an opening balance comes first', [500], 450, 120, 'AED', 70, 0],
  ['a foreign invoice takes it at its own rate', [1000], 0, 500, 'USD', 227.71, 0],
  ['less than half a coin of ours leaves no coin of theirs open', [44], 0, 1002.3, 'INR', 0, 0],
])(
  'money on account pays an invoice, and the books of its day stay: %s',
  (_, advances, openBal, price, cur, open, left) => {
    put(company, 'customers', { id: 'amal', name: 'amal', openBal })
    for (const [at, amount] of advances.entries()) advance(`a${at}`, amount)
    const invoice = make('TI', price, { cur })
    // Set after the advances are stored: from here on they lie in the locked time, and paying has
    // to divide them without moving that day's balances.
    choose(company, { lockDate: addDays(today(), -30) })
    const before = balances(company, '', lastYear)
    pay(invoice)
    expect([r2(docBalance(company, invoice)), free()]).toEqual([open, left])
    for (const [ledger, balance] of balances(company, '', lastYear))
      expect(balance, ledger).toBeCloseTo(before.get(ledger) ?? 0, 2)
    // The part that pays the invoice keeps the day, account and method of the advance. With
    // today's date, the old balances would change.
    expect(company.payments.find(({ docId }) => docId === invoice.id)).toMatchObject({
      date: lastYear,
      accountId: 'acBank',
      method: 'Cheque',
    })
  },
)

test.each([
  ['an advance', 0],
  ['the credit that he started with', -500],
])('whatever becomes of the invoice that %s paid, the money is there once', (_, openBal) => {
  // Each way takes an invoice that is already paid from the account, and ends its claim on that
  // money.
  const ways: Record<string, (invoice: Doc) => void> = {
    'payment deleted': ({ id }) => deletePayment(company, company.payments.find(({ docId }) => docId === id)?.id ?? ''),
    cancelled: invoice => storeDocument(company, { ...invoice, status: 'cancelled' }),
    'made an offer': invoice => storeDocument(company, { ...invoice, type: 'QT' }),
    'given to somebody else': invoice => storeDocument(company, { ...invoice, partyId: 'badr', partyName: 'badr' }),
    'deleted for good': ({ id }) => {
      // First into the bin and then out of it, so that nothing is left to restore.
      binDocument(company, id)
      remove(company, 'bin', id)
    },
    'deleted and restored': ({ id }) => {
      binDocument(company, id)
      restoreDocument(company, id)
    },
  }
  put(company, 'customers', { id: 'amal', name: 'amal', openBal })
  // The 500 comes either from an advance or from the opening balance, for which there is no
  // payment to give back.
  if (!openBal) advance('a', 500)
  const had = bank()
  choose(company, { lockDate: addDays(today(), -30) })
  for (const [way, leave] of Object.entries(ways)) {
    const invoice = make('TI', 120)
    pay(invoice)
    // 120 of the 500 is used: 380 stays free, and the customer's balance is the same 380 in his
    // favour.
    expect([free(), docBalance(company, invoice), custBalance(company, 'amal')], way).toEqual([380, 0, -380])
    leave(invoice)
    // The whole 500 is free again, and the bank has neither gained nor lost by it.
    expect([free(), bank()], way).toEqual([500, had])
    expect(custBalance(company, 'amal'), way).toBeCloseTo(balances(company).get('C:amal') ?? 0, 2)
    const stored = byId(company.docs, invoice.id)
    // An invoice that still stands is open in full again, even after it was restored: it doesn't
    // take the money back by itself. A cancelled one asks for nothing.
    if (stored) expect(docBalance(company, stored), way).toBe(way === 'cancelled' ? 0 : 120)
    // Clears the invoice away, so that the next way begins with the same 500.
    binDocument(company, invoice.id)
  }
})

test('an opening balance that paid a foreign invoice was worth what it was, whatever its rate becomes', () => {
  put(company, 'customers', { id: 'amal', name: 'amal', openBal: -1000 })
  const invoice = make('TI', 500, { cur: 'USD' })
  // The opening balance is worth 1000 / 3.6725 = 272.29 dollars, so new money pays the other
  // 227.71 and nothing stays open.
  pay(invoice, docBalance(company, invoice) - 1000 / RATES.USD)
  // At the new rate those 272.29 dollars would be worth 1007.48, which is more than the customer
  // ever had. The part from the opening balance has to stay at 1000.
  storeDocument(company, { ...invoice, rate: 3.7 })
  const left = [docBalance(company, invoice), free(), custBalance(company, 'amal'), balances(company).get('C:amal')]
  for (const amount of left) expect(amount).toBeCloseTo(0, 2)
})

test('what a customer has with us is taken off what he is asked for, once', () => {
  const [first, second] = [make('TI', 100), make('TI', 200)]
  advance('a', 130)
  make('CN', 20)
  // The advance and the credit note make 150. The first invoice uses 100 of it, which leaves 50
  // for the second: 200 − 50 = 150. Counted for both invoices, it would make the second look
  // cheaper than it is.
  expect([dueOf(company, first), dueOf(company, second)]).toEqual([0, 150])
  const account = { fromAccount: true }
  // With no items and no amount there is nothing to pay, even though money is on account.
  expect(() => payItems(company, amal, [], nothing(), account)).toThrow('Enter an amount above zero')
  // 300 is open and 150 on account, so 150 of the new 160 is needed and 10 stays free.
  payItems(company, amal, openItems(company, 'c', 'amal'), newEntry(company, 160), account)
  expect([openItems(company, 'c', 'amal'), free()]).toEqual([[], 10])
})

test('money on account is paid back, but never more than is free', () => {
  advance('a', 100)
  const of = { partyId: 'amal', ptype: 'c' } as const
  pay(make('TI', 30))
  // 30 of the 100 went to the invoice, so 70 is the limit and 71 is refused.
  expect(() => refund(company, of, newEntry(company, 71))).toThrow('No more than AED 70.00 can be paid back')
  refund(company, of, newEntry(company, 50))
  expect([free(), bank(), refundable(company, of)]).toEqual([20, 50, 20])
  // Corrected, it stays a refund.
  changeMoney(company, 'payments', company.payments.at(-1)?.id ?? '', { amount: 60 })
  // Ten more than before has left both the bank and the free money; taken for a payment received,
  // the 60 would have raised them.
  expect([free(), bank()]).toEqual([10, 40])
})

test('a walk-in’s invoice is cancelled once he has his money back', () => {
  // Without a party there is no account on which his money could stay, so cancelling is refused
  // while the company still holds it.
  const invoice = make('TI', 100, { partyId: '', partyName: 'Walk-in' })
  const cancel = () => storeDocument(company, { ...invoice, status: 'cancelled' })
  payDocument(company, invoice, newEntry(company, 100))
  expect(cancel).toThrow('refund them before you cancel it')
  refund(company, { docId: invoice.id }, newEntry(company, 100))
  cancel()
  expect([bank(), refundable(company, { docId: invoice.id })]).toEqual([0, 0])
})

test('what is more than is open stays on account, and a credit note pays no more than its total', () => {
  payDocument(company, make('TI', 100, { cur: 'USD' }), newEntry(company, 120))
  // 20 dollars too much, at 3.6725, are 73.45 in the company's currency.
  expect(free()).toBe(73.45)
  // The same where a payment was typed wrong first.
  const invoice = make('TI', 100)
  payDocument(company, invoice, newEntry(company, 100))
  changeMoney(company, 'payments', company.payments.at(-1)?.id ?? '', { amount: 130 })
  // The correction puts 30 more on account, on top of the 73.45 from before.
  expect([docBalance(company, invoice), free()]).toEqual([0, 103.45])
  const note = make('CN', 50)
  expect(() => payDocument(company, note, newEntry(company, 51))).toThrow('Only AED 50.00 is left of it')
})

// Each case has a name, a step that takes the first invoice away from the note, and one that
// brings it back.
test.each<[string, (invoice: Doc) => void, (invoice: Doc) => void]>([
  [
    'cancelled',
    invoice => storeDocument(company, { ...invoice, status: 'cancelled' }),
    invoice => storeDocument(company, invoice),
  ],
  ['deleted', ({ id }) => binDocument(company, id), ({ id }) => restoreDocument(company, id)],
  [
    'given to somebody else',
    invoice => storeDocument(company, { ...invoice, partyId: 'badr' }),
    invoice => storeDocument(company, invoice),
  ],
])('an invoice that comes back gets what its credit note didn’t pay meanwhile: %s', (_, leave, comeBack) => {
  const [note, first, second] = [make('CN', 100), make('TI', 80), make('TI', 70)]
  applyCredit(company, note, first)
  leave(first)
  // The note gave 80 to the first invoice and has it back by now, so its full 100 is there and the
  // second gets 70.
  applyCredit(company, note, second)
  comeBack(first)
  const open = [note, first, second].map(doc => docBalance(company, doc))
  // 30 was left of the note when the first invoice came back for its 80, so 50 of that stays open.
  // Giving it the old 80 again would spend 150 from a note of 100.
  expect(open).toEqual([0, 50, 0])
})

test('a purchase return pays a bill, and an advance an expense, until that is deleted', () => {
  const dana = { partyId: 'dana', partyName: 'dana' }
  const bill = make('PB', 100, dana)
  applyCredit(company, make('PR', 30, dana), bill)
  expect(docBalance(company, bill)).toBe(70)
  // An opening balance below zero is credit with the supplier: with the advance of 180 it makes
  // 200 on account.
  put(company, 'suppliers', { id: 'dana', name: 'dana', openBal: -20 })
  put(company, 'payments', { id: 'a', partyId: 'dana', ptype: 's', date: lastYear, amount: 180 })
  const rent = { ...newExpense(company), supplierId: 'dana', lines: [{ price: 50 }] }
  storeExpense(company, rent)
  payExpense(company, rent.id, nothing(), { fromAccount: true })
  const owed = () => [freeOnAccount(company, 's', 'dana'), r2(balances(company).get('S:dana') ?? 0)]
  // The rent took 50 of the 200. The books also count the 70 still owed for the bill: 150 − 70 =
  // 80.
  expect(owed()).toEqual([150, 80])
  deleteExpense(company, rent.id)
  // Deleting the expense frees its 50 but leaves the advance itself in place.
  expect(owed()).toEqual([200, 130])
})

test('a payment begins with the second account, and its method and account suit each other', () => {
  const kinds = { till: 'cash', bank: 'bank', safe: 'cash', phone: 'wallet' } as const
  const accounts = Object.entries(kinds).map(([id, type]) => ({ id, name: id, type, number: '', opening: 0 }))
  company = newCompany({ accounts })
  // Gives the account and the method that a new entry begins with, with or without an account
  // asked for.
  const begun = (accountId?: string) => {
    const entry = newEntry(company, 1, accountId)
    return [entry.accountId, entry.method]
  }
  expect([begun(), begun('safe')]).toEqual([
    ['bank', 'Bank Transfer'],
    ['safe', 'Cash'],
  ])
  const methods = ['Cash', 'Cheque', 'Wallet', 'Other']
  // The safe is kept where it suits the method, though the till is a cash account too and comes
  // first. A cheque needs a bank account and a wallet payment a wallet, so those two move away
  // from it.
  expect(methods.map(method => accountFor(company, method, 'safe'))).toEqual(['safe', 'bank', 'phone', 'safe'])
})
