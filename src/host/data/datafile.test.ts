/*
 * Runs the data file's writing, copying and moving on real files in a temporary home folder,
 * checking file modes, a drive that goes away, and two writers on one file. The modules are loaded
 * only after HOME points there, and dialogs and window are mocked so that nothing waits for a
 * user. The first two tests share one set of modules, and with it the settings and what was last
 * read or written; the last loads a fresh set for each writer.
 */
import {
  chmodSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  unlinkSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterAll, expect, test, vi } from 'vitest'

const home = mkdtempSync(join(tmpdir(), 'datafile-'))
process.env.HOME = home
/** A folder on a drive of its own. */
const drive = existsSync('/dev/shm') && mkdtempSync('/dev/shm/drive-')
afterAll(() => {
  for (const path of [home, drive]) if (path) rmSync(path, { recursive: true })
})

const { changeConfig } = await import('../config')
const { closeToOthers, dataFile, readData, writeData } = await import('./datafile')
const { makeBackup } = await import('./backups')
const { chooseDataFolder } = await import('./datafolder')

const text = (name: string) => Buffer.from(JSON.stringify({ meta: { companies: [{ name }] }, cos: { a: {} } }))

const [chosen, stick] = [join(home, 'shared'), join(home, 'stick')]
// The folder is read only when the dialog is called: the mock may be loaded by the imports above,
// before `chosen` has its value.
vi.mock('../dialogs/dialogs', () => ({ chooseFolder: async () => chosen, tell: async () => {} }))
vi.mock('../window/window', () => ({ leavePage: async () => true, loadPage: async () => {} }))

test.skipIf(process.platform === 'win32')(
  'nobody else reads the data or its copies, unless the user chose their folder',
  async () => {
    const modesIn = (folder: string) => {
      const files = readdirSync(folder, { recursive: true, withFileTypes: true }).filter(entry => entry.isFile())
      const modes = files.map(({ parentPath, name }) => (statSync(join(parentPath, name)).mode & 0o777).toString(8))
      return [...new Set(modes)]
    }
    // With a umask of 022, 0o666 becomes 644: the mode of a new file that nobody restricted.
    const usual = (0o666 & ~process.umask()).toString(8)
    await writeData(text('Amal'))
    // As earlier versions left it.
    chmodSync(await dataFile(), 0o644)
    for (const folder of [chosen, stick]) mkdirSync(folder)
    await changeConfig({ backupMirror: stick })
    await makeBackup()
    await closeToOthers()
    await writeData(text('Bashir'))
    expect(modesIn(dirname(await dataFile()))).toEqual(['600'])
    // The copy to the second folder is made out of turn, so makeBackup may answer before it is
    // there.
    await expect.poll(() => modesIn(stick)).toEqual([usual])

    await chooseDataFolder()
    expect(modesIn(chosen)).toEqual([usual])
    await changeConfig({ dataDir: undefined, backupMirror: undefined })
  },
)

test.runIf(drive)('while the drive is gone, nothing is written where it was', async () => {
  const folder = join(home, 'books')
  // The link plays the mounted drive: through it the folder has the device number of /dev/shm,
  // while the plain folder made later has that of the home folder. Writing compares these two
  // numbers.
  const connect = () => symlinkSync(drive as string, folder)
  connect()
  await changeConfig({ dataDir: folder })
  await writeData(text('Amal'))

  unlinkSync(folder)
  mkdirSync(folder)
  await expect(writeData(text('Bashir'))).rejects.toThrow('isn’t connected any more')
  expect(readdirSync(folder)).toEqual([])

  rmSync(folder, { recursive: true })
  connect()
  // The refused save left the record of the first one in place, so the file that comes back is
  // recognised as known.
  await writeData(text('Bashir'))
  expect(await readData()).toEqual(text('Bashir'))
  // The user deleted it: what the window has is all that is left.
  for (const name of readdirSync(folder)) rmSync(join(folder, name))
  // The file is gone but the device is the same, so this counts as deleted and is written anew.
  await writeData(text('Chand'))
  expect(await readData()).toEqual(text('Chand'))
  await changeConfig({ dataDir: home })
  await writeData(text('Dawud'))
})

test('of several computers that save at the same moment, none writes over what it hasn’t seen', async () => {
  const folder = join(home, 'office')
  const path = join(folder, 'quarlo-data.json')
  mkdirSync(folder)
  writeFileSync(path, JSON.stringify({ meta: { companies: [] }, cos: { a: {} }, count: 0 }))
  const count = async (name: string) => {
    // Each has settings of its own.
    process.env.HOME = join(home, name)
    // Fresh modules give each writer its own record of the file and its own queue, as in separate
    // processes.
    vi.resetModules()
    const { changeConfig } = await import('../config')
    const { ChangedByOthers, readData, writeData } = await import('./datafile')
    await changeConfig({ dataDir: folder })
    return async () => {
      // A refused save isn't counted: the loop reads again and retries, so each writer adds
      // exactly 50. One overwritten save would leave the sum below 100.
      for (let saves = 0; saves < 50; ) {
        const store = JSON.parse((await readData()).toString())
        const saving = writeData(Buffer.from(JSON.stringify({ ...store, count: store.count + 1 })))
        const isSaved = await saving.then(
          () => true,
          error => {
            if (!(error instanceof ChangedByOthers)) throw error
          },
        )
        if (isSaved) saves++
      }
    }
  }
  // One after the other, since both set the same HOME before they import.
  const [amal, bashir] = [await count('amal'), await count('bashir')]
  await Promise.all([amal(), bashir()])
  expect(JSON.parse(readFileSync(path, 'utf8')).count).toBe(100)
})
