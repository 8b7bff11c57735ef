/*
 * Tests how copies of the data file are made, thinned out, mirrored to a second folder and found
 * again. It works with real files in a temporary home folder. Before each test both folders are
 * emptied, the backup settings cleared and a fresh data file written, so no test sees the copies
 * of another. Most tests lay out old copies with older(), do one thing, and compare the names that
 * are left.
 */
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, afterEach, beforeEach, expect, test, vi } from 'vitest'

const home = mkdtempSync(join(tmpdir(), 'quarlo-'))
// Has to come before the modules are loaded, so that paths they work out from the home folder
// while loading lie in the temporary one.
process.env.HOME = home
afterAll(() => rmSync(home, { recursive: true, force: true }))

/**
 * Loaded with await import, because static imports would run before HOME is set.
 */
const { backupAtEnd, backupInfo, backupNow, makeBackup, newestGood } = await import('./backups')
const { changeConfig } = await import('../config')
const { makeWay } = await import('./copies')
const { news, readData, writeData } = await import('./datafile')
const { draftOf } = await import('../files')

const folder = join(home, 'Documents', 'Quarlo ERP')
const dataFile = join(folder, 'quarlo-data.json')
const backups = join(folder, 'backups')
const stick = join(home, 'stick')

/**
 * A minimal data file. The name makes the contents differ, so a test can tell which copy it got.
 */
const store = (name: string) =>
  Buffer.from(JSON.stringify({ meta: { companies: [{ id: 'a', name }] }, cos: { a: {} } }))

beforeEach(async () => {
  for (const path of [folder, stick]) {
    rmSync(path, { recursive: true, force: true })
    mkdirSync(path, { recursive: true })
  }
  // Keys that are undefined vanish when the settings are written as JSON, so this removes them.
  await changeConfig({ backupMirror: undefined, mirrorOk: undefined, mirrorErr: undefined, lastBackup: undefined })
  await writeData(store('Amal'))
})

// Runs after a failed test too, so a faked clock doesn't leak into the next one.
afterEach(() => void vi.useRealTimers())

/** Copies with a tag, one for each minute of a day long ago. */
function older(folder: string, count: number, tag = '', year = 2020) {
  mkdirSync(folder, { recursive: true })
  return Array.from({ length: count }, (_, i) => {
    // The number of the copy becomes hour and minute: 0 gives "00-00", 61 gives "01-01". The names
    // returned therefore run from oldest to newest.
    const time = [Math.floor(i / 60), i % 60].map(part => String(part).padStart(2, '0')).join('-')
    const name = `backup-${year}-01-01-${time}-00${tag}.json`
    writeFileSync(join(folder, name), store(name))
    return name
  })
}

test('old backups make room for new ones, and files of the user stay', async () => {
  const hourly = older(backups, 48, '-hourly')
  // Sorted by name, as "-daily" comes before ".json" in the same minute. The first to go is thus
  // the daily copy of 00:00.
  const others = [...older(backups, 30), ...older(backups, 30, '-daily')].sort()
  // These look much like backups and bear an earlier year than the rest, so they would go first if
  // they were counted.
  const users = ['backup-2019.json', 'backup-2019-01-01-00-00-00-daily (1).json', 'backup-2019-01-01-00-00-00.json.zip']
  for (const name of users) writeFileSync(join(backups, name), '')
  const has = (name: string) => existsSync(join(backups, name))

  await makeBackup('hourly')
  // Hourly copies are counted apart: the 49th pushes out the oldest hourly one and none of the 60
  // others. The manual copy below is the 61st of those others, and pushes out one of them.
  expect(hourly.map(has)).toEqual([false, ...Array(47).fill(true)])
  expect(others.every(has)).toBe(true)
  await makeBackup('manual')
  expect(others.map(has)).toEqual([false, ...Array(59).fill(true)])
  expect(users.every(has)).toBe(true)
})

test('new copies stay when the clock was set back, and those from the future go before them', async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  const names = older(backups, 60, '', 2999)
  const made: string[] = []
  for (const minute of [1, 2, 3]) {
    vi.setSystemTime(`2026-03-14T09:0${minute}`)
    made.push(await makeBackup('manual'))
  }
  expect(made.map(existsSync)).toEqual([true, true, true])
  // By name, the copies of 2026 are older than all 60 from 2999. Each new one still stays, and one
  // from the future goes in its place.
  expect(names.filter(name => existsSync(join(backups, name)))).toEqual(names.slice(3))
})

test('the copy that is being restored stays, in both folders', async () => {
  const [first = '', second = ''] = older(backups, 60)
  older(stick, 60)
  await changeConfig({ backupMirror: stick })
  // The second argument names the copy in use. It is the oldest and would be next to go, so the
  // second oldest goes instead.
  await makeBackup('before-restore', first)
  const stays = (folder: string) => [first, second].map(name => existsSync(join(folder, name)))
  // Asked repeatedly, since the work in the second folder may end after makeBackup has answered.
  await expect.poll(() => stays(stick)).toEqual([true, false])
  expect(stays(backups)).toEqual([true, false])
})

test('what didn’t change needs no other copy, so that older ones stay', async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  /** Closes the program on a day of the month, and answers the new names. */
  const close = async (day: number) => {
    const before = existsSync(backups) ? readdirSync(backups) : []
    vi.setSystemTime(Date.UTC(2026, 2, day))
    await backupAtEnd()
    return readdirSync(backups).filter(name => !before.includes(name))
  }
  expect(await close(1)).toEqual(['backup-2026-03-01-00-00-00.json'])
  // A stick that comes later gets it as well.
  await changeConfig({ backupMirror: stick })
  // Nothing new appears in the main folder, yet the stick receives the copy of the day before
  // under its old name.
  expect(await close(2)).toEqual([])
  expect(readdirSync(stick)).toEqual(['backup-2026-03-01-00-00-00.json'])

  await writeData(store('Bashir'))
  await makeBackup('hourly')
  // There are few hourly copies, and they go soon.
  expect(await close(3)).toEqual(['backup-2026-03-02-00-00-00.json'])
  expect(readdirSync(backups)).toHaveLength(2)
  // One that was damaged since is none.
  writeFileSync(join(backups, 'backup-2026-03-02-00-00-00.json'), store('Zaheer'))
  // The file still opens, but no longer holds the present data, so it doesn't count as a copy of
  // it.
  expect(await close(4)).toEqual(['backup-2026-03-04-00-00-00.json'])
  vi.setSystemTime(Date.UTC(2026, 2, 5))
  // Asking for a backup makes one even though nothing has changed.
  expect(await backupNow()).toContain('2026-03-05')
})

test('while the date may be wrong, no copy makes itself, and none goes', async () => {
  const names = older(backups, 60)
  await changeConfig({ lastBackup: Date.now() - 61 * 86_400_000 })
  // The last backup lies 61 days back, and still none is made while this is false. The test
  // doesn't set it back itself: writeData further down does that.
  news.toBackUp = false
  await backupAtEnd()
  expect(readdirSync(backups)).toEqual(names)
  // Whoever saves has said that it is right.
  await writeData(store('Bashir'))
  await backupAtEnd()
  expect(readdirSync(backups)).toEqual([...names.slice(1), expect.any(String)])
})

test('on a full disk, hourly copies make way for the data file, the oldest first, while another one is good', async () => {
  const hourly = older(backups, 4, '-hourly')
  // Older than the hourly ones, to show that the kind decides what makes way, not just the age.
  const daily = older(backups, 2, '-daily', 2019)
  const save = (name: string, restored = '') => {
    // What couldn't be finished there is cleared away, and then there is room.
    symlinkSync('/dev/full', draftOf(dataFile))
    return writeData(store(name), restored)
  }
  await save('Bashir', hourly[0])
  // The oldest hourly copy is the one being restored and stays, so the second oldest went.
  expect(readdirSync(backups)).toEqual([...daily, hourly[0], ...hourly.slice(2)])
  expect(await readData()).toEqual(store('Bashir'))

  // The newest one is torn: the others may be all that is left.
  writeFileSync(join(backups, hourly[3] as string), 'torn')
  await expect(save('Chand')).rejects.toThrow('ENOSPC')
  // Nothing was deleted, and the data file still holds what was saved before.
  expect([readdirSync(backups).length, readFileSync(dataFile)]).toEqual([5, store('Bashir')])
})

test('where something else fills the disk, most hourly copies stay', async () => {
  const names = older(backups, 20, '-hourly')
  const full = Object.assign(new Error('full'), { code: 'ENOSPC' })
  const size = store(names[0] as string).length
  for (let save = 0; save < 5; save++)
    await expect(makeWay(backups, '', size, () => Promise.reject(full))).rejects.toThrow(full)
  // The write fails each time, however much is cleared. Five attempts cost three copies in all,
  // not one or more each.
  expect(readdirSync(backups)).toEqual(names.slice(3))
  await makeWay(backups, '', size, async () => {})
})

test('the second folder gets a copy of its own, keeps 60, and tells why it got none', async () => {
  const copies = [...older(stick, 40, '-hourly'), ...older(stick, 20)].sort()
  writeFileSync(join(stick, 'backup-2019.json'), '')
  await changeConfig({ backupMirror: stick })
  const path = await backupNow()
  // Here hourly copies and the others share one limit of 60, so the 61st pushes out the oldest of
  // either kind. The file of the user isn't counted.
  expect(readdirSync(stick).sort()).toEqual(['backup-2019.json', ...copies.slice(1), path.slice(backups.length + 1)])
  expect(await backupInfo()).toMatchObject({ mirror: stick, mirrorOk: expect.any(Number), mirrorErr: '' })

  rmSync(stick, { recursive: true })
  expect(existsSync(await backupNow())).toBe(true)
  expect((await backupInfo()).mirrorErr).toBe('The folder isn’t there')
  // A missing second folder isn't created, and doesn't keep the copy in the main folder from being
  // made.
  expect(existsSync(stick)).toBe(false)
})

test('damaged data is never copied', async () => {
  writeFileSync(dataFile, store('Amal').subarray(0, 40))
  await expect(makeBackup()).rejects.toThrow('damaged')
  // makeBackup throws on damaged data, while backupNow answers an empty text. With no data file at
  // all, makeBackup does so too.
  expect(await backupNow()).toBe('')
  expect(await backupInfo()).toMatchObject({ list: [], last: 0 })
  rmSync(dataFile)
  expect(await makeBackup()).toBe('')
})

test('the newest copy that opens is found', async () => {
  expect(await newestGood()).toBeUndefined()
  const names = older(backups, 3)
  // Sets the times of change to 0, 1 and 2 seconds after 1970. Tearing the last file afterwards
  // gives it the present time, so it is the newest and still passed over.
  for (const [i, name] of names.entries()) utimesSync(join(backups, name), i, i)
  writeFileSync(join(backups, names[2] as string), 'torn')
  expect(await newestGood()).toMatchObject({ path: join(backups, names[1] as string), sealed: false })
  // What was there before the last save is newer.
  writeFileSync(join(folder, 'quarlo-data.prev.json'), store('Bashir'))
  expect((await newestGood())?.text).toEqual(store('Bashir'))
  // A wrong clock makes nothing newer.
  utimesSync(join(backups, names[0] as string), 4e9, 4e9)
  // 4e9 seconds lies in the year 2096. A copy with such a time doesn't win over the one from
  // before the last save.
  expect((await newestGood())?.text).toEqual(store('Bashir'))
})
