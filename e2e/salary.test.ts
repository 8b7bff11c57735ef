/*
 * Goes the way of a new user: he makes a company, hires one employee, runs the first payroll and
 * saves the payslip. No data file is written beforehand, so everything the later steps need is
 * entered on the screens, and the employee has to exist before the payroll is started.
 */
import { readdirSync } from 'node:fs'
import { expect, test } from 'vitest'
import { newHome, start, TAKE_OFFERED } from './desktop'
import { openScreen } from './screens'

test('somebody is hired, and gets his first salary and a payslip', async () => {
  const { home, path, replace } = newHome()
  replace('zenity', TAKE_OFFERED)
  const { page } = await start(home)
  // Names match in part here, unlike with an exact search, so "first" is needed where several
  // buttons fit.
  const button = (name: string | RegExp) => page.getByRole('button', { name })
  await button('Make my company').click()
  await page.keyboard.type('Gulf Tools LLC\n')

  await openScreen(page, 'HR Management')
  await button('+ Employee').first().click()
  await page.getByLabel('Full name').fill('Sanjay Rao')
  await page.getByLabel('Basic salary / month').fill('3000')
  await page.getByLabel('Housing allowance').fill('1000')
  // A date long past, so that the first salary is for a full month.
  await page.getByLabel('Joining date').fill('1 Jan 2020')
  await button('Save employee').click()

  await button('Payroll →').click()
  await button(/^Start payroll for/).click()
  await button(/^Start .* salary$/).click()
  await button('Approve (final)').click()
  await button(/^Pay ticked/).click()
  await button('Pay ticked employees').click()
  await page.getByText('1 salary paid').waitFor()
  await button(/^Pay files/).click()
  await button('Payslips PDF').click()
  await page.getByText(/^Saved payslips-.*\.pdf/).waitFor()
  expect(readdirSync(path('Documents'))).toContainEqual(expect.stringMatching(/^payslips-.*\.pdf$/))

  await page.getByRole('tab', { name: 'Employee ledger & dues' }).click()
  await page.locator('td').getByText('Sanjay Rao').dblclick()
  await page.getByText('Company owes AED 0.00').waitFor()
  // The salary of 3000 + 1000 stands on one side and its payment on the other, which is why
  // nothing is owed.
  expect(await page.locator('tfoot').innerText()).toMatch(/4,000\.00\s+4,000\.00/)
})
