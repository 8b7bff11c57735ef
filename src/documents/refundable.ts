import { Refusal } from '../core/access/access'
import type { Company } from '../core/company'
import { inCoins, isOwed, money } from '../core/money/money'
import { byId } from '../core/records/records'
import { creditLeft } from '../core/trade/crediting'
import { isNote, isPayable } from '../core/trade/doctypes'
import type { Doc } from '../core/trade/documents'
import { freeOnAccount } from '../core/trade/partymoves'
import { type Payment, paidFor } from '../core/trade/payments'
import { partyOf } from './parties'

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
