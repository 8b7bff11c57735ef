/*
 * Lets a user settle records that were changed both here and by others. `openConflicts` narrows
 * the list in the sync state to what the user may see, and both ways out, `keepTheirs` and
 * `useMine`, look their conflict up in that narrowed list. Keeping the server version writes no
 * record, because the store holds that version by then. Using one's own writes the rows of the
 * conflict back as new changes. Either way the conflict then leaves the list, and the audit gets
 * an entry where the company is still there.
 */
import { currentUser, mayAll, Refusal, refusal } from '../../core/access/access'
import { audit } from '../../core/audit'
import { kindOf, knowing, type Name, reading, TABLES } from '../../core/kinds/collections'
import { fieldLabel, fieldText, seenFields } from '../../core/kinds/fields'
import { type AnyRecord, calledAs } from '../../core/kinds/references'
import { whole } from '../../core/records/records'
import { ST } from '../../core/store'
import { canon, isSame } from '../../core/values/canon'
import { mayWrite } from '../rights/rights'
import { storeValues } from './applying'
import { demandWhole } from './returning'
import { hasLink, keepState, placeOf, type SyncConflict, syncState, valueHere } from './state'

/**
 * The first row stands for all, as rows that are given up together belong to one company.
 * Undefined without rows, or when the company isn't in the store.
 */
const companyOf = ({ rows }: SyncConflict) => ST.cos[placeOf(rows[0]?.c ?? '').company ?? '']

/** What the record is for people that somebody has to decide about. */
export function conflictLabel(conflict: SyncConflict): string {
  const [first] = conflict.rows
  const company = companyOf(conflict)
  if (!first || !company) return ''
  const { name } = placeOf(first.c)
  if (name === 'settings') return `${fieldLabel('accounts', first.id)} · Settings`
  if (!TABLES.includes(name as Name)) return name
  // Where the user's own version is a deletion, `mine` is undefined and the record that is here
  // now gives the name.
  const record = (first.mine ?? valueHere(first.c, first.id)) as AnyRecord | undefined
  const { one } = kindOf(name as Name)
  return record ? `${calledAs(company, name as Name, record)} · ${one}` : one
}

/**
 * The type is only asserted, since settings come through here too. Callers ask `TABLES` before
 * they rely on it.
 */
const nameIn = (c: string) => placeOf(c).name as Name

/** Whether the user may know what a conflict is about: it may hold what somebody earns. */
const isSeen = ({ rows }: SyncConflict) =>
  rows.every(({ c, mine }) => {
    if (!TABLES.includes(nameIn(c))) return !refusal({ view: 'set' })
    const record = mine as AnyRecord | undefined
    // First the right to read the kind, then to know this very record. A deletion has no record,
    // so the kind alone decides.
    return !refusal(reading(nameIn(c))) && !(record && refusal(knowing(nameIn(c), record)))
  })

/** What the user can decide. */
export const openConflicts = () => syncState().conflicts.filter(isSeen)

/** What differs between the two versions of its first record, field by field, as far as the user may see it. */
export function conflictTexts(conflict: SyncConflict): { theirs: string; mine: string } {
  const [{ c, id, mine } = { c: '', id: '', mine: undefined }] = conflict.rows
  const company = companyOf(conflict)
  const theirs = valueHere(c, id)
  if (!company || !TABLES.includes(nameIn(c))) return { theirs: plain(theirs), mine: plain(mine) }
  const [one, other] = [theirs, mine] as (AnyRecord | undefined)[]
  // Both versions are spread together so that a field that only one of them has is compared as
  // well.
  const fields = seenFields(nameIn(c), { ...other, ...one, id }).filter(field => !isSame(one?.[field], other?.[field]))
  const textOf = (record: AnyRecord | undefined) =>
    record
      ? fields
          .map(field => `${fieldLabel(nameIn(c), field)}: ${fieldText(company, field, record[field])}`)
          .join(' · ')
          .slice(0, 140)
      : 'deleted'
  return { theirs: textOf(one), mine: textOf(other) }
}

const plain = (value: unknown) => (value === undefined ? 'deleted' : canon(value).slice(0, 140))

const drop = (id: string) => keepState({ conflicts: syncState().conflicts.filter(other => other.id !== id) })

function found(id: string): SyncConflict {
  // Searched among the open ones, so a conflict that the user may not see is answered like a
  // settled one.
  const conflict = openConflicts().find(other => other.id === id)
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

/** A link that was made or switched off since then stays so. */
function withLink(c: string, id: string, party: object) {
  // False or undefined where the kind has no link or the party is gone here; then the user's
  // version stays as it is.
  const now = hasLink(c) && (valueHere(c, id) as AnyRecord | undefined)
  return now ? { ...party, portal: now.portal } : party
}

/** Makes everything again that was changed here together. It wins, for it now follows the others' version. */
export function useMine(id: string) {
  const conflict = found(id)
  const isRefused = ({ c, id, mine }: SyncConflict['rows'][number]) =>
    !mayAll() && !mayWrite(currentUser(), c, id, mine ?? valueHere(c, id))
  // One refused row refuses them all, before anything is written, since they belong together.
  if (conflict.rows.some(isRefused)) throw new Refusal('Your role cannot change this record')
  const rows = conflict.rows.map(({ c, id, mine }) => ({ c, id, v: mine && withLink(c, id, mine) }))
  const company = companyOf(conflict)
  if (company)
    whole(company, () => {
      storeValues(rows)
      // Runs after the rows are stored: it compares them with the bins and lists as they now
      // stand.
      demandWhole(company, rows)
    })
  else storeValues(rows)
  // Comes last, so that the conflict stays open when a step before it throws.
  drop(id)
  note(conflict, 'used my version')
}
