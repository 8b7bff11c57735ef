import { freshState } from '../sample/sample'
import type { Store } from '../store'
import { idbPut } from './database'
import { demandKnown, parseStore } from './version'

/** What follows when a store was loaded, in module order: documents that are due are made, for one. */
export const storeLoaded: (() => void)[] = []

/** The store in a text, if there is one that the program can work with. Fails where only a newer program can. */
export function readStore(text: string, parse?: (text: string) => unknown): Store | undefined {
  const store = parseStore(text, parse)
  const companies = Object.values(store?.cos ?? {})
  // Whoever asks decides what happens to other texts.
  if (Array.isArray(store?.meta?.companies) && companies.some(company => company instanceof Object)) return store
}

/** Somebody may be able to mend a text that can't be read, so the next save must not take its place. */
export const keepUnreadable = (txt: string, t = Date.now()) => idbPut(`unreadable-${t}`, { t, txt })

/** Brings a store of an older version a sample company. Answers whether it did. */
export function upgradeV3(store: Store): boolean {
  demandKnown(store)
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
