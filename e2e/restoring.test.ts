import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { asked, newHome, question, start, storeOf } from './desktop'

const metaOf = (path: string) => JSON.parse(readFileSync(path, 'utf8')).meta

/** Asks for a restore and presses "Restore", which isn't the usual answer. */
async function restore(page: Page, name: string) {
  page.evaluate(name => globalThis.desktop?.restoreBackup(name), name).catch(() => {})
  await asked(page)
  await page.keyboard.press('Tab')
  await page.keyboard.press('Enter')
}

test('a backup takes the place of the data, of which a copy is kept first', async () => {
  const { home, folder, dataFile, write } = newHome()
  const backups = join(folder, 'backups')
  const name = 'backup-2020-01-01-00-00-00.json'
  write(dataFile, storeOf(['Amal', 'Bashir'], { devId: '000000000001' }))
  write(join(backups, name), storeOf(['Chand', 'Dawud'], { devId: '000000000002' }))
  const { page } = await start(home)

  // What was changed right before is in the copy.
  await page.locator('#wsSel').selectOption('Bashir')
  await restore(page, `../../${name}`)
  await page.locator('#wsSel option', { hasText: 'Dawud' }).waitFor({ state: 'attached' })
  // The user is told, and goes on.
  await asked(page)
  await page.keyboard.press('Enter')
  await question(page).waitFor({ state: 'detached' })
  const copy = readdirSync(backups).find(name => name.endsWith('-before-restore.json')) ?? ''
  expect(metaOf(join(backups, copy))).toMatchObject({ current: 'Bashir' })
  expect(metaOf(dataFile)).toMatchObject({ current: 'Chand', devId: '000000000001' })

  // Where no copy can be kept, nothing is restored, and the page comes back.
  write(dataFile, '{"torn')
  await restore(page, name)
  await page.waitForURL(/^data:/)
  await asked(page)
  await page.keyboard.press('Enter')
  await page.waitForURL(/^https:/)
  expect(readFileSync(dataFile, 'utf8')).toBe('{"torn')
})
