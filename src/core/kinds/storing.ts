import { Refusal } from '../access/access'
import { audit } from '../audit'
import type { Collections, Company } from '../company'
import { byId, put, whole } from '../records/records'
import { isSame } from '../values/canon'
import { kindOf, type Name } from './collections'
import { fieldLabel } from './fields'
import { addRecords } from './newrecords'
import { recordName, recordsOf } from './references'

/**
 * What a record becomes that somebody filled in, without blanks around its texts. Of a stored one only `changes` count:
 * somebody else may have changed the rest.
 */
export function filledIn<N extends Name>(
  company: Company,
  name: N,
  draft: Collections[N],
  changes: Partial<Collections[N]>,
): Collections[N] {
  const stored = byId<Collections[N]>(company[name] as readonly Collections[N][], draft.id)
  const record = { ...(stored ? { ...stored, ...changes } : draft) }
  for (const [key, value] of Object.entries(record))
    if (typeof value === 'string') Object.assign(record, { [key]: value.trim() })
  if ('name' in record && !record.name) throw new Refusal('Name is required', { field: 'name' })
  return record
}

/**
 * Tells whoever began with an older version of a record what would be lost of somebody else's: fields that both changed.
 * Nothing where it is nothing.
 */
export function overwriting(name: Name, gave: object, now: object | undefined, mine: object): string | undefined {
  const [before, stored, own] = [gave, now, mine] as Record<string, unknown>[]
  const isLost = (field: string) =>
    !isSame(before?.[field], stored?.[field]) && !isSame(own?.[field], stored?.[field]) && !/^(id$|_)/.test(field)
  const lost = stored ? Object.keys(mine).filter(isLost) : []
  if (!lost.length) return
  const fields = lost.map(field => fieldLabel(name, field)).join(', ')
  return `Somebody else has changed this meanwhile: ${fields}. Yours would take its place.`
}

/**
 * Stores a new record, or what was changed of one. What its kind asks for besides a name, `complete` refuses or adds.
 * Answers what the user is told when it has to wait.
 */
export function storeRecord<N extends Name>(
  company: Company,
  name: N,
  draft: Collections[N],
  changes: Partial<Collections[N]>,
  complete?: (record: Collections[N]) => void,
): string | undefined {
  const record = filledIn(company, name, draft, changes)
  complete?.(record)
  const stored = byId(recordsOf(company, name), record.id)
  const { one, saved = `${one} saved` } = kindOf(name)
  return whole(company, () => {
    audit(company, saved, recordName(record as never))
    if (!stored) return addRecords(company, { [name]: [record] })
    put(company, name, record)
    return undefined
  })
}
