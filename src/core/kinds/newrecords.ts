import type { Collections, Company } from '../company'
import { put } from '../records/records'
import { wrappable } from '../wrappable'
import type { Name } from './collections'

/** All that one save adds to the books, by list: an expense and its payment, for one. */
export type NewRecords = { readonly [N in Name]?: readonly Collections[N][] }

/** `byItself` tells that nobody made them, whoever is signed in. */
export type AddRecords = (company: Company, records: NewRecords, byItself?: boolean) => string | undefined

/**
 * Puts new records in place. A module that holds some of them back, until somebody approves them, wraps it and answers
 * what their user is told in place of the usual message.
 */
export const addRecords = wrappable<AddRecords>((company, records) => {
  for (const [name, added] of Object.entries(records)) put(company, name as Name, added)
  return undefined
})
