/*
 * Starts the built program from the dist folder on a prepared data file, connects to its browser
 * window through the debugging port and times what a user would do there. For each of two sizes it
 * measures the start, two changes up to the write on the disk, a fixed walk through the screens,
 * 75 saves and two long pieces of work. The walk is one session: each step needs the screen that
 * the steps before it left open. The figures come back as one list, in the order of the names
 * printed beside them.
 */
import { spawn } from 'node:child_process'
import { mkdirSync, mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { chromium, type Page } from 'playwright'
import { emptyCo } from '../src/core/company'
import { normalize } from '../src/core/normalize'
import { put } from '../src/core/records/records'
import { storeParts } from '../src/core/saving/text'
import { storeWith } from '../src/core/store'
import type { Doc } from '../src/core/trade/documents'
import { tradingCompany } from './company'

// How long the user waits for the real program: until he can work after a start, until a change is on
// the disk, and until the window shows what he did.

const wait = (ms: number) => new Promise(goOn => setTimeout(goOn, ms))

/** Presses something, types into it or chooses there, and waits for the frame that shows what follows. */
const shown = (page: Page, selector: string, value?: string) =>
  page.evaluate(
    async ([selector, value]) => {
      const element = document.querySelector<HTMLInputElement>(selector as string)
      if (!element) throw new Error(`There is no ${selector}`)
      // The clock runs inside the page, so the way between this process and the browser isn't
      // counted.
      const start = performance.now()
      // Only an absent value means a click. An empty text is a value too, and the step "Search
      // emptied" relies on that.
      if (value === undefined) element.click()
      else {
        // Setting a value from code fires no event, so the one that the page listens for has to be
        // sent by hand.
        element.value = value
        // What answers each key isn't left yet.
        element.dispatchEvent(new Event(element.dataset.oninput ? 'input' : 'change', { bubbles: true }))
      }
      // The callback of a frame runs just before it is painted. The timeout inside it gets its
      // turn afterwards, so the painting is counted.
      await new Promise(done => requestAnimationFrame(() => setTimeout(done)))
      return performance.now() - start
    },
    [selector, value],
  )

/** When the page came so far after its start. */
async function reached(page: Page, mark: string): Promise<number> {
  // Asks again until the mark exists. A mark keeps its own time, so it doesn't matter how late it
  // is found.
  const time = await page.waitForFunction(mark => {
    const [entry] = performance.getEntriesByName(mark)
    // A mark counts from the start of the page. With the origin added it becomes a time of day in
    // milliseconds, which can be compared with Date.now() of this process.
    return entry && performance.timeOrigin + entry.startTime
  }, mark)
  return Number(await time.jsonValue())
}

/** What somebody does on the screens with many records, in this order. */
const steps: [name: string, selector: string, value?: string][] = [
  ['Dashboard opened', '[title="Dashboard"]'],
  ['Another period on it', '.seg button:last-child'],
  ['Purchases opened', '[title="Purchases"]'],
  ['Sales opened', '[title="Sales"]'],
  ['Items opened', '[title="Item List"]'],
  ['Item sought', '#items-seek', '7'],
  ['Customers opened', '[title="Customer List"]'],
  ['Customer sought', '#customers-seek', '7'],
  ['Payments opened', '[title="Payments"]'],
  ['Open document sought', '#open-seek', '7'],
  ['All payments', '#open [role="tab"]:last-child'],
  ['Payment sought', '#payments-seek', '7'],
  ['Expenses opened', '[title="Expenses"]'],
  ['Expense sought', '#expenses-seek', '7'],
  ['Stock opened', '[title="Stock"]'],
  ['Stock sought', '#stock-seek', '7'],
  ['Sales opened again', '[title="Sales"]'],
  ['First key of a search', '#docs-seek', 'p'],
  ['Next key', '#docs-seek', 'pa'],
  ['Search emptied', '#docs-seek', ''],
  ['One type of documents', '#docs .chip:nth-child(2)'],
  ['One status', '#docs-status', 'overdue'],
  ['From a day on', '#docs-from', '2020-01-01'],
  ['All documents again', '#docs [data-onclick*="listClear"]'],
  ['Search of everything opened', '.seekbox'],
  ['First word in it', '#seek', 'party'],
  ['Next word', '#seek', 'party 12'],
  ['Search closed', 'dialog [data-onclick*="leaveModal"]'],
  ['Document opened', '#docs-rows tr:nth-child(5) [title="Edit"]'],
  ['Its notes changed', '#d-notes', 'Thanks'],
  ['Document saved', '[data-onclick*="saveDoc"]'],
  ['Its preview closed', 'dialog [data-onclick*="leaveModal"]'],
  ['Dashboard after it', '[title="Dashboard"]'],
  ['Sales after it', '[title="Sales"]'],
  ['Menu of a document', '#docs-rows tr:nth-child(5) [title="More actions"]'],
  ['Deletion asked', '#docs-menu [data-onclick*="delDoc"]'],
  ['Document deleted', 'dialog .btn.del'],
  ['Cash & Bank opened', '[title="Cash & Bank"]'],
  ['Payments again', '[title="Payments"]'],
  ['First payments again', '#pay [role="tab"]:first-child, #payments [role="tab"]:first-child'],
  ['Payment begun', '#open-rows tbody [data-onclick*="payModal"]'],
  ['Payment saved', 'dialog footer .btn.pri'],
  ['Cash & Bank after a payment', '[title="Cash & Bank"]'],
  ['Sales once more', '[title="Sales"]'],
  ['Document of 200 lines opened', '#docs-long [title="Edit"]'],
  ['Key in a line', '.lines tr:nth-child(5) [id$="-qty"]', '7'],
  ['Next key in a line', '.lines tr:nth-child(5) [id$="-qty"]', '75'],
  ['Key in the notes', '#d-notes', 'T'],
  ['Letter that seeks an item', '.lines tr:nth-child(5) [id$="-itemId"]', 'item 1'],
  ['Item chosen', '.lines tr:nth-child(5) [role="option"]'],
  ['Line added', '[data-onclick*="lAdd"]'],
]

/** What takes a while, in which the page should answer its user. The last of the buttons begins it. */
const works: [name: string, ...selectors: string[]][] = [
  ['Longest hold while all sales are exported', '[data-onclick*="exportDocList"]'],
  ['Longest hold before all sales are printed', '[data-onclick*="listPrint"]', 'dialog footer .btn:last-child'],
]

/** How long the page stands still at a stretch after something was pressed. */
const longestHold = (page: Page, selector: string) =>
  page.evaluate(async selector => {
    document.querySelector<HTMLElement>(selector)?.click()
    let longest = 0
    // Watches for a fixed eight seconds, as nothing tells here when the work is done.
    const end = performance.now() + 8000
    for (let last = performance.now(); last < end; ) {
      // Lets the page do its other work. However long that keeps the turn from coming back is one
      // hold.
      await new Promise(goOn => setTimeout(goOn))
      longest = Math.max(longest, performance.now() - last)
      last = performance.now()
    }
    return longest
  }, selector)

/** A company with one long invoice, the newest of all. */
function company(size: number) {
  const made = tradingCompany(size)
  // The first document of the generator is a "TI" with four lines, and 50 times four makes the 200
  // of the step that opens it.
  const [doc] = made.docs as [Doc]
  const lines = Array.from({ length: 50 }, () => doc.lines).flat()
  // The generated documents end in December 2025, so this date is later than all of them. The id
  // is what the selector "#docs-long" looks for.
  put(made, 'docs', { ...doc, id: 'long', number: 'TI-LONG', date: '2026-01-01', due: '2026-01-31', lines })
  return made
}

async function measure(size: number) {
  // Serves as the home folder of the program, so the run neither reads nor changes the data of
  // whoever starts it.
  const home = mkdtempSync(join(tmpdir(), 'quarlo-'))
  const folder = join(home, 'Documents', 'Quarlo ERP')
  const file = join(folder, 'quarlo-data.json')
  mkdirSync(folder, { recursive: true })
  const { meta, cos } = storeWith(company(size))
  // A second company is needed because the change timed below is a switch from one to the other.
  const companies = [...meta.companies, { id: 'other', name: 'Other' }]
  // As the program wrote it, with the code that a computer gets when somebody first works there.
  const used = { ...meta, v: 3, companies, devId: '0123456789AB' }
  const store = { v: 3, meta: used, cos: { ...cos, other: emptyCo('Other') } }
  normalize(store)
  writeFileSync(file, (await storeParts(store)).join('\n'))
  // Taken before the process is created, so that its own start counts as well.
  const started = Date.now()
  const host = spawn(process.execPath, [resolve('dist/quarlo.mjs')], {
    env: { ...process.env, HOME: home, QUARLO_BROWSER_FLAGS: '--headless=new --remote-debugging-port=0' },
    stdio: 'inherit',
  })
  // Listens from the beginning. Set up only after the kill, it could miss the exit and wait
  // forever.
  const ended = new Promise(done => host.on('exit', done))
  // Also when a step fails.
  process.on('exit', () => host.kill())
  // Whoever looks in earlier holds it up.
  await wait(8000)
  // With port 0 the browser picks a free one and writes it into this file, on the first line.
  const [port] = readFileSync(join(home, '.config', 'Quarlo ERP', 'window', 'DevToolsActivePort'), 'utf8').split('\n')
  const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`)
  const page = browser.contexts()[0]?.pages()[0] as Page
  await page.locator('#wsSel').waitFor()
  const starts = await Promise.all(['usable', 'prepared'].map(async mark => (await reached(page, mark)) - started))
  // This menu names every screen.
  await page.evaluate(() => localStorage.setItem('ql-ui', '{"layout":"classic"}'))
  const saves: number[] = []
  // Goes to the small company and back, so the large one is open again for the steps that follow.
  for (const company of ['other', meta.current]) {
    // Has to be read before the switch, or a quick write could pass unnoticed and the loop would
    // never end. It looks every 5 ms, which is about how exact the figure is.
    const before = statSync(file).mtimeMs
    const changed = Date.now()
    await page.locator('#wsSel').selectOption(company)
    while (statSync(file).mtimeMs === before) await wait(5)
    saves.push(Date.now() - changed)
    await wait(1000)
  }
  const waits: number[] = []
  for (const [, selector, value] of steps) {
    waits.push(await shown(page, selector, value))
    // Leaves time for what a step sets off later, outside the measured time.
    await wait(300)
  }
  // Else it would ask what becomes of the document.
  for (const selector of ['[data-onclick*="closeDraft"]', '[data-onclick*="dropDraft"]', 'dialog .btn.del'])
    await shown(page, selector)
  await shown(page, '[title="Sales"]')
  const saved: number[] = []
  for (let i = 0; i < 75; i++) {
    // Goes through rows 5 to 24 and begins again, so 75 rounds open each row three or four times.
    // The number in the notes makes every save a real change.
    await shown(page, `#docs-rows tr:nth-child(${5 + (i % 20)}) [title="Edit"]`)
    await shown(page, '#d-notes', `Thanks ${i}`)
    saved.push(await shown(page, `[data-onclick='["saveDoc"]']`))
    await wait(200)
  }
  // The slowest counts, as a median would hide a save that is held up only now and then.
  waits.push(Math.max(...saved))
  for (const [, ...selectors] of works) {
    // The rest pattern has made a new array, so pop leaves the table whole for the second size.
    const last = selectors.pop() as string
    for (const selector of selectors) await shown(page, selector)
    waits.push(await longestHold(page, last))
  }
  host.kill()
  // The folder can go only when the program has ended, as it might still write there.
  await ended
  rmSync(home, { recursive: true, maxRetries: 5 })
  // The order has to match that of the names below.
  return [...starts, ...saves, ...waits]
}

const names = [
  'Start to usable page',
  'Start to all figures',
  'First change on the disk',
  'Next change on the disk',
  ...steps.map(([name]) => name),
  'Slowest of 75 saves',
  ...works.map(([name]) => name),
]
/**
 * One after the other, so that the two programs don't slow each other down.
 */
const results = [await measure(5_000), await measure(50_000)]
for (const [i, name] of names.entries())
  console.log(name.padEnd(44) + results.map(times => times[i]?.toFixed(0).padStart(12)).join(''))
