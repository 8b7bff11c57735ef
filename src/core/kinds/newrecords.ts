import type { Collections, Company } from '../company'
import { put } from '../records/records'
import { wrappable } from '../wrappable'
import type { Name } from './collections'

/** All that one save adds to the books, by list: an expense and its payment, for one. */
export type NewRecords = { readonly [N in Name]?: readonly Collections[N][] }

/**
 * Puts new records in place. A module that holds some of them back, until somebody approves them, wraps it and answers
 * what their user is told in place of the usual message.
 */
export const addRecords = wrappable((company: Company, records: NewRecords): string | undefined => {
  for (const [name, added] of Object.entries(records)) put(company, name as Name, ...added)
  return undefined
})
