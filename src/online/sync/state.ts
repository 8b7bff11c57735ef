import { currentUser, isByItself, mayAll } from '../../core/access/access'
import type { Company } from '../../core/company'
import { TABLES } from '../../core/kinds/collections'
import { differences } from '../../core/records/lists'
import { byId, changeGuards, placed } from '../../core/records/records'
import { isQuiet } from '../../core/saving/cycle'
import type { ServerLink } from '../../core/serverlink'
import type { Settings } from '../../core/settings/settings'
import { changeListeners, META_LOCAL, ST, type StoreMeta, type SyncState } from '../../core/store'
import { gid } from '../../core/values/values'

// The server knows the store as records in collections: "co:" with a company and one of its lists. Of the settings of a
// company, and of what belongs to none, each is a record of its own. What changes here is noted as it happens, in one
// list for each collection, beside the version that the server has.

/** A record on the server and here. */
export interface Synced {
  readonly id: string
  /**
   * The server's version that this computer has; none while the server has none, and 0 for what every company begins
   * with: that is nobody's work, and gives way to whatever comes.
   */
  readonly ver?: number
  /** Its place among the others of its list, on every computer. */
  readonly ord?: number
  /** Its user wasn't to see all of it when it came: what it lacks is on the server. */
  readonly part?: true
  readonly change?: Pending
}

/** A change that the server doesn't have yet. */
export interface Pending {
  /** What the server has, in the version that this computer knows. */
  readonly was?: unknown
  /** The changes that were made together with it: none of them counts without the others. */
  readonly step?: string
  /** Whose change it is, empty where nobody signs in; none for what the program did by itself. */
  readonly by?: string
  /** The hash of what was sent, until an answer tells whether it arrived. */
  readonly sent?: string
}

/** What somebody changed here while others changed it, too. Theirs counts until somebody decides. */
export interface SyncConflict {
  readonly id: string
  /** ISO time. */
  readonly at: string
  /** Who made the other version. */
  readonly by: string
  /** All that was changed here together, as it was meant to be; the first record is the one that others changed. */
  readonly rows: readonly { readonly c: string; readonly id: string; readonly mine?: unknown }[]
}

declare module '../../core/store' {
  interface SyncState {
    /** The server and the company there that it belongs to. */
    readonly url?: string
    readonly cid?: string
    /** The last change of others that this computer has. */
    readonly after: number
    /** What its users could read of them, apart from those up to `whole`: they are all here. */
    readonly view: string
    readonly whole?: number
    /** Whether everything on the server was here once. Until then nobody knows what of this computer it lacks. */
    readonly met?: true
    readonly conflicts: readonly SyncConflict[]
  }
}

export const COMPANIES = 'meta:companies'
const SHARED = 'meta:cfg'
export const collectionOf = (companyId: string, name: string) => `co:${companyId}:${name}`

/** The company of a collection and the name of the list there; what belongs to no company has none. */
export function placeOf(c: string): { company?: string; name: string } {
  const [kind, place = '', name = ''] = c.split(':')
  return kind === 'co' ? { company: place, name } : { name: place }
}

export const keyOf = ({ c, id }: { c: string; id: string }) => `${c} ${id}`

/** Whether each record is a value of its own, such as a setting. */
export const holdsValues = (c: string) => c === SHARED || placeOf(c).name === 'settings'

/** Whether its records may have links to pages of their own: those of customers and suppliers. */
export const hasLink = (c: string) => ['customers', 'suppliers'].includes(placeOf(c).name)

const BLANK: SyncState = { after: 0, view: '', lists: {}, conflicts: [] }

export const syncState = () => ST.sync ?? BLANK

export function keepState(parts: Partial<SyncState>) {
  ST.sync = { ...syncState(), ...parts }
}

/** Begins anew where what is known belongs to another server, or to another company there. */
export function meet({ url, cid }: ServerLink) {
  if (ST.sync?.url !== url || ST.sync?.cid !== cid) ST.sync = { ...BLANK, url, cid }
}

export const syncedIn = (c: string) => (ST.sync?.lists[c] ?? []) as readonly Synced[]
export const syncedAs = (c: string, id: string): Synced => byId(syncedIn(c), id) ?? { id }

/** Notes what is known of records. It is saved together with them. */
export function note(c: string, records: readonly Synced[]) {
  if (records.length) keepState({ lists: { ...ST.sync?.lists, [c]: placed(syncedIn(c), records) } })
}

/** Of what never was on the server and isn't here any more, nothing is left to know. */
export function forget(c: string, ids: ReadonlySet<string>) {
  if (ids.size) keepState({ lists: { ...ST.sync?.lists, [c]: syncedIn(c).filter(({ id }) => !ids.has(id)) } })
}

/** What a record is here; nothing where there is none. */
export function valueHere(c: string, id: string): unknown {
  const { company, name } = placeOf(c)
  if (c === COMPANIES) return byId(ST.meta.companies, id)
  if (c === SHARED) return ST.meta[id as keyof StoreMeta]
  const found = ST.cos[company ?? '']
  if (name === 'settings') return found?.settings[id as keyof Settings]
  return byId((found as unknown as Record<string, Row[]> | undefined)?.[name] ?? [], id)
}

/** Calls a function of the company server for the signed-in user. */
export type Call = <Answer>(fn: string, args: object) => Promise<Answer>

export interface Waiting {
  c: string
  id: string
  change: Pending
}

/** All that the server doesn't have yet. */
export const waitingChanges = (): Waiting[] =>
  Object.keys(ST.sync?.lists ?? {}).flatMap(c =>
    syncedIn(c).flatMap(({ id, change }) => (change ? { c, id, change } : [])),
  )

/** A change with which a setting or a line of the log came along stands for itself. */
const isAlone = (c: string) => holdsValues(c) || placeOf(c).name === 'audit'

function noteChanges(c: string, before: ReadonlyMap<string, unknown>, step?: string) {
  const me = isByItself() ? undefined : (currentUser()?.id ?? '')
  const records = Array.from(before, ([id, old]): Synced => {
    const known = syncedAs(c, id)
    const { was, by, sent } = known.change ?? { was: known.ver ? old : undefined }
    // What somebody else changed before is sent in his name, or an Admin's: another user might not be allowed to.
    const isMine = !by || (me !== undefined && mayAll())
    return { ...known, change: { was, by: isMine ? me : by, sent, ...(!isAlone(c) && { step }) } }
  })
  note(c, records)
}

/** The fields of an object that are others than before, with what they were. */
function changedFields(before: object, now: object): Map<string, unknown> {
  const [old, fresh] = [before as Record<string, unknown>, now as Record<string, unknown>]
  const names = new Set([...Object.keys(old), ...Object.keys(fresh)])
  return new Map([...names].filter(name => old[name] !== fresh[name]).map(name => [name, old[name]]))
}

type Row = { readonly id: string }

function changedRows(before: readonly Row[], now: readonly Row[]): Map<string, unknown> {
  const ids = new Set(differences(before, now).map(({ id }) => id))
  const old = new Map(before.filter(({ id }) => ids.has(id)).map(row => [row.id, row]))
  return new Map([...ids].filter(id => old.get(id) !== byId(now, id)).map(id => [id, old.get(id)]))
}

const idOf = (company: Company) => Object.keys(ST.cos).find(id => ST.cos[id] === company)

/** More records than these are no single thing, but an import: they may come to the server one after another. */
const TOGETHER = 1000

function noteCompany(company: Company, before: Company) {
  const id = ST?.sync && !isQuiet() && idOf(company)
  if (!id) return
  const rows = TABLES.filter(name => company[name] !== before[name]).map(
    name => [name, changedRows(before[name], company[name])] as const,
  )
  const count = rows.reduce((sum, [, { size }]) => sum + size, 0)
  const step = (count > 1 || isByItself()) && count <= TOGETHER ? gid() : undefined
  for (const [name, changed] of rows) noteChanges(collectionOf(id, name), changed, step)
  if (company.settings !== before.settings)
    noteChanges(collectionOf(id, 'settings'), changedFields(before.settings, company.settings))
}

function noteShared(before: Partial<StoreMeta>) {
  if (!ST?.sync || isQuiet() || !before.companies) return
  const changed = changedFields(before, ST.meta)
  for (const name of META_LOCAL) changed.delete(name)
  noteChanges(SHARED, changed)
  const companies = changedRows(before.companies, ST.meta.companies)
  noteChanges(COMPANIES, companies)
  for (const [id, was] of companies) if (!was) noteAll(id)
}

/** Notes what the server has never seen of a company: all of it is to be sent, unless that is `known` otherwise. */
export function noteAll(id: string, known: Omit<Synced, 'id'> = { change: {} }) {
  const company = ST.cos[id]
  if (!company) return
  const fresh = (c: string, ids: readonly string[]) =>
    note(
      c,
      ids.filter(id => !byId(syncedIn(c), id)).map(id => ({ id, ...known })),
    )
  fresh(collectionOf(id, 'settings'), Object.keys(company.settings))
  for (const name of TABLES)
    fresh(
      collectionOf(id, name),
      company[name].map(({ id }) => id),
    )
}

/** From now on, every change is noted. */
export function watchChanges() {
  changeGuards.push(noteCompany)
  changeListeners.push(({ company, before }) => company ?? noteShared(before))
}
