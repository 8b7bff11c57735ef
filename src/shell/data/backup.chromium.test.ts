/*
 * Restores a backup in a real browser through the page's own file field, password box and button,
 * and checks that the replaced data was put into the browser's database first.
 */
import { beforeAll, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { freshState } from '../../core/sample/sample'
import { backupFile } from '../../core/saving/backup'
import { idbGet } from '../../core/saving/database'
import { chooseMeta, openStore, ST } from '../../core/store'
import { listen, render } from '../../core/ui/page'
import { S } from '../../core/ui/state'
import { install } from '../../modules'

beforeAll(() => {
  install()
  listen()
})

test('in a browser, a restore keeps the data before it', async () => {
  openStore(freshState())
  const backup = new File([await backupFile(ST, 'correct horse')], 'backup.qlb')
  // Set after the backup was made, this marks the newer data: it must vanish from the open store,
  // and still be found in the copy kept before the restore.
  chooseMeta({ lastBackup: 'later' })
  Object.assign(S, { view: 'set', setTab: 'data' })
  render()
  await page.getByLabelText('Choose backup file').upload(backup)
  await userEvent.fill(page.getByLabelText('Backup password'), 'correct horse')
  await userEvent.keyboard('{Enter}')
  await page.getByRole('button', { name: 'Restore' }).click()
  await expect.poll(() => ST.meta.lastBackup).toBeUndefined()
  const { txt } = (await idbGet('before-restore')) as { txt: string }
  expect(JSON.parse(txt).meta.lastBackup).toBe('later')
})
