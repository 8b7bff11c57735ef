import { type Access, Refusal } from '../core/access/access'
import { byId } from '../core/records/records'
import { isSale } from '../core/trade/doctypes'
import type { Doc } from '../core/trade/documents'
import { toast } from '../core/ui/dialogs'
import { CO, S } from '../core/ui/state'
import { findVersion } from './changes/versions'
import { isLocked } from './files/password'

/** The screen that documents of a type belong to, which is also their permission. */
export const moduleOf = (type = '') => (isSale({ type }) ? 'sales' : 'purch')

const findDoc = (id = ''): Doc | undefined => (id ? byId(CO().docs, id) : S.draft)

/** What is only shown or printed may also be an earlier version. */
const findShown = (id = ''): Doc | undefined => findDoc(id) ?? findVersion(CO(), id)

function demandFound(doc: Doc | undefined, id: string): Doc {
  if (!doc) throw new Refusal(id === S.draft?.id ? 'Save the document first' : 'This document is no longer there')
  return doc
}

/** The stored document with an id; without one, what is in the editor. */
export const getD = (id = '') => demandFound(findDoc(id), id)

/** The same, or an earlier version with its own id. */
export const getShown = (id = '') => demandFound(findShown(id), id)

/** What an action on a document needs that changes it, or only shows it. Of one that isn't there, `getD` tells. */
export function editing(id?: string): Access {
  const doc = findDoc(id)
  return doc ? { edit: moduleOf(doc.type) } : {}
}
export function viewing(id?: string): Access {
  const doc = findShown(id)
  return doc ? { view: moduleOf(doc.type) } : {}
}
/** The same for a document that leaves the program. */
export const printing = (id?: string): Access => ({ right: 'print', ...viewing(id) })
export const exporting = (id?: string): Access => ({ right: 'export', ...viewing(id) })

/** What somebody is about to do with a stored document; `file` takes it out of the program. */
export type DocUse = 'view' | 'edit' | 'copy' | 'print' | 'file' | 'delete'

/** Stand before each use of a stored document: its own password, for one. Each answers whether it lets the user pass. */
export const docGates: ((doc: Doc, use: DocUse) => Promise<boolean>)[] = []

/** Whether every gate lets the user pass. */
export async function passes(doc: Doc, use: DocUse): Promise<boolean> {
  for (const gate of docGates) if (!(await gate(doc, use))) return false
  return true
}

/** The document as `getD` answers it, once every gate is open; nothing when one stays closed. */
export async function getFor(use: DocUse, id = ''): Promise<Doc | undefined> {
  const get = ['view', 'print', 'file'].includes(use) ? getShown : getD
  if (!id || (await passes(get(id), use))) return get(id)
}

/** Documents that may leave the program together: nobody is asked for the password of each. */
export function withoutLocked<Any extends Doc>(docs: readonly Any[]): readonly Any[] {
  const open = docs.filter(doc => !isLocked(doc))
  const left = docs.length - open.length
  if (left)
    toast(left === 1 ? '1 document with a password is left out' : `${left} documents with a password are left out`)
  return left ? open : docs
}
