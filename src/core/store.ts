import type { User } from './access/users'
import type { AuditEntry } from './audit'
import type { Company } from './company'
import { runEach } from './records/lists'
import { freeze, gid } from './values/values'

/** Everything the program keeps, as it is written to the data file. */
export interface Store {
  v: number
  meta: StoreMeta
  cos: Record<string, Company>
  sync?: SyncState
}

/** What this computer and the company server know of each other. */
export interface SyncState {
  /** By collection. They are as long as the lists of the companies. */
  readonly lists: Readonly<Record<string, readonly { readonly id: string }[]>>
}

/** What belongs to no single company. Each module adds its own. */
export interface StoreMeta {
  /** In the order of the company box. */
  readonly companies: readonly { readonly id: string; readonly name: string }[]
  /** The open company. */
  readonly current: string
  readonly users: readonly Readonly<User>[]
  readonly audit: readonly AuditEntry[]
  /** Whether users have to sign in. */
  readonly login?: boolean
  readonly v?: number
}

/** What of `meta` never leaves this computer. */
export const META_LOCAL: (keyof StoreMeta)[] = ['v', 'users', 'companies', 'current', 'login', 'audit']

/** A store that holds one company, and opens it. */
export function storeWith(company: Company): Store {
  const id = `co${gid()}`
  return {
    v: 3,
    meta: { companies: [{ id, name: company.settings.name }], current: id, users: [], audit: [] },
    cos: { [id]: company },
  }
}

/** The data version: whatever was worked out before it changed isn't used again. */
export let JV_VER = 0

/** Parts of a company, or of `meta`, as they were before a change. */
export interface Change {
  company?: Company
  before: object
}

/** Hear of every change, right after it: saving and sync, for two. */
export const changeListeners: ((change: Change) => void)[] = []

/** Every change ends here by itself. */
export function commit(change: Change) {
  JV_VER++
  runEach(changeListeners, change)
}

/** The store that the program works with. */
export let ST: Store

/** Whether a company stands in the store. Until then, it is being made or loaded. */
export const inStore = (company: Company) => Object.values(ST?.cos ?? {}).includes(company)

export function openStore(store: Store) {
  ST = { ...store, meta: freeze(store.meta) }
  commit({ before: {} })
}

export function chooseMeta(parts: Partial<StoreMeta>) {
  const before = ST.meta
  ST.meta = freeze({ ...before, ...parts })
  commit({ before })
}
