import { demand, Refusal } from '../access/access'
import { demandOpen } from '../access/lock'
import { audit } from '../audit'
import type { Company } from '../company'
import { byId, choose, put, remove, whole } from '../records/records'
import { today } from '../values/dates'
import { gid } from '../values/values'
import { collection, kindOf, knowing, type Name, TABLES, whyStays, writing } from './collections'
import { bookDates } from './fields'
import { type AnyRecord, calledAs, needs, recordName, recordsOf, usedBy } from './references'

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

collection('binRec', {
  one: 'Deleted record',
  many: 'Deleted records',
  // Whoever deletes something puts it there.
  modules: 'set cust supp items sp stock exp acc books auto pos hr sales purch',
  unbooked: true,
  apart: true,
})

/** Refuses what may not be deleted, before the user is asked whether he is sure; else answers the record. */
export function demandDeletable(company: Company, name: Name, id: string): AnyRecord {
  const record = byId(recordsOf(company, name), id)
  if (!record) throw new Refusal('Record not found')
  demand(knowing(name, record))
  const reason = whyStays(company, name, record)
  if (reason) throw new Refusal(reason)
  demandOpen(company, ...bookDates(name, record))
  const { loose, without } = kindOf(name)
  const settings = { ...company.settings, ...without?.(company, id) }
  const users = !loose && usedBy({ ...company, settings }, name, id)
  if (users) throw new Refusal(`Cannot delete – still used by ${users}. Close or change those first.`)
  return record
}

/** Moves a record to the recycle bin, from where it comes back as it was. */
export function binRecord(company: Company, name: Name, id: string) {
  demand({ right: 'del', ...writing(name) })
  moveToBin(company, name, id)
}

/** The same for what anybody may delete who sees it. */
export function moveToBin(company: Company, name: Name, id: string) {
  const rec = demandDeletable(company, name, id)
  const { one, without } = kindOf(name)
  const label = calledAs(company, name, rec)
  whole(company, () => {
    if (without) choose(company, without(company, id))
    remove(company, name, id)
    put(company, 'binRec', { id: `rb${gid()}`, tb: name, rec, deletedAt: today(), label })
    audit(company, `${one} deleted`, label)
  })
}

/** Whether a deleted record can't come back without another one. */
const needsDeleted = (company: Company, { tb, rec }: RecordBinEntry, { tb: name, rec: { id } }: RecordBinEntry) =>
  [tb, name].every(known => TABLES.includes(known)) &&
  id !== rec.id &&
  !byId(recordsOf(company, name), id) &&
  needs(tb, rec, name, id)

/** Puts a record back as it was. While another one has its id, it stays in the bin. */
export function restoreRecord(company: Company, entryId: string) {
  const entry = byId(company.binRec, entryId)
  if (!entry) return
  const { tb, rec, label } = entry
  const { one, many } = kindOf(tb)
  const other = byId(recordsOf(company, tb), rec.id)
  if (other) throw new Refusal(`“${label}” stays in the bin: its place in ${many} was taken by “${recordName(other)}”.`)
  const missing = company.binRec.find(other => needsDeleted(company, entry, other))
  if (missing) throw new Refusal(`Restore “${missing.label}” first: “${label}” needs it.`)
  whole(company, () => {
    put(company, tb, rec as never)
    remove(company, 'binRec', entryId)
    audit(company, `${one} restored`, label)
  })
}

/** Deletes a record for good, unless another one in the bin could never come back then. */
export function purgeRecord(company: Company, entryId: string) {
  const entry = byId(company.binRec, entryId)
  const user = entry && company.binRec.find(other => needsDeleted(company, other, entry))
  if (user) throw new Refusal(`“${user.label}” needs it, and is in the recycle bin, too. Delete that for good first.`)
  remove(company, 'binRec', entryId)
}
