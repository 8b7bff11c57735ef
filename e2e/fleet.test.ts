/*
 * Follows a vehicle and its driver through the fleet, maintenance and payroll screens and then
 * checks the costs and the ledger from the saved file. The entries are made in an order that
 * matters: the fine is logged before the salary sheet is started, so that it can be taken off the
 * pay. All figures are compared at the end, after the last payment.
 */
import { readFileSync } from 'node:fs'
import { expect, test, vi } from 'vitest'
import { ledgerBal } from '../src/books/balances'
import { bsFigures } from '../src/books/statements'
import { type Company, newCompany } from '../src/core/company'
import { openStore, storeWith } from '../src/core/store'
import { fyRange } from '../src/core/values/periods'
import { fleetCost, type VL_KIND } from '../src/fleet/log'
import type { Vehicle } from '../src/fleet/vehicles'
import { newEmployee } from '../src/payroll/employees'
import { newHome, start, storeOf } from './desktop'
import { openScreen } from './screens'

test('a van is bought, fuelled, fined and serviced; its driver pays the fine, and the books say the same', async () => {
  const { home, dataFile, write } = newHome()
  const ali = { ...newEmployee(newCompany({})), id: 'ali', name: 'Ali', basic: 3000, joinDate: '2020-01-01' }
  const accounts = [{ id: 'bank', name: 'Bank', type: 'bank', opening: 9000 }]
  const settings = { name: 'Sidra Trading', taxRate: 5, taxRateManual: true }
  write(dataFile, storeOf(['Sidra Trading'], {}, { settings, accounts, employees: [ali] }))
  const { page } = await start(home)
  const dialog = page.locator('dialog').last()
  // Takes the last match, which is the one in the dialog when the page behind it has the same
  // button.
  const press = (name: string | RegExp) => page.getByRole('button', { name, exact: true }).last().click()
  const said = (text: string | RegExp) => page.locator('.toast').getByText(text).last().waitFor()
  const fill = async (fields: Record<string, string>) => {
    for (const [label, text] of Object.entries(fields)) await dialog.getByLabel(label, { exact: true }).fill(text)
  }
  const choose = async (label: string, name: string) => {
    await fill({ [label]: name })
    await page.keyboard.press('Enter')
  }
  // Waits until the dialog is gone, or the next entry could be filled into the old one.
  const enter = async (kind: keyof typeof VL_KIND, fields: Record<string, string>, isTakenBack = false) => {
    await press('+ Fuel / service / fine')
    await dialog.getByLabel('What', { exact: true }).selectOption(kind)
    await fill(fields)
    if (isTakenBack) await dialog.getByLabel('Fine: recover from the driver’s salary').check()
    await press('Save')
    await dialog.waitFor({ state: 'detached' })
  }

  await openScreen(page, 'Fleet')
  await press('+ Vehicle')
  await fill({ 'Plate number': 'd 48213', 'Make & model': 'Toyota Hiace', 'Odometer when added (km)': '50000' })
  await choose('Driver', 'Ali')
  await press('Save')
  await said('Vehicle saved')
  // 500 km on 50 litres are 10 km a litre. The 105 holds 5 of tax, so the fuel costs 100.
  await enter('fuel', { 'Odometer (km)': '50500', 'Litres (fuel)': '50', 'Amount paid (incl. tax)': '105' })
  await enter('ins', { 'Amount paid (incl. tax)': '2100' })
  // The fine carries no tax and counts in full.
  await enter('fine', { 'Amount paid (incl. tax)': '300' }, true)

  await openScreen(page, 'Operations')
  await page.getByRole('tab', { name: 'Maintenance plans' }).click()
  await press('+ Maintenance plan')
  await fill({ Name: 'Oil change' })
  await choose('For', '48213')
  await press('Save')
  await press('Log service')
  // Here the cost is without tax: 250 and 12.50 make the 262.50 that is owed to the garage.
  await fill({ Cost: '250', 'Done by': 'Garage' })
  await press('Save')
  await said(/next due/)

  await openScreen(page, 'Payroll Management')
  await page.getByRole('tab', { name: 'Salary sheet' }).click()
  // Patterns, because these labels hold more than the fixed words.
  await press(/^Start .* salary$/)
  await press('Approve (final)')
  await press(/^Pay ticked/)
  await press('Pay ticked employees')
  await said('1 salary paid')

  await vi.waitFor(() => {
    const { meta, cos } = JSON.parse(readFileSync(dataFile, 'utf8'))
    const company: Company = cos[meta.current]
    openStore(storeWith(company))
    const cost = fleetCost(company, company.vehicles[0] as Vehicle, fyRange(company))
    // Costs are without tax, and the fine counts although the driver bears it: 100 + 250 + 300 +
    // 2,000 = 2,650.
    expect(cost).toMatchObject({ fuel: 100, svc: 250, fines: 300, other: 2000, total: 2650, km: 500, kmL: 10 })
    // 105 + 2100 + 300 were paid for the van, and 2700 to its driver. The garage waits for 262.50.
    const ledgers = ['A:bank', 'E:ali', 'PAY_FINES', 'VAT_IN', 'AP_EXP'].map(id => ledgerBal(company, id))
    // Debits are positive. Ali earned 3,000, lost 300 to the fine and got 2,700, so his account
    // ends at 0. The tax is 5 + 100 + 12.50 = 117.50.
    expect(ledgers).toEqual([9000 - 2505 - 2700, 0, -300, 117.5, -262.5])
    expect(bsFigures(company).diff).toBeCloseTo(0)
  }, 20_000)
})
