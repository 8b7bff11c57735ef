import { readdir, rm, stat } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { exists, timeInName } from '../files'
import { readStore } from './reading'

const TAGS = ['daily', 'hourly', 'manual', 'before-restore', 'before-encryption-change'] as const
export type Tag = (typeof TAGS)[number]

/** The program's own copies, also one that broke off. Whatever else lies in the folder is the user's. */
const OWN = new RegExp(`^backup-\\d{4}(-\\d\\d){5}(-(${TAGS.join('|')}))?\\.json(\\.(\\w+\\.)?tmp)?$`)

export const nameOfCopy = (tag?: Tag) => `backup-${timeInName()}${tag ? `-${tag}` : ''}.json`

export const isHourly = (name: string) => name.includes('-hourly')

const DAY = 86_400_000

/**
 * The program's copies in a folder, the oldest first. Those that have to stay come last. Copies from the future were made
 * while the clock was wrong: nobody knows how old they are, and no newer one goes before them.
 */
export async function ownCopies(folder: string, ...stay: string[]): Promise<string[]> {
  const all = (await readdir(folder)).filter(name => OWN.test(name)).sort()
  const others = all.filter(name => !stay.includes(name))
  const now = others.findIndex(name => name > `backup-${timeInName(Date.now() + DAY)}`)
  const wrong = now < 0 ? [] : others.splice(now)
  return [...wrong, ...others, ...stay.filter(name => all.includes(name))]
}

/** Keeps the last of these copies. One that can't be deleted is no reason to go without a new one. */
export const makeRoom = (folder: string, names: readonly string[], most = 60) =>
  Promise.all(names.slice(0, -most).map(name => rm(join(folder, name)).catch(console.error)))

const isFull = ({ code = '' }: NodeJS.ErrnoException) => code === 'ENOSPC' || code === 'EDQUOT'

/** What copies gave up for the data file since it was last written, in bytes. */
let given = 0

/**
 * Writes the data file. Where the disk is full, hourly copies make way for it, the oldest first. The one that is being
 * restored stays, and the newest of all.
 */
export async function makeWay(folder: string, restored: string, size: number, write: () => Promise<void>) {
  try {
    await write()
    given = 0
  } catch (error) {
    // Had the disk only been full of copies, this would have been enough.
    const isHopeless = !isFull(error as Error) || given > 2 * size
    if (isHopeless || !(await dropOldest(folder, restored).catch(console.error))) throw error
    await makeWay(folder, restored, size, write)
  }
}

/** Answers false where no copy may go. */
async function dropOldest(folder: string, restored: string): Promise<boolean> {
  // Elsewhere, copies don't take the room of the data.
  if (!(await exists(folder)) || (await stat(folder)).dev !== (await stat(dirname(folder))).dev) return false
  const copies = (await ownCopies(folder)).filter(name => name !== restored)
  const newest = copies.findLast(name => name.endsWith('.json'))
  const oldest = copies.find(name => isHourly(name) && name !== newest)
  if (!newest || !oldest) return false
  // It may be all that is left.
  await readStore(join(folder, newest))
  given += (await stat(join(folder, oldest))).size
  await rm(join(folder, oldest))
  return true
}
