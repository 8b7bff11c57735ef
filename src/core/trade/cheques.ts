import type { Company } from '../company'
import { isOwed, money } from '../money/money'
import { derivedFrom } from '../records/derived'
import { allBy, byId } from '../records/records'
import { recordsThat } from '../records/those'
import { feature } from '../settings/features'
import { today } from '../values/dates'
import { type Side, T } from './doctypes'
import { hasBounced, type Payment, payBase, payDate, payDir, payMoved, payOk, purposeOf } from './payments'

feature('pdc', { group: 'Accounts', label: 'Post-dated cheques' })

/** What takes the money of a bounced cheque back is none. */
export const isCheque = ({ chqNo, method, bounceOf }: Payment) => !bounceOf && (Boolean(chqNo) || method === 'Cheque')

/** Whose balance a payment changes. */
function payerOf(company: Company, { docId, expId, partyId, ptype }: Payment): { side: Side; id: string } {
  const doc = byId(company.docs, docId)
  if (doc) return { side: T[doc.type]?.party ?? 'c', id: doc.partyId ?? '' }
  const expense = byId(company.expenses, expId)
  return expense ? { side: 's', id: expense.supplierId ?? '' } : { side: ptype ?? 'c', id: partyId ?? '' }
}

/**
 * All payments of the same cheque: it may have paid several documents, and left something on account. One that came back
 * and is handed in once more has another day.
 */
export function partsOf(company: Company, cheque: Payment): readonly Payment[] {
  if (!cheque.chqNo) return [cheque]
  function marks(payment: Payment) {
    const payer = payerOf(company, payment).id || purposeOf(company, payment).party
    return [payment.accountId, payment.date, payDate(payment), payer].join('\n')
  }
  const own = marks(cheque)
  return allBy(company.payments, 'chqNo', cheque.chqNo).filter(other => isCheque(other) && marks(other) === own)
}

/** Whether a payment stands for its whole cheque, where each is told of once. */
export const isFirstPart = (company: Company, cheque: Payment) => partsOf(company, cheque)[0] === cheque

/** What a whole cheque comes to, whichever way it goes. */
export const chequeWorth = (company: Company, cheque: Payment) =>
  Math.abs(partsOf(company, cheque).reduce((sum, part) => sum + payMoved(company, part), 0))

/** How far a cheque has come. */
export function chequeState(company: Company, cheque: Payment): 'bounced' | 'cleared' | 'post-dated' | 'deposited' {
  if (hasBounced(company, cheque)) return 'bounced'
  if (cheque.cleared) return 'cleared'
  return payDate(cheque) > today() ? 'post-dated' : 'deposited'
}

/** Payments that count from a later day than they were made on. */
export const postDatedCheques = recordsThat('payments', ({ date, chqDate = '' }) => chqDate > date)

/** By how much balances are lower than their ledgers: a cheque lowers one at once, and the other on its own date. */
const ahead = derivedFrom(
  company => [postDatedCheques(company), company.docs, company.expenses],
  (company, day: string) => {
    const sums = { c: new Map<string, number>(), s: new Map<string, number>() }
    for (const payment of postDatedCheques(company)) {
      if (!payOk(payment) || payment.date > day || payDate(payment) <= day) continue
      if (payment.expId && !byId(company.expenses, payment.expId)) continue
      const { side, id } = payerOf(company, payment)
      const amount = (side === 's' ? -1 : 1) * payDir(company, payment) * payBase(company, payment)
      sums[side].set(id, (sums[side].get(id) ?? 0) + amount)
    }
    return sums
  },
)

/** The cheques that were taken off a party's balance, or those of all, before they can be cashed. */
export function postDated(company: Company, side: Side, id?: string, day = today()): number {
  const sums = ahead(company, day)[side]
  return id === undefined ? [...sums.values()].reduce((sum, amount) => sum + amount, 0) : (sums.get(id) ?? 0)
}

/** Tells of them beside the balance, where there are some. */
export function postDatedText(company: Company, side: Side, id?: string, day?: string): string {
  const amount = postDated(company, side, id, day)
  return isOwed(company, Math.abs(amount)) ? `${money(company, amount)} in post-dated cheques` : ''
}
