import { withoutSecrets } from '../access/secrets'
import { META_LOCAL, type Store, type StoreMeta } from '../store'

declare module '../store' {
  interface StoreMeta {
    /** The user's key for the AI service. */
    readonly aiKey?: string
  }
}
META_LOCAL.push('aiKey')

/**
 * What of `meta` belongs to the computer: two with one `devId` would write one chain of audit lines, and whoever restores
 * an old backup isn't asked whether the date is right.
 */
const OWN = ['devId', 'aiKey', 'changedAt'] satisfies (keyof StoreMeta)[]

/** For whoever restores one where others may work with the same data. */
export const FOR_ALL = 'Others may use this data folder, too: everybody’s work is replaced, not only yours.'

/** A backup as it takes the place of the store on this computer, if there was one. */
export function restored(backup: Store, before?: Store): Store {
  const store = withoutSecrets(backup, '', true)
  return { ...store, meta: { ...store.meta, ...Object.fromEntries(OWN.map(key => [key, before?.meta[key]])) } }
}
