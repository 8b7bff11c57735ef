import { beforeAll, expect, test } from 'vitest'
import { accBalance } from '../../books/balances'
import { newCompany } from '../../core/company'
import { openStore, storeWith } from '../../core/store'
import { type Expense, expStatus, expTotals } from '../../core/trade/expenses'
import { addDays, today } from '../../core/values/dates'
import { storeExpense } from '../expenses/expenses'
import { install, needed, newFund, newPettyVoucher, pettyBook, storeFund, storePettyVoucher, topUp } from './petty'

beforeAll(install)

test('a fund is spent by vouchers and filled up to its float, in the coins of the company', () => {
  const company = newCompany({
    settings: { currency: 'KWD', currencySymbol: 'KWD', decimals: 3 },
    suppliers: [{ id: 's', name: 'Corner Shop' }],
  })
  openStore(storeWith(company))
  const fund = { ...newFund(), float: 20 }
  storeFund(company, fund, 'acBank')
  expect(accBalance(company, fund.id)).toBe(20)

  const voucher = { ...newPettyVoucher(company, fund.id), payee: 'corner shop', amount: 1.115, tax: 5 }
  expect(() => storePettyVoucher(company, { ...voucher, amount: 0 })).toThrow('Enter the amount')
  expect(() => storePettyVoucher(company, { ...voucher, tax: 101 })).toThrow('VAT % is not right')
  expect([1, 2].map(() => storePettyVoucher(company, voucher).number)).toEqual(['PCV-0001', 'PCV-0002'])
  const [expense] = company.expenses
  expect([expense?.supplierId, expense && expTotals(company, expense).total]).toEqual(['s', 1.171])
  expect(company.payments.map(({ amount }) => amount)).toEqual([1.171, 1.171])

  expect(needed(company, fund)).toBe(2.342)
  topUp(company, fund.id, { from: 'acBank', amount: 2.342, date: '', ref: '77' })
  expect([needed(company, fund), company.transfers.at(-1)?.note]).toEqual([0, 'Petty cash top-up · 77'])
  const rows = () =>
    pettyBook(company, fund.id, '', '2999-12-31').map(({ received, paid, balance }) => [received, paid, balance])
  // On one day, money is there before it is spent.
  expect(rows()).toEqual([
    [0, 0, 0],
    [20, 0, 20],
    [2.342, 0, 22.342],
    [0, 1.171, 21.171],
    [0, 1.171, 20],
  ])

  // A corrected voucher took as much out of the fund as it says.
  const [first, second] = company.expenses as [Expense, Expense]
  storeExpense(company, { ...first, lines: [{ desc: 'Nails', price: 3, tax: 0 }] })
  storeExpense(company, { ...second, accountId: 'acCash', date: addDays(today(), -1) })
  expect(company.payments).toMatchObject([
    { amount: 3, accountId: fund.id },
    { amount: 1.171, accountId: 'acCash', date: addDays(today(), -1) },
  ])
  expect(company.expenses.map(expense => expStatus(company, expense))).toEqual(['paid', 'paid'])
  expect(accBalance(company, fund.id)).toBeCloseTo(19.342, 9)
})
