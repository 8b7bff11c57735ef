import type { Company } from '../../core/company'
import { accountOf } from '../../core/money/accounts'
import { isForeign, money } from '../../core/money/money'
import { allBy, byId } from '../../core/records/records'
import { sourceOf } from '../../core/stock/orders'
import { isNote, isPayable } from '../../core/trade/doctypes'
import { hasBounced, type Payment } from '../../core/trade/payments'
import { num } from '../../core/values/values'
import { demandRefundable, type RefundOf, refundable } from '../../documents/refundable'
import {
  demandPayable,
  METHODS,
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

/** How the money came that is paid back: that of a credit note for its invoice. It goes back the same way. */
export function cameBy(company: Company, { docId, partyId, ptype }: RefundOf): Partial<PayEntry> {
  const doc = byId(company.docs, docId)
  const paid = doc && isNote(doc) ? sourceOf(company, doc, isPayable) : doc
  const payments = docId
    ? allBy(company.payments, 'docId', paid?.id)
    : allBy(company.payments, 'partyId', partyId).filter(payment => payment.ptype === ptype && !payment.docId)
  const last = payments.findLast(
    payment =>
      num(payment.amount) > 0 &&
      !hasBounced(company, payment) &&
      METHODS.some(method => method === payment.method) &&
      accountOf(company, payment.accountId),
  )
  return last ? { method: last.method, accountId: accountOf(company, last.accountId)?.id } : {}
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
