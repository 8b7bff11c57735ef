import { Refusal } from '../access/access'
import { audit } from '../audit'
import type { Company } from '../company'
import { today } from '../dates'
import { demandOpen } from '../lock'
import { byId, put, remove, whole } from '../records'
import { gid } from '../values'
import { kindOf, type Name } from './collections'
import { bookDates } from './fields'
import { type AnyRecord, recordName, recordsOf, usedBy } from './references'

declare module '../company' {
  interface Collections {
    binRec: RecordBinEntry
  }
}

/** A deleted record as it was. Documents have a bin of their own, together with their payments. */
export interface RecordBinEntry {
  id: string
  /** The list that it came from. */
  tb: Name
  rec: AnyRecord
  deletedAt: string
  /** What the record was called. */
  label: string
}

/** Refuses what may not be deleted; else answers the record. */
export function demandDeletable(company: Company, name: Name, id: string): AnyRecord {
  const record = byId(recordsOf(company, name), id)
  if (!record) throw new Refusal('Record not found')
  demandOpen(company, ...bookDates(name, record))
  const reason = kindOf(name).stays?.(company, record)
  if (reason) throw new Refusal(reason)
  const users = usedBy(company, name, id)
  if (users) throw new Refusal(`Cannot delete – still used by ${users}. Close or change those first.`)
  return record
}

export const binRecord = (company: Company, name: Name, id: string) =>
  moveToBin(company, name, demandDeletable(company, name, id).id)

/** Deletes a record even where others still point at it. It can be restored, and they find it again. */
export function moveToBin(company: Company, name: Name, id: string) {
  const rec = byId(recordsOf(company, name), id)
  if (!rec) return
  const label = recordName(rec)
  whole(company, () => {
    remove(company, name, id)
    put(company, 'binRec', { id: `rb${gid()}`, tb: name, rec, deletedAt: today(), label })
    audit(company, `${kindOf(name).one} deleted`, label)
  })
}

/** Puts a record back as it was. While another one has its id, it stays in the bin. */
export function restoreRecord(company: Company, entryId: string) {
  const entry = byId(company.binRec, entryId)
  if (!entry) return
  const { tb, rec, label } = entry
  const { one, many } = kindOf(tb)
  const other = byId(recordsOf(company, tb), rec.id)
  if (other) throw new Refusal(`“${label}” stays in the bin: its place in ${many} was taken by “${recordName(other)}”.`)
  demandOpen(company, ...bookDates(tb, rec))
  whole(company, () => {
    put(company, tb, rec as never)
    remove(company, 'binRec', entryId)
    audit(company, `${one} restored`, label)
  })
}
