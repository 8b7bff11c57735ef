/*
 * Checks the program's own window from outside: how it draws PDFs, its menu and keys, links, tools
 * for developers, and which pages may talk to the host. Each test starts the program on a new home
 * and drives its page, which reaches the host through `globalThis.desktop`. Effects that the page
 * can't show are read elsewhere: in files of the home, in a small server that counts its calls, or
 * over the browser's DevTools protocol.
 */
import { createHash } from 'node:crypto'
import { chmodSync, existsSync, readFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { PDFDocument } from '@cantoo/pdf-lib'
import { chromium, type Page } from 'playwright'
import { expect, onTestFinished, test } from 'vitest'
import { ORIGIN } from '../src/host/window/bridge'
import { findBrowser } from '../src/host/window/browser'
import { newHome, start, storeOf } from './desktop'

/**
 * Asks for all papers at once and answers with the page sizes of each PDF, in points. The bytes
 * travel from the page as plain arrays of numbers and become a Uint8Array again here. Without the
 * desktop bridge the array would be empty, and loading it as a PDF would fail.
 */
const drawn = async (page: Page, papers: string[]) => {
  const files = await page.evaluate(
    all => Promise.all(all.map(async paper => Array.from((await globalThis.desktop?.pdf(paper)) ?? []))),
    papers,
  )
  return Promise.all(
    files.map(async file => {
      const pages = (await PDFDocument.load(new Uint8Array(file))).getPages()
      return pages.map(sheet => `${Math.round(sheet.getWidth())}x${Math.round(sheet.getHeight())}`)
    }),
  )
}

const paper = (size: string, content = '') => `<style>@page { size: ${size}; margin: 0 }</style><p>${content}</p>`

test('PDFs are drawn side by side, load nothing from outside, and survive their browser', async () => {
  let calls = 0
  // Port 0 lets the system choose a free port. Any request at all raises the count, whatever its
  // path.
  const outside = createServer((_, answer) => {
    calls++
    answer.end()
  })
  await new Promise<void>(done => outside.listen(0, '127.0.0.1', done))
  onTestFinished(() => void outside.close())
  const address = `http://127.0.0.1:${(outside.address() as AddressInfo).port}`
  // Tries many ways for a paper to reach outside: a connection made early, an image, a frame, a
  // style sheet, a script that leaves the page, and a refresh.
  const foreign = `<link rel="preconnect" href="${address}"><img src="${address}/a.png"><iframe src="${address}"></iframe>
    <link rel="stylesheet" href="${address}/a.css"><script>location = '${address}'</script>
    <meta http-equiv="refresh" content="0; url=${address}">`

  const { home, settings } = newHome()
  const { page } = await start(home)
  await page.locator('#wsSel').waitFor()
  const papers = [paper('210mm 297mm', foreign), paper('80mm 100mm')]
  // A point is 1/72 inch, so 210 mm are 210 / 25.4 × 72 = 595.3, rounded to 595, and 80 mm are
  // 227. One entry for each paper also means that it fills a single page.
  const sizes = [['595x842'], ['227x283']]
  expect(await drawn(page, papers)).toEqual(sizes)
  expect(calls).toBe(0)

  // Chromium writes its debugging port to the first line of this file. It lies in the profile of
  // the browser that draws the PDFs, which is another one than the window's.
  const port = readFileSync(join(settings, 'pdf', 'DevToolsActivePort'), 'utf8').split('\n')[0]
  const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`)
  // The browser may be gone before it answers, so an error here means nothing. The poll below
  // tells when it has really ended, and the next drawing then needs a new one.
  await (await browser.newBrowserCDPSession()).send('Browser.close').catch(() => {})
  await expect.poll(() => browser.isConnected()).toBe(false)
  expect(await drawn(page, papers)).toEqual(sizes)
})

test('Alt alone leads to the menu, which reloads and quits without losing a change; links stay outside', async () => {
  const { home, path, settings, dataFile, write, replace } = newHome()
  const opened = path('opened')
  write(opened, '')
  // Appends each address that the program hands to the system to a file, where the test can read
  // it and no real browser opens.
  replace('xdg-open', `echo "$1" >> "${opened}"`)
  write(dataFile, storeOf(['Amal', 'Bashir', 'Chand']))
  const { page, ended } = await start(home)
  const company = page.locator('#wsSel')
  const menu = page.locator('#menuBar')
  const inMenu = () => page.evaluate(() => document.activeElement?.closest('#menuBar') !== null)
  await company.waitFor()

  // The browser's own menu is for text, and its tools for developers come from ours.
  const leftToBrowser = await page.evaluate(() => {
    const menu = () => new MouseEvent('contextmenu', { bubbles: true, cancelable: true })
    const key = (code: string) => new KeyboardEvent('keydown', { key: 'F12', code, bubbles: true, cancelable: true })
    const field = document.body.appendChild(document.createElement('input'))
    return [
      document.body.dispatchEvent(menu()),
      field.dispatchEvent(menu()),
      ...['F12', ''].map(code => document.body.dispatchEvent(key(code))),
    ]
  })
  // `dispatchEvent` answers false where a handler prevented the default. So the browser's menu is
  // held back on the body but not in a text field, and F12 is held back by its code, not by its
  // key: without the code it passes.
  expect(leftToBrowser).toEqual([false, true, false, true])

  // Alt together with another key is a shortcut or a change of the keyboard layout, and must not
  // move the focus to the menu.
  for (const keys of ['Control+Alt', 'Alt+Shift']) await page.keyboard.press(keys)
  expect(await inMenu()).toBe(false)

  // In other layouts it comes and goes with the key.
  await page.evaluate(() => localStorage.setItem('ql-ui', '{"layout":"classic"}'))
  for (const [key, count] of [
    ['Alt', 1],
    ['Escape', 0],
  ] as const) {
    await page.keyboard.press(key)
    expect(await menu.count()).toBe(count)
  }
  await page.evaluate(() => localStorage.removeItem('ql-ui'))

  await company.selectOption('Bashir')
  await page.keyboard.press('Alt')
  expect(await inMenu()).toBe(true)
  // The View menu stands before the last one.
  for (const key of ['ArrowLeft', 'ArrowLeft', 'ArrowDown']) await page.keyboard.press(key)
  // Both are awaited together, since the reload could be over before a wait that begins after the
  // key.
  await Promise.all([page.waitForEvent('domcontentloaded'), page.keyboard.press('Enter')])
  await page.waitForURL('**/index.html')
  // The company was changed right before the reload, so it is only still chosen if the change was
  // stored first.
  expect(await company.inputValue()).toBe('Bashir')

  await page.evaluate(() => {
    document.body.insertAdjacentHTML(
      'beforeend',
      '<a id="away" href="https://example.com/link" target="_blank">Away</a>',
    )
    document.querySelector<HTMLElement>('#away')?.click()
    window.open('mailto:sara@example.com')
  })
  // The two addresses may arrive in either order, hence the sorting. The empty string is what
  // follows the last line break, and sorting puts it first.
  await expect
    .poll(() => readFileSync(opened, 'utf8').split('\n').sort())
    .toEqual(['', 'https://example.com/link', 'mailto:sara@example.com'])
  expect(page.context().pages()).toEqual([page])

  await company.selectOption('Chand')
  await page.keyboard.press('Alt')
  for (const key of ['ArrowDown', 'ArrowUp']) await page.keyboard.press(key)
  await menu.getByText('Quit').click()
  expect(await ended).toBe(0)
  expect(JSON.parse(readFileSync(dataFile, 'utf8')).meta.current).toBe('Chand')
  // Read only after the program has ended, from the profile that the window used.
  const browser = JSON.parse(readFileSync(join(settings, 'window', 'Default', 'Preferences'), 'utf8'))
  expect([browser.credentials_enable_service, browser.browser.enable_spellchecking]).toEqual([false, false])
})

test('the browser’s tools for developers close at once, unless an Admin has signed in', async () => {
  const { home, dataFile, write } = newHome()
  // The sign-in compares hashes, so this one has to be made just as the program makes it from the
  // typed password.
  const pw = createHash('sha256').update('zv::Tide-4417-x').digest('hex')
  write(dataFile, storeOf(['Amal'], { login: true, users: [{ id: 'sana', name: 'Sana', role: 'Admin', pw }] }))
  const { page } = await start(home)
  const browser = await page.context().browser()?.newBrowserCDPSession()
  /** Opens them as the browser's own menu does. Answers whether they stay. */
  async function stay() {
    const url = 'devtools://devtools/bundled/devtools_app.html'
    const opened = await browser?.send('Target.createTarget', { url })
    // Gives the program a second to close the tools. A shorter wait could take tools that are
    // about to close for ones that stay.
    await new Promise(goOn => setTimeout(goOn, 1000))
    const { targetInfos = [] } = (await browser?.send('Target.getTargets')) ?? {}
    return targetInfos.some(({ targetId }) => targetId === opened?.targetId)
  }
  await page.getByLabel('Password / PIN').fill('Tide-4417-x')
  // A typed password alone opens nothing; the user has to be signed in.
  expect(await stay()).toBe(false)
  await page.getByRole('button', { name: 'Log in' }).click()
  await page.locator('#userBox').waitFor()
  expect(await stay()).toBe(true)
})

test('no other page opens in the window, and what can’t be started ends nothing', async () => {
  const { home, path, settings, write } = newHome()
  const browser = path('chromium')
  // The window runs through this script, which `exec` replaces with the real browser. So the
  // script can be spoilt later without touching the window that is open.
  write(browser, `#!/bin/sh\nexec "${findBrowser()}" "$@"`)
  chmodSync(browser, 0o755)
  write(path('dropped.html'), '')
  const { page } = await start(home, { CHROMIUM: browser })
  await page.locator('#wsSel').waitFor()
  // A page that has saved everything lets others come.
  await Promise.all([page.waitForEvent('domcontentloaded'), page.evaluate(() => void globalThis.desktop?.reload())])
  await page.locator('#wsSel').waitFor()
  await expect(page.goto(`file://${path('dropped.html')}`)).rejects.toThrow('ERR_ABORTED')

  // Linux takes at most 128 KiB in one argument of a command, so nothing can be started with a
  // link of 200,000 characters.
  const link = `https://example.com/${'x'.repeat(200_000)}`
  await page.evaluate(link => void window.open(link), link)
  await expect(page.goto(link)).rejects.toThrow('ERR_ABORTED')
  // The script now names an interpreter that doesn't exist, so the browser for the PDFs can't
  // start. The page has to hear of that as an error.
  write(browser, '#!/gone')
  await expect(drawn(page, [paper('210mm 297mm')])).rejects.toThrow('The browser has ended')
  // An answer from the host shows that it outlived both failures.
  expect(await page.evaluate(() => globalThis.desktop?.dataPath())).toContain(home)

  // Only the program's own page is answered.
  const ask = `toHost('letter-x ["{}"]')
    fetch('${ORIGIN}/host/aiSummary/letter-x/1', { method: 'POST', mode: 'no-cors' }).then(() => { document.title = 'Asked' })`
  // This foreign page tries both ways to the host, `toHost` and a request. With `no-cors` the
  // request ends without an answer that the page can read, and the title tells that it is over.
  await page.goto(`data:text/html,<script>${encodeURIComponent(ask)}</script>`)
  await page.waitForFunction(() => document.title === 'Asked')
  // An AI summary that had been carried out would have left this file.
  expect(existsSync(join(settings, 'ai-snapshot.json'))).toBe(false)
})
