/*
 * Writes a sales document as an e-invoice in UBL, an XML format. `peppolXML` expects a document
 * that already has its identifier from `withUuid`, builds a tree of elements from its parties and
 * figures and hands that to `writeXML`. Net amounts and totals are counted in coins and become
 * decimals only as they are written, so that they add up in the file. Elements appear in the order
 * in which they are listed here, and UBL prescribes that order, so a new one has to go in at its
 * proper place. Whether the document is fit to be sent is a matter for `peppolCheck`, not for this
 * code.
 */
import type { Company } from '../../core/company'
import { writeXML, type Xml, xml } from '../../core/output/xml'
import { byId, put } from '../../core/records/records'
import type { Doc } from '../../core/trade/documents'
import { num } from '../../core/values/values'
import { fillTokens } from '../../documents/tokens'
import { plainNotes } from '../../printing/notes'
import { type InvoiceLine, invoiceFigures, type TaxGroup, toDirhams } from './figures'
import { type EinvoiceParty, peppolParties } from './parties'

export const PINT_CUST = 'urn:peppol:pint:billing-1@ae-1'
const PINT_PROF = 'urn:peppol:bis:billing'

/** Codes of units by how people write them. */
const UNIT_CODES: Record<string, string> = {
  pcs: 'H87',
  piece: 'H87',
  pc: 'H87',
  nos: 'H87',
  set: 'SET',
  kit: 'SET',
  kg: 'KGM',
  g: 'GRM',
  ton: 'TNE',
  l: 'LTR',
  litre: 'LTR',
  hour: 'HUR',
  hr: 'HUR',
  day: 'DAY',
  month: 'MON',
  m: 'MTR',
  meter: 'MTR',
  sqm: 'MTK',
  sqft: 'FTK',
  box: 'BX',
  pack: 'PK',
  pair: 'PR',
  roll: 'RO',
  ream: 'RM',
  dozen: 'DZN',
}

/** The kind of e-invoice that a document is: its element and the code of its type. */
export function peppolType({ type }: Doc): { root: 'Invoice' | 'CreditNote'; code: string } {
  // A debit note is an Invoice element too and differs by its code alone. Any type that isn't
  // named here counts as an ordinary invoice, so this can't be used to ask whether a type may be
  // sent.
  if (type === 'CN') return { root: 'CreditNote', code: '381' }
  return { root: 'Invoice', code: type === 'DBN' ? '383' : '380' }
}

/** The document with its lasting identifier. Whoever gets it twice knows by that. */
export function withUuid(company: Company, id: string): Doc | undefined {
  const doc = byId(company.docs, id)
  // Only a document without an identifier gets one, so sending it again doesn't make it a new
  // document to the receiver.
  if (doc && !doc.uuid) put(company, 'docs', { ...doc, uuid: crypto.randomUUID() })
  // Looked up again, because `doc` is the object from before the change and lacks the identifier.
  // An unknown id gives undefined.
  return byId(company.docs, id)
}

/**
 * A missing value becomes an empty element here. What may be left out goes through `given`.
 */
const text = (name: string, value: string | undefined, attributes?: Record<string, string>) =>
  xml(`cbc:${name}`, value ?? '', attributes)

/** Networks refuse elements that say nothing. */
const given = (name: string, value: string | undefined) => Boolean(value) && text(name, value)

const VAT = xml('cac:TaxScheme', [text('ID', 'VAT')])

/**
 * Used for totals and, under another name, for lines. The reason for an exemption belongs to
 * TaxCategory only; the category of a line has no such element.
 */
const taxCategory = (name: string, category: string, rate: number) =>
  xml(`cac:${name}`, [
    text('ID', category),
    text('Percent', String(rate)),
    name === 'TaxCategory' && category === 'E' && text('TaxExemptionReason', 'Exempt supply'),
    VAT,
  ])

/**
 * Tax scheme and contact are left out as a whole when they would be empty. Endpoint, name and
 * country are written in any case; `peppolCheck` tells when the endpoint or the name is missing.
 */
const partyXML = ({ trn, licence, authority, ...party }: EinvoiceParty) =>
  xml('cac:Party', [
    text('EndpointID', party.endpoint, { schemeID: '0235' }),
    xml('cac:PartyName', [text('Name', party.name)]),
    xml('cac:PostalAddress', [
      given('StreetName', party.street),
      given('CityName', party.city),
      given('CountrySubentity', party.emirate),
      xml('cac:Country', [text('IdentificationCode', party.country)]),
    ]),
    Boolean(trn) && xml('cac:PartyTaxScheme', [text('CompanyID', trn), VAT]),
    xml('cac:PartyLegalEntity', [
      text('RegistrationName', party.name),
      Boolean(licence) &&
        text('CompanyID', licence, { schemeAgencyID: 'TL', ...(authority && { schemeAgencyName: authority }) }),
    ]),
    Boolean(party.phone || party.email) &&
      xml('cac:Contact', [given('Telephone', party.phone), given('ElectronicMail', party.email)]),
  ])

/** The account to pay to, if it is one in the Emirates. */
const ibanIn = (text: string) => /\bAE\d{2} ?(\d{4} ?){4}\d{3}\b/.exec(text)?.[0].replaceAll(' ', '')

/** A price may be finer than any coin: one for a thousand pieces, or one without the tax that was in it. */
const finely = (price: number) => price.toFixed(8).replace(/(\.\d\d\d*?)0+$/, '$1')

/** Writes the amounts of a document, which are in coins. */
const amounts =
  (cur: string) =>
  (name: string, amount: number): Xml =>
    text(name, (amount / 100).toFixed(2), { currencyID: cur })

/** A document as an e-invoice, part by part. */
function invoice(company: Company, doc: Doc): Xml {
  const { root, code } = peppolType(doc)
  const { settings } = company
  const { seller, buyer } = peppolParties(company, doc)
  const { lines, groups, ...sums } = invoiceFigures(company, doc)
  const cur = doc.cur || settings.currency
  // An unknown rate counts as 1 here. `peppolCheck` lists that case as a problem, so it has to be
  // asked before a file goes out.
  const dirhams = toDirhams(company, doc) ?? 1
  const amount = amounts(cur)
  // Takes coins that may still have fractions and rounds once, after converting: 450 coins at
  // 3.6725 are 1652.625, written as 16.53. Rounding before that as well would add a second error.
  const inDirhams = (name: string, exact: number) => amounts('AED')(name, Math.round(exact * dirhams))
  const isCredit = root === 'CreditNote'
  const iban = ibanIn(settings.bankDetails)

  // The sum is given without a minus for a reduction, as the indicator already tells the
  // direction. Only charges on the whole document name a tax category; those of a line follow the
  // line's own.
  const charge = (isCharge: boolean, reason: string, sum: number, category?: Xml) =>
    xml('cac:AllowanceCharge', [
      text('ChargeIndicator', String(isCharge)),
      text('AllowanceChargeReason', reason),
      amount('Amount', sum),
      category,
    ])

  const subtotal = ({ category, rate, net, tax }: TaxGroup) =>
    xml('cac:TaxSubtotal', [
      amount('TaxableAmount', net),
      amount('TaxAmount', tax),
      taxCategory('TaxCategory', category, rate),
    ])

  // Readers multiply price by quantity and compare that with the line's net, so whatever lies
  // between the two is written out as a reduction or a charge. One piece at 33.33 with a net of
  // 30.00 leaves 333 coins, a reduction of 3.33, called Discount if the document has one and
  // Rounding otherwise. If the net is the higher one, it becomes a charge called Rounding.
  function lineXML(sold: InvoiceLine, at: number): Xml {
    const { line, category, rate, qty, disc, net } = sold
    const item = byId(company.items, line.itemId)
    // Units are found whatever their case and the spaces around them; those that the table doesn't
    // know become C62.
    const unitCode = UNIT_CODES[(line.unit ?? '').trim().toLowerCase()] ?? 'C62'
    // Goes on with the price as it will be written, to eight decimals. The full price would leave
    // a difference that a reader of the file can't reproduce.
    const full = Number(finely(sold.full))
    const off = Number(finely((full * disc) / 100))
    /** What the whole document is cheaper by, and what rounding leaves. */
    const left = Math.round(Number((qty * (full - off) * 100).toFixed(4))) - net
    // Prices don't go through `amount`, whose two decimals would turn 0.1255 into 0.13.
    const price = (name: string, value: number) => text(name, finely(value), { currencyID: cur })
    return xml(`cac:${root}Line`, [
      text('ID', String(at + 1)),
      text(isCredit ? 'CreditedQuantity' : 'InvoicedQuantity', String(qty), { unitCode }),
      amount('LineExtensionAmount', net),
      left !== 0 && charge(left < 0, left > 0 && num(doc.discount) ? 'Discount' : 'Rounding', Math.abs(left)),
      xml('cac:Item', [
        text('Description', line.spec || line.desc),
        text('Name', line.desc),
        Boolean(item?.code) && xml('cac:SellersItemIdentification', [text('ID', item?.code)]),
        xml('cac:CommodityClassification', [
          text('ItemClassificationCode', item?.kind || (item && !item.track ? 'S' : 'G'), { listID: 'AE-ItemType' }),
        ]),
        taxCategory('ClassifiedTaxCategory', category, rate),
      ]),
      xml('cac:Price', [
        price('PriceAmount', full - off),
        text('BaseQuantity', '1', { unitCode }),
        disc !== 0 &&
          xml('cac:AllowanceCharge', [
            text('ChargeIndicator', 'false'),
            price('Amount', off),
            price('BaseAmount', full),
          ]),
      ]),
      xml('cac:ItemPriceExtension', [
        inDirhams('Amount', net + sold.tax * 100),
        xml('cac:TaxTotal', [inDirhams('TaxAmount', sold.tax * 100)]),
      ]),
    ])
  }

  // The same field means two things: on a credit note it is the number of the invoice that is
  // credited, on the other types that of an order.
  const reference = isCredit
    ? xml('cac:BillingReference', [xml('cac:InvoiceDocumentReference', [text('ID', doc.ref)])])
    : xml('cac:OrderReference', [text('ID', doc.ref)])

  // In a foreign currency there are two tax totals: the first in that currency with its groups,
  // the second in dirhams with the sum alone, converted from the exact tax. Freight is no part of
  // the lines' net. It is added from TaxExclusiveAmount onwards and stands in the zero-rated
  // category, while rounding touches only the payable amount.
  return xml(
    root,
    [
      text('CustomizationID', PINT_CUST),
      text('ProfileID', PINT_PROF),
      text('ProfileExecutionID', doc.ptx || '00000000'),
      text('ID', doc.number),
      text('UUID', doc.uuid),
      text('IssueDate', doc.date),
      !isCredit && given('DueDate', doc.due),
      text(`${root}TypeCode`, code),
      given('Note', (isCredit && doc.cnReason) || fillTokens(company, plainNotes(doc.notes ?? ''), doc)),
      text('DocumentCurrencyCode', cur),
      cur !== 'AED' && text('TaxCurrencyCode', 'AED'),
      Boolean(doc.ref) && reference,
      xml('cac:AccountingSupplierParty', [partyXML(seller)]),
      xml('cac:AccountingCustomerParty', [partyXML(buyer)]),
      xml('cac:PaymentMeans', [
        text('PaymentMeansCode', '30'),
        Boolean(iban) && xml('cac:PayeeFinancialAccount', [text('ID', iban)]),
      ]),
      Boolean(doc.payTerm) && xml('cac:PaymentTerms', [text('Note', doc.payTerm)]),
      sums.shipping !== 0 && charge(true, 'Freight', sums.shipping, taxCategory('TaxCategory', 'Z', 0)),
      xml('cac:TaxTotal', [amount('TaxAmount', sums.tax), ...groups.map(subtotal)]),
      cur !== 'AED' && xml('cac:TaxTotal', [inDirhams('TaxAmount', sums.exactTax * 100)]),
      xml('cac:LegalMonetaryTotal', [
        amount('LineExtensionAmount', sums.net),
        amount('TaxExclusiveAmount', sums.net + sums.shipping),
        amount('TaxInclusiveAmount', sums.net + sums.shipping + sums.tax),
        sums.shipping !== 0 && amount('ChargeTotalAmount', sums.shipping),
        sums.rounding !== 0 && amount('PayableRoundingAmount', sums.rounding),
        amount('PayableAmount', sums.total),
      ]),
      ...lines.map(lineXML),
    ],
    {
      xmlns: `urn:oasis:names:specification:ubl:schema:xsd:${root}-2`,
      'xmlns:cac': 'urn:oasis:names:specification:ubl:schema:xsd:CommonAggregateComponents-2',
      'xmlns:cbc': 'urn:oasis:names:specification:ubl:schema:xsd:CommonBasicComponents-2',
    },
  )
}

/** The file that a provider gets. The document has its identifier by then: `withUuid`. */
export const peppolXML = (company: Company, doc: Doc): string => writeXML(invoice(company, doc))
