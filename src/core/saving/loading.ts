import { freshState } from '../sample/sample'
import type { Store } from '../store'
import { idbPut } from './database'

/** What follows when a store was loaded, in module order: documents that are due are made, for one. */
export const storeLoaded: (() => void)[] = []

/** The store in a text, if there is one that the program can work with. */
export function readStore(text: string): Store | undefined {
  try {
    const store = JSON.parse(text)
    const companies = Object.values(store?.cos ?? {})
    if (Array.isArray(store?.meta?.companies) && companies.some(company => company instanceof Object)) return store
  } catch {
    // Whoever asks decides what happens to the text.
  }
}

/** Somebody may be able to mend a text that can't be read, so the next save must not take its place. */
export const keepUnreadable = (txt: string, t = Date.now()) => idbPut(`unreadable-${t}`, { t, txt })

/** Brings a store of an older version a sample company. Answers whether it did. */
export function upgradeV3(store: Store): boolean {
  const { meta, cos } = store
  const old = (meta.v ?? store.v ?? 1) < 3
  store.meta = { ...meta, v: 3 }
  if (!old) return false
  const sample = freshState()
  store.v = 3
  store.meta = { ...store.meta, companies: [...sample.meta.companies, ...meta.companies], current: sample.meta.current }
  store.cos = { ...sample.cos, ...cos }
  return true
}
