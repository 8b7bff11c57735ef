import type { Company } from '../company'
import type { Name } from '../kinds/collections'
import { recordsOf } from '../kinds/references'
import { allBy, byId } from '../records/records'
import { num } from '../values/values'
import { partyList, type Side, T } from './doctypes'
import { type Doc, live } from './documents'
import { type Expense, expTotals, payForExp } from './expenses'
import { baseTotalOf } from './figures'
import { heldOn } from './held'
import { heldOnAccount, onAccount } from './onaccount'
import { type Payment, payBase, payCash, payDir, payFor, payOk } from './payments'

/** Something that changed what is open between the company and a party. */
export interface PartyMove {
  date: string
  /** In the company's currency. Above zero, whoever is billed owes more. */
  amount: number
  doc?: Doc
  expense?: Expense
  /** Where money moved, or a credit was used. */
  payment?: Payment
  /** A part of the document that is held back, or was released. */
  held?: true
  /** Any other kind of record, and how a statement calls it. */
  other?: { of: Name; id: string; number: string; text: string }
}

/** Other records that change what is open with a party. */
interface MoveSource {
  of: Name
  /** The field that holds the ledger of the party. */
  field: string
  /** Nothing where the record doesn't count. */
  move(company: Company, record: never): PartyMove | undefined
}

export const moveSources: MoveSource[] = []

function* movesOfOthers(company: Company, side: Side, id: string): Iterable<PartyMove> {
  for (const { of, field, move } of moveSources)
    for (const record of allBy(recordsOf(company, of), field, `${side.toUpperCase()}:${id}`)) {
      const moved = move(company, record as never)
      if (moved) yield moved
    }
}

/**
 * What of the money on account can be used or paid back. An opening balance is paid on account, too, and so is an asset
 * that was bought on credit: only what goes beyond them is free.
 */
export function freeOnAccount(company: Company, side: Side, partyId: string): number {
  let free = heldOnAccount(company, side, partyId) - num(byId(company[partyList(side)], partyId)?.openBal)
  for (const { amount } of movesOfOthers(company, side, partyId)) free -= amount
  return free
}

/** What a document changed, and the money that moved for it, even if it was cancelled since. */
function* docMoves(company: Company, doc: Doc): Iterable<PartyMove> {
  const { party, sale, buy } = T[doc.type] ?? { party: 'c', sale: 0, buy: 0 }
  if ((sale || buy) && live(doc)) yield { date: doc.date, amount: (sale || buy) * baseTotalOf(company, doc), doc }
  for (const { date, amount } of heldOn(company, doc)) yield { date, amount: -amount, doc, held: true }
  // Money from a customer lowers his debt, and money to a supplier ours.
  const way = party === 's' ? 1 : -1
  for (const payment of payFor(company, doc))
    yield { date: payment.date, amount: way * payDir(company, payment) * payBase(company, payment), doc, payment }
}

function* expenseMoves(company: Company, expense: Expense): Iterable<PartyMove> {
  yield { date: expense.date, amount: expTotals(company, expense).total, expense }
  for (const payment of payForExp(company, expense))
    yield { date: payment.date, amount: -num(payment.amount), expense, payment }
}

const isOf = (side: Side) => (doc: Doc) => T[doc.type]?.party === side

/** Everything that a party's balance consists of besides its opening balance. */
export function* partyMoves(company: Company, side: Side, id: string): Iterable<PartyMove> {
  const { docs, expenses, payments } = company
  for (const doc of allBy(docs, 'partyId', id).filter(isOf(side))) yield* docMoves(company, doc)
  if (side === 's') for (const expense of allBy(expenses, 'supplierId', id)) yield* expenseMoves(company, expense)
  for (const payment of onAccount(company, side, id))
    yield { date: payment.date, amount: -num(payment.amount), payment }
  yield* movesOfOthers(company, side, id)
  // What pays out of an opening balance leaves the party's balance as it was.
  for (const payment of allBy(payments, 'cnApp', id).filter(payOk))
    yield { date: payment.date, amount: payCash(company, payment), payment }
}

/** The same of documents and expenses whose party isn't on record: sold over the counter, for one. */
export function* otherMoves(company: Company, side: Side): Iterable<PartyMove> {
  const parties = company[partyList(side)]
  for (const doc of company.docs.filter(isOf(side))) if (!byId(parties, doc.partyId)) yield* docMoves(company, doc)
  if (side === 's')
    for (const expense of company.expenses)
      if (!byId(parties, expense.supplierId)) yield* expenseMoves(company, expense)
}
