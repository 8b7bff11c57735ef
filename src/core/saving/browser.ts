import type { Store } from '../store'
import { putStore, putStoreNow } from './background'
import { type Keeper, savedSteps } from './cycle'
import { idbGet } from './database'
import { keepUnreadable, readStore } from './loading'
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
    const parts = await storeParts(store)
    const t = Date.now()
    clearTimeout(second)
    if (putQuick(parts, t, QUICK)) {
      second = setTimeout(() => putStore(parts, t).catch(console.warn), 600)
      return
    }
    try {
      await putStore(parts, t)
    } catch (error) {
      if (putQuick(parts, t, MOST)) return
      throw new Error(
        `Your last changes could NOT be saved in this browser (${(error as Error).message || 'storage blocked'}). Download a backup now and use the desktop app or the web portal server.`,
      )
    }
    // Now it is old, and must not be taken for the newest when the database doesn't answer.
    dropQuick()
  },
  writeNow(store) {
    const parts = [...storeText(store)]
    if (putQuick(parts, Date.now(), MOST)) return true
    putStoreNow(parts, Date.now())
    return false
  },
  failure: 'NOT SAVED – browser storage is full or blocked',
  steps: savedSteps,
}

let second: ReturnType<typeof setTimeout> | undefined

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

interface Copy {
  /** Time in ms. */
  t: number
  txt: string
}

/** The newest store in this browser that can be read. */
export async function browserLoad(): Promise<Store | undefined> {
  const quick = { t: Number(read(TIME)), txt: read(KEY) ?? read(OLD_KEY) ?? '' }
  // Where something was saved before, a database that doesn't answer isn't an empty one.
  const indexed = await indexedCopy(read(TIME) !== null && !quick.txt)
  const copies = [indexed ?? { t: 0, txt: '' }, quick].filter(({ txt }) => txt).sort((a, b) => b.t - a.t)
  for (const { t, txt } of copies) {
    const store = readStore(txt)
    if (store) return store
    await keepUnreadable(txt, t)
  }
}

function read(key: string): string | null {
  try {
    return localStorage.getItem(key)
  } catch {
    return null
  }
}

async function indexedCopy(needed: boolean): Promise<Copy | undefined> {
  const late = new Promise<never>((_, fail) =>
    setTimeout(fail, needed ? 30_000 : 3000, new Error('The database of this browser doesn’t answer')),
  )
  try {
    return (await Promise.race([idbGet('st'), late])) as Copy | undefined
  } catch (error) {
    if (needed) throw error
    console.warn(error)
  }
}
