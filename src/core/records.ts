import type { Collections, Company } from './company'
import type { Settings } from './settings'
import { commit } from './store'
import { freeze } from './values'

type Name = keyof Collections
type Row = { readonly id: string }

/** Stores records, up to 100,000 at a time: each takes the place of the one with its id, or goes to the end. */
export function put<N extends Name>(company: Company, name: N, ...records: Collections[N][]) {
  const old = company[name] as readonly Row[]
  const list = old.slice()
  const places = indexOf(old, idOf)
  const known = indexes.get(old) as Indexes
  // The new list takes them over. Should a record be unfit, nobody looks things up in half of a change.
  indexes.delete(old)
  for (const record of records.map(freeze) as Row[]) {
    const at = places.get(record.id)?.[0] ?? list.length
    for (const [keysOf, index] of known) {
      const left = new Set(list[at] && keysOf(list[at] as never))
      const keys = new Set(keysOf(record as never))
      for (const key of [...left, ...keys]) index.parts?.delete(key)
      for (const key of keys) if (!left.delete(key)) join(index, key, at)
      for (const key of left) leave(index, key, at)
    }
    list[at] = record
  }
  indexes.set(list, known)
  change(company, { [name]: list })
}

export function remove(company: Company, name: Name, ...ids: string[]) {
  const gone = new Set(ids)
  change(company, { [name]: (company[name] as readonly Row[]).filter(({ id }) => !gone.has(id)) })
}

export const choose = (company: Company, settings: Partial<Settings>) =>
  change(company, { settings: freeze({ ...company.settings, ...settings }) })

/** Makes a change of several steps whole: when one fails, the company is as before. The steps can't wait for anything. */
export function whole<Result>(company: Company, steps: () => Result): Result {
  const before = { ...company }
  try {
    return steps()
  } catch (error) {
    change(company, before)
    throw error
  }
}

function change(company: Company, parts: Partial<Company>) {
  const before = Object.fromEntries(Object.keys(parts).map(part => [part, company[part as keyof Company]]))
  Object.assign(company, parts)
  commit({ company, before })
}

/** The first record with an id. */
export function byId<R extends Row>(list: readonly R[], id: string | undefined): R | undefined {
  const at = id && indexOf(list, idOf).get(id)?.[0]
  return typeof at === 'number' ? list[at] : undefined
}

/** The records with a value in a field, in their order. The text "5" isn't the number 5. */
export function allBy<R extends Row>(list: readonly R[], field: keyof R & string, value: unknown): R[] {
  const keysOf = fields.get(field) ?? ((row: never) => [row[field]])
  fields.set(field, keysOf)
  return rows(list, keysOf, value)
}

/** Like `allBy`, for keys that have to be worked out: the items on a document's lines. */
export const grouped =
  <R extends Row>(keysOf: (record: R) => readonly unknown[]) =>
  (list: readonly R[], key: unknown): R[] =>
    rows(list, keysOf, key)

/**
 * Parts of records by key: the lines of documents by item. The same list comes back until a record with such a part is
 * another.
 */
export function parted<R extends Row, Part>(partsOf: (record: R) => readonly Part[], keyOf: (part: Part) => unknown) {
  const keysOf = (row: R) => partsOf(row).map(keyOf)
  return (list: readonly R[], key: unknown): readonly Part[] => {
    const index = indexOf(list, keysOf)
    // All keys at once: records lie side by side in memory, but those with one key far apart.
    index.parts ??= byKey(list, partsOf, keyOf)
    let parts = index.parts.get(key) as readonly Part[] | undefined
    if (!parts) {
      parts = byKey(rows(list, keysOf, key), partsOf, keyOf).get(key) ?? []
      index.parts.set(key, parts)
    }
    return parts
  }
}

function byKey<R, Part>(
  records: Iterable<R>,
  partsOf: (record: R) => readonly Part[],
  keyOf: (part: Part) => unknown,
): Map<unknown, readonly Part[]> {
  const parts = new Map<unknown, Part[]>()
  for (const record of records)
    for (const part of partsOf(record)) {
      const known = parts.get(keyOf(part))
      if (known) known.push(part)
      else parts.set(keyOf(part), [part])
    }
  return parts
}

type KeysOf = (row: never) => readonly unknown[]
const idOf = ({ id }: Row) => [id]
const fields = new Map<string, KeysOf>()

/** Where the rows with each key stand. `put` takes over what is known of the old list. */
type Index = Map<unknown, number[]> & { parts?: Map<unknown, readonly unknown[]> }
type Indexes = Map<KeysOf, Index>
const indexes = new WeakMap<readonly Row[], Indexes>()

const rows = <R extends Row>(list: readonly R[], keysOf: KeysOf, key: unknown) =>
  (indexOf(list, keysOf).get(key) ?? []).map(at => list[at] as R)

function indexOf(list: readonly Row[], keysOf: KeysOf): Index {
  const known: Indexes = indexes.get(list) ?? new Map()
  const index: Index = known.get(keysOf) ?? new Map()
  if (known.has(keysOf)) return index
  for (const [at, row] of list.entries()) for (const key of keysOf(row as never)) join(index, key, at)
  indexes.set(list, known.set(keysOf, index))
  return index
}

function join(index: Index, key: unknown, at: number) {
  const places = index.get(key)
  const last = places?.at(-1) ?? -1
  if (!places) index.set(key, [at])
  else if (last < at) places.push(at)
  // A record may have a key more than once.
  else if (last > at)
    places.splice(
      places.findIndex(other => other > at),
      0,
      at,
    )
}

function leave(index: Index, key: unknown, at: number) {
  const places = index.get(key) as number[]
  places.splice(places.indexOf(at), 1)
}
