/*
 * Checks that the sign of each salary column reaches the stored row, the payslip and the written
 * formula alike. june builds a company with one draft month and typed figures, and the tests then
 * change signs or columns and read the row again. Drafts follow such changes, while a final month
 * keeps the columns and signs it was approved with until it is reopened.
 */
import { expect, test } from 'vitest'
import { newCompany } from '../../core/company'
import type { PayRun, PayRunRow } from '../../core/staff'
import { openStore, storeWith } from '../../core/store'
import { newEmployee, storeEmployee } from '../employees'
import { addColumn, deleteColumn, saveColumns, saveFormula } from './changeformula'
import { allHeads } from './components'
import { msfItems, msfText, type Signs } from './formula'
import { payslip } from './payslip'
import { approveRun, ensureRun, reopenRun, runOf, typeFigure } from './runs'

/** June of somebody who earns 3,000, with a bonus, a fine and gas typed. */
function june(signs: Signs = {}) {
  const company = newCompany({})
  openStore(storeWith(company))
  storeEmployee(company, { ...newEmployee(company), id: 'ali', name: 'Ali', joinDate: '2020-01-01', basic: 3000 })
  saveFormula(company, signs)
  for (const [key, amount] of Object.entries({ bonus: 200, fine: 100, 'h:gas': 50 }))
    typeFigure(company, '2026-06', 'ali', key, amount)
  // The row is looked up at every call, so a test sees the figures as they are after its latest
  // change.
  return { company, row: () => runOf(company, '2026-06')?.rows[0] as PayRunRow }
}

// As usual, 3,000 + 200 − 100 − 50 = 3,050. A fine that is only shown gives hDed −50: the books
// take off the 100 anyway, so hDed has to give them back beside the 50 for gas.
test.each<[string, Signs, Partial<PayRunRow>]>([
  ['as usual', {}, { earned: 3200, hEarn: 0, hDed: 50, net: 3050 }],
  ['a bonus that is only shown', { bonus: '0' }, { earned: 3000, net: 2850 }],
  ['a fine that is only shown', { fine: '0' }, { earned: 3200, hDed: -50, net: 3150 }],
  ['a deduction that is added', { 'h:gas': '+' }, { earned: 3250, hEarn: 50, hDed: 0, net: 3150 }],
  ['signs that can’t be changed', { gross: '-', advPay: '0' }, { earned: 3200, net: 3050 }],
])('%s', (_, signs, expected) => {
  const { company, row } = june(signs)
  expect(row()).toMatchObject(expected)
  // The payslip and the books say the same.
  const { earnings, deductions, net } = payslip(company, runOf(company, '2026-06') as PayRun, row())
  const sum = (lines: typeof earnings) => lines.reduce((total, { amount }) => total + amount, 0)
  // No advance is typed here. Otherwise advPay, which isn't among the earnings, would have to be
  // added.
  expect(sum(earnings) - sum(deductions)).toBe(net)
  const { earned, fine = 0, ded = 0, hDed = 0 } = row()
  expect(earned - fine - ded - hDed).toBe(net)
})

test('columns swap their names, and one that comes back after it was taken out begins anew', () => {
  const { company, row } = june({ 'h:gas': '+' })
  const save = (...columns: [k: string, n: string][]) =>
    saveColumns(company, { columns: columns.map(([k, n]) => ({ k, n, type: 'ded' })), payroll: {} })
  // Both names are in use at this moment, so the new list has to be checked against itself and not
  // against the old names.
  save(['gas', 'Uniform'], ['uniform', ' Gas charges '])
  expect(allHeads(company).map(({ n }) => n)).toEqual(['Uniform', 'Gas charges'])
  expect(() => save(['gas', 'Gas'], ['', 'GAS'])).toThrow('already used')
  // Taking all columns out also drops the plus sign of gas. If it survived, the last check would
  // find hEarn 50 and a net of 3,150.
  save()
  save(['', 'Gas'])
  typeFigure(company, '2026-06', 'ali', 'h:gas', 50)
  expect(row()).toMatchObject({ hEarn: 0, hDed: 50, net: 3050 })
})

test('a final month keeps the columns and signs that it was paid with', () => {
  const { company, row } = june()
  addColumn(company, ' Room rent! ', '-')
  expect(() => addColumn(company, 'ROOM RENT!', '+')).toThrow('already used')
  typeFigure(company, '2026-06', 'ali', 'h:room_rent', 300)
  approveRun(company, '2026-06')
  // July is begun while the column still exists, so that there is a draft which has to lose it.
  ensureRun(company, '2026-07')
  const paid = payslip(company, runOf(company, '2026-06') as PayRun, row())
  deleteColumn(company, 'room_rent')
  saveFormula(company, { fine: '0' })
  expect(payslip(company, runOf(company, '2026-06') as PayRun, row())).toEqual(paid)
  expect(runOf(company, '2026-07')?.rows[0]?.heads).not.toHaveProperty('room_rent')
  reopenRun(company, '2026-06')
  saveFormula(company, {})
  // As a final month June came to 3,200 − 100 − 50 − 300 = 2,750. As a draft again it follows
  // today's columns, so the 300 of rent no longer count.
  expect([row().net, allHeads(company).length]).toEqual([3050, 2])
  expect(msfText(msfItems(allHeads(company)))).toBe(
    'NET SALARY = SALARY AMOUNT + OVERTIME PAY + BONUS − FINES − GAS CHARGES − UNIFORM − SALARY SETTLEMENT − DEDUCTION ADVANCES + ADVANCE',
  )
})
