/*
 * Checks in a plain browser that entered data outlives reloading and closing, for a small store,
 * an old one and one too large for localStorage, and that a second tab doesn't touch data in use.
 * Pages of one browser context share their storage, so a page opened later in it shows what an
 * earlier one left behind. Each test makes its own context and starts apart from the others.
 */
import type { BrowserContext, Page } from 'playwright'
import { expect, test } from 'vitest'
import { newBrowser, ORIGIN } from './program'
import { openScreen } from './screens'

/** A store of an earlier version: it had no sample company. */
const oldStore = (customers: object[] = []) =>
  JSON.stringify({
    meta: { v: 2, companies: [{ id: 'amal', name: 'Amal Trading' }], current: 'amal' },
    cos: { amal: { settings: { name: 'Amal Trading' }, customers } },
  })

const SAMPLE = 'Crescent Hardware Trading LLC (Sample)'

/**
 * Waits for a text on the screen, as the program is ready some time after the page has loaded. The
 * second tab never gets to the usual screen, so its caller names another text.
 */
async function open(browser: BrowserContext, shown = 'No. of documents'): Promise<Page> {
  const page = await browser.newPage()
  await page.goto('/')
  await page.getByText(shown).waitFor()
  return page
}

const companies = (page: Page) => page.locator('#wsSel option').allTextContents()
const current = (page: Page) => page.locator('#wsSel option:checked').textContent()

test('what was entered is there after the page is loaded again', async () => {
  const page = await open(await newBrowser())
  await openScreen(page, 'Settings')
  await page.getByRole('tab', { name: 'Users & permissions' }).click()
  await page.getByText('Create Admin first').click()
  await page.getByLabel('Admin name').fill('Sana')
  // The exact match is needed, since "Password" is also the beginning of "Password again".
  for (const label of ['Password', 'Password again']) await page.getByLabel(label, { exact: true }).fill('Tide-4417-x')
  await page.getByText('Create Admin & switch on login').click()
  await page.getByTitle('Log out').waitFor()
  // The first reload asks for the password although she was logged in when the account was made;
  // after that login the next one doesn't.
  await page.reload()
  await page.getByLabel('Password / PIN').fill('Tide-4417-x')
  await page.getByRole('button', { name: 'Log in' }).click()
  await page.locator('#userBox', { hasText: 'Sana' }).waitFor()
  // From now on, this window knows her.
  await page.reload()
  await page.locator('#userBox', { hasText: 'Sana' }).waitFor()
})

test('an older store gets a sample company once, and what is changed right before closing is there again', async () => {
  // The old store is put into the context before its first page opens, so the program finds it
  // when it starts.
  const localStorage = [{ name: 'velmora-billing', value: oldStore() }]
  const browser = await newBrowser({ storageState: { cookies: [], origins: [{ origin: ORIGIN, localStorage }] } })
  const page = await open(browser)
  // The sample comes first and is the current company, although the old store named another one.
  expect([await companies(page), await current(page)]).toEqual([[SAMPLE, 'Amal Trading'], SAMPLE])
  await page.getByText('New sample company').waitFor()
  await page.locator('#wsSel').selectOption('amal')
  // Playwright skips the page's beforeunload handlers unless told otherwise; with them the page
  // closes as it does for a user. Nothing waits for a save between the choice and this line.
  await page.close({ runBeforeUnload: true })

  const again = await open(browser)
  // Still two companies: the sample isn't added a second time, and it doesn't take over as the
  // current one again.
  expect([await companies(again), await current(again)]).toEqual([[SAMPLE, 'Amal Trading'], 'Amal Trading'])
  await again.reload()
  expect(await current(again)).toBe('Amal Trading')
})

test('a store too large for the quick storage keeps what is changed right before closing', async () => {
  const browser = await newBrowser()
  const page = await open(browser)
  // 20 notes of 250,000 characters make 5 million characters together.
  const customers = Array.from({ length: 20 }, (_, i) => ({ id: `cu${i}`, name: 'Amal', notes: 'x'.repeat(250_000) }))
  // This function runs in the page and can't see the test's variables, so the text is handed over
  // as an argument.
  await page.evaluate(async txt => {
    const database = await new Promise<IDBDatabase>(opened => {
      const request = indexedDB.open('quarlo-erp', 1)
      request.onupgradeneeded = () => request.result.createObjectStore('kv')
      request.onsuccess = () => opened(request.result)
    })
    const put = database.transaction('kv', 'readwrite')
    // Dated a minute ahead, so that it's newer than whatever the open page has saved by the time
    // of the reload.
    put.objectStore('kv').put({ t: Date.now() + 60_000, txt }, 'st')
    await new Promise(written => {
      // The reload must not come before the transaction is complete, or the page could still find
      // its former data.
      put.oncomplete = written
    })
    database.close()
  }, oldStore(customers))
  await page.reload()
  await page.getByText('New sample company').waitFor()
  await page.locator('#wsSel').selectOption('amal')
  await page.close({ runBeforeUnload: true })
  expect(await current(await open(browser))).toBe('Amal Trading')
})

test('a second tab leaves the data alone', async () => {
  const browser = await newBrowser()
  const first = await open(browser)
  // The same context, so both tabs stand before the same data; the first is still open and holds
  // it.
  const second = await open(browser, 'Open in another tab')
  await first.close()
  // Once the first tab is gone, the second can take over without being loaded again.
  await second.getByText('Try again').click()
  await second.locator('#wsSel').waitFor()
})
