import type { User } from './access/users'
import type { AuditEntry } from './audit'
import type { Company } from './company'
import { runEach } from './lists'
import { freeze, gid } from './values'

/** Everything the program keeps, as it is written to the data file. */
export interface Store {
  v: number
  meta: StoreMeta
  cos: Record<string, Company>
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
export const META_LOCAL: (keyof StoreMeta)[] = ['users', 'companies', 'current', 'login', 'audit']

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

export function openStore(store: Store) {
  ST = { ...store, meta: freeze(store.meta) }
  commit({ before: {} })
}

export function chooseMeta(parts: Partial<StoreMeta>) {
  const before = ST.meta
  ST.meta = freeze({ ...before, ...parts })
  commit({ before })
}

/** Works a value out once for each owner and data version. Not for drafts: they change unnoticed. */
export function derived<Owner extends object, Value>(compute: (owner: Owner) => Value) {
  let values = new WeakMap<Owner, Value>()
  let version = JV_VER
  return (owner: Owner): Value => {
    if (version !== JV_VER) {
      values = new WeakMap()
      version = JV_VER
    }
    const known = values.get(owner)
    if (known !== undefined) return known
    const value = compute(owner)
    values.set(owner, value)
    return value
  }
}

interface Kept<Value> {
  version: number
  choices: readonly unknown[]
  sources: readonly unknown[]
  value: Value
}

const same = (a: readonly unknown[], b: readonly unknown[]) =>
  a.length === b.length && a.every((value, i) => value === b[i])

const lastChoices = new WeakMap<Company, readonly unknown[]>()

/** All that a company has chosen, apart from how far its numbers have come. The same list until a choice changes. */
const choices = derived((company: Company) => {
  const before = lastChoices.get(company)
  const now = Object.values({ ...company.settings, numbering: undefined })
  if (before && same(before, now)) return before
  lastChoices.set(company, now)
  return now
})

/**
 * Works a value out for each id and keeps it until one of its sources is another: the records that it follows from.
 * So a change costs little, however much a company holds. A source that isn't named makes figures go stale.
 */
export function derivedFrom<Value>(
  sources: (company: Company, id: string) => readonly unknown[],
  compute: (company: Company, id: string) => Value,
) {
  const known = new WeakMap<Company, Map<string, Kept<Value>>>()
  return (company: Company, id: string): Value => {
    const values = known.get(company) ?? new Map<string, Kept<Value>>()
    if (!values.size) known.set(company, values)
    const before = values.get(id)
    if (before?.version === JV_VER) return before.value
    const now = sources(company, id)
    if (before && before.choices === choices(company) && same(before.sources, now)) {
      before.version = JV_VER
      return before.value
    }
    const value = compute(company, id)
    values.set(id, { version: JV_VER, choices: choices(company), sources: now, value })
    return value
  }
}
