/*
 * Gathers what an e-invoice says of seller and buyer, and declares the settings and the feature
 * this needs. The seller comes from the company's settings; the buyer is put together from the
 * customer's record and what the document itself holds. Gaps are filled by fallbacks or stay
 * empty, and nothing is refused here.
 */
import type { Company } from '../../core/company'
import { feature } from '../../core/settings/features'
import { firstSettings } from '../../core/settings/settings'
import type { Doc } from '../../core/trade/documents'
import { partyOf } from '../../documents/parties'
import { EXPORT, isMarked } from '../../documents/settings/marks'

feature('peppol', {
  group: 'Selling',
  label: 'Peppol PINT-AE e-invoice (UAE)',
  // Switched off wherever the company's country isn't the Emirates.
  off: ({ settings }) => settings.country !== 'AE',
})

declare module '../../core/settings/settings' {
  interface Settings {
    /** Where the network finds the company, and what it says of it. */
    endpoint: string
    street: string
    city: string
    emirate: string
    tradeLicence: string
    licenceAuthority: string
  }
}
firstSettings({
  endpoint: '',
  street: '',
  city: '',
  emirate: 'Dubai',
  tradeLicence: '',
  licenceAuthority: '',
})

/** Seller or buyer, as an e-invoice names them. */
export interface EinvoiceParty {
  /** Where the network delivers to. */
  endpoint: string
  name: string
  street: string
  city: string
  emirate: string
  country: string
  trn: string
  licence: string
  authority: string
  email: string
  phone: string
}

/** Who gets invoices of buyers that aren't in the network. */
const OUTSIDE = { abroad: '9900000099', here: '9900000098' }

/**
 * Name, tax number, e-mail and phone of the buyer come from the document alone, street and city
 * from the customer's record first. An endpoint is sought in the record, then in the first ten
 * characters of the tax number (100123456700003 gives 1001234567), and last by whether the
 * document is marked as an export.
 */
export function peppolParties(company: Company, doc: Doc): { seller: EinvoiceParty; buyer: EinvoiceParty } {
  const { settings } = company
  const { taxId = '', address = '', email = '', phone = '' } = settings
  const customer = partyOf(company, doc)
  const { partyName = '', partyTax = '', partyAddr = '', partyEmail = '', partyPhone = '' } = doc
  // The first line counts as the street and the second as the city; further lines are dropped.
  const [street = '', city = ''] = partyAddr.split('\n').map(line => line.trim())
  return {
    seller: {
      endpoint: settings.endpoint || taxId.slice(0, 10),
      name: settings.name.replace(/\s*\(Sample\)/, ''),
      street: settings.street || address.split('\n')[0] || '',
      city: settings.city,
      emirate: settings.emirate,
      country: 'AE',
      trn: taxId,
      licence: settings.tradeLicence,
      authority: settings.licenceAuthority,
      email,
      phone,
    },
    buyer: {
      endpoint: customer?.endpoint || partyTax.slice(0, 10) || (isMarked(doc, EXPORT) ? OUTSIDE.abroad : OUTSIDE.here),
      name: partyName,
      street: customer?.street || street,
      city: customer?.city || city,
      emirate: customer?.region || '',
      country: customer?.country || 'AE',
      trn: partyTax,
      licence: customer?.licence || '',
      authority: customer?.licenceAuthority || '',
      email: partyEmail,
      phone: partyPhone,
    },
  }
}
