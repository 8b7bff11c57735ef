/*
 * Takes a quotation through order and delivery to a tax invoice, which is saved as a PDF, and then
 * copies, cancels, deletes and restores a document. The store is prepared in this process and
 * written to the data file before the program starts, with the login switched on. The owner does
 * the sales work; at the end the clerk signs in to show that his rights hold. Each step uses what
 * the one before left in the list, so none can be moved.
 */
import { readdirSync } from 'node:fs'
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { pwHash } from '../src/core/access/passwords'
import { newUser } from '../src/core/access/users'
import { freshState } from '../src/core/sample/sample'
import { chooseMeta, openStore, ST } from '../src/core/store'
import { newHome, start, TAKE_OFFERED } from './desktop'
import { openScreen } from './screens'

/**
 * Shared by both users: stored as a hash in sampleStore and typed in signIn.
 */
const PASSWORD = 'green heron 4'

/** The sample company with an owner, and a clerk who may not give discounts. */
async function sampleStore(): Promise<string> {
  // The store must be open before chooseMeta, which changes it in place; ST is then written out
  // with the users in it.
  openStore(freshState())
  const pw = await pwHash(PASSWORD)
  chooseMeta({
    login: true,
    users: [
      { ...newUser('Admin'), id: 'u1', name: 'Huda', pw },
      { ...newUser('Sales'), id: 'u2', name: 'Omar', pw, rights: { discount: 0 } },
    ],
  })
  return JSON.stringify(ST)
}

/**
 * The list shows the role after the name, and any name other than Huda is taken for a salesman.
 * Waiting for the navigation makes sure that the login has gone through.
 */
async function signIn(page: Page, name: string) {
  await page.locator('#lgU').selectOption({ label: `${name} · ${name === 'Huda' ? 'Admin' : 'Salesman'}` })
  await page.locator('#lgP').fill(PASSWORD)
  await page.keyboard.press('Enter')
  await page.locator('#nav').waitFor()
}

test('a quotation becomes an order, a delivery and an invoice, which is printed, found, copied, cancelled and restored', async () => {
  const { home, path, dataFile, write, replace } = newHome()
  replace('zenity', TAKE_OFFERED)
  write(dataFile, await sampleStore())
  const { page } = await start(home)
  await signIn(page, 'Huda')
  const button = (name: string) => page.getByRole('button', { name, exact: true })
  const total = () => page.locator('.totals dd.total').innerText()

  await openScreen(page, 'Sales Documents list')
  await button('+ New document').click()
  await page.locator('dialog').getByText('Quotation').click()
  await page.getByLabel('Name', { exact: true }).fill('Walk-in Builder')
  await page.locator('#scanBox').focus()
  // Each Enter ends a scan, so two articles are added, one after the other.
  await page.keyboard.type('6291000000\nQL-1005\n')
  await button('Paste from Excel').click()
  // Tabs separate the columns: description, quantity, unit and price. 20 × 12.50 gives the 250 in
  // the sum below.
  await page.getByLabel('Rows from Excel').fill('Custom bracket\t20\tpcs\t12.50')
  await button('Add lines').click()
  await page.getByLabel('Discount (amount)').fill('48')
  // 560 + 38 + 250 − 48, and 5 % on it.
  expect(await total()).toBe('AED 840.00')
  await button('Save').click()

  const row = (text: string) => page.locator('tr[data-rid]').filter({ hasText: text })
  const inRow = async (text: string, name: string) => {
    await row(text).first().click({ button: 'right' })
    await page.locator('.rowmenu').getByText(name, { exact: true }).click()
  }
  const find = (text: string) => page.locator('#main [type=search]').fill(text)
  // Holds the type of the newest document. The search needs it, as the customer's name is on the
  // earlier documents too.
  let before = 'Quotation'
  for (const type of ['Sales Order', 'Delivery Note', 'Tax Invoice']) {
    await find(`Walk-in ${before}`)
    await inRow('Walk-in Builder', 'Convert')
    await page.locator('dialog').getByText(type).click()
    await button('Save').click()
    before = type
  }
  await find('Walk-in Tax Invoice')
  // The total has come through three conversions unchanged, discount and tax included.
  await row('Walk-in Builder').getByText('840.00').first().waitFor()
  await row('Walk-in Builder').getByRole('button', { name: 'View' }).click()
  await button('Download PDF').click()
  await page.getByText(/^Saved TI-.*\.pdf/).waitFor()
  expect(readdirSync(path('Documents'))).toContainEqual(expect.stringMatching(/^TI-.*\.pdf$/))
  await page.keyboard.press('Escape')

  await inRow('Walk-in Builder', 'Copy')
  // The status is set on the copy, so the invoice keeps its own, and "Cancelled" picks out the
  // copy from here on.
  await page.getByLabel('Status', { exact: true }).selectOption('cancelled')
  await button('Save').click()
  await row('Cancelled').waitFor()
  await inRow('Cancelled', 'Delete')
  await button('Move to bin').click()
  await row('Cancelled').waitFor({ state: 'detached' })
  await button('More ▾').click()
  // The count in the name shows that exactly one document is in the bin.
  await button('Recycle bin (1)').click()
  await page.getByRole('button', { name: 'Restore' }).click()
  await button('Back to sales').click()
  await row('Cancelled').waitFor()

  await button('Log out').click()
  await signIn(page, 'Omar')
  await page.keyboard.press('Alt+n')
  // Omar has the discount right at 0, so even a small amount brings the message.
  await page.getByLabel('Discount (amount)').fill('5')
  await page.getByText('Your user cannot give discounts').waitFor()
})
