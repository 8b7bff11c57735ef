import { AsyncLocalStorage } from 'node:async_hooks'
import { createHash } from 'node:crypto'
import { copyFile, open, rename, rm, stat, writeFile } from 'node:fs/promises'
import { hostname } from 'node:os'
import { dirname } from 'node:path'
import { SETTINGS } from './folders'

/** Does work one after another, so that nothing meets another halfway. What the work itself asks for runs at once. */
export function queue() {
  const inside = new AsyncLocalStorage<true>()
  let last: Promise<unknown> = Promise.resolve()
  return <Result>(work: () => Promise<Result>): Promise<Result> => {
    if (inside.getStore()) return work()
    const done = last.then(() => inside.run(true, work))
    last = done.catch(() => {})
    return done
  }
}

/**
 * All work on the program's files goes through this queue. Ask the user before, never inside: everybody else waits, and
 * so do his changes.
 */
export const inTurn = queue()

/** Starts work that may take long beside the queue, even from inside. What has to wait for its turn there, waits. */
export const outOfTurn = AsyncLocalStorage.snapshot()

/** A file that was read, but doesn't hold what it should. */
export class Damaged extends Error {
  override message = 'It is damaged'
}

/** The time now, for the names of files: their order is that of their times. */
export const timeInName = () => new Date().toISOString().slice(0, 19).replace(/\D/g, '-')

export const exists = (path: string) =>
  stat(path).then(
    () => true,
    error => {
      if (error.code === 'ENOENT' || error.code === 'ENOTDIR') return false
      throw error
    },
  )

/** For how long a file may be busy, in ms: a virus scanner or a cloud drive holds it for a moment. */
const PATIENCE = 5000

export async function patiently<Result>(work: () => Promise<Result>): Promise<Result> {
  for (const end = performance.now() + PATIENCE; ; ) {
    try {
      return await work()
    } catch (error) {
      const { syscall, code } = error as NodeJS.ErrnoException
      // Only what the system couldn't do may work a moment later, and a folder stays one.
      if (!syscall || code === 'EISDIR' || performance.now() > end) throw error
    }
    await new Promise(goOn => setTimeout(goOn, 250))
  }
}

/**
 * Writes a file that is whole at every moment, whatever happens to the computer: the old one or the new one. If `test`
 * fails in the last moment, it stays the old one.
 */
export const writeWhole = (path: string, content: string | Uint8Array, test?: () => Promise<void>) =>
  replace(path, draft => writeFile(draft, content), test)

/** Copies a file so that a power cut leaves the old copy or the new one. */
export const copyWhole = (from: string, to: string) => replace(to, draft => copyFile(from, draft))

/** Where a file is written first. Computers that share a folder would mix theirs if they had the same name. */
export const draftOf = (path: string, settings = SETTINGS) =>
  `${path}.${hashOf(Buffer.from(hostname() + settings)).slice(0, 8)}.tmp`

async function replace(path: string, write: (draft: string) => Promise<void>, test?: () => Promise<void>) {
  const draft = draftOf(path)
  try {
    await write(draft)
    const file = await open(draft, 'r+')
    await file.sync().finally(() => file.close())
    await test?.()
    await patiently(() => rename(draft, path))
  } catch (error) {
    // A full disk needs the room.
    await rm(draft, { force: true }).catch(() => {})
    throw error
  }
  await syncFolder(dirname(path))
}

/** Copies a file and reads the copy back: it has to have this hash. */
export async function copySafely(from: string, to: string, hash: string) {
  await copyWhole(from, to)
  if ((await hashOfFile(to)) === hash) return
  await rm(to)
  throw new Error('The copy differs from the original')
}

export const hashOf = (content: Buffer) => createHash('sha1').update(content).digest('hex')

/** The same in small steps: a large file would hold up everything else. */
export async function hashOfFile(path: string): Promise<string> {
  const hash = createHash('sha1')
  const file = await open(path)
  try {
    const part = Buffer.alloc(1 << 20)
    for (let size = -1; size; ) {
      size = (await file.read(part)).bytesRead
      hash.update(part.subarray(0, size))
    }
  } finally {
    await file.close()
  }
  return hash.digest('hex')
}

/** Without it a power cut may undo the renaming. Windows does it by itself, and some network drives can't. */
async function syncFolder(path: string) {
  if (process.platform === 'win32') return
  const folder = await open(path, 'r')
  await folder
    .sync()
    .catch(() => {})
    .finally(() => folder.close())
}

const REASONS: Record<string, string> = {
  ENOENT: 'It isn’t there',
  ENOSPC: 'The disk is full',
  EDQUOT: 'The disk is full',
  EROFS: 'It can only be read',
  EACCES: 'This user may not do that',
  EPERM: 'This user may not do that',
  EBUSY: 'Another program is using it',
}

/** Why work on a file failed, in words for the user. */
export const reasonOf = (error: unknown) =>
  REASONS[(error as NodeJS.ErrnoException).code ?? ''] ?? (error as Error).message
