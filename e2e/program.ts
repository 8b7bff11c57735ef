import { fileURLToPath } from 'node:url'
import { type BrowserContextOptions, chromium } from 'playwright'
import { preview } from 'vite'
import { afterAll } from 'vitest'
import { findBrowser } from '../src/host/window/browser'

const root = fileURLToPath(new URL('..', import.meta.url))
const server = await preview({ root, preview: { port: 0 }, logLevel: 'silent' })
// To the program, its user seems to be a person.
const args = ['--no-sandbox', '--disable-blink-features=AutomationControlled']
const browser = await chromium.launch({ executablePath: findBrowser(), args })

afterAll(async () => {
  await browser.close()
  await server.close()
})

/** Where the built program is served. */
export const ORIGIN = new URL(server.resolvedUrls?.local[0] ?? '').origin

/** The browser of somebody who opens the program for the first time. */
export const firstBrowser = (options: BrowserContextOptions = {}) =>
  browser.newContext({ baseURL: ORIGIN, reducedMotion: 'reduce', ...options })

/** A new user's browser. Its pages share their storage, and `goto('/')` opens the sample company in them. */
export async function newBrowser(options?: BrowserContextOptions) {
  const context = await firstBrowser(options)
  await context.addInitScript(() => {
    const { protocol, search, hash } = location
    if (protocol === 'http:') history.replaceState(null, '', `?qltest&${search.slice(1)}${hash}`)
  })
  return context
}
