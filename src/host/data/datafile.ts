import { readdir, readFile, stat } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { readConfig } from '../config'
import {
  copySafely,
  copyWhole,
  draftOf,
  exists,
  hashOf,
  hashOfFile,
  inTurn,
  makeFolder,
  onlyHere,
  PRIVATE,
  setMode,
  stampOf,
  writeWhole,
} from '../files'
import { DOCUMENTS } from '../folders'
import { makeWay } from './copies'
import { readStore, storeIn } from './reading'
import { seal } from './sealing'

const NAME = 'quarlo-data.json'

/** Where the user keeps his data; what an earlier version made stays in use. */
export async function dataDir(): Promise<string> {
  const { dataDir } = await readConfig()
  if (dataDir) return dataDir
  const [earlier, usual] = [join(DOCUMENTS, 'Quarlo Books'), join(DOCUMENTS, 'Quarlo ERP')]
  // A file that is gone or damaged is recovered where its backups are.
  for (const part of [NAME, 'backups'])
    for (const folder of [earlier, usual]) if (await exists(join(folder, part))) return folder
  return usual
}

export const dataFile = async () => join(await dataDir(), NAME)
/** The data as it was a little earlier. */
export const fileBefore = async () => join(await dataDir(), 'quarlo-data.prev.json')
export const backupsDir = async () => join(await dataDir(), 'backups')

/** Nobody else reads what lies in the user's own folder. One that he chose may be there for others, too. */
export async function modeOf(path: string): Promise<number | undefined> {
  const { dataDir: chosen } = await readConfig()
  return !chosen && path.startsWith(await dataDir()) ? PRIVATE : undefined
}

/** Earlier versions left the data and its copies open to all users of the computer. */
export const closeToOthers = () =>
  inTurn(async () => {
    const mode = await modeOf(await dataFile())
    if (!mode) return
    for (const folder of [await dataDir(), await backupsDir()])
      for (const name of (await exists(folder)) ? await readdir(folder) : [])
        if (/^(quarlo-data|backup-).*\.json$/.test(name)) await setMode(join(folder, name), mode)
  })

/**
 * The data file as this program last read or wrote it. When a save failed, it may be the one from before or the new one:
 * a network drive may have done what it couldn't answer any more.
 */
let seen: { path: string; drive: number; stamp: string; hash: string }[] = []

const driveOf = async (path: string) => (await stat(dirname(path))).dev

/** Somebody else wrote the data file since this program last read or wrote it. */
export class ChangedByOthers extends Error {
  override message = 'Somebody else has changed the data. Load it again, then try again'
}

export const demandUnchanged = () =>
  inTurn(async () => {
    const path = await dataFile()
    if (await exists(path)) {
      seen = [await knownFile(path)]
      return
    }
    const gone = seen.find(file => file.path === path)
    // Where a drive was, an empty folder may be left.
    if (gone && gone.drive !== (await driveOf(path)))
      throw new Error(`The drive of the data folder ${dirname(path)} isn’t connected any more`)
    seen = []
  })

async function knownFile(path: string) {
  const untouched = await untouchedFile(path)
  if (untouched) return untouched
  // Network drives may correct the time of a file later.
  const hash = await hashOfFile(path)
  const same = seen.find(file => file.path === path && file.hash === hash)
  if (!same) throw new ChangedByOthers()
  return same
}

async function untouchedFile(path: string) {
  const stamp = await stampOf(path)
  return seen.find(file => file.path === path && file.stamp === stamp)
}

async function readNow() {
  const path = await dataFile()
  // Before the content: a moment later, somebody else's file may be there.
  const stamp = await stampOf(path)
  const content = await readFile(path)
  const text = await storeIn(content)
  return { text, file: { path, drive: await driveOf(path), stamp, hash: hashOf(content) } }
}

/** Reads the data file to work with it. */
export const readData = () =>
  inTurn(async () => {
    const { text, file } = await readNow()
    seen = [file]
    return text
  })

/** What somebody else has written since, if anything. It counts as read when `accept` is called. */
export const readNewer = () =>
  inTurn(async () => {
    const path = await dataFile()
    if (!(await exists(path))) return
    const isKnown = await knownFile(path).catch(error => {
      if (!(error instanceof ChangedByOthers)) throw error
    })
    if (isKnown) return
    const { text, file } = await readNow()
    const accept = () => {
      seen = [file]
    }
    return { text, accept }
  })

/** Copies the data file as it is stored. Fails when it holds no store. */
export const copyData = (to: string) =>
  inTurn(async () => {
    const path = await dataFile()
    await copySafely(path, to, await hashOfStore(path), await modeOf(to))
  })

/** Whether a copy holds what the data file does. */
export async function isData(copy: string): Promise<boolean> {
  const path = await dataFile()
  if (!(await exists(path)) || (await stat(path)).size !== (await stat(copy)).size) return false
  // One that can't be read is none.
  return (await hashOfFile(copy).catch(() => '')) === (await hashOfStore(path))
}

async function hashOfStore(path: string): Promise<string> {
  // What this program read or wrote was tested then.
  const known = await untouchedFile(path)
  if (known) return known.hash
  const hash = await hashOfFile(path)
  await readStore(path)
  return hash
}

/** Whether the data file was written since the last backup. */
export const news = { toBackUp: false }

/** How often the file is copied before it is written over, in ms. */
const COPY_EVERY = 60_000
let copied = Number.NEGATIVE_INFINITY

/** The text as a file holds it: encrypted, if the user wants that. */
export const asStored = async (text: Buffer) => ((await readConfig()).encOn ? seal(text) : text)

/** Puts new content in the place of the data file, but never over what others wrote, also not while it is prepared. */
async function replaceFile(path: string, content: Buffer, mode: number | undefined) {
  const hash = hashOf(content)
  await writeWhole(path, content, mode, change => {
    const finish = async () => {
      await demandUnchanged()
      seen.push({ path, drive: await driveOf(path), stamp: await stampOf(draftOf(path)), hash })
      await change()
    }
    // In the user's own folder there are no others.
    return mode === PRIVATE ? finish() : onlyHere(path, finish)
  })
}

/** Writes the data file. The copy that the text comes from isn't deleted to make room. */
export const writeData = (text: Buffer, restored = '') =>
  inTurn(async () => {
    const path = await dataFile()
    const mode = await modeOf(path)
    await makeFolder(dirname(path))
    if (performance.now() - copied > COPY_EVERY && (await exists(path))) {
      await copyWhole(path, await fileBefore(), mode).then(
        () => {
          copied = performance.now()
        },
        error => console.error('No copy of the data file was made:', error),
      )
    }
    const content = await asStored(text)
    await makeWay(await backupsDir(), restored, content.length, () => replaceFile(path, content, mode))
    seen = seen.slice(-1)
    news.toBackUp = true
  })
