import { execSync } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'

const home = homedir()

/** Where the system keeps the settings of programs. */
export const APPS =
  {
    win32: process.env.APPDATA || join(home, 'AppData', 'Roaming'),
    darwin: join(home, 'Library', 'Application Support'),
  }[process.platform as string] ?? join(home, '.config')

/** The program's own settings. They stay where an earlier version put them. */
export const SETTINGS = join(
  APPS,
  existsSync(join(APPS, 'Quarlo Books', 'config.json')) ? 'Quarlo Books' : 'Quarlo ERP',
)

export const DOCUMENTS = documents()

/** Where the program itself is: this file's bundle, the pages of the window and the connector. */
export const PROGRAM = fileURLToPath(new URL('.', import.meta.url))

function documents(): string {
  const usual = windowsFolder('Personal', join(home, 'Documents'))
  if (process.platform !== 'linux') return usual
  try {
    const chosen = /^XDG_DOCUMENTS_DIR="(.+)"/m.exec(readFileSync(join(APPS, 'user-dirs.dirs'), 'utf8'))?.[1]
    return chosen?.replace('$HOME', home) ?? usual
  } catch {
    return usual
  }
}

const REGISTRY = 'HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Explorer\\User Shell Folders'

/** One of the user's own folders. Windows may keep it on another drive or in the cloud. */
export function windowsFolder(name: string, usual: string): string {
  if (process.platform !== 'win32') return usual
  try {
    // Without the other code page, Arabic names would be lost.
    const command = `chcp 65001 >nul & reg query "${REGISTRY}" /v ${name}`
    return (
      folderIn(execSync(command, { encoding: 'utf8', windowsHide: true, stdio: ['ignore', 'pipe', 'ignore'] })) ?? usual
    )
  } catch {
    return usual
  }
}

/** The folder that the registry answers, with the variables in it. */
export const folderIn = (answer: string) =>
  /REG_\w+\s+(.+?)\s*$/m.exec(answer)?.[1]?.replace(/%(.+?)%/g, (whole, name) => process.env[name] ?? whole)
