import type { Company } from './company'

/** Everything the program keeps, as it is written to the data file. */
export interface Store {
  v: number
  meta: StoreMeta
  cos: Record<string, Company>
}

/** What belongs to no single company. */
export interface StoreMeta {
  /** In the order of the company box. */
  companies: { id: string; name: string }[]
  /** The open company. */
  current: string
  users: { id: string }[]
  audit: AuditEntry[]
  /** Whether users have to sign in. */
  login?: boolean
  v?: number
}

/** Who did what, and when. */
export interface AuditEntry {
  id: string
}

/** The data version: whatever was worked out before it changed isn't used again. */
export let JV_VER = 0

/** Every change of a company ends here by itself. */
export function commit() {
  JV_VER++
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
    if (!values.has(owner)) values.set(owner, compute(owner))
    return values.get(owner) as Value
  }
}

/** The same for values of single records, by id: only those that somebody asks for are worked out. */
export function derivedById<Owner extends object, Value>(compute: (owner: Owner, id: string) => Value) {
  const known = derived((_: Owner) => new Map<string, Value>())
  return (owner: Owner, id: string): Value => {
    const values = known(owner)
    if (!values.has(id)) values.set(id, compute(owner, id))
    return values.get(id) as Value
  }
}
