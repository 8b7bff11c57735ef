import { readdir, realpath, stat } from 'node:fs/promises'
import { basename, join } from 'node:path'
import type { BackupInfo } from '../../core/host'
import { isOdd } from '../../core/saving/clock'
import { changeConfig, readConfig } from '../config'
import { chooseFolder, tell } from '../dialogs/dialogs'
import {
  copySafely,
  Damaged,
  exists,
  hashOfFile,
  inTurn,
  makeFolder,
  outOfTurn,
  patiently,
  reasonOf,
  renameWhole,
} from '../files'
import { isHourly, makeRoom, nameOfCopy, ownCopies, type Tag } from './copies'
import { backupsDir, copyData, dataDir, dataFile, fileBefore, isData, news } from './datafile'
import { KeyStoreClosed } from './keystore'
import { readStore } from './reading'
import { ForeignKey, isSealedFile } from './sealing'

declare module '../config' {
  interface DesktopConfig {
    /** When the last backup was made, in ms. */
    lastBackup?: number
    /** The second folder for backups. */
    backupMirror?: string
    /** When a copy last got there, in ms. */
    mirrorOk?: number
    /** Why the last copy didn't. */
    mirrorErr?: string
  }
}

const HOUR = 3_600_000

/**
 * Copies the data file. Answers the new path, or an empty text when there is no data yet. The copy that is about to be
 * restored has to stay.
 */
export const makeBackup = (tag?: Tag, restored = ''): Promise<string> =>
  inTurn(async () => {
    if (!(await exists(await dataFile()))) return ''
    const folder = await backupsDir()
    await makeFolder(folder)
    const path = join(folder, nameOfCopy(tag))
    await copyData(path)
    news.toBackUp = false
    // The copy is there, whatever fails now.
    await makeRoomFor(folder, path, restored).catch(console.error)
    await changeConfig({ lastBackup: Date.now() }).catch(console.error)
    mirror(path, restored)
    return path
  })

async function makeRoomFor(folder: string, path: string, restored: string) {
  const own = await ownCopies(folder, restored, basename(path))
  await makeRoom(folder, own.filter(isHourly), 48)
  await makeRoom(
    folder,
    own.filter(name => !isHourly(name)),
  )
}

/** For whoever goes on without a backup, too: the path is empty when none could be made. */
const orNone = (copying: Promise<string>): Promise<string> =>
  copying.catch(error => {
    console.error('backup failed:', error)
    return ''
  })

export const backup = (tag: Tag, restored?: string) => orNone(makeBackup(tag, restored))

/** A copy that nobody asked for. Where the newest one holds the same, another would only push out older data. */
const copyUnasked = (tag?: Tag) =>
  orNone(
    inTurn(async () => {
      const { lastBackup } = await readConfig()
      // Only what was saved since then proves that the date is right.
      if (!news.toBackUp && lastBackup && isOdd(lastBackup)) return ''
      const folder = await backupsDir()
      const newest = await newestCopy(folder)
      if (!newest || !(await isData(join(folder, newest)))) return makeBackup(tag)
      // Hourly copies don't stay for long.
      const name = tag === 'hourly' ? newest : newest.replace('-hourly', tag ? `-${tag}` : '')
      const path = join(folder, name)
      if (name !== newest) await renameWhole(join(folder, newest), path)
      news.toBackUp = false
      // The stick may not have been there then.
      mirror(path)
      return path
    }),
  )

const newestCopy = async (folder: string): Promise<string | undefined> =>
  (await exists(folder)) ? (await ownCopies(folder)).findLast(name => name.endsWith('.json')) : undefined

/** Copies on their way to the second folder. It may be slow or hang: nothing else waits for it in its turn. */
let copying = Promise.resolve()

/** How long somebody waits for the second folder, in ms. */
const PATIENCE = 30_000

const copied = () => Promise.race([copying, new Promise(goOn => setTimeout(goOn, PATIENCE).unref())])

const mirror = (path: string, restored = '') =>
  outOfTurn(() => {
    copying = copying.then(() => copyToMirror(path, restored)).catch(console.error)
  })

async function copyToMirror(path: string, restored: string) {
  const { backupMirror: folder } = await readConfig()
  if (!folder) return
  const result = await copyInto(folder, path, restored).then(
    () => ({ mirrorOk: Date.now(), mirrorErr: undefined }),
    error => ({ mirrorErr: reasonOf(error) }),
  )
  await inTurn(async () => {
    // The user may have chosen another one meanwhile.
    if ((await readConfig()).backupMirror === folder) await changeConfig(result)
  })
}

async function copyInto(folder: string, path: string, restored: string) {
  // Made anew, it could be on this disk, in place of the stick that is gone.
  if (!(await exists(folder))) throw new Error('The folder isn’t there')
  const [name, hash] = [basename(path), await hashOfFile(path)]
  const copy = join(folder, name)
  if (!(await exists(copy)) || (await hashOfFile(copy)) !== hash) await copySafely(path, copy, hash)
  await makeRoom(folder, await ownCopies(folder, restored, name))
}

/** Makes the backups that nobody asks for. */
export function startBackups() {
  setInterval(() => news.toBackUp && copyUnasked('hourly'), HOUR)
  readConfig()
    .then(({ lastBackup = 0 }) => {
      // Also where the clock was wrong then.
      if (Math.abs(Date.now() - lastBackup) > 20 * HOUR) copyUnasked('daily')
    })
    .catch(console.error)
}

export async function backupAtEnd() {
  await copyUnasked()
  await copied()
}

export async function backupNow(): Promise<string> {
  const path = await backup('manual')
  await copied()
  return path
}

/** The newest first. The user may have put some there himself. */
async function backupList(): Promise<BackupInfo['list']> {
  const folder = await backupsDir()
  if (!(await exists(folder))) return []
  const names = (await readdir(folder)).filter(name => name.startsWith('backup-') && name.endsWith('.json'))
  return Promise.all(
    names
      .sort()
      .reverse()
      .slice(0, 120)
      .map(async name => {
        const { size, mtimeMs: time } = await stat(join(folder, name))
        return { name, size, time }
      }),
  )
}

export const backupInfo = (): Promise<BackupInfo> =>
  inTurn(async () => {
    const config = await readConfig()
    const {
      backupMirror: mirror = '',
      mirrorOk = 0,
      mirrorErr = '',
      lastBackup: last = 0,
      encOn: sealed = false,
    } = config
    const about = { mirror, mirrorOk, mirrorErr, last, sealed, shared: Boolean(config.dataDir) }
    return { dir: await backupsDir(), list: await backupList(), ...about }
  })

/** Copies from the future were made while the clock was wrong: nobody knows how old they are. */
const age = (time: number) => (time > Date.now() + 24 * HOUR ? Number.MAX_VALUE : Date.now() - time)

export interface GoodCopy {
  path: string
  time: Date
  text: Buffer
  sealed: boolean
  /** Why a newer one can't be read at the moment, if there is one. */
  missed: string
}

/** The newest copy of the data that can be opened. Fails where some can't be read, and no other is good. */
export const newestGood = (): Promise<GoodCopy | undefined> =>
  inTurn(async () => {
    const folder = await backupsDir()
    const copies = (await patiently(backupList)).map(({ name, time }) => ({ path: join(folder, name), time }))
    const before = await fileBefore()
    if (await exists(before)) copies.push({ path: before, time: (await stat(before)).mtimeMs })
    let missed = ''
    for (const { path, time } of copies.sort((a, b) => age(a.time) - age(b.time))) {
      const read = async () => ({ text: await readStore(path), sealed: await isSealedFile(path) })
      try {
        // On a drive that is gone, none of the others comes back sooner.
        return { path, time: new Date(time), missed, ...(await (missed ? read() : patiently(read))) }
      } catch (error) {
        // It opens none of the others either, and may ask for a password each time.
        if (error instanceof KeyStoreClosed) throw error
        console.error(`${path} can’t be used:`, error)
        if (!(error instanceof Damaged || error instanceof ForeignKey))
          missed ||= `The copy ${basename(path)} can’t be read at the moment. ${reasonOf(error)}`
      }
    }
    if (missed) throw new Error(missed)
  })

/** The user chooses the second folder, or does without one. Answers the one that is in use then. */
export async function backupMirror(clear: boolean): Promise<string> {
  if (clear) {
    await changeConfig({ backupMirror: undefined, mirrorErr: undefined })
    return ''
  }
  const folder = await chooseFolder(
    'Choose a second backup folder (USB stick, another disk, OneDrive / Google Drive folder)',
  )
  if (folder) await useMirror(folder)
  return (await readConfig()).backupMirror ?? ''
}

async function useMirror(folder: string) {
  if ((await realPath(folder)).startsWith(await realPath(await dataDir()))) {
    await tell(
      'Choose another place',
      'The second backup folder must be outside the data folder – best on another disk or a cloud-drive folder.',
    )
    return
  }
  await changeConfig({ backupMirror: folder, mirrorOk: undefined, mirrorErr: undefined })
  await backupNow()
}

/** The same for each way to a folder. */
const realPath = async (path: string) => (await realpath(path).catch(() => path)).toLowerCase()
