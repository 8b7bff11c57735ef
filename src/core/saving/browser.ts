import { deleteDB } from 'idb'
import type { Store } from '../store'
import { type Keeper, savedSteps } from './cycle'
import { close } from './database'
import { keepUnreadable, readStore } from './loading'
import { type Copy, getStore, putStore, putStoreNow } from './pieces'
import { storeParts, storeText } from './text'

/** The store in the quick storage, which holds little. */
const KEY = 'quarlo-erp'
/** When that was written; "0" means that the newest copy is in the database. */
const TIME = 'quarlo-erp-t'
/** Where the program kept it under its earlier name. */
const OLD_KEY = 'velmora-billing'

/** How many characters the quick storage takes, and how many without holding up the page. */
const MOST = 4_000_000
const QUICK = 500_000

/** The copy that this browser keeps. */
export const browserCopy: Keeper = {
  wait: 50,
  async write(store) {
    const t = later()
    const parts = await storeParts(store)
    const quick = putQuick(parts, t, QUICK)
    try {
      await inTime(putStore(parts, t), PATIENCE)
    } catch (error) {
      if (quick || putQuick(parts, t, MOST)) return console.warn(error)
      throw new Error(
        `Your last changes could NOT be saved in this browser (${(error as Error).message || 'storage blocked'}). Download a backup now and use the desktop app or the web portal server.`,
      )
    }
    // Now it is old, and must not be taken for the newest when the database doesn't answer.
    if (!quick) dropQuick()
  },
  writeNow(store) {
    const t = later()
    const parts = [...storeText(store)]
    const quick = putQuick(parts, t, MOST)
    return putStoreNow(parts, t) || quick
  },
  failure: 'NOT SAVED – browser storage is full or blocked',
  steps: savedSteps,
}

/** The time of the newest copy. */
let newest = 0

/** The time now, but always later than the one before: somebody may set the clock back. */
function later(): number {
  newest = Math.max(Date.now(), newest + 1)
  return newest
}

/** How long the database may take, in ms. */
const PATIENCE = 30_000
const LATE = new Error('The database of this browser doesn’t answer')

const inTime = <Answer>(work: Promise<Answer>, ms: number) =>
  Promise.race([work, new Promise<never>((_, fail) => setTimeout(fail, ms, LATE))])

function putQuick(parts: readonly string[], t: number, most: number): boolean {
  if (parts.reduce((length, part) => length + part.length, 0) >= most) return false
  try {
    localStorage.setItem(KEY, parts.join(''))
    localStorage.setItem(TIME, String(t))
    return true
  } catch {
    return false
  }
}

function dropQuick() {
  try {
    localStorage.removeItem(KEY)
    localStorage.setItem(TIME, '0')
  } catch {
    // Where nothing can be written, there is no old copy.
  }
}

/** The newest store in this browser that can be read. */
export async function browserLoad(): Promise<Store | undefined> {
  const time = read(TIME)
  const quick = { t: Number(time), txt: read(KEY) ?? (time === null ? read(OLD_KEY) : '') ?? '' }
  const indexed = await indexedCopy(quick.txt, time !== null)
  const copies = [indexed ?? { t: 0, txt: '' }, quick].filter(({ txt }) => txt).sort((a, b) => b.t - a.t)
  newest = copies[0]?.t ?? 0
  for (const { t, txt } of copies) {
    const store = readStore(txt)
    if (store) return store
    await keepUnreadable(txt, t)
  }
}

/** Deletes all that the program keeps in this browser, as far as that is possible. */
export async function forgetAll() {
  try {
    for (const key of Object.keys(localStorage)) if (/^(quarlo|ql-|velmora)/.test(key)) localStorage.removeItem(key)
  } catch (error) {
    console.warn(error)
  }
  close()
  // What another tab holds open goes as soon as that closes.
  await new Promise<unknown>(done => deleteDB('quarlo-erp', { blocked: done }).then(done, done))
}

function read(key: string): string | null {
  try {
    return localStorage.getItem(key)
  } catch {
    return null
  }
}

async function indexedCopy(quick: string, known: boolean): Promise<Copy | undefined> {
  try {
    return await inTime(getStore(), quick ? 3000 : PATIENCE)
  } catch (error) {
    // Where something may be, a database that doesn't answer isn't an empty one.
    if (!quick && (known || error === LATE)) throw error
    console.warn(error)
  }
}
