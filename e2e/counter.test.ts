/*
 * Plays a whole shift in the built program with keys and scans, then reads its data file and works
 * out the books in the test's own process. Each sale leaves its mark in several places: the
 * drawer, the bank, the stock, a gift card and a customer's points. The sums at the end hold only
 * if all the steps before were booked, in this order and with these amounts.
 */
import { readFileSync } from 'node:fs'
import type { Locator } from 'playwright'
import { expect, test } from 'vitest'
import { accBalance, ledgerBal } from '../src/books/balances'
import { journal } from '../src/books/journal'
import { type Company, newCompany } from '../src/core/company'
import { normalize } from '../src/core/normalize'
import { stockSummary } from '../src/core/stock/costing'
import { stockQty } from '../src/core/stock/stock'
import { openStore, ST, storeWith } from '../src/core/store'
import { custBalance } from '../src/core/trade/parties'
import { today } from '../src/core/values/dates'
import * as giftCards from '../src/counter/giftcards'
import * as points from '../src/counter/points'
import { newHome, start } from './desktop'
import { openScreen } from './screens'

// The balances at the end are worked out in this process and not in the program's, so gift cards
// and points are installed here too.
giftCards.install()
points.install()

/** The numbers of its invoices, but for the last digit. */
const TI = `TI-${today().slice(0, 4)}-000`

/** A shop with 2,000 items: barcodes from 6290000000000 on, 20 pieces of each, and prices of 10 and 20 dirhams. */
const shop = () =>
  newCompany({
    customers: [{ id: 'amal', name: 'Amal', openBal: 0 }],
    items: Array.from({ length: 2000 }, (_, at) => ({
      id: `it${at}`,
      name: `Item ${at}`,
      sku: String(6290000000000 + at),
      price: at % 2 ? 20 : 10,
      cost: 4,
      track: true,
      openQty: 20,
    })),
    settings: { loyalty: { on: true, earnPer: 10, value: 0.05, min: 1, from: points.ALWAYS }, country: 'AE' },
  })

test('a shift at the counter, from the first sale to a drawer that lacks five dirhams', async () => {
  const { home, dataFile, write } = newHome()
  // `openStore` comes first, as `ST` is what gets written to the file.
  openStore(storeWith(shop()))
  write(dataFile, JSON.stringify(ST))
  const { page } = await start(home)
  const button = (name: string) => page.getByRole('button', { name, exact: true })
  const { keyboard } = page
  // Types each barcode with Enter behind it, as a scanner does: item 3 is 6290000000003. The keys
  // go to whatever has the focus.
  const scan = (...items: number[]) => keyboard.type(items.map(at => `${6290000000000 + at}\n`).join(''))
  const total = () => page.locator('.cart dd.total')
  const lines = page.locator('#cart > li:not(.empty)')
  const done = (text: string | RegExp) => page.getByText(text).first().waitFor()
  const papers = page.locator('iframe.backstage')
  const widthOf = (paper: Locator) => paper.evaluate(({ style }: HTMLElement) => style.width)
  const receipt = (number: string) => page.frameLocator(`iframe.backstage[srcdoc*="${number}"]`).locator('main.receipt')

  await openScreen(page, 'Gift cards & loyalty')
  await button('+ Sell a gift card').first().click()
  await page.getByLabel('Value', { exact: true }).fill('50')
  await page.getByLabel('Code (empty = make one)').fill('gift 1')
  await button('Sell').click()
  await done('Gift card GIFT1 sold')
  await keyboard.press('Escape')

  await openScreen(page, 'POS counter')
  await keyboard.press('Alt+o')
  await keyboard.type('100\n')
  await done('Shift open since')
  // A scanner waits for nothing: eighteen items, two of them twice.
  await scan(...Array.from({ length: 18 }, (_, at) => at), 3, 1999, 3)
  // 9 × 10, 9 × 20, 3 × 20 more, and 5 % on it.
  await expect.poll(() => total().innerText()).toBe('AED 346.50')
  // Item 3 was scanned three times but keeps one line, so 18 lines and the one of item 1999 make
  // 19.
  expect(await lines.count()).toBe(19)

  await keyboard.press('F2')
  await done('Sale held')
  // Two pieces at 10 and 5 % tax make 21, so 50 in cash gives 29 back.
  await scan(0, 0)
  await keyboard.press('F8')
  await keyboard.type('50\n')
  await done(`Sale ${TI}1 done · change AED 29.00`)
  // Receipts are in frames behind the page, so the test waits until the text exists and not until
  // it can be seen.
  await receipt(`${TI}1`).getByText('29.00').waitFor({ state: 'attached' })
  expect(await widthOf(papers.first())).toBe('80mm')

  await openScreen(page, 'Settings')
  await page.getByRole('tab', { name: 'POS' }).click()
  await page.getByLabel('Receipt width').selectOption('58')
  await openScreen(page, 'POS counter')
  await keyboard.press('Alt+h')
  await button('Resume').click()
  await page.getByLabel('Customer').fill('Amal')
  await keyboard.press('Enter')
  // A quantity that is typed, and the next scan right behind it.
  await lines.first().getByLabel('Quantity').click()
  await keyboard.type('2')
  await scan(1998)
  // The first line is item 0, now with two pieces, which adds 10, and item 1998 adds another 10:
  // 350 and 5 % are 367.50. Had the scan landed in the quantity field, this sum would not come
  // out.
  await expect.poll(() => total().innerText()).toBe('AED 367.50')
  await keyboard.press('F4')
  await page.getByLabel('Gift card code (optional)').fill('gift1')
  // The card pays its whole 50. Of the 317.50 left, 17.50 goes into the drawer and 300 to the
  // bank.
  await done('Left to pay by cash / card: 317.50')
  await page.getByLabel('Cash', { exact: true }).fill('17.50')
  await keyboard.press('Enter')
  await done(`Sale ${TI}2 done`)
  await receipt(`${TI}2`).getByText('Gift card').waitFor({ state: 'attached' })
  expect(await widthOf(papers.last())).toBe('58mm')
  // The sale before earned 36 points.
  await page.getByLabel('Customer').fill('Amal')
  await keyboard.press('Enter')
  await keyboard.type('item 1')
  await keyboard.press('ArrowDown')
  await keyboard.press('Enter')
  await keyboard.press('F9')
  // One point for every 10 dirhams makes 36 of 367.50, and at 0.05 each they are worth 1.80.
  await page.getByLabel(/^Loyalty points to use/).fill('36')
  await keyboard.press('Enter')
  await done(`Sale ${TI}3 done`)

  await openScreen(page, 'Documents')
  await page
    .locator('tr[data-rid]')
    .filter({ hasText: `${TI}3` })
    .first()
    .click({ button: 'right' })
  await page.locator('.rowmenu').getByText('Convert', { exact: true }).click()
  // The credit note takes the third sale back into stock, so the quantities below show only the
  // first two sales.
  await page.locator('dialog').getByText('Credit Note').click()
  await button('Save').click()
  await done(/^Credit Note CN-.*0001 saved/)

  await openScreen(page, 'POS counter')
  await button('Close shift (Z report)').click()
  // 100, 21 and 17.50 should be there.
  expect(await page.locator('dialog dd.total').innerText()).toBe('AED 138.50')
  await keyboard.type('133.50\n')
  await done('Shift closed · difference − AED 5.00')

  // Reads the file anew at each call and opens it as the store of this process, so that a poll
  // sees each later save.
  const stored = (): Company => {
    const store = JSON.parse(readFileSync(dataFile, 'utf8'))
    normalize(store)
    openStore(store)
    return Object.values(ST.cos)[0] as Company
  }
  await expect.poll(() => stored().posShifts[0]?.diff).toBe(-5)
  const company = stored()
  // Item 0 went twice in the first sale and twice in the second, which leaves 16 of 20. Item 3
  // went three times, and the others once.
  expect([0, 1, 3, 1998, 1999].map(at => stockQty(company, `it${at}`))).toEqual([16, 19, 17, 19, 19])
  // The gift card brought 50 into the drawer, and points paid 1.80.
  expect([accBalance(company, 'acCash'), accBalance(company, 'acBank')].map(sum => Math.round(sum * 100))).toEqual([
    8850, 31920,
  ])
  // The 50 owed on the gift card went out again with the second sale, so nothing is left of that
  // debt.
  expect([ledgerBal(company, 'GIFT_LIAB'), ledgerBal(company, 'LOYAL_EXP')]).toEqual([0, 1.8])
  expect(ledgerBal(company, 'C:amal')).toBeCloseTo(custBalance(company, 'amal'))
  expect(ledgerBal(company, 'STOCK')).toBeCloseTo(stockSummary(company).reduce((sum, { value }) => sum + value, 0))
  for (const { ref, lines } of journal(company))
    expect(
      lines.reduce((sum, { dr, cr }) => sum + dr - cr, 0),
      ref,
    ).toBeCloseTo(0)
})
