import type { Company } from '../core/company'
import { defaultTaxRate } from '../core/money/region'
import { loadSteps } from '../core/normalize'
import { byId, put } from '../core/records/records'
import type { Doc } from '../core/trade/documents'
import { addDays } from '../core/values/dates'
import { retax } from './lines'
import { makeDocument } from './making'
import { partyDays, partyOf, partySnap } from './parties'
import { storeMade } from './storing'

/** Days that it runs where nothing was agreed with its party. */
const DUE_DAYS = 15

const OPS = 'ops_'

/** The id of the document that follows from an event. */
export const opsId = (key: string) => OPS + key

/**
 * Stores the document that follows from an event, such as a requisition that is ordered. `key` names the event: a second
 * document is never made from it, and nothing is answered. `billedOn` finds an invoice or a bill by it, for as long as it
 * counts. Prices are in the company's currency, without tax; a line that names no tax has the usual one.
 */
export function opsDoc(
  company: Company,
  type: string,
  key: string,
  content: Partial<Doc> & Pick<Doc, 'partyId' | 'date' | 'lines'>,
): Doc | undefined {
  if (byId(company.docs, opsId(key))) return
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
      ...{ unit: '', mode: 'qty', disc: 0, tax: defaultTaxRate(company, date), bills: [key] },
      ...line,
    })),
  })
  // Customers abroad pay no tax, whatever was agreed.
  retax(company, doc, { ...doc, partyId: '' })
  return storeMade(company, { ...doc, id: opsId(key) })
}

/** What older versions made doesn't name its event on its lines. */
loadSteps.push(company => {
  for (const list of ['docs', 'bin'] as const)
    put<'docs' | 'bin'>(
      company,
      list,
      company[list]
        .filter(({ id, lines }) => id.startsWith(OPS) && !lines.some(({ bills }) => bills))
        .map(doc => ({ ...doc, lines: doc.lines.map(line => ({ ...line, bills: [doc.id.slice(OPS.length)] })) })),
    )
})
