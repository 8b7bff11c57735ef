import { existsSync, mkdirSync, mkdtempSync, readdirSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeEach, expect, test } from 'vitest'

const home = mkdtempSync(join(tmpdir(), 'quarlo-'))
process.env.HOME = home
afterAll(() => rmSync(home, { recursive: true, force: true }))

const { backupInfo, backupNow, makeBackup, newestGood } = await import('./backups')
const { changeConfig } = await import('../config')
const { writeData } = await import('./datafile')

const folder = join(home, 'Documents', 'Quarlo ERP')
const dataFile = join(folder, 'quarlo-data.json')
const backups = join(folder, 'backups')
const stick = join(home, 'stick')

const store = (name: string) =>
  Buffer.from(JSON.stringify({ meta: { companies: [{ id: 'a', name }] }, cos: { a: {} } }))

beforeEach(async () => {
  for (const path of [folder, stick]) {
    rmSync(path, { recursive: true, force: true })
    mkdirSync(path, { recursive: true })
  }
  await changeConfig({ backupMirror: undefined, mirrorOk: undefined, mirrorErr: undefined, lastBackup: undefined })
  await writeData(store('Amal'))
})

/** Copies with a tag, one for each minute of a day long ago. */
function older(folder: string, count: number, tag = '', year = 2020) {
  mkdirSync(folder, { recursive: true })
  return Array.from({ length: count }, (_, i) => {
    const time = [Math.floor(i / 60), i % 60].map(part => String(part).padStart(2, '0')).join('-')
    const name = `backup-${year}-01-01-${time}-00${tag}.json`
    writeFileSync(join(folder, name), store(name))
    return name
  })
}

test('old backups make room for new ones, and files of the user stay', async () => {
  const hourly = older(backups, 48, '-hourly')
  const others = [...older(backups, 30), ...older(backups, 30, '-daily')].sort()
  const users = ['backup-2019.json', 'backup-2019-01-01-00-00-00-daily (1).json', 'backup-2019-01-01-00-00-00.json.zip']
  for (const name of users) writeFileSync(join(backups, name), '')
  const has = (name: string) => existsSync(join(backups, name))

  await makeBackup('hourly')
  expect(hourly.map(has)).toEqual([false, ...Array(47).fill(true)])
  expect(others.every(has)).toBe(true)
  await makeBackup('manual')
  expect(others.map(has)).toEqual([false, ...Array(59).fill(true)])
  expect(users.every(has)).toBe(true)
})

test('a new copy stays, also when the clock was set back', async () => {
  const names = older(backups, 60, '', 2999)
  expect(existsSync(await makeBackup('before-restore'))).toBe(true)
  expect(names.filter(name => existsSync(join(backups, name)))).toEqual(names.slice(1))
})

test('the second folder gets a copy of its own, keeps 60, and tells why it got none', async () => {
  const copies = [...older(stick, 40, '-hourly'), ...older(stick, 20)].sort()
  writeFileSync(join(stick, 'backup-2019.json'), '')
  await changeConfig({ backupMirror: stick })
  const path = await backupNow()
  expect(readdirSync(stick).sort()).toEqual(['backup-2019.json', ...copies.slice(1), path.slice(backups.length + 1)])
  expect(await backupInfo()).toMatchObject({ mirror: stick, mirrorOk: expect.any(Number), mirrorErr: '' })

  rmSync(stick, { recursive: true })
  expect(existsSync(await backupNow())).toBe(true)
  expect((await backupInfo()).mirrorErr).toBe('The folder isn’t there')
  expect(existsSync(stick)).toBe(false)
})

test('damaged data is never copied', async () => {
  writeFileSync(dataFile, store('Amal').subarray(0, 40))
  await expect(makeBackup()).rejects.toThrow('damaged')
  expect(await backupNow()).toBe('')
  expect(await backupInfo()).toMatchObject({ list: [], last: 0 })
  rmSync(dataFile)
  expect(await makeBackup()).toBe('')
})

test('the newest copy that opens is found', async () => {
  expect(await newestGood()).toBeUndefined()
  const names = older(backups, 3)
  for (const [i, name] of names.entries()) utimesSync(join(backups, name), i, i)
  writeFileSync(join(backups, names[2] as string), 'torn')
  expect(await newestGood()).toMatchObject({ path: join(backups, names[1] as string), sealed: false })
  // What was there before the last save is newer.
  writeFileSync(join(folder, 'quarlo-data.prev.json'), store('Bashir'))
  expect((await newestGood())?.text).toEqual(store('Bashir'))
  // A wrong clock makes nothing newer.
  utimesSync(join(backups, names[0] as string), 4e9, 4e9)
  expect((await newestGood())?.text).toEqual(store('Bashir'))
})
