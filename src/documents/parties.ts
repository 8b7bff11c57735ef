import type { Company } from '../core/company'
import { byId } from '../core/records/records'
import { isSale, partiesOf } from '../core/trade/doctypes'
import type { DocContent } from '../core/trade/documents'
import type { Party } from '../core/trade/parties'
import { addDays } from '../core/values/dates'
import { num } from '../core/values/values'

/** The party of a document as it is now, if it is one of the company's. */
export const partyOf = (company: Company, { type, partyId }: Pick<DocContent, 'type' | 'partyId'>) =>
  byId(company[partiesOf(type)], partyId)

/** The days that a payment term names: "Net 30 days". */
export function termDays(payTerm = ''): number | undefined {
  const days = payTerm.match(/(\d+) *days?\b/i)?.[1]
  return days === undefined ? undefined : Number(days)
}

/** Days until a party has to pay, where that was agreed. What its payment term says is printed, so it counts. */
export const partyDays = ({ payTerm, terms }: Partial<Party> = {}) => termDays(payTerm) ?? (num(terms) || undefined)

/** What a document of some day takes over from a party. It stays as it was that day. */
export function partySnap(date: string, party: Party): Partial<DocContent> {
  const days = partyDays(party)
  return {
    partyId: party.id,
    partyName: party.name,
    partyAddr: party.address ?? '',
    partyEmail: party.email ?? '',
    partyPhone: party.phone ?? '',
    partyTax: party.taxId ?? '',
    shipTo: party.ship ?? '',
    ...(days !== undefined && { due: addDays(date, days) }),
    ...(party.payTerm && { payTerm: party.payTerm }),
  }
}

/** What a document says of a party that isn't in the list. */
export const typedParty = (doc: DocContent): Partial<Party> => ({
  name: doc.partyName,
  address: doc.partyAddr,
  email: doc.partyEmail,
  phone: doc.partyPhone,
  taxId: doc.partyTax,
  ...(isSale(doc) && { ship: doc.shipTo }),
})

/** A customer's details mean nothing to a supplier. Where the goods go may stay. */
export const NOBODY = { partyId: '', partyName: '', partyAddr: '', partyEmail: '', partyPhone: '', partyTax: '' }
