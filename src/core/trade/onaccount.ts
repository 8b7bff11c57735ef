import { demandOpen, despiteLocks } from '../access/lock'
import type { Company } from '../company'
import { isOwed } from '../money/money'
import { allBy, byId, put, remove } from '../records/records'
import { num } from '../values/values'
import { isSale, partyList, type Side } from './doctypes'
import { amountOf, isFromOpening, type Payment, payCash, payDir, payFx, payOk } from './payments'

// Money on account: what a customer has paid us, or we a supplier, without a document.

export const onAccount = ({ payments }: Company, side: Side, partyId: string): Payment[] =>
  allBy(payments, 'partyId', partyId).filter(
    payment => payOk(payment) && !payment.docId && !payment.expId && (payment.ptype === 's') === (side === 's'),
  )

/** What a party paid out of its opening balance, in the company's currency. */
export const openingUsed = (company: Company, partyId: string) =>
  allBy(company.payments, 'cnApp', partyId)
    .filter(payOk)
    .reduce((sum, payment) => sum + payCash(company, payment), 0)

/** All that came on account of a party, less what it paid out of its opening balance: that one stays as it was. */
export const heldOnAccount = (company: Company, side: Side, partyId: string) =>
  amountOf(onAccount(company, side, partyId)) - openingUsed(company, partyId)

/** What of it can be used or paid back. An opening balance is paid on account, too: only what goes beyond it is free. */
export const freeOnAccount = (company: Company, side: Side, partyId: string) =>
  heldOnAccount(company, side, partyId) - num(byId(company[partyList(side)], partyId)?.openBal)

/** Whether a document or an expense uses what was money on account. */
export const wasOnAccount = ({ partyId, docId, expId }: Payment) => Boolean(partyId && (docId || expId))

/**
 * Puts payments back on account, in the company's currency. What they were for still has to be there: it tells what
 * the money was worth.
 */
export function backOnAccount(company: Company, ...payments: Payment[]) {
  if (!payments.length) return
  const freed = payments.flatMap((payment): Payment[] => {
    const worth = payCash(company, payment)
    // With the document, an exchange difference leaves the books of that day. All else in them stays.
    if (isOwed(company, Math.abs(payFx(company, payment)))) demandOpen(company, payment.date)
    // An opening balance was never taken away from.
    if (isFromOpening(payment)) return []
    const doc = byId(company.docs, payment.docId)
    // A refund is money that the other side owes now.
    const way = doc && isSale(doc) ? 1 : -1
    const amount = way * payDir(company, payment) * worth
    return [{ ...payment, amount, rate: undefined, rateSrc: undefined, docId: '', expId: undefined }]
  })
  despiteLocks(() => {
    remove(company, 'payments', ...payments.filter(isFromOpening).map(({ id }) => id))
    if (freed.length) put(company, 'payments', ...freed)
  })
}
