import { AsyncLocalStorage } from 'node:async_hooks'
import { createHash } from 'node:crypto'
import { chmod, copyFile, type FileHandle, mkdir, open, rename, rm, stat, writeFile } from 'node:fs/promises'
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

/** A time, now if none is given, for the names of files: their order is that of their times. */
export const timeInName = (time = Date.now()) => new Date(time).toISOString().slice(0, 19).replace(/\D/g, '-')

export const exists = (path: string) =>
  stat(path).then(
    () => true,
    error => {
      if (error.code === 'ENOENT' || error.code === 'ENOTDIR') return false
      throw error
    },
  )

/** For how long work is tried again, in ms: a virus scanner or a network drive is in the way for a moment. */
const PATIENCE = 5000

/** A folder stays one, and no disk gets empty by itself. */
const LASTING = new Set(['ENOENT', 'EISDIR', 'ENOSPC', 'EDQUOT', 'EROFS'])

export async function patiently<Result>(work: () => Promise<Result>): Promise<Result> {
  for (const end = performance.now() + PATIENCE; ; ) {
    try {
      return await work()
    } catch (error) {
      const { syscall, code = '' } = error as NodeJS.ErrnoException
      // Only what the system couldn't do may work a moment later.
      if (!syscall || LASTING.has(code) || performance.now() > end) throw error
    }
    await new Promise(goOn => setTimeout(goOn, 250))
  }
}

/** The mode of a file that other users can't read. */
export const PRIVATE = 0o600
/** The mode that the system gives to new files. */
const USUAL = 0o666 & ~process.umask()

/** Some drives know no modes, or leave them to whoever connected them. */
export const setMode = (path: string, mode: number) => chmod(path, mode).catch(unless('EPERM', 'ENOTSUP', 'ENOSYS'))

/** The last step of writing a file: the new one takes the place of the old one. */
type Finish = (change: () => Promise<void>) => Promise<void>

/**
 * Writes a file that is whole at every moment, whatever happens to the computer: the old one or the new one. If this
 * fails, also because `finish` does before the last step, it is still the old one, unless the error is `Unconfirmed`.
 */
export const writeWhole = (path: string, content: string | Uint8Array, mode = USUAL, finish?: Finish) =>
  replace(
    path,
    async draft => {
      await writeFile(draft, content, { mode })
      // What an interrupted write left there has a mode already.
      await setMode(draft, mode)
    },
    finish,
  )

/** Copies a file in the same way. Who may read it doesn't follow from the original. */
export const copyWhole = (from: string, to: string, mode = USUAL) =>
  replace(to, async draft => {
    await copyFile(from, draft)
    await setMode(draft, mode)
  })

/** The new file took the place of the old one, or may have done: the drive fails, or is gone. */
export class Unconfirmed extends Error {
  constructor(cause: unknown) {
    super(`The drive doesn’t confirm that what was written is safe there. ${reasonOf(cause)}`, { cause })
  }
}

/** For a file that is written before the one that counts: whatever fails there, nothing has happened yet. */
export const beforehand = (writing: Promise<unknown>) =>
  writing.catch(error => {
    throw new Error(reasonOf(error instanceof Unconfirmed ? error.cause : error))
  })

/** Where a file is written first. Computers that share a folder would mix theirs if they had the same name. */
export const draftOf = (path: string, settings = SETTINGS) =>
  `${path}.${hashOf(Buffer.from(hostname() + settings)).slice(0, 8)}.tmp`

async function replace(path: string, write: (draft: string) => Promise<void>, finish: Finish = change => change()) {
  const draft = draftOf(path)
  let isMoving = false
  try {
    await patiently(async () => {
      await write(draft)
      const file = await open(draft, 'r+')
      await sync(file).finally(() => file.close())
    })
    await finish(() =>
      changeNames(dirname(path), () => {
        isMoving = true
        return moveTo(path, draft)
      }),
    )
  } catch (error) {
    // As long as the draft is there, the old file is, too.
    const isOld = !isMoving || (await exists(draft).catch(() => false))
    // A full disk needs the room.
    await rm(draft, { force: true }).catch(() => {})
    throw isOld ? error : new Unconfirmed(error)
  }
}

/** Gives a file another name in its folder, in place of the one that has it. */
export const renameWhole = (from: string, to: string) => changeNames(dirname(to), () => moveTo(to, from))

async function moveTo(path: string, from: string) {
  const stamp = await stampOf(from)
  await patiently(() =>
    rename(from, path).catch(async error => {
      // A network drive may have done what it can't answer any more.
      if ((await stampOf(path).catch(() => '')) !== stamp) throw error
    }),
  )
}

/** How long others may write, in ms. Whoever takes longer was switched off in the middle. */
const TURN = 10_000

/** Of several computers that write one file, each sees what the one before wrote. */
export async function onlyHere(path: string, work: () => Promise<void>) {
  const lock = `${path}.lock`
  let end = performance.now() + TURN
  for (let isHeld = true; isHeld; ) {
    try {
      await (await open(lock, 'wx')).close()
      isHeld = false
    } catch (error) {
      const { code = '' } = error as NodeJS.ErrnoException
      // On Windows, one that is just being deleted can't be opened.
      if (!['EEXIST', 'EPERM', 'EBUSY'].includes(code)) throw error
      if (performance.now() > end) {
        if (code !== 'EEXIST') throw error
        await rm(lock, { force: true })
        end += TURN
      }
      await new Promise(goOn => setTimeout(goOn, 20))
    }
  }
  await work().finally(() => rm(lock, { force: true }).catch(console.error))
}

/** What a file is known by until somebody changes it. */
export async function stampOf(path: string): Promise<string> {
  const { mtimeMs, size, ino } = await stat(path)
  return `${mtimeMs} ${size} ${ino}`
}

/** Makes a folder, and those above it that are missing. */
export async function makeFolder(path: string, mode?: number) {
  const made = await mkdir(path, { recursive: true, mode })
  if (!made) return
  for (let folder = path; folder.length >= made.length; folder = dirname(folder)) await changeNames(dirname(folder))
}

/**
 * Changes names in a folder so that a power cut doesn't undo it. The folder is opened before: what can't be confirmed
 * isn't begun. Windows confirms by itself, and so does whoever keeps a folder that this user can't open.
 */
async function changeNames(path: string, change = async () => {}) {
  if (process.platform === 'win32') return change()
  const folder = await patiently(() => open(path, 'r').catch(unless('EACCES', 'EPERM')))
  try {
    await change()
    if (folder) await patiently(() => sync(folder))
  } finally {
    await folder?.close()
  }
}

/** Some network drives have no way to do it. */
const sync = (file: FileHandle) => file.sync().catch(unless('EINVAL', 'ENOTSUP', 'ENOSYS'))

const unless =
  (...codes: string[]) =>
  (error: NodeJS.ErrnoException): undefined => {
    if (!codes.includes(error.code ?? '')) throw error
  }

/** Copies a file and reads the copy back: it has to have this hash. */
export async function copySafely(from: string, to: string, hash: string, mode?: number) {
  await copyWhole(from, to, mode)
  if ((await patiently(() => hashOfFile(to))) === hash) return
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

const REASONS: Record<string, string> = {
  ENOENT: 'It isn’t there',
  ENOSPC: 'The disk is full',
  EDQUOT: 'The disk is full',
  EROFS: 'It can only be read',
  EACCES: 'This user may not do that',
  EPERM: 'This user may not do that',
  EBUSY: 'Another program is using it',
  EIO: 'The drive has a fault, or isn’t connected any more',
}

/** Why work on a file failed, in words for the user. */
export const reasonOf = (error: unknown) =>
  REASONS[(error as NodeJS.ErrnoException).code ?? ''] ?? (error as Error).message
