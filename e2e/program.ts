import { fileURLToPath } from 'node:url'
import { type BrowserContextOptions, chromium } from 'playwright'
import { preview } from 'vite'
import { afterAll } from 'vitest'
import { findBrowser } from '../src/host/window/browser'

const root = fileURLToPath(new URL('..', import.meta.url))
const server = await preview({ root, preview: { port: 0 }, logLevel: 'silent' })
const browser = await chromium.launch({ executablePath: findBrowser(), args: ['--no-sandbox'] })

afterAll(async () => {
  await browser.close()
  await server.close()
})

/** Where the built program is served. */
export const ORIGIN = new URL(server.resolvedUrls?.local[0] ?? '').origin

/** A new user's browser. Its pages share their storage, and `goto('/')` opens the sample company in them. */
export const newBrowser = (options: BrowserContextOptions = {}) =>
  browser.newContext({ baseURL: ORIGIN, reducedMotion: 'reduce', ...options })

/** The same for somebody who has to begin with a company of his own: the program takes him for a person. */
export async function firstBrowser(options?: BrowserContextOptions) {
  const context = await newBrowser(options)
  await context.addInitScript(() => Object.defineProperty(navigator, 'webdriver', { value: false }))
  return context
}
