import type { Company } from '../core/company'
import { defaultTaxRate } from '../core/money/region'
import { byId } from '../core/records/records'
import type { Doc } from '../core/trade/documents'
import { addDays } from '../core/values/dates'
import { retax } from './lines'
import { makeDocument } from './making'
import { partyDays, partyOf, partySnap } from './parties'
import { storeMade } from './storing'

/** Days that it runs where nothing was agreed with its party. */
const DUE_DAYS = 15

const idOf = (key: string) => `ops_${key}`

/** The document that was made from an event. */
export const opsDocOf = ({ docs }: Company, key: string): Doc | undefined => byId(docs, idOf(key))

/**
 * Stores the document that follows from an event, such as a requisition that is ordered. `key` names the event: a second
 * document is never made from it, and nothing is answered. Prices are in the company's currency, without tax; a line that
 * names no tax has the usual one.
 */
export function opsDoc(
  company: Company,
  type: string,
  key: string,
  content: Partial<Doc> & Pick<Doc, 'partyId' | 'date' | 'lines'>,
): Doc | undefined {
  if (opsDocOf(company, key)) return
  const { partyId, date, lines } = content
  const party = partyOf(company, { type, partyId })
  const doc = makeDocument(company, type, {
    ...(party && partySnap(date, party)),
    due: addDays(date, partyDays(party) ?? DUE_DAYS),
    notes: '',
    terms: '',
    taxInc: false,
    round: false,
    ...content,
    lines: lines.map(line => ({
      ...{ unit: '', mode: 'qty', disc: 0, tax: defaultTaxRate(company, date) },
      ...line,
    })),
  })
  // Customers abroad pay no tax, whatever was agreed.
  retax(company, doc, { ...doc, partyId: '' })
  return storeMade(company, { ...doc, id: idOf(key) })
}
