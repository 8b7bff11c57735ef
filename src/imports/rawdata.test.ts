/*
 * Tests the raw data workbook: one test writes it out and reads it back to compare sheets, row
 * counts and rounded totals, the other signs in a user with few rights and looks at what is
 * missing.
 */
import { afterEach, expect, test } from 'vitest'
import { signInAs } from '../core/access/access'
import { newUser } from '../core/access/users'
import { newCompany } from '../core/company'
import { readSheets, xlsxBlob } from '../core/output/sheets'
import { freshState } from '../core/sample/sample'
import { chooseMeta, openStore, ST, storeWith } from '../core/store'
import { rawSheets } from './rawdata'

// The signed-in user outlives a test, so the next one would run with his rights.
afterEach(() => signInAs(''))

const NAMES = ['Documents', 'Lines', 'Payments', 'Expenses', 'Stock moves', 'Customers', 'Suppliers', 'Items']

test('everything is in the workbook, with the coins of each currency', async () => {
  const line = { desc: 'Bolt', qty: 3, price: 0.3335 }
  const docs = [
    { id: 'a', type: 'TI', number: 'TI-1', date: '2026-01-01', cur: 'KWD', rate: 12, lines: [line] },
    { id: 'b', type: 'PB', number: 'PB-1', date: '2026-01-01', lines: [line] },
  ]
  const company = newCompany({ docs })
  openStore(storeWith(company))
  const sheets = await readSheets(await xlsxBlob(rawSheets(company)))
  expect(sheets.map(([name]) => name)).toEqual(NAMES)
  expect(sheets.map(([, rows]) => rows.length - 1)).toEqual([2, 2, 0, 0, 0, 0, 0, 0])
  // Column 12 is the total. 3 × 0.3335 is 1.0005, which becomes 1.001 with the three decimals of
  // KWD and 1 with the two of the bill, which names no currency.
  expect(sheets[0]?.[1].slice(1).map(row => row[12])).toEqual([1.001, 1])
})

test('nobody takes out what he may not see', () => {
  openStore(freshState())
  // Without `purch` the bills drop out, and without `pay`, `exp`, `stock`, `cust` and `supp` so do
  // whole sheets.
  const perms = { sales: 'view', items: 'view', set: 'view' } as const
  chooseMeta({ login: true, users: [{ ...newUser('Custom role'), id: 'u', perms, rights: { export: 1 } }] })
  signInAs('u')
  const sheets = rawSheets(Object.values(ST.cos)[0] as never).map(([name, rows]) => [name, [...rows]] as const)
  expect(sheets.map(([name]) => name)).toEqual(['Documents', 'Lines', 'Items'])
  const types = new Set(sheets[1]?.[1].slice(1).map(row => row[1]))
  expect([types.has('Tax Invoice'), types.has('Purchase Bill')]).toEqual([true, false])
  expect(sheets[2]?.[1][0]).not.toContain('Cost')
})
