// @vitest-environment happy-dom
import { beforeEach, expect, test } from 'vitest'
import { type Company, newCompany } from '../../core/company'
import { fxAdd } from '../../core/money/rates'
import { put } from '../../core/records/records'
import type { Settings } from '../../core/settings/settings'
import { openStore, storeWith } from '../../core/store'
import { type Doc, type DocLine, docTotals } from '../../core/trade/documents'
import { duplicate } from '../../documents/changes/copying'
import { makeDocument } from '../../documents/making'
import { storeDocument } from '../../documents/storing'
import { readUBL } from '../../insights/ubl'
import * as extraTaxes from '../extrataxes'
import { peppolCheck } from './checks'
import { peppolXML, withUuid } from './document'
import { einvImportXML } from './receiving'

/**
 * Has what `peppolCheck` asks of a seller, so a test only blanks what it wants to be missing. The
 * name is expected in the file without its part in brackets, and the IBAN, which stands on the
 * second line in groups, without its spaces.
 */
const seller: Partial<Settings> = {
  name: 'Noor Trading (Sample)',
  taxId: '100123456700003',
  tradeLicence: 'CN-1001',
  licenceAuthority: 'DED',
  street: 'Tamra Street 4',
  city: 'Dubai',
  emirate: 'Dubai',
  bankDetails: 'Gulf Bank\nIBAN AE07 0331 2345 6789 0123 456',
}
const customers = [{ id: 'amal', name: 'Amal', taxId: '100765432100003', region: 'Sharjah', city: 'Sharjah' }]
/**
 * The given settings come last, so they win over those of the seller.
 */
const companyWith = (settings: Partial<Settings> = {}) =>
  newCompany({
    customers,
    items: [{ id: 'pen', name: 'Pen', code: 'P-1', track: true }],
    settings: { ...seller, allowNeg: true, ...settings },
  })

let company: Company
// Tests store documents, suppliers and rates, so each one starts with a company of its own.
beforeEach(() => {
  company = companyWith()
  openStore(storeWith(company))
})

const line = (qty: number, price: number, more: Partial<DocLine> = {}): DocLine => ({
  desc: 'Pen',
  unit: 'pcs',
  qty,
  price,
  tax: 5,
  taxCat: 'S',
  ...more,
})
/**
 * The document is stored before it gets its identifier, because `withUuid` finds it by its id
 * among the stored ones. The defaults include a reference and a reason, without which each credit
 * note would fail the check. `more` comes after them and can blank either.
 */
const store = (type: string, more: Partial<Doc>, into = company) =>
  withUuid(
    into,
    storeDocument(
      into,
      makeDocument(into, type, {
        date: '2026-05-10',
        partyId: 'amal',
        partyName: 'Amal',
        partyTax: '100765432100003',
        ref: 'PO-7',
        cnReason: 'Returned',
        ...more,
      }),
    ).id,
  ) as Doc

/** Children of each element in the order that UBL 2.1 demands, as far as anybody here may use them. */
const SUMS = 'TaxTotal LegalMonetaryTotal'
const PARTIES = 'AccountingSupplierParty AccountingCustomerParty PaymentMeans PaymentTerms AllowanceCharge'
const ORDER: Record<string, string> = {
  Invoice: `CustomizationID ProfileID ProfileExecutionID ID UUID IssueDate DueDate InvoiceTypeCode Note DocumentCurrencyCode TaxCurrencyCode OrderReference BillingReference ${PARTIES} ${SUMS} InvoiceLine`,
  CreditNote: `CustomizationID ProfileID ProfileExecutionID ID UUID IssueDate CreditNoteTypeCode Note DocumentCurrencyCode TaxCurrencyCode OrderReference BillingReference ${PARTIES} ${SUMS} CreditNoteLine`,
  Party: 'EndpointID PartyName PostalAddress PartyTaxScheme PartyLegalEntity Contact',
  PostalAddress: 'StreetName CityName CountrySubentity Country',
  PartyTaxScheme: 'CompanyID TaxScheme',
  PartyLegalEntity: 'RegistrationName CompanyID',
  Contact: 'Telephone ElectronicMail',
  PaymentMeans: 'PaymentMeansCode PayeeFinancialAccount',
  AllowanceCharge: 'ChargeIndicator AllowanceChargeReason Amount BaseAmount TaxCategory',
  TaxTotal: 'TaxAmount TaxSubtotal',
  TaxSubtotal: 'TaxableAmount TaxAmount TaxCategory',
  TaxCategory: 'ID Percent TaxExemptionReason TaxScheme',
  ClassifiedTaxCategory: 'ID Percent TaxScheme',
  LegalMonetaryTotal:
    'LineExtensionAmount TaxExclusiveAmount TaxInclusiveAmount ChargeTotalAmount PayableRoundingAmount PayableAmount',
  InvoiceLine: 'ID InvoicedQuantity LineExtensionAmount AllowanceCharge Item Price ItemPriceExtension',
  CreditNoteLine: 'ID CreditedQuantity LineExtensionAmount AllowanceCharge Item Price ItemPriceExtension',
  Item: 'Description Name SellersItemIdentification CommodityClassification ClassifiedTaxCategory',
  Price: 'PriceAmount BaseQuantity AllowanceCharge',
  ItemPriceExtension: 'Amount TaxTotal',
}

const parse = (xml: string) => new DOMParser().parseFromString(xml, 'application/xml').documentElement
/**
 * Goes down the path one level at a time through direct children, so an element of the same name
 * deeper inside isn't found. Prefixes don't matter, as `localName` leaves them out. Each level
 * keeps all its matches: `TaxTotal/TaxAmount` gives two elements where there are two totals.
 */
const all = (element: Element, way: string): Element[] =>
  way
    .split('/')
    .reduce((found, name) => found.flatMap(each => [...each.children].filter(c => c.localName === name)), [element])
/**
 * An element that isn't there reads as an empty text, which `coins` turns into 0. Optional amounts
 * such as PayableRoundingAmount can therefore be added without asking for them first.
 */
const text = (element: Element, way: string) => all(element, way)[0]?.textContent ?? ''
/** In hundredths, so that sums are exact. */
const coins = (element: Element, way: string) => Math.round(Number(text(element, way)) * 100)
const sum = (elements: Element[], way: string) => elements.reduce((total, each) => total + coins(each, way), 0)

/**
 * Turns the children into their places in the parent's list and expects these to be sorted
 * already. A TaxCategory with ID, Percent and TaxScheme gives 0, 1, 3, which passes, since gaps
 * and repeats are fine. A child that isn't in the list gives -1 and fails. Below a parent that has
 * no list, all places are 0, so only its descendants are checked.
 */
function checkOrder(element: Element) {
  const order = ORDER[element.localName]?.split(' ')
  const places = [...element.children].map(({ localName }) => order?.indexOf(localName) ?? 0)
  expect(places, element.localName).toEqual([...places].sort((a, b) => a - b))
  expect(places, element.localName).not.toContain(-1)
  for (const child of element.children) checkOrder(child)
}

/** The rules of EN 16931 about amounts. */
function checkSums(root: Element) {
  const lines = [...all(root, 'InvoiceLine'), ...all(root, 'CreditNoteLine')]
  const [total] = all(root, 'LegalMonetaryTotal') as [Element]
  const net = coins(total, 'LineExtensionAmount')
  // Only the charges directly below the root, not those inside lines. They are added without a
  // look at their ChargeIndicator, because freight is all that the writer puts there, and it does
  // so as a charge.
  const charged = sum(all(root, 'AllowanceCharge'), 'Amount')
  // The first TaxTotal is the one in the document's currency. One in dirhams may follow it and
  // must not be mixed in.
  const tax = coins(root, 'TaxTotal/TaxAmount')
  const groups = all(all(root, 'TaxTotal')[0] as Element, 'TaxSubtotal')
  expect(sum(lines, 'LineExtensionAmount')).toBe(net)
  expect(coins(total, 'TaxExclusiveAmount')).toBe(net + charged)
  expect(coins(total, 'TaxInclusiveAmount')).toBe(net + charged + tax)
  expect(coins(total, 'PayableAmount')).toBe(net + charged + tax + coins(total, 'PayableRoundingAmount'))
  expect(sum(groups, 'TaxAmount')).toBe(tax)

  for (const group of groups) {
    const [category, rate] = [text(group, 'TaxCategory/ID'), text(group, 'TaxCategory/Percent')]
    const isIn = (way: string) => (each: Element) =>
      text(each, `${way}/ID`) === category && text(each, `${way}/Percent`) === rate
    // Freight belongs to a group too: it is written with category Z and 0%, so it adds to the
    // taxable amount of that group and of no other.
    const taxable =
      sum(lines.filter(isIn('Item/ClassifiedTaxCategory')), 'LineExtensionAmount') +
      sum(all(root, 'AllowanceCharge').filter(isIn('TaxCategory')), 'Amount')
    expect(coins(group, 'TaxableAmount')).toBe(taxable)
    // Under reverse charge a group names a rate, but the tax it states is 0.
    const due = category === 'AE' ? 0 : (taxable * Number(rate)) / 100
    // Not an exact match, since the product is often no whole coin: 5% of 3333 coins is 166.65,
    // and the file can only say 166 or 167.
    expect(Math.abs(coins(group, 'TaxAmount') - due)).toBeLessThan(2)
  }
  for (const sold of lines) {
    const qty = Number(text(sold, 'InvoicedQuantity') || text(sold, 'CreditedQuantity'))
    const price = Number(text(sold, 'Price/PriceAmount'))
    // Charges of the line count up and reductions count down, as both are written as positive
    // amounts.
    const off = all(sold, 'AllowanceCharge').reduce(
      (left, each) => left + (text(each, 'ChargeIndicator') === 'true' ? 1 : -1) * coins(each, 'Amount'),
      0,
    )
    // A line that gives something back, such as one piece at -150, has to carry its minus in the
    // quantity.
    expect(price).toBeGreaterThanOrEqual(0)
    // Anyone who multiplies the written price by the quantity has to arrive at the line's net,
    // give or take a rounding. Twelve pieces at 0.0833 less 3% cost 0.080801 each, which makes
    // 96.96 coins where whole coins say 97.
    expect(Math.abs(qty * price * 100 + off - coins(sold, 'LineExtensionAmount'))).toBeLessThan(0.6)
  }
}

/**
 * Prices have three decimals, quantities run from 1 to 7, and each fifth line is zero-rated, 60 of
 * the 300. Many small roundings thus meet in two tax groups, with a discount spread over them.
 */
const many = Array.from({ length: 300 }, (_, at) =>
  line((at % 7) + 1, 0.335 + at * 1.37, { tax: at % 5 ? 5 : 0, taxCat: at % 5 ? 'S' : 'Z' }),
)
/**
 * Each of the 12 contents is tried with each of the 4 kinds below, 48 documents in all. The
 * discount of all is 10 on lines that come to 100.00 in two tax categories, so its parts don't
 * come out in whole coins.
 */
const contents: [string, Partial<Doc>][] = [
  ['one line', { lines: [line(3, 50)] }],
  ['discounts of lines', { lines: [line(3, 50, { disc: 10 }), line(7, 3.33, { disc: 12.5 })] }],
  [
    'a discount of all',
    { discount: 10, lines: [line(1, 33.33), line(1, 33.33), line(1, 33.34, { tax: 0, taxCat: 'Z' })] },
  ],
  ['prices with tax', { taxInc: true, lines: [line(3, 100), line(7, 9.99, { disc: 5 })] }],
  ['reverse charge', { lines: [line(2, 500, { taxCat: 'AE' }), line(1, 80)] }],
  ['free of tax', { lines: [line(2, 500, { tax: 0, taxCat: 'Z' }), line(1, 80, { tax: 0, taxCat: 'E' })] }],
  ['shipping', { shipping: 25.5, lines: [line(3, 19.99)] }],
  ['a whole total', { round: true, lines: [line(3, 19.99)] }],
  ['prices below a coin', { lines: [line(1000, 0.1255), line(12, 0.0833, { disc: 3 })] }],
  ['something given back', { lines: [line(2, 400), line(1, -150)] }],
  ['groups', { lines: [line(0, 0, { desc: '# Kitchen' }), line(2, 400, { mode: 'dim', l: 1.2, w: 0.7 })] }],
  ['300 lines', { discount: 77.7, lines: many }],
]
/**
 * Documents in dirhams need no rate here, the others bring their own.
 */
const kinds = [
  ['TI', 'AED', ''],
  ['CN', 'USD', 3.6725],
  ['INV', 'KWD', 11.97],
  ['DBN', 'AED', ''],
] as const

test.each(kinds.flatMap(kind => contents.map(content => [...kind, ...content] as const)))(
  '%s in %s %s: %s adds up, and reads back into the same amounts',
  (type, cur, rate, _, content) => {
    const doc = store(type, { ...content, cur, rate })
    expect(peppolCheck(company, doc)).toEqual([])
    const xml = peppolXML(company, doc)
    const root = parse(xml)
    checkOrder(root)
    checkSums(root)

    // The buyer's books, into which the seller's file is read. They need a rate of their own for a
    // foreign currency, because without one the import throws.
    const other = companyWith({ name: 'Amal' })
    if (rate) fxAdd(other, { cur, date: doc.date, rate })
    const { total, tax } = docTotals(company, doc)
    const bill = einvImportXML(other, xml, 'file') as Doc
    const read = docTotals(other, bill)
    // The file has two decimals, so the total is rounded to hundredths before it is compared. The
    // tiny addition lifts halves that floating point holds slightly too low: 1.005 * 100 is
    // 100.49999999999999 and would otherwise round to 100 instead of 101.
    expect(read.total).toBeCloseTo(Math.round(total * 100 + 1e-6) / 100, 4)
    expect(Math.abs(read.tax - tax)).toBeLessThan(0.011)
    // The seller's credit note arrives as PR and the other types as PB, with the seller's number
    // as the reference.
    expect(bill).toMatchObject({ type: type === 'CN' ? 'PR' : 'PB', partyName: 'Noor Trading', ref: doc.number, cur })
    // The same file a second time adds nothing, even when it comes by the other way.
    expect(einvImportXML(other, xml, 'asp')).toBeUndefined()
    // A copy of the bill didn't come in as an e-invoice itself, so it must not carry that mark.
    expect(duplicate(other, bill)).not.toHaveProperty('einvIn')
  },
)

test('an e-invoice says what the document says', () => {
  const doc = store('CN', {
    cur: 'USD',
    rate: 3.6725,
    notes: 'Thanks',
    ref: 'INV-1',
    cnReason: 'Torn <box> & "pen" \u0007',
    lines: [line(2, 50, { disc: 10, itemId: 'pen', unit: 'Box' })],
  })
  const root = parse(peppolXML(company, doc))
  const says = (way: string) => text(root, way)
  const [seller, buyer] = ['AccountingSupplierParty/Party', 'AccountingCustomerParty/Party']
  expect([says('UUID'), says('ProfileExecutionID'), says('TaxCurrencyCode')]).toEqual([doc.uuid, '00000000', 'AED'])
  // The reason takes the place of the notes on a credit note. Markup characters survive writing
  // and parsing, while the control character, which XML 1.0 forbids, is gone and the space before
  // it stays.
  expect([says('Note'), says('BillingReference/InvoiceDocumentReference/ID')]).toEqual(['Torn <box> & "pen" ', 'INV-1'])
  // No endpoint is set for either party. The one in the file is the first ten digits of the tax
  // number.
  expect([says(`${seller}/EndpointID`), says(`${seller}/PartyName/Name`)]).toEqual(['1001234567', 'Noor Trading'])
  expect([says(`${buyer}/EndpointID`), says(`${buyer}/PostalAddress/CountrySubentity`)]).toEqual([
    '1007654321',
    'Sharjah',
  ])
  expect(says('PaymentMeans/PayeeFinancialAccount/ID')).toBe('AE070331234567890123456')
  // Two at 50.00 less 10% make 90.00, and 5% of that is 4.50. The second total is in dirhams: 4.50
  // * 3.6725 = 16.52625, rounded to 16.53.
  expect(all(root, 'TaxTotal/TaxAmount').map(({ textContent }) => textContent)).toEqual(['4.50', '16.53'])
  const price = ['PriceAmount', 'AllowanceCharge/Amount', 'AllowanceCharge/BaseAmount']
  expect(price.map(way => says(`CreditNoteLine/Price/${way}`))).toEqual(['45.00', '5.00', '50.00'])
  // The line with its tax in dirhams: 94.50 * 3.6725 = 347.05125.
  expect(says('CreditNoteLine/ItemPriceExtension/Amount')).toBe('347.05')
  expect(says('CreditNoteLine/Item/SellersItemIdentification/ID')).toBe('P-1')
  // The unit was written as `Box`; the table is searched in lower case.
  expect(all(root, 'CreditNoteLine/CreditedQuantity')[0]?.getAttribute('unitCode')).toBe('BX')
  // However often it is written, it is the same document.
  expect(withUuid(company, doc.id)?.uuid).toBe(doc.uuid)
})

test('what is missing or wrong is told, in its order', () => {
  extraTaxes.install()
  // The faults are laid over the stored document and aren't stored themselves. Without a `partyId`
  // there is no customer record to take emirate and city from, while the name stays on the
  // document, so no message about it is expected.
  const doc: Doc = {
    ...store('CN', { partyId: '', partyTax: '12', ref: '', cnReason: '', lines: [line(1, 5)] }),
    ptx: '1',
    tax2on: true,
    tax2r: 10,
    tax2n: 'City fee',
    lines: [line(1, 5, { tax: 0 }), line(1, 5, { desc: '', taxCat: 'E' })],
  }
  // Three blank settings give four messages, because the endpoint goes missing along with the tax
  // number.
  const bare = companyWith({ taxId: '', tradeLicence: '', city: '' })
  expect(peppolCheck(bare, doc)).toEqual([
    'Your TRN must be 15 digits (Settings → Company)',
    'Your Peppol endpoint (TIN) must be 10 digits (Settings → Peppol)',
    'Your trade licence number is missing (Settings → Peppol)',
    'Your city is missing (Settings → Peppol)',
    'Buyer Peppol endpoint must be 10 digits (customer record)',
    'Buyer TRN must be 15 digits',
    'Buyer emirate is missing (customer record → Emirate)',
    'Buyer city is missing',
    'Credit note must refer to the original invoice number (Reference field)',
    'Credit note reason is missing',
    'Transaction type flags must be 8 digits of 0 / 1',
    'Line 1: standard-rated line needs a tax rate',
    'Line 2: item name is missing',
    'Line 2: category E must have 0% tax',
    'City fee can’t be sent: an e-invoice carries no tax but VAT',
  ])
  // Id and name are repeated because the type has to have them even if `customers[0]` were
  // undefined. The licence without an authority is what the next check is about.
  put(company, 'customers', { ...customers[0], id: 'amal', name: 'Amal', licence: 'CN-7' })
  const sold = store('TI', { notes: '**Net** 30 days', lines: [line(1, 5)] })
  expect(peppolCheck(company, sold)).toEqual(['Buyer licence issuing authority is missing (customer record)'])
  // The marks for bold text are gone. The document has a `cnReason` as well, but only a credit
  // note writes it as its note.
  expect(text(parse(peppolXML(company, sold)), 'Note')).toBe('Net 30 days')
  // Its dirhams are known as soon as their rate is.
  const abroad = companyWith({ currency: 'USD' })
  const usd = store('TI', { cur: 'USD', lines: [line(1, 5)] }, abroad)
  expect(peppolCheck(abroad, usd)).toEqual(['Tax amounts must be reported in AED'])
  // One dirham is 0.25 dollars, so a dollar is 4 dirhams: 5.00 and 5% tax make 5.25, and that
  // makes 21.00.
  fxAdd(abroad, { cur: 'AED', date: '2026-01-01', rate: 0.25 })
  expect([
    peppolCheck(abroad, usd),
    text(parse(peppolXML(abroad, usd)), 'InvoiceLine/ItemPriceExtension/Amount'),
  ]).toEqual([[], '21.00'])
})

test('a supplier’s file that can’t become a bill leaves nothing behind', () => {
  const file = (more: string) => `<Invoice><ID>7</ID><DocumentCurrencyCode>USD</DocumentCurrencyCode>${more}</Invoice>`
  const from = (name: string) =>
    `<AccountingSupplierParty><Party><PartyName><Name>${name}</Name></PartyName></Party></AccountingSupplierParty>`
  const load = (xml: string) => () => einvImportXML(company, xml, 'file')
  expect(load('<Invoice>')).toThrow('This XML file cannot be read')
  expect(load('<Order/>')).toThrow('Not a UBL invoice')
  expect(load(file(''))).toThrow('This e-invoice names no supplier')
  // The supplier is new and the rate for dollars unknown. The import has to stop before it keeps
  // the supplier, which the next line proves.
  expect(load(file(from('Zaid')))).toThrow('Enter the exchange rate for USD')
  expect([company.docs, company.suppliers]).toEqual([[], []])

  // Somebody has typed the bill already.
  put(company, 'suppliers', { id: 'zaid', name: 'ZAID ' })
  store('PB', { cur: 'AED', partyId: 'zaid', partyName: 'Zaid', ref: '7', lines: [line(1, 5)] })
  // The typed bill is recognised by supplier and number although the name differs in case and has
  // a space at its end. There is still no rate for dollars, so the import must notice the
  // duplicate before it asks for one.
  expect(load(file(from('Zaid')))()).toBeUndefined()
  // Of two tax totals the one in the document's currency counts, even if the one in dirhams comes
  // first.
  expect(
    readUBL(
      file(
        '<TaxTotal><TaxAmount currencyID="AED">36.7</TaxAmount></TaxTotal><TaxTotal><TaxAmount currencyID="USD">10</TaxAmount></TaxTotal>',
      ),
    ).tax,
  ).toBe(10)
})
