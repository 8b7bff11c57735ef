import type { Company } from '../company'
import { derived, derivedById } from '../derived'
import { collection, inText, kindOf, stays } from '../kinds/collections'
import { differences } from '../lists'
import { allBy, byId } from '../records'
import { type Figure, num } from '../values'
import { partyList, type Side, T } from './doctypes'
import { type Doc, live } from './documents'
import { expPaid, expTotals, openExpenses } from './expenses'
import { baseTotalOf, openAmount, openDocs } from './figures'
import { heldOnAccount, openingUsed } from './onaccount'
import { payBase, payDir, payFor } from './payments'

/** A customer or a supplier. */
export interface Party {
  id: string
  code?: string
  name: string
  group?: string
  contact?: string
  phone?: string
  email?: string
  /** Tax registration number. */
  taxId?: string
  region?: string
  /** Days to pay. */
  terms?: Figure
  /** Discount in percent. */
  disc?: Figure
  /** What was open before the first record. */
  openBal?: Figure
  creditLimit?: Figure
  priceList?: string
  vatTreat?: 'registered' | 'unregistered' | 'gcc' | 'export'
  endpoint?: string
  street?: string
  city?: string
  licence?: string
  payTerm?: string
  address?: string
  ship?: string
  ship2?: string
  ship3?: string
  notes?: string
}

collection('customers', {
  saved: 'Saved customer',
  loose: true,
  one: 'Customer',
  many: 'Customers',
  modules: 'cust sales pos',
  refs: ['customerId', 'partyId'],
  ledger: 'C:',
  tell: ['code', 'phone', 'taxId'],
  dates: [],
})

collection('suppliers', {
  saved: 'Saved supplier',
  loose: true,
  one: 'Supplier',
  many: 'Suppliers',
  modules: 'supp purch',
  refs: ['supplierId', 'partyId'],
  ledger: 'S:',
  tell: ['code', 'phone', 'taxId'],
  dates: [],
})

export interface Salesperson {
  id: string
  name: string
  phone: string
  email: string
  /** Percent of sales. */
  commission: number
}

collection('salespersons', {
  loose: true,
  one: 'Salesperson',
  many: 'Salespersons',
  modules: 'sp sales',
  refs: ['spId'],
  tell: ['phone'],
})

for (const side of ['customers', 'suppliers'] as const)
  stays(side, (company, { id, openBal }) => {
    const who = `This ${inText(kindOf(side).one)}`
    if (num(openBal)) return `${who} has an opening balance. Set it to 0 first.`
    return openingUsed(company, id) ? `${who} paid with an opening balance. Delete these payments first.` : undefined
  })

/** Amounts that a party's documents hold but that aren't due yet, up to a date when one is given: retention, for one. */
export const heldBack: ((company: Company, side: Side, id: string, upto?: string) => number)[] = []

const held = (company: Company, side: Side, id: string, upto?: string) =>
  heldBack.reduce((total, amount) => total + amount(company, side, id, upto), 0)

/** What a customer owes, in the company's currency. */
export const custBalance = (company: Company, id: string, heldUpto?: string) =>
  owedBy(company, id) - held(company, 'c', id, heldUpto)

/** What is owed to a supplier, in the company's currency. */
export const suppBalance = (company: Company, id: string, heldUpto?: string) =>
  owedTo(company, id) - held(company, 's', id, heldUpto)

/** What is open between the company and a party, whichever of the two owes it. */
export const partyBalance = (company: Company, side: Side, id: string) =>
  (side === 's' ? suppBalance : custBalance)(company, id)

/** What the parties of a side owe. What others of them have with us isn't taken off. */
const owing = (company: Company, side: Side) =>
  company[partyList(side)].reduce((sum, { id }) => sum + Math.max(partyBalance(company, side, id), 0), 0)

/** What is open of documents whose party isn't on record: sold over the counter, for one. */
const openWithout = (company: Company, side: Side) =>
  openDocs(company)
    .filter(({ type, partyId }) => T[type]?.party === side && !byId(company[partyList(side)], partyId))
    .reduce((sum, doc) => sum + openAmount(company, doc), 0)

/** What everybody owes the company. */
export const receivable = derived((company: Company) => owing(company, 'c') + openWithout(company, 'c'))

/** What the company owes everybody. */
export const payable = derived(
  (company: Company) =>
    owing(company, 's') +
    openWithout(company, 's') +
    openExpenses(company).reduce(
      (sum, { expense, left }) => sum + (byId(company.suppliers, expense.supplierId) ? 0 : left),
      0,
    ),
)

/** The parties whose balance may be another one than before. */
function* touched(company: Company, before: Company) {
  const { docs, expenses } = company
  for (const { id } of differences(before.customers, company.customers)) yield id
  for (const { id } of differences(before.suppliers, company.suppliers)) yield id
  for (const { partyId } of differences(before.docs, docs)) yield partyId
  for (const { supplierId } of differences(before.expenses, expenses)) yield supplierId
  for (const { partyId, docId, expId } of differences(before.payments, company.payments)) {
    yield partyId
    yield byId(docs, docId)?.partyId
    yield byId(expenses, expId)?.supplierId
  }
}

const owedBy = derivedById(touched, (company, id) => {
  let owed = num(byId(company.customers, id)?.openBal)
  for (const doc of allBy(company.docs, 'partyId', id)) {
    const type = T[doc.type]
    if (type?.party === 'c') owed += posted(company, doc, type.sale) - received(company, doc)
  }
  return owed - heldOnAccount(company, 'c', id)
})

const owedTo = derivedById(touched, (company, id) => {
  let owed = num(byId(company.suppliers, id)?.openBal)
  for (const doc of allBy(company.docs, 'partyId', id)) {
    const type = T[doc.type]
    if (type?.party === 's') owed += posted(company, doc, type.buy) + received(company, doc)
  }
  for (const expense of allBy(company.expenses, 'supplierId', id))
    owed += expTotals(company, expense).total - expPaid(company, expense)
  return owed - heldOnAccount(company, 's', id)
})

const posted = (company: Company, doc: Doc, sign: number) => (sign && live(doc) ? sign * baseTotalOf(company, doc) : 0)

/** Money that came in for a document, less what went out. It moved even if the document was cancelled. */
const received = (company: Company, doc: Doc) =>
  payFor(company, doc).reduce((total, payment) => total + payDir(company, payment) * payBase(company, payment), 0)
