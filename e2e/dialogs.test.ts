/*
 * Drives the program as a user would and checks the questions it asks: who can answer them, which
 * answer a plain Enter gives, and what is left on disk. The tests start the program in a new home,
 * bring about a reason to ask, such as a killed host or a torn data file, and answer with real key
 * presses. Keys go to whatever has the focus, so a test waits for the question before it presses
 * any. The outcome is read from the exit code, the files or the screen.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright'
import { expect, test, vi } from 'vitest'
import { asked, newHome, question, start, storeOf } from './desktop'
import { openScreen } from './screens'

const answered = (page: Page) => question(page).waitFor({ state: 'detached' })

const twoCompanies = storeOf(['Amal', 'Bashir'])

const focused = (page: Page) => page.evaluate(() => document.activeElement?.id)

test('only the user answers a question of the program, and then goes on where he was', async () => {
  const { page, host, ended } = await start(newHome().home)
  await openScreen(page, 'Customer List')
  await page.getByRole('button', { name: 'Edit' }).first().click()
  await page.getByLabel('Billing address').fill('Souk 4')
  host.kill()
  await asked(page)
  // Events that a script dispatches must not count as an answer. The listener sits on document in
  // the capture phase and still hears none of the nine key events, so they are stopped before they
  // get there. The array goes on globalThis because a later evaluate reads it again.
  const seen = await question(page).evaluate(place => {
    const keys: string[] = []
    document.addEventListener('keydown', ({ key }) => keys.push(key), true)
    Object.assign(globalThis, { keys })
    for (const target of [place, document.body, document.documentElement]) {
      target.dispatchEvent(new MouseEvent('click', { bubbles: true, composed: true }))
      for (const key of ['Tab', 'Enter', 'Escape'])
        target.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, composed: true }))
    }
    return [place.shadowRoot, place.innerHTML, keys.length]
  })
  expect(seen).toEqual([null, '', 0])
  await page.keyboard.press('Escape')
  await answered(page)
  expect(await focused(page)).toBe('cust-address')
  expect(await page.evaluate('keys')).toEqual([])

  // Until the page has heard of the first answer, it takes no second question.
  await vi.waitFor(async () => {
    // Each try kills the host again, since a kill that comes too early brings up no question.
    host.kill()
    await question(page).waitFor({ state: 'attached', timeout: 3000 })
  }, 30_000)
  // Staying is the usual answer. The keys go round inside.
  for (const key of ['Tab', 'Tab', 'Shift+Tab', 'Enter']) await page.keyboard.press(key)
  // Two steps forward and one back end one step past the usual answer, so Enter chooses to leave
  // and the exit code is 0.
  expect(await ended).toBe(0)
})

test('a page that is loaded again against its will asks once, and comes back', async () => {
  const { page } = await start(newHome().home)
  await openScreen(page, 'Customer List')
  const edit = page.getByRole('button', { name: 'Edit' }).first()
  await edit.click()
  await page.getByLabel('Billing address').fill('Souk 4')
  await page.keyboard.press('Control+r')
  await asked(page)
  const loaded = page.waitForURL('**/index.html')
  for (const key of ['Tab', 'Enter']) await page.keyboard.press(key)
  await loaded
  await page.locator('dialog').waitFor({ state: 'detached' })
  // The locator finds the button anew on the loaded page, where no form is open.
  await edit.click()
  expect(await question(page).count()).toBe(0)
})

test('a question outlives the page that it was asked on', async () => {
  const { home, dataFile, write } = newHome()
  write(dataFile, '{"torn')
  const { page, ended } = await start(home)
  await asked(page)
  await page.reload()
  await asked(page)
  await page.keyboard.press('Enter')
  expect(await ended).toBe(1)
  expect(readFileSync(dataFile, 'utf8')).toBe('{"torn')
})

test('one question follows another', async () => {
  const { home, dataFile, folder, write } = newHome()
  write(dataFile, twoCompanies)
  const { page } = await start(home)
  await page.getByText('Saved on this computer').waitFor()
  // One more space leaves the JSON the same but changes the bytes, as if another program had saved
  // the file.
  const theirs = `${twoCompanies} `
  write(dataFile, theirs)
  // Choosing a company is a change to be saved, and here it meets the changed file. The first
  // Enter puts the state with Bashir into a copy, the second goes back to what the file holds,
  // with Amal.
  await page.locator('#wsSel').selectOption('Bashir')
  await asked(page)
  await page.keyboard.press('Enter')
  const copy = () => readdirSync(folder).find(name => name.includes('copy'))
  await expect.poll(() => copy()).toBeTruthy()
  await asked(page)
  await page.keyboard.press('Enter')
  await page.locator('#wsSel option:checked', { hasText: 'Amal' }).waitFor({ state: 'attached' })
  expect(readFileSync(dataFile, 'utf8')).toBe(theirs)
  expect(JSON.parse(readFileSync(join(folder, copy() ?? ''), 'utf8')).meta.current).toBe('Bashir')
})

test('without dialogs of the system, folders and files are chosen in the program’s own', async () => {
  const { home, path, write } = newHome()
  const report = path('Documents', 'Report.pdf')
  write(report, 'old')
  const { page } = await start(home, { DISPLAY: '', WAYLAND_DISPLAY: '' })
  await page.locator('#wsSel').waitFor()
  // The accessibility tree also holds text that locators can't reach, such as that in a closed
  // shadow root.
  const tools = await page.context().newCDPSession(page)
  const shows = (text: string) =>
    vi.waitFor(
      async () => expect(JSON.stringify(await tools.send('Accessibility.getFullAXTree'))).toContain(text),
      10_000,
    )

  // Not awaited yet, because the dialog has to be answered first. Byte 55 is the character 7,
  // which is read back from the file below.
  const saved = page.evaluate(() => globalThis.desktop?.saveFile('Report.pdf', new Uint8Array([55])))
  await shows('File name')
  await page.keyboard.press('Enter')
  await shows('Replace “Report.pdf”?')
  // Nobody loses a file by pressing Enter twice.
  await page.keyboard.press('Enter')
  await shows('File name')
  // Only the name is typed, and the file still ends in .pdf.
  await page.keyboard.type('July')
  await page.keyboard.press('Enter')
  expect(await saved).toBe('July.pdf')
  expect([report, path('Documents', 'July.pdf')].map(file => readFileSync(file, 'utf8'))).toEqual(['old', '7'])

  const chosen = page.evaluate(() => globalThis.desktop?.chooseInbox())
  await shows('Choose this folder')
  for (const key of ['ArrowUp', 'ArrowUp', 'Enter']) await page.keyboard.press(key)
  await shows('Make folder')
  await page.keyboard.type('فواتير')
  await page.keyboard.press('Enter')
  await shows('Nothing to choose here')
  await page.keyboard.press('Enter')
  expect(await chosen).toBe(path('Documents', 'فواتير'))
})
