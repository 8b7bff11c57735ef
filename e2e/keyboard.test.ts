/*
 * Drives the program by keyboard and holds it to limits on the number of keys. Each test opens its
 * own browser through open(), whose press and type share one counter. The tests cover entering a
 * customer and an invoice, where the focus goes after a refused save or a closed dialog, and
 * reaching each tile of the menu.
 */
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { newBrowser } from './program'

/** Opens the program, and counts every key that is pressed there. */
async function open() {
  const page = await (await newBrowser({ viewport: { width: 1440, height: 900 } })).newPage()
  await page.goto('/')
  // The Tab presses that follow are counted from the focused heading, so they must not begin
  // earlier.
  await page.locator('h1:focus').waitFor()
  let count = 0
  async function press(...keys: string[]) {
    for (const key of keys) await page.keyboard.press(key)
    count += keys.length
  }
  // Spreading the text makes each character one key press, so typed text counts in full.
  return { page, press, type: (text: string) => press(...text), count: () => count }
}

const said = (page: Page, text: string | RegExp) => page.locator('.toast').getByText(text).waitFor()

test('a customer and an invoice of five lines take few keys, and no mouse', async () => {
  const { page, press, type, count } = await open()
  // Past the notice, the tools, the search, the menu bar and all tiles.
  await press(...Array<string>(6).fill('Shift+Tab'))
  await type('cust')
  await press('Enter')
  await page.locator('h1:focus').getByText('Customer List').waitFor()
  await press('Tab', 'Enter')
  await type('Amal Trading LLC')
  await press('Enter')
  await said(page, 'Saved Amal Trading LLC')
  // 6 steps back, 4 letters, Enter, Tab and Enter, 16 characters of the name and a last Enter make
  // 30.
  expect(count()).toBeLessThan(40)

  await page.goto('/')
  await page.locator('h1:focus').getByText('Documents').waitFor()
  // The counter lives in the test and goes on over a reload, so the invoice is measured from here.
  const before = count()
  // "New Document ▾" is the first of the tools, and a letter chooses from its menu.
  await press('Shift+Tab', 'Shift+Tab', 'ArrowRight', 'ArrowDown', 't', 'Enter')
  await page.locator('#d-partyId:focus').waitFor()
  await type('ama')
  await press('Enter')
  for (const [item, qty] of [
    ['dri', '2'],
    ['soc', '5'],
    ['hel', '9'],
    ['wel', '3'],
    ['tap', '4'],
  ] as const) {
    await type(item)
    await press('Enter')
    await type(qty)
    await press('Enter')
  }
  await press('Control+s')
  await said(page, /^Tax Invoice .* saved$/)
  // 6 keys for the menu, 4 for the customer, 5 lines of 6 keys and one to save make 41. A chord
  // such as Control+s counts as one.
  expect(count() - before).toBeLessThan(45)
})

test('keys lead to what is missing, and back to the row that somebody came from', async () => {
  const { page, press, type } = await open()
  const isAt = (place: string) => page.locator(`${place}:focus`).waitFor()
  const files: unknown[] = []
  // Listening also keeps the system's own file dialog from opening, which would block the keys.
  page.on('filechooser', chooser => files.push(chooser))
  await press('Alt+e', 'Enter')
  await said(page, 'Add what was bought and the price')
  await isAt('[id^=xl-][id$=-price]')
  await press('Shift+Tab', 'Shift+Tab')
  await type('Rent')
  await press('Enter')
  await isAt('[id^=xl-][id$=-price]')
  await type('900')
  await page.locator('#x-photo').focus()
  await press('Enter')
  await expect.poll(() => files.length).toBe(1)
  await press('Control+s')
  await said(page, 'Expense saved')

  // The third row: the focus is set on the first and moves down twice.
  const row = page.locator('tr[data-rid]').nth(2)
  await page.locator('tr[data-rid]').first().focus()
  await press('ArrowDown', 'ArrowDown', 'Enter')
  await isAt('#scanBox')
  await page.getByRole('button', { name: 'Close' }).focus()
  await press('Enter')
  // Compares the elements themselves, so focus on another row with the same text would not pass.
  await expect.poll(() => row.evaluate(row => row === document.activeElement)).toBe(true)

  await press('Alt+n', 'Control+s')
  await said(page, 'Add the customer name first')
  await isAt('#d-partyId')
})

test('every screen can be reached and left by keys alone', async () => {
  const { page, press } = await open()
  const isOn = (place: string) => page.evaluate(place => document.activeElement?.matches(place), place)
  const buttons = page.locator('#nav button')
  const areTiles = await buttons.evaluateAll(all => all.map(button => button.matches('.tile')))
  const first = areTiles.indexOf(true)
  for (const [at, isTile] of areTiles.entries()) {
    if (!isTile) continue
    // Tabs on from wherever the last screen put the focus until the search field is reached. The
    // limit of 150 ends a focus trap, and the screen's name stands on both sides so that a failure
    // tells where it happened.
    for (let tabs = 0; !(await isOn('#toolSeek')); tabs++) {
      const screen = await page.locator('#main h1').first().innerText()
      expect([screen, tabs < 150]).toEqual([screen, true])
      await press('Tab')
    }
    // ArrowDown enters the tiles at the first one, so a tile three places after it takes three
    // steps to the right.
    await press('ArrowDown', ...Array<string>(at - first).fill('ArrowRight'), 'Enter')
    await expect.poll(() => buttons.nth(at).getAttribute('aria-current')).toBe('page')
  }
})
