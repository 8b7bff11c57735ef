import { openDB } from 'idb'

const open = () =>
  openDB('quarlo-erp', 1, {
    upgrade(database) {
      database.createObjectStore('kv')
    },
  })

/** Writes one entry of the browser's database. */
export async function idbPut(key: string, value: unknown) {
  const database = await open()
  try {
    await database.put('kv', value, key)
  } finally {
    database.close()
  }
}

export async function idbGet(key: string): Promise<unknown> {
  const database = await open()
  try {
    return await database.get('kv', key)
  } finally {
    database.close()
  }
}
