import { currentUser, demand, Refusal } from '../../core/access/access'
import type { Company } from '../../core/company'
import { byId } from '../../core/records/records'
import { isSale } from '../../core/trade/doctypes'
import type { Doc } from '../../core/trade/documents'
import { docFinishers, storeDocument } from '../storing'
import { PASSED_FIELDS } from './copying'

/** Versions that a document keeps. */
const MOST = 8

/** What no earlier version takes back: where the document was sent meanwhile, and who may open it. */
const KEPT = [...PASSED_FIELDS, 'pw']

/** What only the document itself has: its files would be there many times, and who saved it changes each time. */
const OWN = ['versions', 'pdfs', 'intl', 'modified', 'modifiedBy']
const snapOf = (doc: Doc) =>
  Object.fromEntries(Object.entries(doc).filter(([key]) => !OWN.includes(key))) as never as Doc

function isChanged(doc: object, before: object): boolean {
  const fields = new Set(Object.keys({ ...doc, ...before })) as Set<never>
  return [...fields].some(field => JSON.stringify(doc[field]) !== JSON.stringify(before[field]))
}

/** Keeps what a save replaces. */
function keepVersion(_: Company, doc: Doc, previous?: Doc) {
  delete doc.versions
  if (!previous) return
  const { versions = [] } = previous
  const snap = snapOf(previous)
  const replaced = { at: new Date().toISOString(), by: currentUser()?.name ?? '', snap }
  const kept = isChanged(snapOf(doc), snap) ? [...versions, replaced].slice(-MOST) : versions
  if (kept.length) doc.versions = [...kept]
}

/** The id under which an earlier version is shown. */
export const versionId = (id: string, at: number) => `${id}@${at}`

/** A document as it was, with what no version takes back. */
export function findVersion({ docs }: Company, id: string): Doc | undefined {
  const [, docId, at] = /^(.+)@(\d+)$/.exec(id) ?? []
  const doc = byId(docs, docId)
  const { snap } = (at && doc?.versions?.[Number(at)]) || {}
  if (!doc || !snap) return
  return { ...snap, ...Object.fromEntries(KEPT.map(field => [field, doc[field as keyof Doc]])) }
}

/** Brings an earlier version back. What it replaces becomes one, too. */
export function restoreVersion(company: Company, id: string, at: number): Doc {
  const doc = byId(company.docs, id)
  const version = findVersion(company, versionId(id, at))
  if (!doc || !version) throw new Refusal('This version is no longer there')
  for (const each of [doc, version]) demand({ right: 'editSaved', edit: isSale(each) ? 'sales' : 'purch' })
  const restored = { ...doc, ...version }
  // Its prices were agreed then: the user sets none.
  return storeDocument(company, restored, restored)
}

export function install() {
  docFinishers.push(keepVersion)
}
