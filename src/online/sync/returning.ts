import { byItself } from '../../core/access/access'
import { despiteLocks } from '../../core/access/lock'
import type { Company } from '../../core/company'
import { kindOf, type Name, TABLES } from '../../core/kinds/collections'
import { restoreRecord } from '../../core/kinds/recordbin'
import { usedAmong } from '../../core/kinds/references'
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

function restore(company: Company, name: Name, record: { readonly id: string }) {
  const entry = company.binRec.findLast(({ tb, rec }) => tb === name && rec.id === record.id)
  if (name === 'docs' && byId(company.bin, record.id)) restoreDocument(company, record.id)
  else if (entry) restoreRecord(company, entry.id)
  else put(company, name, record as never)
}

/**
 * Brings records back that others have just deleted, where something here would point at nothing without them. What may be
 * deleted while others point at it only returns for what is new.
 */
export function bringBack(gone: readonly NewValue[]) {
  for (const [c, rows] of groupBy(gone, ({ c }) => c)) {
    const { company: companyId = '', name } = placeOf(c)
    const company = ST.cos[companyId]
    if (!company || !TABLES.includes(name as Name)) continue
    const ids = new Set(rows.map(({ id }) => id))
    const users = kindOf(name as Name).loose ? unknownThere(company, companyId) : company
    for (const id of usedAmong(users, name as Name, ids)) {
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
