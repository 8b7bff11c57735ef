import { type ChildProcess, spawn } from 'node:child_process'
import { chmodSync, existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { delimiter, dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { type Browser, chromium, type Page } from 'playwright'
import { afterAll, vi } from 'vitest'

/** The built program. */
export const PROGRAM = fileURLToPath(new URL('../dist/quarlo.mjs', import.meta.url))

const homes: string[] = []
const running = new Set<Program['end']>()

afterAll(async () => {
  await Promise.all([...running].map(end => end('SIGKILL')))
  // The browser ends a moment after the host, and writes until then.
  for (const home of homes) await vi.waitFor(() => rmSync(home, { recursive: true, force: true }), 10_000)
})

/** A computer's user who never started the program. */
export function newHome() {
  const home = mkdtempSync(join(tmpdir(), 'quarlo-'))
  homes.push(home)
  const path = (...parts: string[]) => join(home, ...parts)
  function write(file: string, content: string | Uint8Array) {
    mkdirSync(dirname(file), { recursive: true })
    writeFileSync(file, content)
  }
  return {
    home,
    path,
    settings: path('.config', 'Quarlo ERP'),
    folder: path('Documents', 'Quarlo ERP'),
    dataFile: path('Documents', 'Quarlo ERP', 'quarlo-data.json'),
    write,
    /** Puts a shell script in the place of a program of the system. */
    replace(program: string, script: string) {
      write(path('bin', program), `#!/bin/sh\n${script}\n`)
      chmodSync(path('bin', program), 0o755)
    },
  }
}

/** Does as the user who takes the name that a file dialog offers. */
export const TAKE_OFFERED = `for last; do :; done; echo "\${last#--filename=}"`

/** The text of a store with some companies. The first is open, unless `meta` tells otherwise. */
export const storeOf = (names: readonly string[], meta: object = {}, company: object = {}) =>
  JSON.stringify({
    v: 3,
    meta: { v: 3, companies: names.map(name => ({ id: name, name })), current: names[0], ...meta },
    cos: Object.fromEntries(names.map(name => [name, { settings: { name }, ...company }])),
  })

export interface Program {
  page: Page
  host: ChildProcess
  /** What it wrote to its error output. */
  errors(): string
  /** The code that it ended with. */
  ended: Promise<number | null>
  /** Ends it with a signal, as the system does on logging out: SIGTERM, unless another is given. */
  end(signal?: NodeJS.Signals): Promise<number | null>
}

/** Starts the built program with a window that nobody sees. */
export async function start(home: string, environment: NodeJS.ProcessEnv = {}): Promise<Program> {
  const port = join(home, '.config', 'Quarlo ERP', 'window', 'DevToolsActivePort')
  rmSync(port, { force: true })
  const env = {
    ...process.env,
    HOME: home,
    PATH: join(home, 'bin') + delimiter + process.env.PATH,
    QUARLO_BROWSER_FLAGS: '--headless=new --remote-debugging-port=0 --force-prefers-reduced-motion',
    ...environment,
  }
  const host = spawn(process.execPath, [PROGRAM], { env, stdio: ['ignore', 'ignore', 'pipe'] })
  let written = ''
  host.stderr.on('data', data => {
    written += data
  })
  const ended = new Promise<number | null>(done => host.on('exit', done))
  const end = (signal: NodeJS.Signals = 'SIGTERM') => {
    host.kill(signal)
    return ended
  }
  running.add(end)
  ended.then(() => running.delete(end))
  let browser: Browser | undefined
  while (!browser) {
    if (host.exitCode !== null || host.signalCode) throw new Error(`The program ended at once: ${written}`)
    const [number, path] = existsSync(port) ? readFileSync(port, 'utf8').split('\n') : []
    const address = `http://127.0.0.1:${number}`
    // Older browsers sometimes leave the first caller waiting while they start.
    if (path) browser = await chromium.connectOverCDP(address, { timeout: 10_000 }).catch(() => undefined)
    else await new Promise(goOn => setTimeout(goOn, 20))
  }
  const page = browser.contexts()[0]?.pages()[0] as Page
  // The host answers whether the page may go.
  page.on('dialog', () => {})
  return { page, host, errors: () => written, ended, end }
}

/** A question of the program, of which the page sees nothing but its place. */
export const question = (page: Page) => page.locator('host-box')
export const asked = (page: Page) => question(page).waitFor({ state: 'attached' })
