import { closedBy } from '../../books/closing/closing'
import { type Company, emptyCo } from '../../core/company'
import { kindOf, type Name, TABLES } from '../../core/kinds/collections'
import { completeRecord, completeSettings } from '../../core/normalize'
import { byId, change, choose, placed, put, remove, whole } from '../../core/records/records'
import { quietly } from '../../core/saving/cycle'
import type { Settings } from '../../core/settings/settings'
import { chooseMeta, META_LOCAL, ST } from '../../core/store'
import { freeze, groupBy } from '../../core/values/values'
import { COMPANIES, collectionOf, holdsValues, noteAll, placeOf, type Synced, syncedIn, valueHere } from './state'

/** A record as it is to be here; without a value, there is to be none. */
export interface NewValue {
  readonly c: string
  readonly id: string
  readonly v?: unknown
}

type Row = { readonly id: string }
/** Lists of a company, also those that only a newer version of the program knows. */
type Shelf = Readonly<Record<string, readonly Row[] | undefined>>

/** Puts records into the store that came from elsewhere, whatever this computer thinks of them. */
export const applyBatch = (rows: readonly NewValue[]) => quietly(() => storeValues(rows))

/** The same for what a user wants: closed months and locked days may refuse it. */
export function storeValues(rows: readonly NewValue[]) {
  for (const [company, own] of groupBy(rows, ({ c }) => placeOf(c).company)) {
    if (company === undefined) {
      applyShared(own)
      continue
    }
    applyTo(ST.cos[company] ?? begin(company), own)
  }
  const { companies, current } = ST.meta
  for (const { id, name } of companies) if (!ST.cos[id]) begin(id, name)
  if (!byId(companies, current) && companies[0]) chooseMeta({ current: companies[0].id })
}

/** Makes a company of which the rest is still to come. */
function begin(id: string, name = ''): Company {
  const company = emptyCo(name)
  ST.cos[id] = company
  noteAll(id, { ver: 0 })
  return company
}

/** Removes what such companies began with, and their firm hasn't got. */
export function dropFirst() {
  const lists = TABLES.filter(name => kindOf(name).first)
  const places = ST.meta.companies.flatMap(({ id }) => lists.map(name => collectionOf(id, name)))
  const left = (c: string) =>
    syncedIn(c).flatMap(({ id, ver, change }) => (ver === 0 && !change && valueHere(c, id) ? { c, id } : []))
  applyBatch(places.flatMap(left))
}

function applyShared(rows: readonly NewValue[]) {
  const [entries, values] = [rows.filter(({ c }) => c === COMPANIES), rows.filter(({ c }) => holdsValues(c))]
  const chosen = values.filter(({ id }) => !META_LOCAL.includes(id as never)).map(({ id, v }) => [id, v])
  if (chosen.length) chooseMeta(Object.fromEntries(chosen))
  if (!entries.length) return
  const gone = new Set(entries.flatMap(({ id, v }) => (v ? [] : id)))
  const companies = placed(
    ST.meta.companies,
    entries.flatMap(({ v }) => (v ? (v as { id: string; name: string }) : [])),
  )
  chooseMeta({ companies: companies.filter(({ id }) => !gone.has(id)) })
}

const applyTo = (company: Company, rows: readonly NewValue[]) =>
  whole(company, () => {
    for (const [c, own] of groupBy(rows, ({ c }) => c)) {
      const { name } = placeOf(c)
      if (name === 'settings') applySettings(company, own)
      else if (TABLES.includes(name as Name)) applyList(company, name as Name, own)
      else applyUnknown(company, name, own)
    }
    if (company.closeLog.length && rows.some(({ id, c }) => id === 'closedTo' || c.endsWith(':closeLog')))
      choose(company, { closedTo: closedBy(company.closeLog) })
  })

function applySettings(company: Company, rows: readonly NewValue[]) {
  const given = Object.fromEntries(rows.map(({ id, v }) => [id, v])) as Partial<Settings>
  // Older versions know less of some settings than this one.
  const whole = completeSettings({ ...company.settings, ...given })
  choose(company, Object.fromEntries(rows.map(({ id }) => [id, whole[id as keyof Settings]])))
}

/** Completes only what came. What can't be read is kept, for it may only be newer than this program. */
function applyList(company: Company, name: Name, rows: readonly NewValue[]) {
  const { lacking = {} } = kindOf(name)
  const read: Row[] = []
  const others: Row[] = []
  for (const { id, v } of rows) {
    if (v === undefined) continue
    const record = completeRecord(v, lacking)
    if (record) read.push({ ...record, id })
    else others.push({ ...Object(v), id })
  }
  put(company, name, read as never)
  const kept = new Set(read.map(({ id }) => id))
  remove(
    company,
    name,
    rows.flatMap(({ id }) => (kept.has(id) ? [] : id)),
  )
  const before = company.unreadable?.[name] ?? []
  const ids = new Set(rows.map(({ id }) => id))
  const unreadable = [...before.filter(row => !ids.has(Object(row).id)), ...others]
  if (before.length || others.length)
    change(company, { unreadable: freeze({ ...company.unreadable, [name]: unreadable }) })
}

/** A list of a newer version: it is there once this computer has that version, too. */
function applyUnknown(company: Company, name: string, rows: readonly NewValue[]) {
  const gone = new Set(rows.flatMap(({ id, v }) => (v ? [] : id)))
  const records = rows.flatMap(({ v }) => (v ? (v as Row) : []))
  const list = placed((company as unknown as Shelf)[name] ?? [], records)
  change(company, { [name]: list.filter(({ id }) => !gone.has(id)) })
}

/** How far both lists may be apart without a search through all of what is known. */
const NEAR = 30

/** Where the server has each record of a list. What is known of them has nearly the same order. */
function ordersOf(list: readonly Row[], known: readonly Synced[]): number[] {
  let next = 0
  return list.map(({ id }) => {
    for (let at = next; at < next + NEAR && at < known.length; at++) {
      if (known[at]?.id !== id) continue
      next = at + 1
      return known[at]?.ord ?? Number.POSITIVE_INFINITY
    }
    return byId(known, id)?.ord ?? Number.POSITIVE_INFINITY
  })
}

/** Lists that stand in the order of what was known of them. */
const ordered = new WeakMap<readonly Row[], readonly Synced[]>()

/**
 * Gives all lists the order that they have on the server: books follow from it, and are to be the same on every computer.
 * What the server doesn't have yet comes last.
 */
export function inServerOrder() {
  for (const c in ST.sync?.lists) {
    const { company: id = '', name } = placeOf(c)
    const company = ST.cos[id]
    const list = (company as unknown as Shelf | undefined)?.[name]
    const known = syncedIn(c)
    if (!company || !Array.isArray(list) || ordered.get(list) === known) continue
    const orders = ordersOf(list, known)
    ordered.set(list, known)
    if (!orders.some((order, at) => order < (orders[at - 1] ?? 0))) continue
    const places = list.map((row, at) => ({ row, order: orders[at] as number }))
    // Unsent records all have the same place.
    places.sort((a, b) => (a.order === b.order ? 0 : a.order - b.order))
    const now = places.map(({ row }) => row)
    quietly(() => change(company, { [name]: now }))
    ordered.set(now, known)
  }
}
