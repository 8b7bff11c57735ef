/*
 * Copies the program into a folder with a space in its path, runs it there with its own node and a
 * fresh home, and closes its window through the DevTools port.
 */
import { execSync } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { chromium } from 'playwright'
import { expect, test } from 'vitest'
import { copyProgram, LAUNCHER } from '../src/host/install'
import { newHome } from './desktop'

test('an installed copy needs nothing but its own folder', async () => {
  const { home, path, settings, dataFile } = newHome()
  const folder = path('Program files', 'Quarlo ERP')
  await copyProgram(folder, fileURLToPath(new URL('..', import.meta.url)))
  const env = { ...process.env, HOME: home, QUARLO_BROWSER_FLAGS: '--headless=new --remote-debugging-port=0' }
  execSync(`./node ${LAUNCHER}`, { cwd: folder, env })
  await expect.poll(() => existsSync(dataFile)).toBe(true)
  // Port 0 lets the browser pick a free port, which it writes on the first line of this file.
  const [port] = readFileSync(`${settings}/window/DevToolsActivePort`, 'utf8').split('\n')
  const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`)
  // Listens before the page is closed, or the event could be missed.
  const closed = new Promise(done => browser.on('disconnected', done))
  await browser.contexts()[0]?.pages()[0]?.close()
  await closed
  execSync(`./node -e "require('@napi-rs/keyring')"`, { cwd: folder })
})
