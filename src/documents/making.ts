import type { Company } from '../core/company'
import { docOpt } from '../core/settings/docoptions'
import { FIRST_WAREHOUSE } from '../core/stock/warehouses'
import { isSale } from '../core/trade/doctypes'
import type { Doc, DocContent } from '../core/trade/documents'
import { nextNumber } from '../core/trade/numbering'
import { addDays, today } from '../core/values/dates'
import { gid, num } from '../core/values/values'
import { blankLine, usualMarks } from './lines'
import { NOBODY, partyOf } from './parties'
import { fxSetDocRate } from './rates'

/** Days that a document runs: those of its party, or the company's. */
export const dueDays = (company: Company, doc: Pick<DocContent, 'type' | 'partyId'>) =>
  num(partyOf(company, doc)?.terms) || num(company.settings.dueDays) || 15

/** The type of an everyday sale. */
export const defSale = ({ settings: { country, taxRate } }: Company) =>
  country === 'AE' || num(taxRate) > 0 ? 'TI' : 'INV'

/** A new document with the next free number of its type, to be completed and stored. */
export function makeDocument(company: Company, type: string, content: Partial<DocContent> = {}): Doc {
  const { settings, warehouses } = company
  const date = content.date || today()
  const sells = isSale({ type })
  const doc: Doc = {
    id: `d${gid()}`,
    number: nextNumber(company, type, date),
    status: 'draft',
    created: Date.now(),
    due: addDays(date, dueDays(company, { type, partyId: content.partyId })),
    ...NOBODY,
    shipTo: '',
    spId: '',
    ref: '',
    extra: {},
    discount: 0,
    shipping: 0,
    notes: sells ? settings.notes : '',
    terms: sells ? settings.terms : '',
    stamp: '',
    watermark: '',
    showQR: docOpt(company, type, 'dQR'),
    showSign: docOpt(company, type, 'dSign'),
    cur: settings.currency,
    rate: '',
    taxInc: docOpt(company, type, 'dTaxInc') || settings.taxInclusive,
    round: docOpt(company, type, 'dRound'),
    photos: [],
    priv: '',
    wh: warehouses[0]?.id ?? FIRST_WAREHOUSE,
    cc: '',
    ptx: usualMarks(company, { type, partyId: content.partyId }),
    lines: [],
    ...structuredClone(content),
    date,
    type,
  }
  // What was copied keeps its own rate where none is known for the day.
  fxSetDocRate(company, doc)
  if (!doc.lines.length) doc.lines.push(blankLine(company, doc))
  return doc
}
