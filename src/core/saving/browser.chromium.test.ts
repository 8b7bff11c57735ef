/*
 * Checks which copy of the store is loaded when localStorage and the database hold different ones,
 * and that a write leaves no older one to be taken for the newest. Copies are put in by hand or
 * through `browserCopy.write`, then read back with `browserLoad`. The known pieces and the time of
 * the newest copy live in modules and outlive a test.
 */
import { deleteDB } from 'idb'
import { beforeEach, expect, test, vi } from 'vitest'
import { newCompany } from '../company'
import { storeWith } from '../store'
import { browserCopy, browserLoad } from './browser'
import { idbGet, idbPut } from './database'

const text = (name: string) => JSON.stringify({ meta: { companies: [], current: name }, cos: { co: {} } })

beforeEach(async () => {
  localStorage.clear()
  await idbPut('st', undefined)
})

// Each row gives what localStorage holds, what the database holds, and whose name must win. At
// equal times, 2 and 2, the stable sort leaves the database's copy first because it stands first
// in the list.
test.each([
  ['the newer copy', { 'quarlo-erp': text('quick'), 'quarlo-erp-t': '2' }, { t: 1, txt: text('indexed') }, 'quick'],
  [
    'of two equal ones the database’s',
    { 'quarlo-erp': text('quick'), 'quarlo-erp-t': '2' },
    { t: 2, txt: text('indexed') },
    'indexed',
  ],
  ['the only one', { 'quarlo-erp-t': '0' }, { t: 1, txt: text('indexed') }, 'indexed'],
  ['one under the old name', { 'velmora-billing': text('old') }, undefined, 'old'],
  [
    'the older one when the newer can’t be read',
    { 'quarlo-erp': text('quick'), 'quarlo-erp-t': '2' },
    { t: 3, txt: '{"meta"' },
    'quick',
  ],
  [
    'the older one when the newer holds nothing',
    { 'quarlo-erp': text('quick'), 'quarlo-erp-t': '2' },
    { t: 3, txt: '{"meta":{"companies":[]},"cos":{"co":null}}' },
    'quick',
  ],
])('the program starts with %s', async (_, quick, indexed, name) => {
  for (const [key, value] of Object.entries(quick)) localStorage.setItem(key, value)
  await idbPut('st', indexed)
  expect((await browserLoad())?.meta.current).toBe(name)
})

test('a text that can’t be read is kept before a new store takes its place', async () => {
  localStorage.setItem('quarlo-erp', '{"meta"')
  localStorage.setItem('quarlo-erp-t', '7')
  expect(await browserLoad()).toBeUndefined()
  expect(await idbGet('unreadable-7')).toEqual({ t: 7, txt: '{"meta"' })
})

test('the newest copy is the newest even if the clock was set back', async () => {
  await idbPut('st', { t: Date.now() + 3_600_000, txt: text('old') })
  await browserLoad()
  // With the database refusing, the store goes to localStorage only. Its time has to be the loaded
  // one plus 1: by the clock, an hour behind, it would lose to `old`.
  const broken = vi.spyOn(IDBDatabase.prototype, 'transaction').mockImplementation(() => {
    throw new Error('no')
  })
  const store = storeWith(newCompany({}))
  await browserCopy.write(store)
  broken.mockRestore()
  expect(await browserLoad()).toEqual(store)
})

test('a store that grows moves to the database, and no older copy is left', async () => {
  const store = (letters: number) => storeWith(newCompany({ customers: [{ id: 'cu', name: 'ع'.repeat(letters) }] }))
  const small = store(10)
  await browserCopy.write(small)
  expect([localStorage.getItem('quarlo-erp'), await browserLoad()]).toEqual([JSON.stringify(small), small])
  // All are above the 500,000 characters that also go to localStorage, so the copy there is
  // dropped once the database has the store.
  for (const letters of [1e6, 2e6, 5e6]) {
    const large = store(letters)
    await browserCopy.write(large)
    expect([localStorage.getItem('quarlo-erp'), localStorage.getItem('quarlo-erp-t')]).toEqual([null, '0'])
    expect(JSON.stringify(await browserLoad()) === JSON.stringify(large)).toBe(true)
  }
})

test('what the user had the browser delete is written anew', async () => {
  const store = storeWith(newCompany({ customers: [{ id: 'cu', name: 'x'.repeat(1e6) }] }))
  await browserCopy.write(store)
  // The open connection closes itself to let this happen. Opening anew has to forget pieces that
  // are gone, or the second write would merely refer to them.
  await deleteDB('quarlo-erp')
  await browserCopy.write(store)
  expect(await browserLoad()).toEqual(store)
})
