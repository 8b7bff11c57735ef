import { afterEach, expect, test } from 'vitest'
import { mixedCompany } from '../../bench/mixed'
import type { Company } from '../core/company'
import { addDays, addMonths } from '../core/dates'
import { curDec, moneyRound } from '../core/money/money'
import { sampleCo } from '../core/sample/sample'
import { stockSummary } from '../core/stock/costing'
import { extraTaxes } from '../core/trade/documents'
import { custBalance, suppBalance } from '../core/trade/parties'
import { balances, ledgerBal } from './balances'
import { journal } from './journal'
import { bsFigures, plFigures } from './statements'

afterEach(() => {
  extraTaxes.length = 0
})

test.each<[string, () => Company]>([
  ['the sample company', sampleCo],
  ['a company in dirhams', () => mixedCompany('AED')],
  ['one in dinars', () => mixedCompany('KWD')],
  ['one in rupees', () => mixedCompany('INR')],
])('the books of %s agree with its records', (_, make) => {
  extraTaxes.push((company, { cur, number = '' }: { cur?: string; number?: string }, { net }) =>
    number.endsWith('7')
      ? { key: 'T2', name: 'City', rate: 1.5, amount: moneyRound(net * 0.015, curDec(company, cur)) }
      : undefined,
  )
  const company = make()
  const entries = journal(company)
  for (const { ref, type, lines } of entries) {
    const difference = lines.reduce((sum, { dr, cr }) => sum + dr - cr, 0)
    expect(Math.abs(difference), `${type} ${ref}`).toBeLessThan(1e-6)
  }
  for (const { id } of company.customers) expect(ledgerBal(company, `C:${id}`)).toBeCloseTo(custBalance(company, id), 6)
  for (const { id } of company.suppliers)
    expect(-ledgerBal(company, `S:${id}`)).toBeCloseTo(suppBalance(company, id), 6)
  const value = stockSummary(company).reduce((sum, row) => sum + row.value, 0)
  expect(ledgerBal(company, 'STOCK')).toBeCloseTo(value, 3)

  // Month by month, from before the first record until after the last.
  let profit = 0
  let from = ''
  const first = entries.find(({ date }) => date > '1900-01-01')?.date ?? ''
  for (
    let month = `${first.slice(0, 7)}-01`;
    month < addDays(entries.at(-1)?.date ?? '', 40);
    month = addMonths(month, 1)
  ) {
    const to = addDays(month, -1)
    profit += plFigures(company, from, to).net
    const { pl, diff } = bsFigures(company, to)
    expect(
      [diff, pl - profit].map(Math.abs).every(odd => odd < 1e-5),
      to,
    ).toBe(true)
    from = month
  }
  expect(plFigures(company).net).toBeCloseTo(profit, 5)
  const all = [...balances(company).values()]
  expect(all.reduce((sum, balance) => sum + balance, 0)).toBeCloseTo(0, 5)
})
