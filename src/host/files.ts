import { AsyncLocalStorage } from 'node:async_hooks'
import { copyFile, open, rename, stat } from 'node:fs/promises'
import { dirname } from 'node:path'

const inside = new AsyncLocalStorage<true>()
let last: Promise<unknown> = Promise.resolve()

/**
 * Does all work on the program's files one after another, so that nothing meets another halfway. Ask the user before,
 * never inside: everybody else waits, and so do his changes.
 */
export function inTurn<Result>(work: () => Promise<Result>): Promise<Result> {
  if (inside.getStore()) return work()
  const done = last.then(() => inside.run(true, work))
  last = done.catch(() => {})
  return done
}

/** A file that was read, but doesn't hold what it should. */
export class Damaged extends Error {
  override message = 'It is damaged'
}

export const exists = (path: string) =>
  stat(path).then(
    () => true,
    error => {
      if (error.code === 'ENOENT' || error.code === 'ENOTDIR') return false
      throw error
    },
  )

/** Writes a file that is whole at every moment, whatever happens to the computer: the old one or the new one. */
export async function writeWhole(path: string, content: string | Uint8Array) {
  const draft = `${path}.tmp`
  const file = await open(draft, 'w')
  try {
    await file.writeFile(content)
    await file.sync()
  } finally {
    await file.close()
  }
  await rename(draft, path)
  await syncFolder(dirname(path))
}

/** Copies a file so that a power cut leaves the old copy or the new one. */
export async function copyWhole(from: string, to: string) {
  await copyFile(from, `${to}.tmp`)
  const file = await open(`${to}.tmp`, 'r+')
  await file.sync().finally(() => file.close())
  await rename(`${to}.tmp`, to)
  await syncFolder(dirname(to))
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
