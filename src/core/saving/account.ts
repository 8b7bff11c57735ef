import type { Company } from '../company'
import { TABLES } from '../kinds/collections'
import type { AccountDb, PageHost } from '../pagehost'
import { changeListeners, JV_VER, type Store, type StoreMeta } from '../store'
import type { Keeper } from './cycle'
import { setSync } from './state'
import { inSteps } from './steps'
import { cut } from './text'
import { demandKnown } from './version'

/** The user's account with the page that the program runs in. */
export interface Account {
  db: AccountDb
  /** The path of his documents. */
  home: string
  /** What it holds, piece by piece, so that only what changed is written. */
  saved: Map<string, string>
  /** The store that stood there, if any. */
  store?: Store
}

/** Opens the account, if there is one. The save state tells the user where his data is. */
export async function openAccount(host: PageHost | undefined): Promise<Account | undefined> {
  if (!host) {
    setSync('err', 'Saved in this browser only')
    return
  }
  const [db, user] = await Promise.all([host.use('db'), host.use('user')])
  const id = await user?.id()
  if (!db || !id) {
    setSync('err', 'Sign in to Claude to save to your account – saving in this browser')
    return
  }
  setSync('wait', 'Loading your data…')
  return cloudLoad(db, `data/users/${id}`)
}

/** Part of a list, as a document. */
interface StoreChunk {
  t: string
  n: number
  rows: object[]
}

async function cloudLoad(db: AccountDb, home: string): Promise<Account> {
  const saved = new Map<string, string>()
  const found = await db.get(`${home}/meta`)
  if (!found.exists) return { db, home, saved }
  demandKnown({ meta: found.data })
  saved.set('meta', JSON.stringify(found.data))
  const meta = structuredClone(found.data) as StoreMeta
  const companies = await Promise.all(
    meta.companies.map(async ({ id, name }): Promise<[string, Company]> => {
      const path = `${home}/co_${id}`
      const [own, chunks] = await Promise.all([db.get(path), listAll(db, `${path}/chunks`)])
      if (own.exists) saved.set(`co|${id}`, JSON.stringify(own.data))
      const lists = await joined(id, chunks as { data: StoreChunk }[], saved)
      if (!lists[FIRM]) Object.assign(lists, await olderLists(db, path, id, saved))
      return [id, { settings: { name }, ...structuredClone(own.data as object), ...lists } as Company]
    }),
  )
  return { db, home, saved, store: { v: meta.v ?? 2, meta, cos: Object.fromEntries(companies) } }
}

async function joined(company: string, chunks: { data: StoreChunk }[], saved: Account['saved']) {
  const lists: Record<string, object[]> = {}
  for await (const { data } of inSteps(chunks.sort((a, b) => a.data.n - b.data.n))) {
    const { t, n, rows } = data
    // What a newer version of the program keeps there is left alone.
    if (!TABLES.includes(t as never)) continue
    saved.set(`k|${company}|${t}_${n}`, JSON.stringify(rows).slice(1, -1))
    lists[t] = [...(lists[t] ?? []), ...structuredClone(rows)]
  }
  return lists
}

/** Every record used to be a document of its own. These are deleted once the lists are written. */
async function olderLists(db: AccountDb, path: string, company: string, saved: Account['saved']) {
  const lists = TABLES.map(async name => {
    const records = await listAll(db, `${path}/${name}`)
    for (const { id } of records) saved.set(`r|${company}|${name}|${id}`, '')
    return [name, records.map(({ data }) => structuredClone(data))] as const
  })
  return Object.fromEntries((await Promise.all(lists)).filter(([, records]) => records.length))
}

/** Every company has accounts. They are written last, so where they are, all of its other lists are, too. */
const FIRM = 'accounts'
const isLast = (key: string) => key === 'meta' || key.includes(`|${FIRM}_`)

const PAGE = 1000

/** All documents below a path: they come in pages. */
async function listAll(db: AccountDb, path: string) {
  const found: { id: string; data: unknown }[] = []
  for (;;) {
    const page = await db.list(path, PAGE, found.at(-1)?.id)
    found.push(...page)
    if (page.length < PAGE) return found
  }
}

type Piece = [key: string, text?: string]

/** The pieces of a store under their keys: `meta`, the settings of each company and its lists. */
export function* flatten({ meta, cos }: Store): Generator<Piece> {
  // What tells this computer from others stays on it.
  yield ['meta', JSON.stringify({ ...meta, devId: undefined })]
  for (const [id, company] of Object.entries(cos)) {
    const { settings, unreadable } = company
    yield [`co|${id}`, JSON.stringify({ settings, unreadable })]
    for (const name of TABLES) {
      let n = 0
      for (const rows of cut(company[name])) yield [`k|${id}|${name}_${n++}`, rows]
    }
  }
}

/** The document of a piece. */
function documentOf(key: string, text: string): unknown {
  const [, t, n] = /^k\|.*\|(.*)_(\d+)$/.exec(key) ?? []
  return t ? { t, n: Number(n), rows: JSON.parse(`[${text}]`) } : JSON.parse(text)
}

function pathOf(home: string, key: string): string {
  const [kind, company, name, ...id] = key.split('|')
  if (kind === 'meta') return `${home}/meta`
  const path = `${home}/co_${company}`
  if (kind === 'co') return path
  return kind === 'k' ? `${path}/chunks/${name}` : `${path}/${name}/${id.join('|')}`
}

/** Keeps the account like the store. */
export const accountCopy = ({ db, home, saved }: Account): Keeper => ({
  wait: 500,
  async write(store) {
    const version = JV_VER
    setSync('wait', 'Saving…')
    const changed: Piece[] = []
    const gone = new Set(saved.keys())
    for await (const [key, text] of inSteps(flatten(store))) {
      gone.delete(key)
      if (saved.get(key) !== text) changed.push([key, text])
    }
    const put = async ([key, text]: Piece) => {
      const path = pathOf(home, key)
      await (text === undefined ? db.delete(path) : db.set(path, documentOf(key, text)))
      if (text === undefined) saved.delete(key)
      else saved.set(key, text)
    }
    // Each step stands on the one before, wherever the page or the network breaks off.
    await four(
      changed.filter(([key]) => !isLast(key)),
      put,
    )
    await four(
      changed.filter(([key]) => isLast(key)),
      put,
    )
    await four(
      [...gone].map((key): Piece => [key]),
      put,
    )
    setSync('ok', 'Saved to your account')
    if (version === JV_VER) markUnsent(false)
  },
  writeNow: () => true,
  failure: 'Some changes not saved to your account',
})

/** Does the work on all pieces, four at a time, until one fails. */
async function four(pieces: Piece[], work: (piece: Piece) => Promise<void>) {
  const rest = pieces.values()
  let failure: unknown
  async function worker() {
    for (const piece of rest) {
      if (failure) return
      await patiently(() => work(piece)).catch(error => {
        failure = error
      })
    }
  }
  await Promise.all([worker(), worker(), worker(), worker()])
  if (failure) throw failure
}

/** Tries again while the account is busy. */
async function patiently(work: () => Promise<void>) {
  for (;;) {
    try {
      return await work()
    } catch (error) {
      const { code, message } = error as { code?: string; message?: string }
      if (code === 'quota_exceeded') throw new Error('Cloud storage is full. Delete old documents or large photos.')
      if (code !== 'unavailable' && code !== 'resource_exhausted')
        throw new Error(`Could not save to cloud: ${message || 'error'}`)
    }
    await new Promise(goOn => setTimeout(goOn, 900 + Math.random() * 900))
  }
}

const UNSENT = 'quarlo-erp-unsent'
let unsent: boolean | undefined

/** Whether this browser's copy has changes that the account lacks. It is remembered beside the copy. */
export function isUnsent(): boolean {
  try {
    unsent ??= localStorage.getItem(UNSENT) !== null
  } catch {
    // Nothing is kept here, so nothing was left over.
  }
  return unsent === true
}

/** Counts every change from now on. */
export const watchUnsent = () => changeListeners.push(() => markUnsent(true))

function markUnsent(now: boolean) {
  if (now === unsent) return
  unsent = now
  try {
    if (now) localStorage.setItem(UNSENT, '1')
    else localStorage.removeItem(UNSENT)
  } catch {
    // Then there is no copy either that somebody could find later.
  }
}
