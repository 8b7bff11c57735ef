import { Refusal } from '../access/access'
import type { Collections, Company } from '../company'
import { byId } from '../records'
import type { Name } from './collections'

type Named = { [N in Name]: Collections[N] extends { name: string } ? N : never }[Name]

/**
 * What a record becomes that somebody filled in, without blanks around its texts. Of a stored one only `changes` count:
 * somebody else may have changed the rest.
 */
export function filledIn<N extends Named>(
  company: Company,
  name: N,
  draft: Collections[N],
  changes: Partial<Collections[N]>,
): Collections[N] {
  const stored = byId<Collections[N]>(company[name] as readonly Collections[N][], draft.id)
  const record = { ...(stored ? { ...stored, ...changes } : draft) }
  for (const [key, value] of Object.entries(record))
    if (typeof value === 'string') Object.assign(record, { [key]: value.trim() })
  if (!record.name) throw new Refusal('Name is required')
  return record
}
