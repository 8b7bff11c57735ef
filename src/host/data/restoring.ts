/*
 * Replaces the data file with a backup while the page is away. A listed name and a chosen file
 * take the same path: the backup is read and tested, the user is asked, and only then does
 * replaceData send the page away, do the work in turn and load the page again. The work makes a
 * safety copy before it writes, so a failure there leaves the data file as it was.
 */
import { basename, join } from 'node:path'
import { FOR_ALL, restored } from '../../core/saving/restored'
import { readConfig } from '../config'
import { ask, chooseFile, tell } from '../dialogs/dialogs'
import { Damaged, exists, inTurn, reasonOf, Unconfirmed } from '../files'
import { leavePage, loadPage } from '../window/window'
import { makeBackup } from './backups'
import { backupsDir, dataFile, readData, writeData } from './datafile'
import { readStore } from './reading'
import { startLines } from './saving'
import { ForeignKey } from './sealing'

/**
 * Puts other data in place of what the page works with. The page saves its last changes and goes before, and comes back
 * in any case. Answers whether it was done.
 */
export async function replaceData(failure: string, work: () => Promise<unknown>): Promise<boolean> {
  // Stands before the try: a page that stays isn't loaded again.
  if (!(await leavePage())) return false
  startLines()
  try {
    await inTurn(work)
    return true
  } catch (error) {
    // The new data may have been written here, so the message below, that nothing was changed,
    // could be untrue.
    if (error instanceof Unconfirmed) {
      await tell('Look at what is there now', `${error.message}.`)
      return false
    }
    await tell(failure, `Nothing was changed. ${reasonOf(error)}.`)
    return false
  } finally {
    await loadPage()
  }
}

/** Restores a listed backup. */
export const restoreBackup = async (name: string) => restore(join(await backupsDir(), basename(name)))

/** Restores a file that the user chooses. */
export async function restoreFile(): Promise<boolean> {
  const path = await chooseFile('Restore a backup', await backupsDir(), '.json')
  return path !== '' && restore(path)
}

async function restore(path: string): Promise<boolean> {
  // complain tells the user what is wrong and returns nothing, so a failed read ends at the next
  // line without a second message.
  const text = await readStore(path).catch(complain)
  if (!text) return false
  const { dataDir: chosen } = await readConfig()
  const answer = await ask({
    message: 'Replace the current data with this backup?',
    detail: `${basename(path)}\nA safety copy of the current data is saved first.${chosen ? `\n${FOR_ALL}` : ''}`,
    buttons: ['Restore', 'Cancel'],
    usual: 1,
    warning: true,
  })
  if (answer !== 0) return false
  const restored = await replaceData('The backup wasn’t restored', async () => {
    await makeBackup('before-restore', basename(path)).catch(error => {
      // Stops the work before writeData; replaceData shows this text after its own title.
      throw new Error(`No safety copy of the current data could be made: ${reasonOf(error)}`)
    })
    await writeData(Buffer.from(await forThisComputer(text)), basename(path))
  })
  // By now the page is loaded again, as replaceData waits for that in its finally block.
  if (restored)
    await tell('The backup is restored', 'The data from before is kept: Settings → Backup & data → “Before a restore”.')
  return restored
}

async function complain(error: unknown) {
  if (error instanceof Damaged)
    await tell(
      'Not a backup',
      'This file is not a Quarlo ERP backup (encrypted .qlb backups are restored inside the app: Settings → Data → Restore).',
    )
  else if (error instanceof ForeignKey)
    await tell('Cannot open this backup', 'It is encrypted for another user or computer.')
  else await tell('Cannot open this backup', `${reasonOf(error)}.`)
}

/** The text of a backup, which may come from another computer. */
async function forThisComputer(text: Buffer): Promise<string> {
  // Read within the same turn, before writeData replaces it. Without a data file, restored gets
  // undefined for the earlier data.
  const before = (await exists(await dataFile())) ? JSON.parse((await readData()).toString()) : undefined
  return JSON.stringify(restored(JSON.parse(text.toString()), before))
}
