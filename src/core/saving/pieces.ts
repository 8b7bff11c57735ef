import type { IDBPDatabase } from 'idb'
import { close, database, open, pieces } from './database'
import { inSteps } from './steps'

// The database gets the store's text in pieces: after a change in a large company, a few of them are written within
// milliseconds. A piece has an entry of its own that never changes, so the text before stays whole until the new one is.

/** A copy of the store. */
export interface Copy {
  /** Time in ms. */
  t: number
  txt: string
}

/** The same in the database: the key of each piece, and what is too short to be one. */
interface Entry {
  t: number
  parts: (number | string)[]
}

/** Where tabs can't keep each other out, one would throw away pieces that another still counts on. */
const SHORT = navigator.locks ? 10_000 : Number.POSITIVE_INFINITY

/** Power cuts are an everyday matter: what counts as written has to be on the disk. */
const SAFE = { durability: 'strict' } as const

/**
 * Hands pieces over, and the entry that needs them, if they are the last. What the browser has got it writes, even if
 * the page is gone by then.
 */
function hand(database: IDBPDatabase, texts: readonly string[], last?: { parts: readonly string[]; t: number }) {
  const { store, done } = database.transaction('kv', 'readwrite', SAFE)
  const keys = new Map(texts.map(text => [text, Math.random()]))
  const steps: Promise<unknown>[] = [done, ...Array.from(keys, ([text, key]) => store.put(text, key))]
  if (last) {
    const parts = last.parts.map(part => keys.get(part) ?? pieces.get(part) ?? part)
    steps.push(store.put({ t: last.t, parts } satisfies Entry, 'st'))
    for (const [text, key] of pieces) {
      if (parts.includes(key)) continue
      pieces.delete(text)
      steps.push(store.delete(key))
    }
  }
  store.transaction.commit()
  return Promise.all(steps).then(() => {
    for (const [text, key] of keys) pieces.set(text, key)
  })
}

const isMissing = (part: string) => part.length > SHORT && !pieces.has(part)
const missing = (parts: readonly string[]) => [...new Set(parts.filter(isMissing))]

/** How many pieces are handed over without holding up the page. */
const MANY = 4

/** Whether the database took what it got last. */
let works = true

/** Writes the text of the store while the user goes on working. */
export async function putStore(parts: readonly string[], t: number) {
  // After an error, the connection may be good for nothing.
  if (!works) close()
  try {
    const database = await open()
    const texts: string[] = []
    for await (const part of inSteps(parts))
      if (isMissing(part) && texts.push(part) === MANY) await hand(database, texts.splice(0))
    await hand(database, missing(parts), { parts, t })
    works = true
  } catch (error) {
    works = false
    throw error
  }
}

/** The same at once, while the page closes. Answers whether the browser took it, as far as that can be told. */
export function putStoreNow(parts: readonly string[], t: number): boolean {
  if (!database) return false
  try {
    hand(database, missing(parts), { parts, t }).catch(console.warn)
    return works
  } catch (error) {
    console.warn(error)
    return false
  }
}

export async function getStore(): Promise<Copy | undefined> {
  const { store } = (await open()).transaction('kv', 'readwrite')
  const found: Copy | Entry | undefined = await store.get('st')
  // Earlier versions wrote the text whole.
  if (!found || 'txt' in found) return found
  const texts = await Promise.all(found.parts.map(part => (typeof part === 'number' ? store.get(part) : part)))
  if (texts.includes(undefined)) throw new Error('A part of it is missing')
  for (const [i, part] of found.parts.entries()) if (typeof part === 'number') pieces.set(texts[i], part)
  // What a save left behind that never came to its end.
  for (const key of await store.getAllKeys())
    if (typeof key === 'number' && !found.parts.includes(key)) await store.delete(key)
  return { t: found.t, txt: texts.join('') }
}
