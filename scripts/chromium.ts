/*
 * Finds a browser for the tests, trying the path in CHROMIUM first, then the folders of PATH, and
 * last the usual place on a Mac.
 */
import { accessSync, constants } from 'node:fs'
import { delimiter, join } from 'node:path'

const NAMES = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'microsoft-edge']
const MAC = '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome'

/** An installed browser for the tests, or the one that the variable CHROMIUM names. */
export function chromium(): string {
  const folders = (process.env.PATH ?? '').split(delimiter)
  // The order of PATH comes before that of the names: all names are tried in one folder before the
  // next.
  const places = [process.env.CHROMIUM ?? '', ...folders.flatMap(folder => NAMES.map(name => join(folder, name))), MAC]
  const found = places.find(path => {
    try {
      accessSync(path, constants.X_OK)
      return path !== ''
    } catch {
      return false
    }
  })
  if (!found) throw new Error('The tests need Chromium, Chrome or Edge. Install one, or name it in CHROMIUM.')
  return found
}
