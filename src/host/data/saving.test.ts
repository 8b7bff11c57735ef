import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { type Company, newCompany } from '../../core/company'
import type { DesktopBridge } from '../../core/host'
import { put, remove } from '../../core/records/records'
import { dataFile } from '../../core/saving/desktop'
import { openStore, ST, storeWith } from '../../core/store'

const home = mkdtempSync(join(tmpdir(), 'quarlo-'))
process.env.HOME = home
afterAll(() => rmSync(home, { recursive: true, force: true }))

const { load } = await import('./loading')
const { save, take } = await import('./saving')

const file = join(home, 'Documents', 'Quarlo ERP', 'quarlo-data.json')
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
} as DesktopBridge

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
    () => remove(company(), 'customers', 'cu31', 'cu59'),
    () => put(company(), 'items', { id: 'it1', name: 'Cement' } as never),
    () => put(company(), 'customers', customer(58, 'Eman'), customer(100)),
  ]
  for (const [at, change] of [...changes, ...changes].entries()) {
    // Every other time the window is opened anew.
    if (at % 2) keeper = dataFile(desktop, (await load()).toString(), file)
    sent = 0
    change()
    await keeper.write(ST)
    expect(JSON.parse(readFileSync(file, 'utf8'))).toEqual(travel(ST))
    expect(sent).toBeLessThan(all / 3)
  }
})

test('data of a newer version is refused as such, though this one doesn’t know its parts', async () => {
  const newer = '{"v":4,"meta":{"v":4},"companies":{}}'
  writeFileSync(file, newer)
  // Nobody is asked whether an older copy shall take its place.
  await expect(load()).rejects.toThrow('saved by a newer version')
  await expect(save([1], [[1, '{"meta":{"companies":[]},"cos":{"a":1}}']])).rejects.toThrow()
  expect(readFileSync(file, 'utf8')).toBe(newer)
})
