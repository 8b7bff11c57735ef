import type { Company } from '../../core/company'
import { isForeign, money } from '../../core/money/money'
import { byId } from '../../core/records/records'
import { isNote } from '../../core/trade/doctypes'
import { hasBounced, type Payment } from '../../core/trade/payments'
import { num } from '../../core/values/values'
import { demandRefundable, type RefundOf, refundable } from '../../documents/refundable'
import {
  demandPayable,
  type PayEntry,
  type PayOptions,
  payDocument,
  paymentFor,
  payRate,
  storePayments,
} from './payments'

/** What can be paid back of a saved payment: money on account, or what somebody paid who has no account with us. */
export function refundOf(company: Company, payment: Payment): RefundOf | undefined {
  const { docId, expId, partyId, ptype, amount } = payment
  if (expId || hasBounced(company, payment) || !(num(amount) > 0)) return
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
