import { withoutSecrets } from '../access/secrets'
import type { Store, StoreMeta } from '../store'

declare module '../store' {
  interface StoreMeta {
    /** The user's key for the AI service. */
    readonly aiKey?: string
  }
}

/** What of `meta` belongs to the computer: two with one `devId` would write one chain of audit lines. */
const OWN = ['devId', 'aiKey'] satisfies (keyof StoreMeta)[]

/** A backup as it takes the place of the store on this computer, if there was one. */
export function restored(backup: Store, before?: Store): Store {
  const store = withoutSecrets(backup, '', true)
  return { ...store, meta: { ...store.meta, ...Object.fromEntries(OWN.map(key => [key, before?.meta[key]])) } }
}
