import { mkdir, readFile, stat } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { readConfig } from '../config'
import { copySafely, copyWhole, Damaged, draftOf, exists, hashOf, hashOfFile, inTurn, writeWhole } from '../files'
import { DOCUMENTS } from '../folders'
import { areStore, linesOf } from './lines'
import { seal, unseal } from './sealing'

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

/** The text of the store in a file, encrypted or not. */
export async function readStore(path: string): Promise<Buffer> {
  const text = await unseal(await readFile(path))
  if (!areStore(await linesOf(text))) throw new Damaged()
  return text
}

/** The data file as this program last read or wrote it. */
let seen: { path: string; stamp: string; hash: string } | undefined

async function stampOf(path: string): Promise<string> {
  const { mtimeMs, size, ino } = await stat(path)
  return `${mtimeMs} ${size} ${ino}`
}

/** Somebody else wrote the data file since this program last read or wrote it. */
export class ChangedByOthers extends Error {
  override message = 'Somebody else has changed the data. Load it again, then try again'
}

export const demandUnchanged = () =>
  inTurn(async () => {
    const path = await dataFile()
    if (!(await exists(path))) return
    // Network drives may correct the time of a file later.
    if (seen?.path === path && ((await stampOf(path)) === seen.stamp || (await hashOfFile(path)) === seen.hash)) return
    throw new ChangedByOthers()
  })

/** Reads the data file to work with it. */
export const readData = () =>
  inTurn(async () => {
    const path = await dataFile()
    // Before the content: a moment later, somebody else's file may be there.
    const stamp = await stampOf(path)
    const content = await readFile(path)
    const text = await unseal(content)
    if (!areStore(await linesOf(text))) throw new Damaged()
    seen = { path, stamp, hash: hashOf(content) }
    return text
  })

/** Copies the data file as it is stored. Fails when it holds no store. */
export const copyData = (to: string) =>
  inTurn(async () => {
    const path = await dataFile()
    await copySafely(path, to, await hashOfStore(path))
  })

async function hashOfStore(path: string): Promise<string> {
  // What this program read or wrote was tested then.
  if (seen?.path === path && seen.stamp === (await stampOf(path))) return seen.hash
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

/** Never writes over what others wrote, also not while this program prepares its own. */
export const writeData = (text: Buffer) =>
  inTurn(async () => {
    const path = await dataFile()
    await mkdir(dirname(path), { recursive: true })
    if (performance.now() - copied > COPY_EVERY && (await exists(path))) {
      await copyWhole(path, await fileBefore()).then(
        () => {
          copied = performance.now()
        },
        error => console.error('No copy of the data file was made:', error),
      )
    }
    const content = await asStored(text)
    let stamp = ''
    await writeWhole(path, content, async () => {
      await demandUnchanged()
      stamp = await stampOf(draftOf(path))
    })
    seen = { path, stamp, hash: hashOf(content) }
    news.toBackUp = true
  })
