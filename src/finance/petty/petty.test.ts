import { expect, test } from 'vitest'
import { accBalance } from '../../books/balances'
import { newCompany } from '../../core/company'
import { openStore, storeWith } from '../../core/store'
import { expTotals } from '../../core/trade/expenses'
import { needed, newFund, newPettyVoucher, pettyBook, storeFund, storePettyVoucher, topUp } from './petty'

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
  const rows = pettyBook(company, fund.id, '', '2999-12-31')
  expect(rows.at(-1)?.balance).toBe(20)
})
