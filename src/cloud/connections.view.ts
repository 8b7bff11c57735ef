import { Refusal } from '../core/access/access'
import { keptHere } from '../core/ui/prefs'

/** Services outside, as this computer knows them: in no data file, no backup and no log. Each module adds its own. */
export interface ConnectionStore {}

type Name = keyof ConnectionStore

/** Fields that nobody else may read. */
const SECRET = ['key', 'token', 'secret']

const { read, set } = keptHere<Record<string, Record<string, string>>>('ql-conn')

/** Secrets that nothing here can protect. They are gone when the program closes. */
const unkept: Record<string, Record<string, string>> = {}

/** All connections, with their secrets still sealed. */
export const CONN = () => read() as Partial<ConnectionStore>

/** Whether a service can be used, kept or not. */
export const hasKey = (name: Name) => Boolean(read()[name]?.key || unkept[name]?.key)

/** A connection as its service needs it. */
export async function connection<N extends Name>(name: N): Promise<Partial<ConnectionStore[N]>> {
  const kept = read()[name]
  const open = unkept[name]
  const entry = { ...kept, ...open }
  for (const field of SECRET) {
    const sealed = kept?.[field]
    if (!sealed || open?.[field]) continue
    entry[field] =
      (await globalThis.desktop?.unseal(sealed).catch(({ message }) => {
        throw new Refusal(message)
      })) ?? ''
  }
  return entry as Partial<ConnectionStore[N]>
}

/** Replaces a connection. Answers whether this computer keeps its secrets when the program closes. */
export async function connSet<N extends Name>(name: N, given: ConnectionStore[N]): Promise<boolean> {
  const entry: Record<string, string> = { ...(given as object) }
  const open: Record<string, string> = {}
  for (const field of SECRET) {
    const secret = entry[field]
    if (!secret) continue
    const sealed = await globalThis.desktop?.seal(secret)
    if (sealed) entry[field] = sealed
    else {
      open[field] = secret
      delete entry[field]
    }
  }
  unkept[name] = open
  set(kept => {
    kept[name] = entry
  })
  return !Object.keys(open).length
}
