import { Refusal } from '../../core/access/access'
import { audit } from '../../core/audit'
import { kindOf, type Name, TABLES } from '../../core/kinds/collections'
import { fieldLabel } from '../../core/kinds/fields'
import { type AnyRecord, calledAs } from '../../core/kinds/references'
import { ST } from '../../core/store'
import { storeValues } from './applying'
import { keepState, placeOf, type SyncConflict, syncState, valueOf } from './state'

const companyOf = ({ rows }: SyncConflict) => ST.cos[placeOf(rows[0]?.c ?? '').company ?? '']

/** What the record is for people that somebody has to decide about. */
export function conflictLabel(conflict: SyncConflict): string {
  const [first] = conflict.rows
  const company = companyOf(conflict)
  if (!first || !company) return ''
  const { name } = placeOf(first.c)
  if (name === 'settings') return `${fieldLabel('accounts', first.id)} · Settings`
  if (!TABLES.includes(name as Name)) return name
  const record = (first.mine ?? valueOf(first.c, first.id)) as AnyRecord | undefined
  const { one } = kindOf(name as Name)
  return record ? `${calledAs(company, name as Name, record)} · ${one}` : one
}

const drop = (id: string) => keepState({ conflicts: syncState().conflicts.filter(other => other.id !== id) })

function found(id: string): SyncConflict {
  const conflict = syncState().conflicts.find(other => other.id === id)
  if (!conflict) throw new Refusal('This is settled already')
  return conflict
}

function note(conflict: SyncConflict, what: string) {
  const company = companyOf(conflict)
  if (company) audit(company, `Sync conflict – ${what}`, conflictLabel(conflict))
}

export function keepTheirs(id: string) {
  const conflict = found(id)
  drop(id)
  note(conflict, 'kept server version')
}

/** Makes everything again that was changed here together. It wins, for it now follows the others' version. */
export function useMine(id: string) {
  const conflict = found(id)
  storeValues(conflict.rows.map(({ c, id, mine }) => ({ c, id, v: mine })))
  drop(id)
  note(conflict, 'used my version')
}
