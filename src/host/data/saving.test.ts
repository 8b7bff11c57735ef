/*
 * Drives the window's side of saving, dataFile, against the host's own load and save, over a file
 * in a temporary home. A bridge of plain function calls joins the two, copies what passes between
 * them as JSON and counts its characters. The tests share that one file and the store behind ST,
 * so each sets up what it needs first. Dialogs and page loading are mocked, which lets a
 * conflicting save run to its end without a user.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterAll, expect, test, vi } from 'vitest'
import { type Company, newCompany } from '../../core/company'
import type { DesktopBridge } from '../../core/host'
import { put, remove } from '../../core/records/records'
import { dataFile } from '../../core/saving/desktop'
import { openStore, ST, type Store, storeWith } from '../../core/store'

const home = mkdtempSync(join(tmpdir(), 'quarlo-'))
process.env.HOME = home
afterAll(() => rmSync(home, { recursive: true, force: true }))

/**
 * Imported only now, because static imports would run before HOME points to the temporary folder.
 */
const { load } = await import('./loading')
const { newer, save, take, takeNewer } = await import('./saving')

/** A user who keeps a copy of what can't be saved. */
vi.mock('../dialogs/dialogs', () => ({ ask: async () => 1, tell: async () => {} }))
vi.mock('../window/window', () => ({ loadPage: async () => {} }))

const file = join(home, 'Documents', 'Quarlo ERP', 'quarlo-data.json')
/**
 * The JSON round trip gives the other side a copy, so neither can change the other's objects.
 */
const travel = <Value>(value: Value): Value => JSON.parse(JSON.stringify(value))

/** How many characters went to the host. */
let sent = 0
const desktop = {
  take: async news => {
    sent += JSON.stringify(news).length
    take(travel(news))
  },
  save: async (numbers, news) => {
    sent += JSON.stringify([numbers, news]).length
    return save(travel(numbers), travel(news))
  },
  newer: async () => (await newer()).toString(),
  takeNewer,
} as DesktopBridge

/**
 * 600 lines of 32 UTF-16 units make 19,200 per customer, so sixty customers come to over a million
 * and sending everything again would break the limit below.
 */
const notes = 'Ordered by phone – طلب هاتفي 🧾\n'.repeat(600)
const customer = (at: number, name = 'Amal') => ({ id: `cu${at}`, name, notes })

test('window and host hold the same books, whatever changes, and only what changed travels', async () => {
  openStore(storeWith(newCompany({ customers: Array.from({ length: 60 }, (_, at) => customer(at)) })))
  const company = () => Object.values(ST.cos)[0] as Company
  let keeper = dataFile(desktop, (await load()).toString(), file)
  await keeper.write(ST)
  const all = readFileSync(file).length
  const changes = [
    () => put(company(), 'customers', customer(7, 'Bashir')),
    () => put(company(), 'customers', customer(99)),
    () => remove(company(), 'customers', 'cu0'),
    () => remove(company(), 'customers', ['cu31', 'cu59']),
    () => put(company(), 'items', { id: 'it1', name: 'Cement' } as never),
    () => put(company(), 'customers', [customer(58, 'Eman'), customer(100)]),
  ]
  // The second pass puts customers that are there already and removes some that are gone.
  for (const [at, change] of [...changes, ...changes].entries()) {
    // Every other time the window is opened anew.
    if (at % 2) keeper = dataFile(desktop, (await load()).toString(), file)
    // Neither the first full write nor an earlier round may count towards this save.
    sent = 0
    change()
    await keeper.write(ST)
    expect(JSON.parse(readFileSync(file, 'utf8'))).toEqual(travel(ST))
    expect(sent).toBeLessThan(all / 3)
  }
})

test('a window goes on with what others saved, and never writes over what it hasn’t seen', async () => {
  openStore(storeWith(newCompany({ customers: [customer(1)] })))
  const company = () => Object.values(ST.cos)[0] as Company
  const names = (store: Store) => Object.values(store.cos)[0]?.customers.map(({ name }) => name)
  const inFile = () => names(JSON.parse(readFileSync(file, 'utf8')))
  const keeper = dataFile(desktop, (await load()).toString(), file)
  await keeper.write(ST)
  // Writes straight to the file, past the host, as another program would. The change is made to a
  // copy, so the window's own store doesn't know of it.
  const otherSaves = (name: string) => {
    const store = travel(ST)
    put(Object.values(store.cos)[0] as Company, 'customers', customer(2, name))
    writeFileSync(file, JSON.stringify(store))
  }
  const open = vi.fn((text: string) => {
    openStore(JSON.parse(text))
    return true
  })
  await keeper.readNewer?.(open)
  expect(open).not.toHaveBeenCalled()
  otherSaves('Bashir')
  await keeper.readNewer?.(open)
  put(company(), 'customers', customer(3, 'Chand'))
  await keeper.write(ST)
  expect(inFile()).toEqual(['Amal', 'Bashir', 'Chand'])

  otherSaves('Dawud')
  // The window declines the newer data, so its next write meets a file it hasn't taken over. The
  // host then leaves Dawud in the file, and the mocked answer 1 puts the window's Bashir and Eman
  // into a copy.
  await keeper.readNewer?.(() => false)
  put(company(), 'customers', customer(3, 'Eman'))
  await keeper.write(ST)
  expect(inFile()).toEqual(['Amal', 'Dawud', 'Chand'])
  const copy = readdirSync(dirname(file)).find(name => name.includes('copy')) ?? ''
  expect(names(JSON.parse(readFileSync(join(dirname(file), copy), 'utf8')))).toEqual(['Amal', 'Bashir', 'Eman'])
})

test('data of a newer version is refused as such, though this one doesn’t know its parts', async () => {
  const newer = '{"v":4,"meta":{"v":4},"companies":{}}'
  writeFileSync(file, newer)
  // Nobody is asked whether an older copy shall take its place.
  await expect(load()).rejects.toThrow('saved by a newer version')
  await expect(save([1], [[1, '{"meta":{"companies":[]},"cos":{"a":1}}']])).rejects.toThrow()
  expect(readFileSync(file, 'utf8')).toBe(newer)
})
