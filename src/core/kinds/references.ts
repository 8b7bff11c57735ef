import { Refusal } from '../access/access'
import type { Collections, Company } from '../company'
import { byId } from '../records/records'
import { inText, kindOf, kindsWith, type Name } from './collections'

export type AnyRecord = Readonly<Record<string, unknown>> & { readonly id: string }

/** The records of a kind that is only known by its name. */
export const recordsOf = (company: Company, name: Name) => company[name] as unknown as readonly AnyRecord[]

/** What a record is called, whatever it is. */
export const recordName = ({ name, title, number, no, code, plate, course, period, id }: AnyRecord) =>
  String(name || title || number || no || code || plate || course || period || id)

/** The kinds of records that a field with this name points at; none for a field that holds anything else. */
export const targetsOf = (field: string) => kindsWith(({ refs }) => refs?.includes(field))

/** A record that somebody may have deleted meanwhile. */
export function stored<N extends Name>(company: Company, name: N, id: string): Collections[N] {
  const record = byId<Collections[N]>(company[name] as readonly Collections[N][], id)
  if (!record) throw new Refusal(`This ${inText(kindOf(name).one)} is no longer there`)
  return record
}

export function findTarget(company: Company, field: string, id: string): AnyRecord | undefined {
  for (const name of targetsOf(field)) {
    const found = byId(recordsOf(company, name), id)
    if (found) return found
  }
}

/** How far down a record is searched: the item on the line of a document lies three steps down. */
const DEPTH = 4

function holdsAny(value: unknown, texts: readonly string[], depth = DEPTH): boolean {
  if (typeof value === 'string') return texts.includes(value)
  if (typeof value !== 'object' || !value || !depth) return false
  return Object.values(value).some(inner => holdsAny(inner, texts, depth - 1))
}

/** What would point at nothing without the record, in words: "2 documents, 1 payment". Empty when it isn't used. */
export function usedBy(company: Company, name: Name, id: string): string {
  const { ledger } = kindOf(name)
  const texts = ledger ? [id, ledger + id] : [id]
  const users = kindsWith(({ binds }) => binds).flatMap(user => {
    const { one, many, binds } = kindOf(user)
    const part = (record: AnyRecord) => (typeof binds === 'function' ? binds(record as never) : record)
    const { length } = recordsOf(company, user).filter(record => record.id !== id && holdsAny(part(record), texts))
    return length ? `${length} ${inText(length > 1 ? many : one)}` : []
  })
  if (holdsAny(company.settings, texts)) users.push('the settings')
  return users.join(', ')
}
