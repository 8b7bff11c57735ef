/*
 * A host that has been told to end is frozen for two seconds, and a second start on the same home
 * must still show its page.
 */
import { test } from 'vitest'
import { newHome, start } from './desktop'

test('a program that still makes its last backup doesn’t keep the next one from starting', async () => {
  const { home } = newHome()
  const { page, host } = await start(home)
  await page.locator('#wsSel').waitFor()
  const closed = page.waitForEvent('close')
  host.kill()
  await closed
  host.kill('SIGSTOP')
  setTimeout(() => host.kill('SIGCONT'), 2000)
  const next = await start(home)
  await next.page.locator('#wsSel').waitFor()
})
