import { readFile } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { readConfig } from '../config'
import { ask } from '../dialogs/dialogs'
import { Damaged, exists, inTurn, patiently, renameWhole } from '../files'
import { DOCUMENTS } from '../folders'
import { packAnswer } from '../window/answers'
import { backupInfo, type GoodCopy, newestGood } from './backups'
import { backupsDir, dataFile, readData, writeData } from './datafile'
import { finishMove } from './datafolder'
import { linesOf } from './lines'
import { startLines } from './saving'
import { ForeignKey } from './sealing'

/** What is being read, or waits for the first page. */
let reading: Promise<Buffer> | undefined

/** Reads the data file while the browser is still starting. */
export function loadAhead() {
  reading = read()
  reading.then(packAnswer).catch(() => {})
}

/**
 * The text of the data file for the page that just opened, or an empty one when there is no data yet. A page that was
 * loaded again meanwhile gets the same: the user is asked only once what to do with a damaged file.
 */
export async function load(): Promise<Buffer> {
  reading ??= read()
  try {
    return await reading
  } finally {
    reading = undefined
  }
}

async function read(): Promise<Buffer> {
  startLines()
  const found = await findStore()
  startLines(await linesOf(found))
  return found
}

async function findStore(): Promise<Buffer> {
  await finishMove()
  const path = await dataFile()
  if (!(await patiently(() => exists(path)))) return startAnew(path)
  try {
    return await patiently(readData)
  } catch (error) {
    // What can't be reached may be whole.
    if (!(error instanceof Damaged || error instanceof ForeignKey)) throw error
    const copy = await newestGood()
    // Where the key opens other files, it isn't the key that is wrong.
    if (error instanceof ForeignKey && !copy?.sealed) return giveUp(error.message)
    return recover(path, copy)
  }
}

/** There is no data file. Only where there never was one, the program may start with an empty store. */
async function startAnew(path: string): Promise<Buffer> {
  const { dataDir, lastBackup } = await readConfig()
  const first = !dataDir && !lastBackup
  if (!(await exists(dirname(path)))) {
    if (!first) throw new Error(`The data folder ${dirname(path)} isn’t there`)
  } else {
    const copy = await newestGood()
    if (copy || (await backupInfo()).list.length) return recover(path, copy)
    // A drive that isn't connected may leave an empty folder in its place.
    if (lastBackup) {
      throw new Error(
        `The data folder ${dirname(path)} holds no data any more. Connect its drive, or choose the folder again to start anew`,
      )
    }
  }
  // The program had another name once.
  const earlier = join(DOCUMENTS, 'Velmora Billing', 'velmora-data.json')
  return first && (await exists(earlier)) ? readFile(earlier) : Buffer.alloc(0)
}

/** Offers the newest good copy in place of a data file that is damaged or gone. */
async function recover(path: string, copy?: GoodCopy): Promise<Buffer> {
  const there = await exists(path)
  if (!copy) {
    await ask({
      message: there ? 'Your data file is damaged' : 'Your data file is missing',
      detail: `No backup copy that can be opened was found in ${await backupsDir()}.\nNothing was changed. Contact support before doing anything else.`,
      buttons: ['Close the program'],
      warning: true,
    })
    process.exit(1)
  }
  const kept = join(dirname(path), 'quarlo-data.damaged.json')
  const answer = await ask({
    message: there ? 'Your data file is damaged or cannot be read' : 'Your data file is missing',
    detail: `The newest good copy is from ${copy.time.toLocaleString(undefined, { dateStyle: 'medium', timeStyle: 'short' })}\n${basename(copy.path)}\n\n${there ? 'The damaged file is kept beside it as quarlo-data.damaged.json. ' : ''}Work done after that copy must be entered again.${copy.missed && `\n\n${copy.missed}. It may be newer: close the program to try again later.`}`,
    buttons: ['Restore this copy', 'Close the program'],
    warning: true,
  })
  if (answer !== 0) process.exit(1)
  return inTurn(async () => {
    // Moved, not copied: before it is written over, it would take the place of the copy from before.
    if (there) await renameWhole(path, kept)
    await writeData(copy.text, basename(copy.path))
    return copy.text
  })
}

async function giveUp(reason: string): Promise<never> {
  await ask({
    message: 'Cannot open your data',
    detail: `The data file is encrypted with a key that belongs to another Windows / Mac user or computer, or the file is damaged.\n\n${await dataFile()}\n\nNothing was changed. Sign in as the user who encrypted it, or restore a password-protected backup (.qlb).\n(${reason})`,
    buttons: ['Close the program'],
    warning: true,
  })
  process.exit(1)
}
