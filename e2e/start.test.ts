/*
 * Checks what a start does in awkward surroundings: while an earlier process lingers, while a
 * window is open already, without a browser and without a display. The tests with a window share
 * one home between two starts, so that the second process meets the first. The others spawn the
 * process themselves with a changed environment and judge it by its exit status or by what it
 * prints.
 */
import { spawn, spawnSync } from 'node:child_process'
import { expect, onTestFinished, test, vi } from 'vitest'
import { newHome, PROGRAM, start } from './desktop'

test('a program that still makes its last backup doesn’t keep the next one from starting', async () => {
  const { home } = newHome()
  const { page, host } = await start(home)
  await page.locator('#wsSel').waitFor()
  const closed = page.waitForEvent('close')
  host.kill()
  await closed
  // The page has closed, but a stopped process can't finish its work and go. It still exists when
  // the next start comes, and goes on two seconds later.
  host.kill('SIGSTOP')
  setTimeout(() => host.kill('SIGCONT'), 2000)
  const next = await start(home)
  await next.page.locator('#wsSel').waitFor()
})

test('a second start shows the window that is there', async () => {
  const { home } = newHome()
  const first = await start(home)
  await first.page.locator('#wsSel').waitFor()
  await expect(start(home)).rejects.toThrow('ended at once')
  expect(first.host.exitCode).toBeNull()
  await first.end()
})

test('without a browser, the program says which to install', () => {
  const env = { HOME: newHome().home, PATH: '' }
  const { status, stderr } = spawnSync(process.execPath, [PROGRAM], { env, encoding: 'utf8' })
  expect([status, stderr]).toEqual([1, expect.stringContaining('needs Chromium, Google Chrome or Microsoft Edge')])
})

test('without a display, the program is there for a browser', async () => {
  const env = { ...process.env, DISPLAY: '', WAYLAND_DISPLAY: '' }
  const program = spawn(process.execPath, ['scripts/start.mjs'], { env })
  onTestFinished(() => void program.kill())
  const heard = vi.fn()
  for (const output of [program.stdout, program.stderr]) output.on('data', heard)
  // Somebody may have opened it so already.
  await expect
    .poll(() => heard.mock.calls.join(''))
    .toMatch(/Open http:\/\/localhost:4170\/ in a browser|Port 4170 is already in use/)
})
