import { Refusal } from '../access/access'
import type { Collections, Company } from '../company'
import { byId } from '../records/records'
import { inText, kindOf, kindsWith, type Name } from './collections'

export type AnyRecord = Readonly<Record<string, unknown>> & { readonly id: string }

/** The records of a kind that is only known by its name. */
export const recordsOf = (company: Company, name: Name) => company[name] as unknown as readonly AnyRecord[]

/** What a record is called, whatever it is. */
export const recordName = ({ plate, name, title, number, no, code, course, period, date, id }: AnyRecord) =>
  String(plate || name || title || number || no || code || course || period || date || id)

/** The same where its kind may know it better. */
export const calledAs = (company: Company, name: Name, record: AnyRecord) =>
  kindOf(name).called?.(company, record as never) ?? recordName(record)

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

function holds(value: unknown, isMeant: (text: string) => boolean, depth = DEPTH): boolean {
  if (typeof value === 'string') return isMeant(value)
  if (typeof value !== 'object' || !value || !depth) return false
  return Object.values(value).some(inner => holds(inner, isMeant, depth - 1))
}

/** The part of a record that keeps others from being deleted. */
const bindingPart = (user: Name, record: AnyRecord) => {
  const { binds } = kindOf(user)
  return typeof binds === 'function' ? binds(record as never) : record
}

/**
 * Whether a record would say something wrong of money, stock or work without another one. Who is only mentioned, such as
 * a customer, needn't be there; whose ledger is named, does.
 */
export function needs(user: Name, record: AnyRecord, name: Name, id: string): boolean {
  const { ledger, loose } = kindOf(name)
  const isMeant = (text: string) => (!loose && text === id) || (ledger !== undefined && text === ledger + id)
  return Boolean(kindOf(user).binds) && holds(bindingPart(user, record), isMeant)
}

/** Whether a record points at any of these in the part that counts, whatever they are. */
export const pointsAt = (user: Name, record: AnyRecord, ids: ReadonlySet<string>) =>
  Boolean(kindOf(user).binds) && holds(bindingPart(user, record), text => ids.has(text))

/** What would point at nothing without the record, in words: "2 documents, 1 payment". Empty when it isn't used. */
export function usedBy(company: Company, name: Name, id: string): string {
  const { ledger = '' } = kindOf(name)
  const isMeant = (text: string) => text === id || text === `${ledger}${id}`
  const users = kindsWith(({ binds }) => binds).flatMap(user => {
    const { one, many } = kindOf(user)
    const { length } = recordsOf(company, user).filter(
      record => record.id !== id && holds(bindingPart(user, record), isMeant),
    )
    return length ? `${length} ${inText(length > 1 ? many : one)}` : []
  })
  if (holds(company.settings, isMeant)) users.push('the settings')
  return users.join(', ')
}

/** How many records `usedBy` would name of each of many records, by id. */
export function usedAmong(company: Company, name: Name, ids: ReadonlySet<string>): ReadonlyMap<string, number> {
  const { ledger = '' } = kindOf(name)
  const found = new Map<string, number>()
  if (!ids.size) return found
  const look = (value: unknown, own = '') => {
    const seen = new Set<string>()
    holds(value, text => {
      const id = text.startsWith(ledger) ? text.slice(ledger.length) : text
      if (ids.has(id)) seen.add(id)
      return false
    })
    seen.delete(own)
    for (const id of seen) found.set(id, (found.get(id) ?? 0) + 1)
  }
  for (const user of kindsWith(({ binds }) => binds))
    for (const record of recordsOf(company, user)) look(bindingPart(user, record), record.id)
  look(company.settings)
  return found
}
