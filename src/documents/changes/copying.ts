import type { Company } from '../../core/company'
import { isNote, isSale, T } from '../../core/trade/doctypes'
import { atCounter, type Doc, type DocContent, type DocLine } from '../../core/trade/documents'
import { today } from '../../core/values/dates'
import { retax, retaxFor } from '../lines'
import { makeDocument } from '../making'
import { NOBODY } from '../parties'
import { proposePrice } from '../prices'
import { fxSetDocRate } from '../rates'
import { leftFor } from './parts'

/** Who let a document pass, and where it was sent. */
export const PASSED_FIELDS: readonly string[] = [
  ...['appr', 'approval', 'apprBy', 'apprOk', 'matchNote', 'uuid', 'einv', 'irn', 'zatca', 'peppolSent', 'ediSent'],
]

/** What belongs to one document alone. No copy takes it over, whatever it is made for. */
export const OWN_FIELDS: string[] = [
  ...['id', 'number', 'created', 'modified', 'modifiedBy', 'versions', 'status', 'hl', 'draftOnly', 'deletedAt'],
  // Where it came from, and what came of it.
  ...['from', 'opening', 'recurId', 'subId', 'subKey', 'ext', 'reqId', 'rfqId', 'icLink', 'intFor', 'convertedTo'],
  ...['einvIn', 'srcHash', 'woId'],
  ...PASSED_FIELDS,
  ...['sent', '_payments', '_new', '_tpl', '_rec'],
]

/** What belongs to the lines of one document alone. */
export const OWN_LINE_FIELDS: string[] = ['bills', 'serial']

const without = (fields: readonly string[], record: object) =>
  Object.fromEntries(Object.entries(record).filter(([key]) => !fields.includes(key)))

export const copyOfLine = (line: DocLine) => structuredClone(without(OWN_LINE_FIELDS, line)) as unknown as DocLine

/** What a document says, to be said by another one. */
export const contentOf = (doc: Doc): DocContent =>
  structuredClone({
    ...without(OWN_FIELDS, doc),
    lines: doc.lines.map(line => without(OWN_LINE_FIELDS, line)),
    // That it was sold at the counter, and only refers to that.
    ...(atCounter(doc) && { pos: undefined, ref: '' }),
  }) as never

/** What a document says, from today on: when the copy is due follows from its party. */
function fromToday(doc: Doc): DocContent {
  const { due, ...content } = contentOf(doc)
  return { ...content, date: today() }
}

/** The same document once more. */
export function duplicate(company: Company, source: Doc): Doc {
  const doc = makeDocument(company, source.type, fromToday(source))
  followRate(company, doc, source)
  return doc
}

/** What is sold on another day is taxed as on that day. What comes back was taxed already. */
function followRate(company: Company, doc: Doc, source: Doc) {
  const { sale, buy } = T[doc.type] ?? {}
  if (sale !== -1 && buy !== -1) retaxFor(company, doc, source.date)
}

/** What the next document refers to. */
function refFrom({ number }: Doc, { ref }: DocContent, type: string): string {
  // The number that a supplier gave his bill stands on it, not in our order.
  if (type === 'PB') return ''
  // What a credit note refers to is printed as the invoice that it corrects.
  return (type !== 'CN' && ref) || number
}

/** The next document on the way of a sale or a purchase. */
export function convert(company: Company, source: Doc, type: string): Doc {
  const otherSide = isSale(source) !== isSale({ type })
  const left = leftFor(company, source, { id: '', type })
  const content = fromToday({ ...source, ...left })
  Object.assign(content, { ref: refFrom(source, content, type), stamp: '' })
  // It is about the same goods.
  for (const [at, { serial }] of left.lines.entries()) if (serial) Object.assign(content.lines[at] ?? {}, { serial })
  if (otherSide) {
    Object.assign(content, NOBODY)
    // What was agreed with one side doesn't bind the other, and standard words are different there.
    delete content.terms
    delete content.payTerm
    // A supplier's prices may stand in what he sent.
    delete content.pdfs
    if (!content.notes || content.notes === company.settings.notes) delete content.notes
  }
  // When an invoice has to be paid says nothing about a credit note.
  if (isNote({ type }) && !isNote(source)) delete content.terms
  const doc = makeDocument(company, type, content)
  doc.from = source.id
  if (otherSide && !isSale(doc)) priceAtCost(company, doc)
  retax(company, doc, source)
  followRate(company, doc, source)
  return doc
}

/** What is bought for a customer has prices of its own, and no discount of his. */
function priceAtCost(company: Company, doc: Doc) {
  doc.discount = 0
  for (const line of doc.lines) {
    proposePrice(company, doc, line)
    line.disc = 0
  }
}

/** Writes the lines of another document into one that is being written, and its party where there is none yet. */
export function fillFrom(company: Company, doc: Doc, source: Doc) {
  const { partyId, partyName, partyAddr, partyEmail, partyPhone, partyTax, shipTo, pos, ...content } = contentOf({
    ...source,
    ...leftFor(company, source, doc),
  })
  const { lines, cur, rate, rateDate, rateSrc, taxInc } = content
  if (!doc.partyName) {
    const before = { ...doc }
    Object.assign(doc, { partyId, partyName, partyAddr, partyEmail, partyPhone, partyTax, shipTo, pos })
    retax(company, doc, before)
  }
  // Prices mean nothing without their currency.
  Object.assign(doc, { lines, cur, rate, rateDate, rateSrc, taxInc })
  fxSetDocRate(company, doc)
  if (doc.type !== 'PB') doc.ref ||= source.number
  doc.from = source.id
  retax(company, doc, source)
  followRate(company, doc, source)
}
