import type { Company } from '../company'
import { collection, inText, kindOf, stays } from '../kinds/collections'
import { recordsOf } from '../kinds/references'
import { derived, derivedById } from '../records/derived'
import { differences } from '../records/lists'
import { byId } from '../records/records'
import { type Figure, num, plainName } from '../values/values'
import { isNote, partyList, type Side, T } from './doctypes'
import { openExpenses } from './expenses'
import { openAmount, openDocs } from './figures'
import { touchedHeld } from './held'
import { openingUsed } from './onaccount'
import { moveSources, otherMoves, type PartyMove, partyMoves } from './partymoves'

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
  /** Two-letter code; the Emirates where there is none. */
  country?: string
  licence?: string
  /** Who issued the licence. */
  licenceAuthority?: string
  payTerm?: string
  address?: string
  ship?: string
  ship2?: string
  ship3?: string
  notes?: string
}

/** What both sides have in common. */
const PARTY = { tell: ['code', 'phone', 'taxId'], dates: [], loose: true, lacking: { name: '' } } as const

collection('customers', {
  ...PARTY,
  one: 'Customer',
  many: 'Customers',
  modules: 'cust sales pos',
  saved: 'Saved customer',
  refs: ['customerId', 'custId', 'partyId', 'consign'],
  ledger: 'C:',
})

collection('suppliers', {
  ...PARTY,
  one: 'Supplier',
  many: 'Suppliers',
  modules: 'supp purch',
  saved: 'Saved supplier',
  refs: ['supplierId', 'partyId'],
  ledger: 'S:',
})

for (const side of ['customers', 'suppliers'] as const)
  stays(side, (company, { id, openBal }) => {
    const who = `This ${inText(kindOf(side).one)}`
    if (num(openBal)) return `${who} has an opening balance. Set it to 0 first.`
    return openingUsed(company, id) ? `${who} paid with an opening balance. Delete these payments first.` : undefined
  })

/** The party with a name, in capitals or not. Without a name, it is nobody. */
export function partyNamed<Any extends Pick<Party, 'name'>>(parties: readonly Any[], name: unknown): Any | undefined {
  const sought = plainName(name)
  return sought ? parties.find(party => plainName(party.name) === sought) : undefined
}

/** What is open between the company and a party, whichever of the two owes it. What is held back isn't. */
export const partyBalance = (company: Company, side: Side, id: string) => balanceIn(partyAccount(company, side, id))

/** What a customer owes, in the company's currency. */
export const custBalance = (company: Company, id: string) => partyBalance(company, 'c', id)

/** What is owed to a supplier, in the company's currency. */
export const suppBalance = (company: Company, id: string) => partyBalance(company, 's', id)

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

/** What the company owes its customers: credit notes and money on account that nothing was bought for yet. */
export const owedBack = derived((company: Company) =>
  company.customers.reduce(
    (sum, { id }) => sum + Math.max(-custBalance(company, id), 0),
    Math.max(-balanceIn(otherAccount(company, 'c')), 0),
  ),
)

/** The ids of parties whose balance may be another one than before. */
export function* touchedParties(company: Company, before: Company) {
  const { docs, expenses } = company
  for (const { id } of differences(before.customers, company.customers)) yield id
  for (const { id } of differences(before.suppliers, company.suppliers)) yield id
  for (const { partyId } of differences(before.docs, docs)) yield partyId
  for (const id of touchedHeld(company, before)) yield byId(docs, id)?.partyId
  for (const { supplierId } of differences(before.expenses, expenses)) yield supplierId
  for (const { partyId, docId, expId } of differences(before.payments, company.payments)) {
    yield partyId
    yield byId(docs, docId)?.partyId
    yield byId(expenses, expId)?.supplierId
  }
  for (const { of, field } of moveSources)
    for (const record of differences(recordsOf(before, of), recordsOf(company, of)))
      yield String(record[field]).slice('S:'.length)
}

/** What a party's balance consists of, in the company's currency. */
export interface PartyAccount {
  opening: number
  billed: number
  /** Credit notes and returns. */
  returned: number
  /** Whatever settled some of it, also money on account; less what was paid back. */
  paid: number
  /** What isn't due yet, whatever was billed: see held.ts. */
  held: number
}

function accountOf(moves: Iterable<PartyMove>, opening = 0): PartyAccount {
  const account = { opening, billed: 0, returned: 0, paid: 0, held: 0 }
  for (const { amount, doc, payment, held } of moves) {
    if (held) account.held -= amount
    else if (payment) account.paid -= amount
    else if (doc && isNote(doc)) account.returned -= amount
    else account.billed += amount
  }
  return account
}

const accountsOf = (side: Side) =>
  derivedById(touchedParties, (company, id) =>
    accountOf(partyMoves(company, side, id), num(byId(company[partyList(side)], id)?.openBal)),
  )
const accounts = { c: accountsOf('c'), s: accountsOf('s') }

export const partyAccount = (company: Company, side: Side, id: string) => accounts[side](company, id)

/** The same of whoever isn't on record. */
export const otherAccount = (company: Company, side: Side) => accountOf(otherMoves(company, side))

export const balanceIn = ({ opening, billed, returned, paid, held }: PartyAccount) =>
  opening + billed - returned - paid - held
