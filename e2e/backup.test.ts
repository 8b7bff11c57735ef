/*
 * Takes an encrypted backup through the real window, restores it and checks the data file after
 * each half. The field lastBackup tells the states apart: it is set once the backup is made, so
 * the backup itself doesn't hold it.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { newHome, start, TAKE_OFFERED } from './desktop'
import { openScreen } from './screens'

test('a backup leaves through the system’s dialog and comes back into the data file', async () => {
  const { home, path, folder, dataFile, replace } = newHome()
  // Has to be in place before the program starts and asks for a file.
  replace('zenity', TAKE_OFFERED)
  const { page } = await start(home)
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click()
  // Reads the file anew at each call, which the polling below depends on.
  const stored = () => JSON.parse(readFileSync(dataFile, 'utf8'))

  await openScreen(page, 'Settings')
  await page.getByRole('tab', { name: 'Backup & data' }).click()
  await page.locator('#dataFolder', { hasText: dataFile }).waitFor()
  await press('Download backup')
  await page.getByLabel('Backup password (recommended)').fill('correct horse')
  await page.getByLabel('Password again').fill('correct horse')
  await press('Download')
  await page.getByText('Backup downloaded (encrypted)').waitFor()
  const name = readdirSync(path('Documents')).find(name => name.endsWith('.encrypted.json')) ?? ''
  await expect.poll(() => stored().meta.lastBackup).toBeTruthy()

  await page.locator('#restoreFile').setInputFiles(path('Documents', name))
  await page.getByLabel('Backup password').fill('correct horse')
  await press('Open')
  await press('Restore')
  await page.getByText(/^Backup restored/).waitFor()
  await expect.poll(() => stored().meta.lastBackup).toBeUndefined()
  // The copy made before the restore still has lastBackup, which shows that it holds the replaced
  // state and not the restored one.
  const safe = readdirSync(`${folder}/backups`).find(name => name.includes('before-restore'))
  expect(JSON.parse(readFileSync(`${folder}/backups/${safe}`, 'utf8')).meta.lastBackup).toBeTruthy()
})
