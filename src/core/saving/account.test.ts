/*
 * Tests loading and saving the account against a page host whose database is a Map from paths to
 * documents. Successful writes are recorded in `writes`, and `errors` makes the coming ones fail.
 * What was saved is read back through a new `openAccount`, so the documents count and not what the
 * writer remembers. Every test starts with all three empty.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { emptyCo, newCompany } from '../company'
import { normalize } from '../normalize'
import type { AccountDb, PageHost } from '../pagehost'
import { put, remove } from '../records/records'
import { type Store, storeWith } from '../store'
import type { Party } from '../trade/parties'
import { type Account, accountCopy, openAccount } from './account'
import { upgradeV3 } from './loading'
import { saveState } from './state'

let documents: Map<string, unknown>
let writes: string[]
/** What goes wrong with the next writes, if anything. */
let errors: ({ code?: string; message?: string } | undefined)[]

const HOME = 'data/users/amal'

function write(path: string) {
  // Each write or deletion uses up one entry, and `undefined` lets it pass. A failing one throws
  // before the Map changes, so it leaves no trace.
  const error = errors.shift()
  if (error) throw error
  writes.push(path.slice(HOME.length + 1))
}

const db: AccountDb = {
  get: async path => ({ exists: documents.has(path), data: documents.get(path) }),
  async set(path, data) {
    write(path)
    documents.set(path, data)
  },
  async delete(path) {
    write(path)
    documents.delete(path)
  },
  async list(path, most, after = '') {
    // Behaves like a paged listing: direct children only, sorted by id, starting behind `after`.
    // Ids with a slash belong to deeper documents.
    const ids = [...documents.keys()].filter(key => key.startsWith(`${path}/`)).map(key => key.slice(path.length + 1))
    const page = ids
      .filter(id => !id.includes('/') && id > after)
      .sort()
      .slice(0, most)
    return page.map(id => ({ id, data: documents.get(`${path}/${id}`) }))
  },
}
/**
 * Hands out the two services by name, and `undefined` for any other name.
 */
const host = {
  use: async (name: string) => ({ db, user: { id: async () => 'amal' } })[name],
} as unknown as PageHost

beforeEach(() => {
  documents = new Map()
  writes = []
  errors = []
})

afterEach(() => vi.restoreAllMocks())

const open = async () => (await openAccount(host)) as Account

/** What the program makes of the account. */
async function load(): Promise<Store> {
  const { store } = await open()
  if (!store) throw new Error('nothing there')
  normalize(store)
  return store
}

const party = (id: string, letters = 1): Party => ({ id, name: 'x'.repeat(letters) })

test('the account gets the store, later only what changed, and gives it back', async () => {
  // Names of 100,000 letters make each customer fill a chunk of its own, hence the three writes
  // expected below.
  const company = newCompany({ customers: ['a', 'b', 'c'].map(id => party(id, 100_000)) })
  const store = storeWith(company)
  upgradeV3(store)
  normalize(store)
  const id = store.meta.current
  const { write } = accountCopy(await open())
  await write(store)
  expect(writes.filter(path => path.includes('customers'))).toHaveLength(3)
  expect(await load()).toEqual(store)
  await write(store)

  writes = []
  const now = store.cos[id] as typeof company
  put(now, 'customers', party('b', 7))
  remove(now, 'customers', 'c')
  await write(store)
  // Deletions are recorded, too, so chunks that fell away are listed with those rewritten. Nothing
  // else may turn up: unchanged pieces aren't sent again. Several writes run side by side, so the
  // paths are sorted first.
  expect(writes.sort()).toEqual([
    `co_${id}/chunks/customers_0`,
    `co_${id}/chunks/customers_1`,
    `co_${id}/chunks/customers_2`,
  ])
  expect(await load()).toEqual(store)
})

test('an account whose records are single documents gives all of them, and moves to lists, even if that breaks off', async () => {
  documents.set(`${HOME}/meta`, { v: 3, companies: [{ id: 'co', name: 'Amal' }], current: 'co' })
  documents.set(`${HOME}/co_co`, { settings: { name: 'Amal' } })
  // 2000 records are exactly two full pages, so the listing has to ask a third time and gets an
  // empty page before it knows the end.
  for (let i = 0; i < 2000; i++) documents.set(`${HOME}/co_co/customers/cu${i}`, party(`cu${i}`))
  const account = await open()
  const store = account.store as Store
  normalize(store)
  // The documents hold no accounts; the two come from `normalize`. Their absence is also what
  // makes the loader look for single documents.
  expect([store.cos.co?.customers.length, store.cos.co?.accounts.length]).toEqual([2000, 2])
  // The first write fails, so the accounts, which go last, are never reached. The next load
  // therefore still takes the single documents, whatever chunks were already written.
  errors = [{ message: 'no network' }]
  await expect(accountCopy(account).write(store)).rejects.toThrow()
  expect((await load()).cos.co?.customers).toHaveLength(2000)
  await accountCopy(await open()).write(store)
  // The old documents are deleted only after all lists are written, so a complete save leaves none
  // of them.
  expect([...documents.keys()].filter(path => path.includes('/customers/'))).toEqual([])
  expect((await load()).cos.co?.customers).toHaveLength(2000)
})

test('a busy account is tried again; any other failure stops the save, and the next one sends what is missing', async () => {
  const store = storeWith(emptyCo('Amal'))
  const { write } = accountCopy(await open())
  // The first piece gets through and the second meets a full storage, which isn't tried again.
  // `meta` belongs to the last pieces and stays unwritten.
  errors = [undefined, { code: 'quota_exceeded' }]
  await expect(write(store)).rejects.toThrow('Cloud storage is full')
  // Half a store isn't one.
  expect((await open()).store).toBeUndefined()
  errors = [{ message: 'no network' }]
  await expect(write(store)).rejects.toThrow('Could not save to cloud: no network')
  // Runs the waiting callbacks at once; otherwise each wait would take 0.9 to 1.8 seconds.
  // `afterEach` puts the real timer back.
  const wait = vi.spyOn(globalThis, 'setTimeout').mockImplementation(run => setImmediate(run) as never)
  errors = [{ code: 'unavailable' }, { code: 'resource_exhausted' }]
  await write(store)
  // One wait for each of the two busy answers, and none for the writes that succeed.
  expect(wait).toHaveBeenCalledTimes(2)
  expect(saveState).toEqual({ mode: 'ok', text: 'Saved to your account' })
  expect((await open()).store?.cos[store.meta.current]?.accounts).toHaveLength(2)
})

test('without an account, the user is told where his data is', async () => {
  const signedOut = { use: async () => undefined } as unknown as PageHost
  // The array is filled from left to right, so the text is read after `openAccount` has set it.
  expect([await openAccount(undefined), saveState.text]).toEqual([undefined, 'Saved in this browser only'])
  expect(await openAccount(signedOut)).toBeUndefined()
  expect(saveState.text).toContain('Sign in')
})

test('an account that a newer version saved is left to that one', async () => {
  // Opening fails before any company is read, so the caller gets no account that it could write
  // to.
  documents.set(`${HOME}/meta`, { v: 4, companies: [] })
  await expect(openAccount(host)).rejects.toThrow('newer version')
})
