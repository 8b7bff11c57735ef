import { byItself, Refusal } from '../../core/access/access'
import { despiteLocks } from '../../core/access/lock'
import type { Company } from '../../core/company'
import { kindOf, type Name, TABLES } from '../../core/kinds/collections'
import { restoreRecord } from '../../core/kinds/recordbin'
import { type AnyRecord, pointsAt, usedAmong } from '../../core/kinds/references'
import { byId, put } from '../../core/records/records'
import { ST } from '../../core/store'
import { groupBy } from '../../core/values/values'
import { restoreDocument } from '../../documents/changes/binning'
import type { NewValue } from './applying'
import { collectionOf, placeOf, syncedIn } from './state'

/** What was made here and isn't on the server yet: whoever deleted something there couldn't know of it. */
function unknownThere(company: Company, id: string): Company {
  const lists = TABLES.map(name => {
    const made = syncedIn(collectionOf(id, name)).filter(({ change }) => change && change.was === undefined)
    return [name, made.flatMap(({ id }) => byId<{ id: string }>(company[name], id) ?? [])]
  })
  return { ...company, ...Object.fromEntries(lists), settings: {} }
}

/**
 * Whoever deletes a record hears of all that needs it, so the rest is new. What may be deleted while others point at it only
 * returns for what is new: an offer needn't stay for its invoice, but no payment goes without its document.
 */
function usersOf(company: Company, id: string, name: Name): Company {
  if (name === 'docs') return { ...unknownThere(company, id), payments: company.payments }
  return kindOf(name).loose ? unknownThere(company, id) : company
}

function restore(company: Company, name: Name, record: { readonly id: string }) {
  const entry = company.binRec.findLast(({ tb, rec }) => tb === name && rec.id === record.id)
  if (name === 'docs' && byId(company.bin, record.id)) restoreDocument(company, record.id)
  else if (entry) restoreRecord(company, entry.id)
  else put(company, name, record as never)
}

/** Brings records back that others have just deleted, where something here would point at nothing without them. */
export function bringBack(gone: readonly NewValue[]) {
  for (const [c, rows] of groupBy(gone, ({ c }) => c)) {
    const { company: companyId = '', name } = placeOf(c)
    const company = ST.cos[companyId]
    if (!company || !TABLES.includes(name as Name)) continue
    const ids = new Set(rows.map(({ id }) => id))
    for (const id of usedAmong(usersOf(company, companyId, name as Name), name as Name, ids).keys()) {
      if (byId(company[name as Name] as readonly { id: string }[], id)) continue
      const record = rows.find(row => row.id === id)?.v as { id: string }
      try {
        byItself(() => despiteLocks(() => restore(company, name as Name, record)))
      } catch (error) {
        console.warn(`${name} ${id} can’t come back:`, error)
      }
    }
  }
}

/**
 * Sees to it that nothing points at nothing when somebody prefers his own version: what he needs of deleted records returns,
 * and what others need meanwhile he can't delete this way.
 */
export function demandWhole(company: Company, rows: readonly NewValue[]) {
  const changes = rows.flatMap(({ c, id, v }) => {
    const name = placeOf(c).name as Name
    return TABLES.includes(name) ? { c, name, id, record: v as AnyRecord | undefined } : []
  })
  const gone = [
    ...company.bin.map(doc => ['docs', doc] as const),
    ...company.binRec.map(({ tb, rec }) => [tb, rec] as const),
  ]
  for (const [name, deleted] of gone) {
    const ids = new Set([deleted.id])
    const isNeeded = changes.some(({ name, record }) => record && pointsAt(name, record, ids))
    if (isNeeded && !byId(company[name] as readonly { id: string }[], deleted.id)) restore(company, name, deleted)
  }
  for (const { c, name, id, record } of changes) {
    const users = usersOf(company, placeOf(c).company ?? '', name)
    if (!record && usedAmong(users, name, new Set([id])).size)
      throw new Refusal('Something new belongs to this record. Keep the server version, then delete it again.')
  }
}
