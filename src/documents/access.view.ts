import { type Access, Refusal } from '../core/access/access'
import { byId } from '../core/records'
import { T } from '../core/trade/doctypes'
import type { Doc } from '../core/trade/documents'
import { CO, S } from '../core/ui/state'

/** The screen that documents of a type belong to, which is also their permission. */
export const moduleOf = (type = '') => (T[type]?.party === 's' ? 'purch' : 'sales')

const findDoc = (id = ''): Doc | undefined => (id ? byId(CO().docs, id) : S.draft)

/** The stored document with an id; without one, what is in the editor. */
export function getD(id = ''): Doc {
  const doc = findDoc(id)
  if (!doc) throw new Refusal(id === S.draft?.id ? 'Save the document first' : 'This document is no longer there')
  return doc
}

/** What an action on a document needs that changes it, or only shows it. */
export const editing = (id?: string): Access => ({ edit: moduleOf(findDoc(id)?.type) })
export const viewing = (id?: string): Access => ({ view: moduleOf(findDoc(id)?.type) })
