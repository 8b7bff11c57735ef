/*
 * Checks that a document somebody was still writing comes back after a crash and goes away once it
 * is saved or dropped. In the program's window, drafts are files in the settings folder whose
 * names begin with "unsaved"; in a browser, they are keys in IndexedDB. Each test types, waits
 * until the draft has been stored, crashes the page or the process, and opens the program again on
 * the same home or browser.
 */
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { asked, newHome, start } from './desktop'
import { newBrowser } from './program'
import { openScreen } from './screens'

test('a document that isn’t saved is there again after a crash, until somebody saves or drops it', async () => {
  const { home, settings, dataFile } = newHome()
  const kept = () => readdirSync(settings).filter(name => name.startsWith('unsaved'))
  const keptText = () =>
    kept()
      .map(name => readFileSync(`${settings}/${name}`, 'utf8'))
      .join()

  const first = await start(home)
  await openScreen(first.page, 'Sales Documents list')
  await first.page.keyboard.press('Alt+n')
  await first.page.getByLabel('Name', { exact: true }).fill('Walk-in Builder')
  // SIGKILL leaves the program no moment to write anything, so the draft has to be on the disk
  // before the kill below.
  await expect.poll(keptText).toContain('Walk-in Builder')
  // It belongs to a company that has to be there again, too.
  await expect.poll(() => existsSync(dataFile)).toBe(true)
  await first.end('SIGKILL')

  const second = await start(home)
  await second.page.getByRole('button', { name: 'Go on with it' }).click()
  expect(await second.page.getByLabel('Name', { exact: true }).inputValue()).toBe('Walk-in Builder')
  // The page alone may crash, too.
  await second.page.getByLabel('Reference / PO no.').fill('PO 12')
  await expect.poll(keptText).toContain('PO 12')
  // This navigation ends in a crash and not in a loaded page, so its failure is expected.
  await second.page.goto('chrome://crash').catch(() => {})
  await second.end('SIGKILL')

  const third = await start(home)
  await third.page.getByRole('button', { name: 'Go on with it' }).click()
  await third.page.getByRole('button', { name: 'Save', exact: true }).click()
  await expect.poll(() => readFileSync(dataFile, 'utf8')).toContain('PO 12')
  // Saving moves the document into the books, and its draft has to go, or the next start would
  // offer it again.
  await expect.poll(kept).toEqual([])

  await third.page.keyboard.press('Alt+n')
  await third.page.getByLabel('Name', { exact: true }).fill('Nobody')
  await expect.poll(keptText).toContain('Nobody')
  // The end can't be awaited yet: the program first asks about the unsaved document, and the keys
  // below give the answer.
  const ended = third.end()
  await asked(third.page)
  // Whoever leaves without saving wants nothing back.
  for (const key of ['Tab', 'Enter']) await third.page.keyboard.press(key)
  await ended
  expect(kept()).toEqual([])
})

/** What the database of the browser holds. */
const keptKeys = () =>
  new Promise<unknown[]>(answer => {
    // This function runs inside the page, so it can use nothing from this module.
    const request = indexedDB.open('quarlo-erp')
    request.onsuccess = () => {
      const keys = request.result.transaction('kv').objectStore('kv').getAllKeys()
      keys.onsuccess = () => {
        request.result.close()
        answer(keys.result)
      }
    }
  })

test('in a browser, the first document of all outlives the crash of its page', async () => {
  const browser = await newBrowser()
  const page = await browser.newPage()
  await page.goto('/')
  await page.locator('#nav').waitFor()
  await page.keyboard.press('Alt+n')
  await page.getByLabel('Name', { exact: true }).fill('Walk-in Builder')
  await expect.poll(() => page.evaluate(keptKeys)).toContainEqual(expect.stringMatching(/^unsaved/))
  // The wait begins before the navigation, since the crash could otherwise come before anybody
  // listens.
  const crashed = page.waitForEvent('crash')
  page.goto('chrome://crash').catch(() => {})
  await crashed
  // A new page of the same browser shares its storage, where the draft outlived the crashed page.
  const next = await browser.newPage()
  await next.goto('/')
  await next.getByRole('button', { name: 'Go on with it' }).click()
  expect(await next.getByLabel('Name', { exact: true }).inputValue()).toBe('Walk-in Builder')
})
