import { Refusal } from '../core/access/access'
import { num, r2 } from '../core/values/values'

/** A line of a supplier's document. */
export interface ReadingLine {
  desc: string
  qty: number
  /** Before tax. */
  price: number
  /** Percent. */
  tax: number
  /** What all of it comes to before tax. */
  net: number
  /** The supplier's own code of the item. */
  code: string
  /** Its tax category, as e-invoices name it. */
  cat: string
  /** How many there are couldn't be read. */
  unsure?: true
}

/** What a supplier's e-invoice says. */
export interface Reading {
  credit: boolean
  number: string
  /** "YYYY-MM-DD", or empty. */
  date: string
  due: string
  cur: string
  supplier: string
  trn: string
  net: number
  tax: number
  /** Before it is rounded. */
  total: number
  /** What rounding adds to the total before it is paid. */
  round: number
  lines: ReadingLine[]
  /** What is charged or taken off besides the lines. */
  charges: ReadingLine[]
}

const childrenOf = (element: Element | undefined, name: string) =>
  [...(element?.children ?? [])].filter(({ localName }) => localName === name)

/** The element at the end of a way of names, whatever prefixes they have. */
const find = (element: Element | undefined, way: string): Element | undefined =>
  way.split('/').reduce((found, name) => childrenOf(found, name)[0], element)

const textAt = (element: Element | undefined, ...ways: string[]) =>
  ways.map(way => find(element, way)?.textContent?.trim()).find(Boolean) ?? ''

const numberAt = (element: Element | undefined, way: string) => num(textAt(element, way))

const dayAt = (element: Element, ...ways: string[]) => /^\d{4}-\d\d-\d\d/.exec(textAt(element, ...ways))?.[0] ?? ''

function readLine(line: Element): ReadingLine {
  const qty = numberAt(line, 'InvoicedQuantity') || numberAt(line, 'CreditedQuantity') || 1
  const net = numberAt(line, 'LineExtensionAmount')
  const price = numberAt(line, 'Price/PriceAmount') / (numberAt(line, 'Price/BaseQuantity') || 1)
  return {
    qty,
    net,
    price: price || net / qty,
    desc: textAt(line, 'Item/Name', 'Item/Description') || 'Item',
    tax: numberAt(line, 'Item/ClassifiedTaxCategory/Percent'),
    cat: textAt(line, 'Item/ClassifiedTaxCategory/ID'),
    code: textAt(line, 'Item/SellersItemIdentification/ID'),
  }
}

function readCharge(charge: Element): ReadingLine {
  const isCharge = textAt(charge, 'ChargeIndicator') === 'true'
  const net = (isCharge ? 1 : -1) * numberAt(charge, 'Amount')
  return {
    desc: textAt(charge, 'AllowanceChargeReason') || (isCharge ? 'Charge' : 'Discount'),
    qty: 1,
    net,
    price: net,
    code: '',
    tax: numberAt(charge, 'TaxCategory/Percent'),
    cat: textAt(charge, 'TaxCategory/ID'),
  }
}

/** The tax in the currency of the document. Another total may tell it in that of the tax authority. */
function taxIn(root: Element): number {
  const cur = textAt(root, 'DocumentCurrencyCode')
  const totals = childrenOf(root, 'TaxTotal').flatMap(total => find(total, 'TaxAmount') ?? [])
  const own = totals.filter(total => total.getAttribute('currencyID') === cur)
  return Math.max(0, ...(own.length ? own : totals).map(({ textContent }) => num(textContent)))
}

/** Reads an invoice or a credit note in UBL, as all e-invoices of the Peppol network are. */
export function readUBL(text: string): Reading {
  const page = new DOMParser().parseFromString(text, 'application/xml')
  const root = page.documentElement
  if (!root || page.getElementsByTagName('parsererror').length) throw new Refusal('This XML file cannot be read')
  if (!/Invoice|CreditNote/.test(root.localName)) throw new Refusal('Not a UBL invoice')
  const credit = root.localName === 'CreditNote'
  const party = find(root, 'AccountingSupplierParty/Party')
  const sums = find(root, 'LegalMonetaryTotal')
  const lines = childrenOf(root, credit ? 'CreditNoteLine' : 'InvoiceLine').map(readLine)
  return {
    credit,
    number: textAt(root, 'ID'),
    date: dayAt(root, 'IssueDate'),
    due: dayAt(root, 'DueDate', 'PaymentMeans/PaymentDueDate'),
    cur: textAt(root, 'DocumentCurrencyCode'),
    supplier: textAt(party, 'PartyLegalEntity/RegistrationName', 'PartyName/Name'),
    trn: textAt(party, 'PartyTaxScheme/CompanyID', 'PartyLegalEntity/CompanyID'),
    net: numberAt(sums, 'TaxExclusiveAmount') || r2(lines.reduce((sum, { net }) => sum + net, 0)),
    tax: taxIn(root),
    total: numberAt(sums, 'TaxInclusiveAmount') || numberAt(sums, 'PayableAmount'),
    round: numberAt(sums, 'PayableRoundingAmount'),
    lines,
    charges: childrenOf(root, 'AllowanceCharge').map(readCharge),
  }
}
