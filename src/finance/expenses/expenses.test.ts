/*
 * Checks how expenses are stored, corrected, paid, copied and deleted, by what these leave in the
 * company's records. A fresh company is built and opened in the store before each test, and a test
 * that needs other settings builds its own in the same way. Drafts go through `storeExpense` and
 * payments through `payExpense`; the tests then read balances, statuses, payments and ledger
 * accounts, or expect a refusal.
 */
import { beforeEach, expect, test } from 'vitest'
import { ledgerBal } from '../../books/balances'
import { type Company, newCompany } from '../../core/company'
import { choose, put } from '../../core/records/records'
import type { Settings } from '../../core/settings/settings'
import { openStore, storeWith } from '../../core/store'
import { type Expense, expBalance, expStatus, expTotals } from '../../core/trade/expenses'
import { newSeries } from '../../core/trade/numbering'
import { freeOnAccount } from '../../core/trade/partymoves'
import { addDays, today } from '../../core/values/dates'
import { r2 } from '../../core/values/values'
import { newEntry } from '../payments/payments'
import { copyExpense, deleteExpense, expenseRedated, newExpense, payExpense, storeExpense } from './expenses'

let company: Company
const date = '2026-05-10'
/**
 * Its number is already taken in the company that `begin` builds, while the EXP series there goes
 * on at 12.
 */
const rent: Expense = { id: 'old', number: 'EXP-7', date: '2026-04-02', category: 'Rent', lines: [{ price: 100 }] }

/**
 * Settings given by a test are spread last, so they replace a default of the same name as a whole.
 */
function begin(settings: Partial<Settings> = {}) {
  company = newCompany({
    accounts: [
      { id: 'till', name: 'Till', type: 'cash', number: '', opening: 0 },
      { id: 'bank', name: 'Bank', type: 'bank', number: '', opening: 0 },
    ],
    suppliers: [{ id: 's1', name: 'Petrosanda', terms: 30 }],
    expenses: [rent],
    settings: { taxRate: 5, numbering: { EXP: { ...newSeries('EXP'), next: 12 } }, ...settings },
  })
  openStore(storeWith(company))
}
beforeEach(() => begin())

/**
 * A function, because `newExpense` needs the company of the running test. The lines come to 3 ×
 * 10.50 = 31.50 plus 1.575 tax, and 20 without tax: 53.075, stored as 53.08. The third has neither
 * text nor price and is dropped.
 */
const fuel = (more: Partial<Expense> = {}): Expense => ({
  ...newExpense(company),
  date,
  lines: [
    { desc: 'Diesel', qty: 3, price: '10.50', tax: 5 },
    { desc: 'Wash', qty: '', price: 20 },
    { desc: ' ', qty: 1, price: 0, tax: 5 },
  ],
  ...more,
})

test.each([
  ['till', 'Cash'],
  ['bank', 'Bank Transfer'],
])('an expense that is paid at once from the %s', (accountId, method) => {
  storeExpense(company, fuel({ accountId, supplierId: 's1', number: 'EXP-150' }), true)
  const [, stored] = company.expenses
  expect(stored).toMatchObject({ payee: 'Petrosanda', due: date, lines: [{ qty: 3 }, { desc: 'Wash', qty: 1 }] })
  expect(company.payments).toMatchObject([{ expId: stored?.id, date, accountId, method, amount: 53.08 }])
  expect(expStatus(company, stored as Expense)).toBe('paid')
  // The typed number 150 is ahead of the series, which stood at 12, so the series moves on behind
  // it.
  expect(company.settings.numbering.EXP?.next).toBe(151)
})

test.each<[string, Partial<Settings>, Partial<Expense>, string]>([
  ['nothing was bought', {}, { lines: [{ desc: '', price: 0 }] }, 'Add what was bought and the price'],
  ['another has its number', {}, { number: ' EXP-7 ' }, 'Number EXP-7 is already used. Change it.'],
])('an expense is refused when %s', (_, settings, more, reason) => {
  begin(settings)
  const before = { ...company }
  expect(() => storeExpense(company, fuel(more), true)).toThrow(reason)
  // Both refusals are thrown before `storeExpense` changes anything. The second number is trimmed
  // before it is compared, so spaces around it don't make it a new one.
  expect(company).toEqual(before)
})

test('an expense that was paid in a closed period keeps its supplier', () => {
  put(company, 'payments', { id: 'early', expId: 'old', date: '2026-04-01', amount: 5 })
  // The lock covers the payment of 1 April but not the expense itself, which is dated the day
  // after.
  choose(company, { lockDate: '2026-04-01' })
  expect(() => storeExpense(company, { ...rent, supplierId: 's1' })).toThrow('Books are locked')
  // An empty supplier counts the same as none, so the payment dates aren't checked and the note
  // can still be changed.
  storeExpense(company, { ...rent, supplierId: '', notes: 'April' })
})

test('an expense is paid in parts, in the coins of its currency, and its payments go with it', () => {
  begin({ currency: 'KWD', decimals: 3 })
  // With three decimals, 5 % of 10.125 is 0.50625 and becomes 0.506, which makes the total 10.631.
  const wages = { ...rent, id: 'w', number: 'EXP-8', due: date, lines: [{ desc: 'Wages', price: 10.125, tax: 5 }] }
  storeExpense(company, wages)
  expect([expTotals(company, wages), expStatus(company, wages)]).toEqual([
    { net: 10.125, tax: 0.506, total: 10.631 },
    'overdue',
  ])
  // The two parts add up to exactly 10.631, so nothing is left open.
  for (const amount of [0.631, 10]) payExpense(company, 'w', newEntry(company, amount))
  expect([expBalance(company, wages), expStatus(company, wages)]).toEqual([0, 'paid'])
  expect(() => payExpense(company, 'w', newEntry(company, 0))).toThrow('Enter an amount above zero')
  deleteExpense(company, 'w')
  expect([company.expenses, company.payments]).toEqual([[rent], []])
  expect(() => payExpense(company, 'w', newEntry(company, 5))).toThrow('Expense not found')
})

test('what was paid too much for an expense goes on account of its supplier, once there is one', () => {
  // Stores the last expense again at another price, and answers its balance and what is free on
  // account of the supplier.
  const cheaper = (price: number, more: Partial<Expense> = {}) => {
    const stored = company.expenses.at(-1) as Expense
    storeExpense(company, { ...stored, lines: [{ desc: 'Diesel', price }], ...more })
    return [expBalance(company, { ...stored, lines: [{ price }] }), freeOnAccount(company, 's', 's1')].map(r2)
  }
  storeExpense(company, fuel({ accountId: 'bank' }), true)
  // Without a supplier nobody can hold the excess, so 40 − 53.08 stays as a negative balance on
  // the expense.
  expect(cheaper(40)).toEqual([-13.08, 0])
  const bank = ledgerBal(company, 'A:bank')
  // The payment was in a month that is closed by now.
  choose(company, { closedTo: date })
  const later = { date: addDays(date, 1) }
  expect(() => cheaper(30, later)).toThrow('closed period')
  // Giving the expense a supplier changes the books on the day of its payment, so that day has to
  // be open again.
  choose(company, { closedTo: '' })
  expect(cheaper(40, { ...later, supplierId: 's1' })).toEqual([0, 13.08])
  choose(company, { closedTo: date })
  // The expense now lies after the closed day, so it can still get cheaper. Another 10 goes on
  // account: 13.08 + 10 = 23.08.
  expect(cheaper(30)).toEqual([0, 23.08])
  // The bank keeps its balance throughout. On the day of the payment the supplier has the whole
  // 53.08, and a day later the expense takes 30 of it.
  expect([ledgerBal(company, 'A:bank'), ledgerBal(company, 'S:s1'), ledgerBal(company, 'S:s1', date)]).toEqual([
    bank,
    23.08,
    53.08,
  ])
})

test('number and due date of a new expense follow its date, and a copy begins today', () => {
  const draft = { ...newExpense(company), supplierId: 's1', due: addDays(today(), 30) }
  // While a date is typed, there is none now and then.
  for (const date of ['', '2019-12-20']) {
    // Read first, because `Object.assign` overwrites the date before `expenseRedated` compares
    // with the old one.
    const before = draft.date
    expenseRedated(company, Object.assign(draft, { date }), before)
  }
  // The series stands at 12, and the supplier's 30 days from 20 December 2019 end on 19 January
  // 2020. An empty date counted as today, so the due date was still recognised as a proposed one.
  expect(draft).toMatchObject({ number: 'EXP-2019-0012', due: '2020-01-19' })
  const copy = copyExpense(company, { ...rent, due: '2026-04-17', receipt: 'photo' })
  expect(copy).toMatchObject({ date: today(), category: 'Rent', receipt: 'photo', lines: rent.lines })
  expect([copy.id === rent.id, copy.number === rent.number, copy.due]).toEqual([false, false, undefined])
})
