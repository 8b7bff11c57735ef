import type { Collections, Company } from '../company'
import { put } from '../records/records'
import { wrappable } from '../wrappable'
import type { Name } from './collections'

/** All that one save adds to the books, by list: an expense and its payment, for one. */
export type NewRecords = { readonly [N in Name]?: readonly Collections[N][] }

export type AddRecords = (company: Company, records: NewRecords) => string | undefined

/**
 * Puts new records in place. A module that holds some of them back, until somebody approves them, wraps it and answers
 * what their user is told in place of the usual message.
 */
export const addRecords = wrappable<AddRecords>((company, records) => {
  for (const [name, added] of Object.entries(records)) put(company, name as Name, added)
  return undefined
})

/** Where new records of a kind wait until somebody lets them in. What points at them may be there already. */
export const waitingLists: (<N extends Name>(company: Company, name: N) => readonly Collections[N][])[] = []

export const waitingOf = <N extends Name>(company: Company, name: N) =>
  waitingLists.flatMap(list => list(company, name))

/** One of them, as it was when somebody sent it. */
export const waitingRecord = <N extends Name>(company: Company, name: N, id = ''): Collections[N] | undefined =>
  waitingOf(company, name).find(record => record.id === id)
