/*
 * Checks where the online demo begins and ends. Starting again must clear the demo's own company
 * but leave foreign entries in the same localStorage, and the address of the demo must not turn
 * books that exist already into a demo. Both tests use `open`, which waits for a text of the
 * loaded screen before it hands over the page.
 */
import type { BrowserContext } from 'playwright'
import { expect, test } from 'vitest'
import { newBrowser } from './program'
import { openScreen } from './screens'

async function open(browser: BrowserContext, path: string) {
  const page = await browser.newPage()
  await page.goto(path)
  await page.getByText('No. of documents').waitFor()
  return page
}

test('the online demo starts again as in a new browser, and leaves what isn’t its own', async () => {
  const page = await open(await newBrowser(), '/?webdemo')
  await openScreen(page, 'Dashboard')
  await page.getByText('Create demo company').click()
  await page.getByText('TEST COMPANY').waitFor()
  await page.evaluate(() => localStorage.setItem('other', 'stays'))
  // What is being written must not hold the page.
  await page.getByText('+ Invoice').first().click()
  await page.locator('#main textarea').first().fill('Begun')
  await page.getByText('Start again').click()
  const reloaded = page.waitForEvent('load')
  await page.getByRole('alertdialog').getByText('Start again').last().click()
  await reloaded
  await page.getByText('No. of documents').waitFor()
  expect(await page.locator('#wsSel option').allTextContents()).toEqual(['Crescent Hardware Trading LLC (Sample)'])
  expect(await page.evaluate(() => localStorage.getItem('other'))).toBe('stays')
  await page.getByText('Start again').waitFor()
})

test('real books are no demo, whatever link leads to them', async () => {
  const browser = await newBrowser()
  const page = await open(browser, '/')
  // By default, Playwright closes a page without its beforeunload handlers. Here they run, as when
  // a user closes the tab, and the next page finds the books in the same browser.
  await page.close({ runBeforeUnload: true })
  const again = await open(browser, '/?webdemo')
  expect(await again.getByText('Start again').count()).toBe(0)
})
