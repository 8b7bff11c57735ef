import { Refusal, refusal } from '../access/access'
import { withoutSecrets } from '../access/secrets'
import { audit } from '../audit'
import type { Collections, Company } from '../company'
import { qfmt } from '../money/money'
import { byId, put, whole } from '../records/records'
import { fdate } from '../values/dates'
import { kindOf, type Name } from './collections'
import { type AnyRecord, findTarget, recordName, recordsOf } from './references'

// What can be said of the fields of any record, whatever it is.

/** What a field is called: "customerId" is "Customer". */
export function fieldLabel(name: Name, field: string): string {
  const words = (kindOf(name).labels?.[field] ?? field)
    .replace(/Id$/, '')
    .replaceAll('_', ' ')
    .replace(/([a-z])([A-Z])/g, '$1 $2')
  return words.charAt(0).toUpperCase() + words.slice(1)
}

export const isDate = (value: unknown): value is string =>
  typeof value === 'string' && /^\d{4}-\d{2}-\d{2}$/.test(value)

/** The fields of a record that the user may see, in their order. */
export function seenFields(name: Name, record: AnyRecord): string[] {
  const hidden = (kindOf(name).guarded ?? []).flatMap(({ fields, access }) => (refusal(access) ? fields : []))
  const isHidden = (field: string) =>
    hidden.some(key => key === field || (key.endsWith('*') && field.startsWith(key.slice(0, -1))))
  return Object.keys(withoutSecrets(record, `cos.*.${name}`)).filter(
    field => !/^(id$|_|sig)/.test(field) && !isHidden(field),
  )
}

/** Those of them that can be typed into without knowing more of the record. */
export function plainFields(name: Name, record: AnyRecord): string[] {
  const { fixed = [] } = kindOf(name)
  return seenFields(name, record).filter(
    field =>
      typeof (record[field] ?? '') !== 'object' &&
      !/^created|^updated|At$|docId$/.test(field) &&
      !fixed.includes(field),
  )
}

/** What a field holds, in words. */
export function fieldText(company: Company, field: string, value: unknown): string {
  if (value == null || value === '') return '—'
  if (typeof value === 'boolean') return value ? 'Yes' : 'No'
  if (typeof value === 'number') return qfmt(company, value)
  if (isDate(value)) return fdate(company, value)
  if (typeof value !== 'object') {
    const target = findTarget(company, field, String(value))
    return target ? recordName(target) : String(value)
  }
  const unit = Array.isArray(value) ? 'line' : 'field'
  const { length } = Object.keys(value)
  return length ? `${length} ${unit}${length === 1 ? '' : 's'}` : '—'
}

/** The dates of a record that decide whether it may still change. */
export function bookDates(name: Name, record: AnyRecord): readonly string[] {
  const { dates = Object.keys(record).filter(field => /date|^(from|to|start|end)$/i.test(field)) } = kindOf(name)
  return typeof dates === 'function' ? dates(record as never) : dates.map(field => record[field]).filter(isDate)
}

/** Writes what a user changed into a record as it is now: somebody else may have changed the rest. */
export function changeRecord(company: Company, name: Name, id: string, changes: Readonly<Record<string, unknown>>) {
  const record = byId(recordsOf(company, name), id)
  if (!record) throw new Refusal('Record not found')
  const changed = { ...record, ...changes }
  if (record.name && !String(changed.name).trim()) throw new Refusal('Name is required', { field: 'name' })
  if (Object.keys(changes).every(field => changes[field] === record[field])) return
  put(company, name, changed as never)
  audit(company, `${kindOf(name).one} changed`, recordName(changed))
}

/** Stores saved entries as somebody corrected them. `id` is the one that he opened; the others follow from it. */
export function storeEdited<N extends 'payments' | 'transfers' | 'empTx' | 'stockAdj'>(
  company: Company,
  name: N,
  id: string,
  ...edited: Collections[N][]
) {
  const stored: readonly { id: string; date: string }[] = company[name]
  const dateBefore = (entry: { id: string }) => byId(stored, entry.id)?.date ?? ''
  const dated = edited.map(entry => ({ ...entry, date: entry.date || dateBefore(entry) }))
  whole(company, () => {
    put(company, name, dated)
    audit(company, `Edited ${name}`, id)
  })
}
