import { spawn } from 'node:child_process'
import { mkdirSync, mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { chromium } from 'playwright'
import { emptyCo } from '../src/core/company'
import { normalize } from '../src/core/normalize'
import { storeParts } from '../src/core/saving/text'
import { storeWith } from '../src/core/store'
import { tradingCompany } from './company'

// How long the user waits for the real program: until he can work after a start, and until a change is on the disk.

const wait = (ms: number) => new Promise(goOn => setTimeout(goOn, ms))

async function measure(size: number) {
  const home = mkdtempSync(join(tmpdir(), 'quarlo-'))
  const folder = join(home, 'Documents', 'Quarlo ERP')
  const file = join(folder, 'quarlo-data.json')
  mkdirSync(folder, { recursive: true })
  const { meta, cos } = storeWith(tradingCompany(size))
  const companies = [...meta.companies, { id: 'other', name: 'Other' }]
  const store = { v: 3, meta: { ...meta, v: 3, companies }, cos: { ...cos, other: emptyCo('Other') } }
  // As the program wrote it.
  normalize(store)
  writeFileSync(file, (await storeParts(store)).join('\n'))
  const started = Date.now()
  const host = spawn(process.execPath, [resolve('dist/quarlo.mjs')], {
    env: { ...process.env, HOME: home, QUARLO_BROWSER_FLAGS: '--headless=new --remote-debugging-port=0' },
    stdio: 'inherit',
  })
  const ended = new Promise(done => host.on('exit', done))
  // Whoever looks in earlier holds it up.
  await wait(8000)
  const [port] = readFileSync(join(home, '.config', 'Quarlo ERP', 'window', 'DevToolsActivePort'), 'utf8').split('\n')
  const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`)
  const page = browser.contexts()[0]?.pages()[0]
  const usable = await page?.evaluate(
    () => performance.timeOrigin + (performance.getEntriesByName('usable')[0]?.startTime ?? 0),
  )
  const saves: number[] = []
  for (const company of ['other', meta.current]) {
    const before = statSync(file).mtimeMs
    const changed = Date.now()
    await page?.locator('#wsSel').selectOption(company)
    while (statSync(file).mtimeMs === before) await wait(5)
    saves.push(Date.now() - changed)
    await wait(1000)
  }
  host.kill()
  await ended
  rmSync(home, { recursive: true, maxRetries: 5 })
  return [Number(usable) - started, ...saves]
}

const names = ['Start to usable page', 'First change on the disk', 'Next change on the disk']
const results = [await measure(5_000), await measure(50_000)]
for (const [i, name] of names.entries())
  console.log(name.padEnd(44) + results.map(times => times[i]?.toFixed(0).padStart(12)).join(''))
