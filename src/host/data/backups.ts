import { readdir, realpath, rm, stat } from 'node:fs/promises'
import { basename, join } from 'node:path'
import type { BackupInfo } from '../../core/host'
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
  timeInName,
} from '../files'
import { copyData, dataDir, dataFile, fileBefore, news, readStore } from './datafile'
import { KeyStoreClosed } from './keystore'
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

const TAGS = ['daily', 'hourly', 'manual', 'before-restore', 'before-encryption-change'] as const
type Tag = (typeof TAGS)[number]

/** The program's own copies, also one that broke off. Whatever else lies in the folder is the user's. */
const OWN = new RegExp(`^backup-\\d{4}(-\\d\\d){5}(-(${TAGS.join('|')}))?\\.json(\\.(\\w+\\.)?tmp)?$`)

const HOUR = 3_600_000

export const backupsDir = async () => join(await dataDir(), 'backups')

/** Copies the data file. Answers the new path, or an empty text when there is no data yet. */
export const makeBackup = (tag?: Tag): Promise<string> =>
  inTurn(async () => {
    if (!(await exists(await dataFile()))) return ''
    const folder = await backupsDir()
    await makeFolder(folder)
    const path = join(folder, `backup-${timeInName()}${tag ? `-${tag}` : ''}.json`)
    await copyData(path)
    news.toBackUp = false
    // The copy is there, whatever fails now.
    await makeRoom(folder, basename(path)).catch(console.error)
    await changeConfig({ lastBackup: Date.now() }).catch(console.error)
    outOfTurn(() => {
      copying = copying.then(() => copyToMirror(path)).catch(console.error)
    })
    return path
  })

/** The same for whoever goes on without a backup, too: the path is empty when none could be made. */
export const backup = (tag?: Tag): Promise<string> =>
  makeBackup(tag).catch(error => {
    console.error('backup failed:', error)
    return ''
  })

async function makeRoom(folder: string, last: string) {
  const own = await ownCopies(folder, last)
  const hourly = own.filter(name => name.includes('-hourly'))
  const others = own.filter(name => !hourly.includes(name))
  await removeAll(folder, [...hourly.slice(0, -48), ...others.slice(0, -60)])
}

/** The oldest first. The last one is the newest even if the clock was set back: it must not be thrown away at once. */
const ownCopies = async (folder: string, last: string) => [
  ...(await readdir(folder)).filter(name => OWN.test(name) && name !== last).sort(),
  last,
]

/** A copy that can't be deleted is no reason to go without a new one. */
const removeAll = (folder: string, names: readonly string[]) =>
  Promise.all(names.map(name => rm(join(folder, name)).catch(console.error)))

/** Copies on their way to the second folder. It may be slow or hang: nothing else waits for it in its turn. */
let copying = Promise.resolve()

/** How long somebody waits for the second folder, in ms. */
const PATIENCE = 30_000

const copied = () => Promise.race([copying, new Promise(goOn => setTimeout(goOn, PATIENCE).unref())])

async function copyToMirror(path: string) {
  const { backupMirror: folder } = await readConfig()
  if (!folder) return
  const result = await copyInto(folder, path).then(
    () => ({ mirrorOk: Date.now(), mirrorErr: undefined }),
    error => ({ mirrorErr: reasonOf(error) }),
  )
  await inTurn(async () => {
    // The user may have chosen another one meanwhile.
    if ((await readConfig()).backupMirror === folder) await changeConfig(result)
  })
}

async function copyInto(folder: string, path: string) {
  // Made anew, it could be on this disk, in place of the stick that is gone.
  if (!(await exists(folder))) throw new Error('The folder isn’t there')
  await copySafely(path, join(folder, basename(path)), await hashOfFile(path))
  await removeAll(folder, (await ownCopies(folder, basename(path))).slice(0, -60))
}

/** Makes the backups that nobody asks for. */
export function startBackups() {
  setInterval(() => news.toBackUp && backup('hourly'), HOUR)
  readConfig()
    .then(({ lastBackup = 0 }) => {
      // Also where the clock was wrong then.
      if (Math.abs(Date.now() - lastBackup) > 20 * HOUR) backup('daily')
    })
    .catch(console.error)
}

export async function backupAtEnd() {
  await backup()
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
    const { backupMirror: mirror = '', mirrorOk = 0, mirrorErr = '', lastBackup: last = 0 } = await readConfig()
    return { dir: await backupsDir(), list: await backupList(), mirror, mirrorOk, mirrorErr, last }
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
