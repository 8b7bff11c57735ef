import type { Company } from '../core/company'
import { docOpt } from '../core/settings/docoptions'
import { FIRST_WAREHOUSE } from '../core/stock/warehouses'
import { isNote, isSale } from '../core/trade/doctypes'
import type { Doc, DocContent } from '../core/trade/documents'
import { nextNumber } from '../core/trade/numbering'
import { addDays, today } from '../core/values/dates'
import { gid, num } from '../core/values/values'
import { blankLine, usualMarks } from './lines'
import { NOBODY, partyDays, partyOf, termDays } from './parties'
import { fxSetDocRate } from './rates'

/** Days that a document runs: those that its payment term names, its party's, or the company's. */
export const dueDays = (company: Company, doc: Pick<DocContent, 'type' | 'partyId' | 'payTerm'>) =>
  termDays(doc.payTerm) ?? partyDays(partyOf(company, doc)) ?? (num(company.settings.dueDays) || 15)

/** The type of an everyday sale. */
export const defSale = ({ settings: { country, taxRate } }: Company) =>
  country === 'AE' || num(taxRate) > 0 ? 'TI' : 'INV'

/** The company's terms for its sales. They tell when to pay, and nobody has to pay a credit note. */
export const usualTerms = ({ settings }: Company, type: string) =>
  isSale({ type }) && !isNote({ type }) ? settings.terms : ''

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
    due: addDays(date, dueDays(company, { ...content, type })),
    ...NOBODY,
    shipTo: '',
    spId: '',
    ref: '',
    extra: {},
    discount: 0,
    shipping: 0,
    notes: sells ? settings.notes : '',
    terms: usualTerms(company, type),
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
    ...(isNote({ type }) && { payTerm: '' }),
  }
  // What was copied keeps its own rate where none is known for the day.
  fxSetDocRate(company, doc)
  if (!doc.lines.length) doc.lines.push(blankLine(company, doc))
  return doc
}
