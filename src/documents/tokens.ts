import type { Company } from '../core/company'
import { money } from '../core/money/money'
import { typeName } from '../core/trade/doctypes'
import type { Doc } from '../core/trade/documents'
import { docOwed } from '../core/trade/payments'
import { fdate } from '../core/values/dates'

const due = (company: Company, doc: Doc) => money(company, docOwed(company, doc), doc.cur)

const TOKENS = new Map<string, (company: Company, doc: Doc) => string | undefined>([
  ['amount', due],
  ['total', due],
  ['number', (_, { number }) => number],
  ['customer', (_, { partyName }) => partyName],
  ['type', (company, { type }) => typeName(company, type)],
  ['date', (company, { date }) => fdate(company, date)],
  ['due', (company, { due }) => fdate(company, due)],
])

/**
 * A text of the company's with what it says of a document: "{amount} for {number}". Without a document only `{company}`
 * says something. `write` makes the values fit for where they stand.
 */
export const fillTokens = (company: Company, text: string, doc?: Doc, write = (value: string) => value): string =>
  text.replace(/\{(\w+)\}/g, (token, key) => {
    if (key === 'company') return write(company.settings.name)
    const read = TOKENS.get(key)
    return read ? write((doc && read(company, doc)) ?? '') : token
  })
