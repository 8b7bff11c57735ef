import { existsSync, readFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'

const home = homedir()

/** Where the system keeps the settings of programs. */
const apps =
  {
    win32: process.env.APPDATA || join(home, 'AppData', 'Roaming'),
    darwin: join(home, 'Library', 'Application Support'),
  }[process.platform as string] ?? join(home, '.config')

/** The program's own settings. They stay where an earlier version put them. */
export const SETTINGS = join(
  apps,
  existsSync(join(apps, 'Quarlo Books', 'config.json')) ? 'Quarlo Books' : 'Quarlo ERP',
)

export const DOCUMENTS = documents()

/** Where the program itself is: this file's bundle, the pages of the window and the connector. */
export const PROGRAM = fileURLToPath(new URL('.', import.meta.url))

function documents(): string {
  const usual = join(home, 'Documents')
  if (process.platform !== 'linux') return usual
  try {
    const chosen = /^XDG_DOCUMENTS_DIR="(.+)"/m.exec(readFileSync(join(apps, 'user-dirs.dirs'), 'utf8'))?.[1]
    return chosen?.replace('$HOME', home) ?? usual
  } catch {
    return usual
  }
}
