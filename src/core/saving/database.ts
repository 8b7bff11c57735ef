import { type IDBPDatabase, openDB } from 'idb'

/** The browser's database. It stays open: a page that closes has no time to open it. */
export let database: IDBPDatabase | undefined

/** Long texts that it holds for certain, and their keys. */
export const pieces = new Map<string, number>()

export async function open(): Promise<IDBPDatabase> {
  if (database) return database
  const opened = await openDB('quarlo-erp', 1, {
    upgrade(fresh) {
      fresh.createObjectStore('kv')
    },
    blocking: close,
    terminated: close,
  })
  // Somebody may have had the browser delete what it keeps for this page.
  const keys = new Set(await opened.getAllKeys('kv'))
  for (const [text, key] of pieces) if (!keys.has(key)) pieces.delete(text)
  database = opened
  return opened
}

export function close() {
  database?.close()
  database = undefined
}

export const idbPut = async (key: string, value: unknown) => (await open()).put('kv', value, key)

export const idbGet = async (key: string): Promise<unknown> => (await open()).get('kv', key)
