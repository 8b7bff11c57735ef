import { expect, test } from 'vitest'
import { newHome, start } from './desktop'

test('the program runs once, and starts again while it still makes its last backup', async () => {
  const { home } = newHome()
  const { page, host } = await start(home)
  await page.locator('#wsSel').waitFor()
  await expect(start(home)).rejects.toThrow('ended at once')
  const closed = page.waitForEvent('close')
  host.kill()
  await closed
  host.kill('SIGSTOP')
  setTimeout(() => host.kill('SIGCONT'), 2000)
  const next = await start(home)
  await next.page.locator('#wsSel').waitFor()
})
