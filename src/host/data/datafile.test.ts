import { existsSync, mkdirSync, mkdtempSync, readdirSync, rmSync, symlinkSync, unlinkSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'

const home = mkdtempSync(join(tmpdir(), 'datafile-'))
process.env.HOME = home
/** A folder on a drive of its own. */
const drive = existsSync('/dev/shm') && mkdtempSync('/dev/shm/drive-')
afterAll(() => {
  for (const path of [home, drive]) if (path) rmSync(path, { recursive: true })
})

const { changeConfig } = await import('../config')
const { readData, writeData } = await import('./datafile')

test.runIf(drive)('while the drive is gone, nothing is written where it was', async () => {
  const folder = join(home, 'books')
  const connect = () => symlinkSync(drive as string, folder)
  const text = (name: string) => Buffer.from(JSON.stringify({ meta: { companies: [{ name }] }, cos: {} }))
  connect()
  await changeConfig({ dataDir: folder })
  await writeData(text('Amal'))

  unlinkSync(folder)
  mkdirSync(folder)
  await expect(writeData(text('Bashir'))).rejects.toThrow('isn’t connected any more')
  expect(readdirSync(folder)).toEqual([])

  rmSync(folder, { recursive: true })
  connect()
  await writeData(text('Bashir'))
  expect(await readData()).toEqual(text('Bashir'))
  // The user deleted it: what the window has is all that is left.
  for (const name of readdirSync(folder)) rmSync(join(folder, name))
  await writeData(text('Chand'))
  expect(await readData()).toEqual(text('Chand'))
  await changeConfig({ dataDir: home })
  await writeData(text('Dawud'))
})
