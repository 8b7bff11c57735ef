import { execFile, spawn } from 'node:child_process'
import { once } from 'node:events'
import { dirname } from 'node:path'
import { pathToFileURL } from 'node:url'
import { promisify } from 'node:util'

const WINDOWS = process.platform === 'win32'
const MAC = process.platform === 'darwin'
/** Opens addresses and folders with whatever the user opens them with. */
const OPEN = MAC ? 'open' : 'xdg-open'

/** Starts a program that goes on by itself. Answers whether it could. */
async function start(program: string, args: string[], windowsVerbatimArguments = false): Promise<boolean> {
  try {
    const child = spawn(program, args, { detached: true, stdio: 'ignore', windowsVerbatimArguments })
    child.unref()
    await once(child, 'spawn')
    return true
  } catch (error) {
    // Not all of the error: a link may hold what is written to somebody.
    console.error(`${program} didn’t start:`, (error as Error).message)
    return false
  }
}

const OUTSIDE = new Set(['http:', 'https:', 'mailto:', 'tel:', 'whatsapp:'])

/** Opens a link in the browser, mail program or wherever it belongs. Anything else might start a program: dropped. */
export async function openLink(address: string): Promise<boolean> {
  if (!URL.canParse(address)) return false
  const { protocol, href } = new URL(address)
  if (!OUTSIDE.has(protocol)) return false
  // Mail addresses and their like may still have blanks and quotes, which would end an argument on Windows.
  const link = href.replace(/[ "]/g, encodeURIComponent)
  return WINDOWS ? start('rundll32.exe', ['url.dll,FileProtocolHandler', link]) : start(OPEN, [link])
}

export const showFolder = (path: string) => start(WINDOWS ? 'explorer.exe' : OPEN, [path])

/** Shows a file in its folder. */
export async function showFile(path: string) {
  if (WINDOWS) return start('explorer.exe', [`/select,"${path}"`], true)
  if (MAC) return start(OPEN, ['-R', path])
  // A comma would end the address.
  const file = pathToFileURL(path).href.replaceAll(',', '%2C')
  const manager = ['--dest=org.freedesktop.FileManager1', '/org/freedesktop/FileManager1']
  const show = ['org.freedesktop.FileManager1.ShowItems', `array:string:${file}`, 'string:']
  return promisify(execFile)('dbus-send', ['--session', '--print-reply', ...manager, ...show]).catch(() =>
    showFolder(dirname(path)),
  )
}
