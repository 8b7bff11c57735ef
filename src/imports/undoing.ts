import { Refusal } from '../core/access/access'
import { locked } from '../core/access/lock'
import { audit } from '../core/audit'
import type { Company } from '../core/company'
import { waitingRecord } from '../core/kinds/newrecords'
import { type AnyRecord, recordName, recordsOf, stored, usedAmong } from '../core/kinds/references'
import { byId, put, remove, whole } from '../core/records/records'
import { groupBy } from '../core/values/values'
import { type ChangedRecord, type ImportBatch, isSame } from './log'

const fieldsOf = ({ updated }: ImportBatch) =>
  updated.flatMap(({ arr, id, after }) => Object.keys(after).map(key => `${arr} ${id} ${key}`))

/** The last import that went on from what another one had changed, such as a balance that invoices came out of. */
function laterThan({ importLog }: Company, batch: ImportBatch): ImportBatch | undefined {
  const ours = new Set(fieldsOf(batch))
  return importLog
    .slice(importLog.indexOf(batch) + 1)
    .findLast(other => (!other.undone || other.kept?.length) && fieldsOf(other).some(field => ours.has(field)))
}

/** Refuses what can't be undone, before the user is asked whether he is sure. */
export function demandUndo(company: Company, id: string): ImportBatch {
  const batch = stored(company, 'importLog', id)
  const docs = batch.added.flatMap(({ arr, id }) => (arr === 'docs' ? (byId(company.docs, id) ?? []) : []))
  const closed = docs.filter(({ date }) => locked(company, date)).length
  if (closed) throw new Refusal(`Cannot undo: ${closed} imported document(s) are in a closed period`)
  const later = batch.undone ? undefined : laterThan(company, batch)
  if (later?.undone) throw new Refusal(`Cannot undo: some of what “${later.file}” made of its records is in use`)
  if (later) throw new Refusal(`Undo the import of “${later.file}” first: it changed some of the same records later`)
  // They could come back beside the balance that they came out of.
  if (batch.added.some(({ arr, id }) => arr === 'docs' && byId(company.bin, id)))
    throw new Refusal(
      'Cannot undo: some of its documents are in the recycle bin. Restore them, or delete them for good.',
    )
  if (batch.added.some(({ arr, id }) => waitingRecord(company, arr, id)))
    throw new Refusal('Cannot undo: some of its records wait for approval. Reject them first.')
  return batch
}

/** A record with the fields back that nobody has changed since. */
function putBack(now: AnyRecord, { before, after }: ChangedRecord): AnyRecord {
  const isOurs = (key: string) => isSame(now[key], after[key])
  const others = Object.entries(now).filter(([key]) => !(key in after && isOurs(key)))
  return { ...Object.fromEntries([...others, ...Object.entries(before).filter(([key]) => isOurs(key))]), id: now.id }
}

/** Removes what an import added, the last one first. Answers what stays, because others need it by now. */
function takeOut(company: Company, { added }: ImportBatch, isBound: (record: AnyRecord) => boolean): string[] {
  const kept: string[] = []
  for (const [arr, entries] of groupBy(added.toReversed(), ({ arr }) => arr)) {
    const records = entries.flatMap(({ id }) => byId(recordsOf(company, arr), id) ?? [])
    const uses = usedAmong(company, arr, new Set(records.map(({ id }) => id)))
    const stays = (record: AnyRecord) => uses.has(record.id) || isBound(record)
    kept.push(...records.filter(stays).map(record => `${recordName(record)} (${uses.get(record.id) ?? 0} use)`))
    const unused = records.filter(record => !stays(record)).map(({ id }) => id)
    // Others may have gone since, and a company keeps one account.
    const isLast = arr === 'accounts' && unused.length === company.accounts.length
    remove(company, arr, isLast ? unused.slice(0, -1) : unused)
  }
  return kept
}

/** Parties of whose open documents one is in use: they came out of a balance, and go back into it together or not at all. */
function boundBy(company: Company, { added, updated }: ImportBatch): ReadonlySet<unknown> {
  const docs = new Set(added.filter(({ arr }) => arr === 'docs').map(({ id }) => id))
  const parties = Array.from(usedAmong(company, 'docs', docs).keys(), id => byId(company.docs, id)?.partyId)
  return new Set(parties.filter(party => updated.some(({ id }) => id === party)))
}

/** Takes an import back. Answers what stays. */
export function undoImport(company: Company, id: string, name: string): readonly string[] {
  const batch = demandUndo(company, id)
  if (batch.undone) return []
  return whole(company, () => {
    const bound = boundBy(company, batch)
    const kept = takeOut(company, batch, ({ partyId }) => bound.has(partyId))
    for (const [arr, changes] of groupBy(batch.updated, ({ arr }) => arr)) {
      const records = changes.flatMap(change => {
        const now = byId(recordsOf(company, arr), change.id)
        return now && !bound.has(change.id) ? putBack(now, change) : []
      })
      put(company, arr, records as never[])
    }
    put(company, 'importLog', { ...batch, undone: new Date().toISOString(), kept })
    audit(company, 'Import undone', [name, kept.length && `kept ${kept.length}`].filter(Boolean).join(' · '))
    return kept
  })
}
