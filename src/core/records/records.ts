import type { Collections, Company } from '../company'
import type { Settings } from '../settings/settings'
import { commit } from '../store'
import { firstWhere, freeze, groupBy } from '../values/values'
import { follows } from './lists'

type Name = keyof Collections
type Row = { readonly id: string }

/** A record before and after a change: a new one was nothing, and one that goes is nothing afterwards. */
export type Step = readonly [before: Row | undefined, now: Row | undefined]

/** Look at all records that are about to be stored or removed. Where one throws, they stay as they are. */
export const stepGuards: ((company: Company, name: Name, steps: readonly Step[]) => void)[] = []

/** Stores one record or several: each takes the place of the one with its id, or goes to the end. */
export function put<N extends Name>(company: Company, name: N, given: Collections[N] | readonly Collections[N][]) {
  const records = [given].flat() as Row[]
  if (!records.length) return
  const old = company[name] as readonly Row[]
  const steps = records.map((record): Step => [byId(old, record.id), record])
  for (const guard of stepGuards) guard(company, name, steps)
  change(company, { [name]: placed(old, records) })
}

/** A list with other records: each takes the place of the one with its id, or goes to the end. */
export function placed<R extends Row>(old: readonly R[], records: readonly R[]): readonly R[] {
  const list = old.slice()
  const index = indexOf(old, idOf)
  const known = takeOver(old)
  if (records.length > MANY) known.by = new Map([[idOf, index]])
  const found: Row[] = []
  for (const record of records.map(freeze)) {
    const place = index.get(record.id)?.[0] ?? list.length + known.gone.length
    const at = positionOf(index, place)
    const before = list[at]
    reindex(known, place, before, record)
    list[at] = record
    found.push(record)
    if (before) found.push(before)
  }
  indexes.set(list, known)
  follows(old, list, found)
  return list
}

export function remove(company: Company, name: Name, given: string | readonly string[]) {
  const old = company[name] as readonly Row[]
  const index = indexOf(old, idOf)
  const places = [...new Set([given].flat())].flatMap(id => index.get(id) ?? [])
  if (!places.length) return
  const positions = new Set(places.map(place => positionOf(index, place)))
  const steps = [...positions].map((at): Step => [old[at], undefined])
  for (const guard of stepGuards) guard(company, name, steps)
  const list = old.filter((_, at) => !positions.has(at))
  follows(
    old,
    list,
    [...positions].map(at => old[at]),
  )
  const known = takeOver(old)
  if (known.gone.length + places.length < MANY) {
    for (const place of places) reindex(known, place, old[positionOf(index, place)])
    known.gone = [...known.gone, ...places].sort((a, b) => a - b)
    indexes.set(list, known)
  }
  change(company, { [name]: list })
}

/** Puts other lists in the place of a company's own, whatever days are locked. */
export const replaceLists = (company: Company, lists: { [N in Name]?: readonly Collections[N][] }) =>
  change(company, freeze(structuredClone(lists)))

export const choose = (company: Company, settings: Partial<Settings>) =>
  change(company, { settings: freeze({ ...company.settings, ...settings }) })

/**
 * Look at every change once it is whole, with the company as it was before. Where one throws, the change hasn't
 * happened. So nobody who changes something has to think of them.
 */
export const changeGuards: ((company: Company, before: Company) => void)[] = []

/** The companies that are being changed. */
const changing = new Set<Company>()

/** Makes a change of several steps whole: when one fails, the company is as before. The steps can't wait for anything. */
export function whole<Result>(company: Company, steps: () => Result): Result {
  const before = { ...company }
  const isPart = changing.has(company)
  changing.add(company)
  try {
    const result = steps()
    if (!isPart) for (const guard of changeGuards) guard(company, before)
    return result
  } catch (error) {
    change(company, before)
    throw error
  } finally {
    if (!isPart) changing.delete(company)
  }
}

/** Puts other parts in the place of a company's own: lists in another order, for one. Nobody changes them any more. */
export function change(company: Company, parts: Partial<Company>) {
  if (!changing.has(company)) return void whole(company, () => change(company, parts))
  const before = Object.fromEntries(Object.keys(parts).map(part => [part, company[part as keyof Company]]))
  Object.assign(company, parts)
  commit({ company, before })
}

/** The first record with an id. */
export function byId<R extends Row>(list: readonly R[], id: string | undefined): R | undefined {
  if (!id) return
  const index = indexOf(list, idOf)
  const place = index.get(id)?.[0]
  return place === undefined ? undefined : list[positionOf(index, place)]
}

/** The records with a value in a field, in their order. The text "5" isn't the number 5. */
export const allBy = <R extends Row>(list: readonly R[], field: keyof R & string, value: unknown): R[] =>
  rows(list, keysIn(field), value)

/** How many there are. */
export const countBy = <R extends Row>(list: readonly R[], field: keyof R & string, value: unknown) =>
  indexOf(list, keysIn(field)).get(value)?.length ?? 0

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
    index.parts ??= groupBy(list.flatMap(partsOf), keyOf)
    let parts = index.parts.get(key) as readonly Part[] | undefined
    if (!parts) {
      parts = rows(list, keysOf, key)
        .flatMap(partsOf)
        .filter(part => keyOf(part) === key)
      index.parts.set(key, parts)
    }
    return parts
  }
}

type KeysOf = (row: never) => readonly unknown[]
const idOf = ({ id }: Row) => [id]
const fields = new Map<string, KeysOf>()
function keysIn(field: string): KeysOf {
  const known = fields.get(field) ?? ((row: never) => [row[field]])
  fields.set(field, known)
  return known
}

/** The places of the rows with each key. */
type Index = Map<unknown, number[]> & { of: Indexes; parts?: Map<unknown, readonly unknown[]> }

/** What is known of a list. `put` and `remove` pass it on to the list that takes its place. */
interface Indexes {
  by: Map<KeysOf, Index>
  /** The places of rows that were removed, in order. Those behind them keep theirs. */
  gone: readonly number[]
}
const indexes = new WeakMap<readonly Row[], Indexes>()

/** After so many new or removed rows, indexes are made anew when somebody looks. */
const MANY = 500

/** Takes the indexes from a list. Should a change fail, nobody looks things up in half of it. */
function takeOver(list: readonly Row[]): Indexes {
  const known = indexes.get(list) as Indexes
  indexes.delete(list)
  return known
}

/** Where the row with a place stands in the list now. */
const positionOf = ({ of: { gone } }: Index, place: number) =>
  gone.length ? place - firstWhere(gone, other => other > place) : place

function rows<R extends Row>(list: readonly R[], keysOf: KeysOf, key: unknown): R[] {
  const index = indexOf(list, keysOf)
  return (index.get(key) ?? []).map(place => list[positionOf(index, place)] as R)
}

function indexOf(list: readonly Row[], keysOf: KeysOf): Index {
  const known = indexes.get(list) ?? { by: new Map(), gone: [] }
  const before = known.by.get(keysOf)
  if (before) return before
  const index: Index = Object.assign(new Map(), { of: known })
  let place = 0
  let passed = 0
  for (const row of list) {
    for (; known.gone[passed] === place; passed++) place++
    for (const key of keysOf(row as never)) join(index, key, place)
    place++
  }
  known.by.set(keysOf, index)
  indexes.set(list, known)
  return index
}

/** Follows a row that came, changed or went. */
function reindex({ by }: Indexes, place: number, before: Row | undefined, now?: Row) {
  for (const [keysOf, index] of by) {
    if (!before) {
      for (const key of keysOf(now as never)) {
        index.parts?.delete(key)
        join(index, key, place)
      }
      continue
    }
    const left = new Set(keysOf(before as never))
    const keys = new Set(now && keysOf(now as never))
    for (const key of [...left, ...keys]) index.parts?.delete(key)
    for (const key of keys) if (!left.delete(key)) join(index, key, place)
    for (const key of left) leave(index, key, place)
  }
}

function join(index: Index, key: unknown, place: number) {
  const places = index.get(key)
  const last = places?.at(-1) ?? -1
  if (!places) index.set(key, [place])
  else if (last < place) places.push(place)
  // A record may have a key more than once.
  else if (last > place)
    places.splice(
      firstWhere(places, other => other > place),
      0,
      place,
    )
}

function leave(index: Index, key: unknown, place: number) {
  const places = index.get(key) as number[]
  places.splice(places.indexOf(place), 1)
}
