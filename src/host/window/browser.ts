/*
 * Lines up the paths where a Chromium browser may be and returns the first that can be run, or
 * throws when none can.
 */
import { accessSync, constants } from 'node:fs'
import { delimiter, join } from 'node:path'

const { PATH = '', CHROMIUM = '', ProgramFiles = '', LOCALAPPDATA = '' } = process.env
const NAMES = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'microsoft-edge']
const MAC = ['Google Chrome', 'Microsoft Edge', 'Chromium'].map(
  name => `/Applications/${name}.app/Contents/MacOS/${name}`,
)
const WINDOWS = [ProgramFiles, process.env['ProgramFiles(x86)'] ?? '', LOCALAPPDATA].flatMap(folder => [
  join(folder, 'Google/Chrome/Application/chrome.exe'),
  join(folder, 'Microsoft/Edge/Application/msedge.exe'),
])

/** The browser that draws the window: an installed one, or the one that the variable CHROMIUM names. */
export function findBrowser(): string {
  // The folder counts before the name: with /a and /b in PATH, /a/microsoft-edge is tried before
  // /b/chromium.
  const named = PATH.split(delimiter).flatMap(folder => NAMES.map(name => join(folder, name)))
  const found = [CHROMIUM, ...named, ...MAC, ...WINDOWS].find(path => {
    try {
      // This throws instead of answering, so a missing file lands in the catch and the search goes
      // on.
      accessSync(path, constants.X_OK)
      return path !== ''
    } catch {
      return false
    }
  })
  if (!found)
    throw new Error(
      'Quarlo ERP needs Chromium, Google Chrome or Microsoft Edge. Install one of them, then start again.',
    )
  return found
}
