import { Refusal } from '../core/access/access'
import { audit } from '../core/audit'
import type { Company } from '../core/company'
import { storeRecord } from '../core/kinds/storing'
import { byId, put, whole } from '../core/records/records'
import { isSale, typeName } from '../core/trade/doctypes'
import type { Doc, DocContent, DocTemplate } from '../core/trade/documents'
import { today } from '../core/values/dates'
import { gid } from '../core/values/values'
import { contentOf } from '../documents/changes/copying'
import { retax, retaxFor } from '../documents/lines'
import { makeDocument } from '../documents/making'
import { NOBODY } from '../documents/parties'
import { fxSetDocRate } from '../documents/rates'

/** What a document says, kept to make others from it. Whoever gets those may not know its password. */
export function snapOf(doc: Doc): DocContent {
  const { stamp, pw, ...snap } = contentOf(doc)
  return snap
}

/** A name for a template of a document: what it sells first tells it from others. */
export const templateName = (company: Company, { type, lines }: Doc) =>
  `${typeName(company, type)} – ${lines[0]?.desc || 'items'}`

export function saveTemplate(company: Company, doc: Doc, name: string, keepsParty: boolean) {
  const snap = { ...snapOf(doc), ...(!keepsParty && { ...NOBODY, shipTo: '' }) }
  const template: DocTemplate = { id: `tp${gid()}`, name: name.trim() || 'Template', type: doc.type, snap }
  storeRecord(company, 'templates', template, template)
}

/** The templates for documents of one side. */
export const templatesFor = ({ templates }: Company, doc: Pick<Doc, 'type'>): DocTemplate[] =>
  templates.filter(template => isSale(template) === isSale(doc))

/** Makes a document that says the same on another day, at the tax of that day. */
export function makeFrom(company: Company, type: string, snap: Partial<DocContent>, date: string): Doc {
  const { due, ...content } = snap
  const doc = makeDocument(company, type, { ...content, date })
  if (snap.date) retaxFor(company, doc, snap.date)
  return doc
}

/** A new document as a template has it. When it is due follows from its day and its party. */
export function fromTemplate(company: Company, { type, snap }: DocTemplate): Doc {
  return makeFrom(company, type, snap, today())
}

/** Writes what a template says into a document that is being written. A template without a party empties its party. */
export function applyTemplate(company: Company, doc: Doc, { type, snap }: DocTemplate) {
  const { date, due } = doc
  Object.assign(doc, structuredClone(snap), { type: doc.type, date, due })
  fxSetDocRate(company, doc)
  // A delivery note has no tax, and an invoice needs it.
  retax(company, doc, { ...doc, type })
  if (snap.date) retaxFor(company, doc, snap.date)
}

/** Gives a template other contents. */
export function storeTemplate(company: Company, id: string, doc: Doc) {
  const template = byId(company.templates, id)
  if (!template) throw new Refusal('This template was deleted. Restore it from the recycle bin first.')
  whole(company, () => {
    put(company, 'templates', { ...template, type: doc.type, snap: snapOf(doc) })
    audit(company, 'Template edited', template.name)
  })
}
