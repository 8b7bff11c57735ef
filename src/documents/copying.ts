import type { Company } from '../core/company'
import { addDays, today } from '../core/dates'
import { byId } from '../core/records'
import { T } from '../core/trade/doctypes'
import type { Doc, DocContent } from '../core/trade/documents'
import { num } from '../core/values'
import { retax } from './lines'
import { dueDays, makeDocument } from './making'
import { NOBODY } from './parties'

/** What belongs to one document alone. No copy takes it over, whatever it is made for. */
export const OWN_FIELDS: string[] = [
  ...['id', 'number', 'created', 'status', 'hl', 'draftOnly', 'opening', 'from', 'recurId', 'ext', 'uuid', 'einv'],
  ...['appr', 'approval', 'versions', 'icLink', 'subId', 'subKey', 'deletedAt', '_payments', '_new', '_tpl', '_rec'],
]

/** What a document says, to be said by another one. */
export const contentOf = (doc: Doc): DocContent =>
  Object.fromEntries(Object.entries(structuredClone(doc)).filter(([key]) => !OWN_FIELDS.includes(key))) as never

const fromToday = (company: Company) => ({ date: today(), due: addDays(today(), dueDays(company)) })

/** The same document once more, from today on. */
export const duplicate = (company: Company, doc: Doc): Doc =>
  makeDocument(company, doc.type, { ...contentOf(doc), ...fromToday(company) })

/** The next document on the way of a sale or a purchase. */
export function convert(company: Company, source: Doc, type: string): Doc {
  const [before, after] = [T[source.type]?.party, T[type]?.party]
  const doc = makeDocument(company, type, {
    ...contentOf(source),
    ...fromToday(company),
    ref: source.ref || source.number,
    stamp: '',
    ...(before !== after && NOBODY),
  })
  doc.from = source.id
  if (after === 's')
    for (const line of doc.lines) {
      const item = byId(company.items, line.itemId)
      if (item) line.price = num(item.cost) || num(item.price)
      line.disc = 0
    }
  retax(company, doc, source)
  return doc
}

/** Writes the lines of another document into one that is being written, and its party where there is none yet. */
export function fillFrom(company: Company, doc: Doc, source: Doc) {
  const { lines, partyId, partyName, partyAddr, partyEmail, partyPhone, partyTax, shipTo } = contentOf(source)
  const before = { ...doc, type: source.type }
  doc.lines = lines
  if (!doc.partyName) Object.assign(doc, { partyId, partyName, partyAddr, partyEmail, partyPhone, partyTax, shipTo })
  doc.ref ||= source.number
  doc.from = source.id
  retax(company, doc, before)
}
