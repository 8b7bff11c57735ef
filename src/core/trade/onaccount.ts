import { demandOpen, despiteLocks } from '../access/lock'
import type { Company } from '../company'
import { isOwed } from '../money/money'
import { allBy, byId, put, remove } from '../records/records'
import { gid, num } from '../values/values'
import { isNote, isPayable, isSale, partyList, type Side } from './doctypes'
import { expBalance, payForExp } from './expenses'
import {
  amountOf,
  docBalance,
  isFromOpening,
  type Payment,
  paidFor,
  payCash,
  payDir,
  payFor,
  payFx,
  payOk,
  takenBack,
} from './payments'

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
    remove(
      company,
      'payments',
      payments.filter(isFromOpening).map(({ id }) => id),
    )
    if (freed.length) put(company, 'payments', freed)
  })
}

/** Whether a payment can go back on account. Credit notes taken off a document moved no money. */
export const comesBack = (payment: Payment) => !payment.cnApp || isFromOpening(payment)

/** What was paid for something, how much of that was too much, and by whom. An offer has nothing to pay. */
function overpaid(company: Company, { docId, expId }: Pick<Payment, 'docId' | 'expId'>) {
  const doc = byId(company.docs, docId)
  const expense = byId(company.expenses, expId)
  if (expense)
    return {
      payments: payForExp(company, expense),
      over: -expBalance(company, expense),
      party: { partyId: expense.supplierId, ptype: 's' as const },
    }
  if (doc && !isNote(doc))
    return {
      payments: payFor(company, doc),
      over: isPayable(doc) ? -docBalance(company, doc) : paidFor(company, doc),
      party: { partyId: doc.partyId, ptype: isSale(doc) ? ('c' as const) : ('s' as const) },
      cur: doc.cur,
    }
}

/** What was paid beyond the total of a document or an expense stays with its party: the last payments come back first. */
export function releaseExcess(company: Company, of: Pick<Payment, 'docId' | 'expId'>) {
  const { payments = [], over = 0, party, cur } = overpaid(company, of) ?? {}
  if (!party || !byId(company[partyList(party.ptype)], party.partyId)) return
  let rest = over
  for (const payment of [...payments].reverse()) {
    if (!isOwed(company, rest, cur)) return
    const paid = num(payment.amount)
    if (!comesBack(payment) || paid <= 0 || takenBack(company, payment)) continue
    const left = Math.max(paid - rest, 0)
    const isPart = isOwed(company, left, cur)
    const amount = isPart ? rest : paid
    // What is taken off here is back on account on the same day.
    if (isPart) despiteLocks(() => put(company, 'payments', { ...payment, amount: left }))
    const id = isPart ? `pm${gid()}` : payment.id
    backOnAccount(company, { ...payment, id, amount, ...party })
    rest -= amount
  }
}
