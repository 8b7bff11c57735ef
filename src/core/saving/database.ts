import { type IDBPDatabase, openDB } from 'idb'

/** The browser's database. It stays open: a page that closes has no time to open it. */
export let database: IDBPDatabase | undefined

/** Long texts that it holds for certain, and their keys. */
export const pieces = new Map<string, number>()

export async function open(): Promise<IDBPDatabase> {
  database ??= await openDB('quarlo-erp', 1, {
    upgrade(database) {
      database.createObjectStore('kv')
    },
    blocking: emptied,
    terminated: emptied,
  })
  return database
}

/** After an error the connection may be good for nothing: whoever comes next opens another. */
export function close() {
  database?.close()
  database = undefined
}

/** Somebody has the browser delete what it keeps for this page. */
function emptied() {
  close()
  pieces.clear()
}

export const idbPut = async (key: string, value: unknown) => (await open()).put('kv', value, key)

export const idbGet = async (key: string): Promise<unknown> => (await open()).get('kv', key)
