import { Refusal } from '../../core/access/access'
import type { Company } from '../../core/company'
import { inCoins, isForeign, isOwed, money } from '../../core/money/money'
import { byId } from '../../core/records/records'
import { isNote, isPayable } from '../../core/trade/doctypes'
import type { Doc } from '../../core/trade/documents'
import { freeOnAccount } from '../../core/trade/onaccount'
import { type Payment, paidFor, payOk } from '../../core/trade/payments'
import { num } from '../../core/values/values'
import { partyOf } from '../../documents/parties'
import { creditLeft } from './crediting'
import {
  demandPayable,
  type PayEntry,
  type PayOptions,
  payDocument,
  paymentFor,
  payRate,
  storePayments,
} from './payments'

/** What money is paid back of: a document, or what a party has on account. */
export type RefundOf = Pick<Payment, 'docId' | 'partyId' | 'ptype'>

/** What can be paid back of a document: the rest of a credit note, or what somebody paid who has no account with us. */
function refundableOf(company: Company, doc: Doc): number {
  if (isNote(doc)) return creditLeft(company, doc)
  return isPayable(doc) && !partyOf(company, doc) ? paidFor(company, doc) : 0
}

/** In the currency of the document; without one, in the company's. */
export function refundable(company: Company, { docId, partyId = '', ptype = 'c' }: RefundOf): number {
  const doc = byId(company.docs, docId)
  const amount = doc ? refundableOf(company, doc) : docId ? 0 : freeOnAccount(company, ptype, partyId)
  return isOwed(company, amount, doc?.cur) ? inCoins(company, amount, doc?.cur) : 0
}

/** Refuses to pay back more than there is. */
export function demandRefundable(company: Company, of: RefundOf, amount: number) {
  const cur = byId(company.docs, of.docId)?.cur
  const most = refundable(company, of)
  if (isOwed(company, amount - most, cur))
    throw new Refusal(`No more than ${money(company, most, cur)} can be paid back`)
}

/** What can be paid back of a saved payment: money on account, or what somebody paid who has no account with us. */
export function refundOf(company: Company, payment: Payment): RefundOf | undefined {
  const { docId, expId, partyId, ptype, amount } = payment
  if (expId || !payOk(payment) || !(num(amount) > 0)) return
  const doc = byId(company.docs, docId)
  const of = docId ? { docId } : { partyId, ptype }
  if (!(doc && isNote(doc)) && refundable(company, of)) return of
}

/** Pays money back, or takes it back from a supplier. Answers what the user is told when it has to wait. */
export function refund(company: Company, of: RefundOf, entry: PayEntry, options?: PayOptions): string | undefined {
  const doc = byId(company.docs, of.docId)
  // A credit note is there to be paid out. Everywhere else, a refund takes back what was paid.
  if (doc && isNote(doc)) return payDocument(company, doc, entry, options)
  demandPayable(entry)
  demandRefundable(company, of, num(entry.amount))
  const { worth, rateSrc } = doc ? payRate(company, doc, entry.date, options?.rate) : {}
  const own = isForeign(company, doc?.cur) && { rate: worth, rateSrc }
  const payment = paymentFor(entry, { ...of, amount: -num(entry.amount), ...own })
  return storePayments(company, [payment], { action: 'Refund', amount: money(company, entry.amount, doc?.cur) })
}
