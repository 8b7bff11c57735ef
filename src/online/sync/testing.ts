import { signInAs } from '../../core/access/access'
import { normalize } from '../../core/normalize'
import { storeText } from '../../core/saving/text'
import { openStore, ST, type Store } from '../../core/store'
import { CS, cloudRPC, setCloud, setTok } from '../link/link'
import type { startServer } from '../server/testing'
import { cloudSync } from './run'

type Server = Awaited<ReturnType<typeof startServer>>

/** What happens to calls on their way. */
export interface Network {
  /** Runs while a call is under way: its user doesn't wait for it. */
  during?: () => void
  /** Whether the next call is lost, or only its answer. */
  next?: () => 'call' | 'answer' | undefined
}

/** Stands for a browser's storage, and for the way to the server. */
export function connectTo(server: Server): Network {
  const network: Network = {}
  const kept = new Map<string, string>()
  const storage = {
    getItem: (key: string) => kept.get(key) ?? null,
    setItem: (key: string, text: string) => void kept.set(key, text),
    removeItem: (key: string) => void kept.delete(key),
  }
  Object.assign(globalThis, {
    localStorage: storage,
    fetch: async (url: string, { body }: { body: string }) => {
      const lost = network.next?.()
      if (lost === 'call') throw new TypeError('fetch failed')
      const answering = server.rpc(url.split('/').at(-1) ?? '', JSON.parse(body))
      network.during?.()
      const { status, body: text } = await answering
      if (lost) throw new TypeError('fetch failed')
      return { status, headers: new Headers(), text: async () => text }
    },
  })
  return network
}

export const URL = 'https://firm.test'
const SECRET = 'a long secret of the firm'

export const ADMIN = { id: 'u1', name: 'Amina', role: 'Admin', pw: '' }

/** A computer that works with the company server. Only one is awake at a time. */
export interface Device {
  store: Store
  token: string
  view: string
  cid: string
}

/** Founds the firm on the server, with what a store holds. */
export async function foundBy(store: Store, cid: string): Promise<Device> {
  const link = { url: URL, key: 'anon', cid }
  const { token } = await cloudRPC<{ token: string }>(link, 'ql_setup', {
    p_company: cid,
    p_secret: SECRET,
    p_name: 'Firm',
    p_uid: ADMIN.id,
    p_admin: ADMIN.name,
    p_pw: 'correct horse',
  })
  return { store: { ...store, meta: { ...store.meta, users: [ADMIN], login: true } }, token, view: '', cid }
}

/** Another computer of the same user, on which there is nothing yet. */
export const another = ({ token, view, cid }: Device): Device => ({
  store: { v: 3, meta: { companies: [], users: [ADMIN], login: true, current: '', audit: [] }, cos: {} },
  token,
  view,
  cid,
})

/** Works on a computer. */
export async function at<Result>(device: Device, work: () => Result | Promise<Result>): Promise<Result> {
  setCloud({ url: URL, key: 'anon', cid: device.cid, on: true })
  setTok(device.token, device.view)
  openStore(device.store)
  signInAs(ADMIN.id)
  try {
    return await work()
  } finally {
    device.store = ST
  }
}

/** Ends the program there and starts it again. */
export function restart(device: Device) {
  const store: Store = JSON.parse([...storeText(device.store)].join(''))
  normalize(store)
  device.store = store
}

/** Syncs a computer. Fails as the server did, unless the network was in the way. */
export const synced = (device: Device) =>
  at(device, async () => {
    const isDone = await cloudSync()
    if (!isDone && !(CS.lastErr as { net?: boolean } | null)?.net) throw CS.lastErr ?? new Error('No sync began')
    return isDone
  })
