import { mkdir, readdir, readFile, rename, stat } from 'node:fs/promises'
import { basename, join } from 'node:path'
import type { InboxScan } from '../core/host'
import { changeConfig, readConfig } from './config'
import { chooseFolder } from './dialogs/dialogs'
import { exists } from './files'

declare module './config' {
  interface DesktopConfig {
    /** Where suppliers' invoices arrive, and where they do for other companies. */
    inboxDir?: string
    inboxDirs?: string[]
  }
}

const KINDS = /\.(pdf|xml|eml|png|jpe?g)$/i
/** How many files are looked at in one go. */
const FILES = 40
/** The largest file that is read, in bytes. */
const LARGEST = 15_000_000
/** What travels to the window in one go, in bytes; the rest comes with the next scan. */
const TOGETHER = 20_000_000

export async function chooseInbox(): Promise<string> {
  const dir = await chooseFolder('Folder where supplier invoices arrive')
  const { inboxDirs = [] } = await readConfig()
  if (dir) await changeConfig({ inboxDir: dir, inboxDirs: [...new Set([...inboxDirs, dir])] })
  return dir
}

/** The page names no folder that nobody has chosen. */
async function isChosen(dir: string) {
  const { inboxDir, inboxDirs = [] } = await readConfig()
  return dir !== '' && [inboxDir, ...inboxDirs].includes(dir)
}

/** The size of a plain file; none for what is something else or gone. */
const sizeOf = (path: string) =>
  stat(path).then(
    file => (file.isFile() ? file.size : undefined),
    () => undefined,
  )

export async function scanInbox(dir: string, known: readonly string[] = []): Promise<InboxScan> {
  const found: InboxScan = { dir, files: [], large: [] }
  if (!(await isChosen(dir))) return { ...found, dir: '' }
  if (!(await exists(dir))) return found
  let room = TOGETHER
  for (const name of (await readdir(dir)).filter(name => KINDS.test(name) && !known.includes(name)).slice(0, FILES)) {
    const size = await sizeOf(join(dir, name))
    if (size === undefined) continue
    if (size > LARGEST) {
      found.large.push(name)
      continue
    }
    if (size > room) break
    room -= size
    const b64 = await readFile(join(dir, name), 'base64').catch(error => console.error('In the inbox:', error.message))
    // What is still arriving is empty or locked. The next scan finds it.
    if (b64) found.files.push({ name, size, b64 })
  }
  return found
}

/** Puts a file that was read aside. Answers whether it was still there. */
export async function inboxDone(dir: string, name: string, size: number): Promise<boolean> {
  const file = basename(name)
  if (!(await isChosen(dir)) || (await sizeOf(join(dir, file))) !== size) return false
  const done = join(dir, 'Processed')
  await mkdir(done, { recursive: true })
  const taken = await exists(join(done, file))
  await rename(join(dir, file), join(done, taken ? `${Date.now()}-${file}` : file))
  return true
}
