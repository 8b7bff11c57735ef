import { Refusal } from '../core/access/access'
import { audit } from '../core/audit'
import type { Company } from '../core/company'
import { curDec, moneyRound, plain } from '../core/money/money'
import { allBy, put } from '../core/records'
import { isSale, T } from '../core/trade/doctypes'
import type { Doc } from '../core/trade/documents'
import { type Payment, payCash, payDir, payOk } from '../core/trade/payments'
import { partyOf } from './parties'

/** What was paid on a document that is being cancelled. Credit notes taken off it moved no money. */
const paidOn = ({ payments }: Company, { id, status }: Doc, previous?: Doc): Payment[] =>
  status === 'cancelled' && previous && previous.status !== 'cancelled'
    ? allBy(payments, 'docId', id).filter(payment => payOk(payment) && !payment.cnApp)
    : []

/** The money has to belong to somebody when its document is gone. */
export function demandParty(company: Company, doc: Doc, previous?: Doc): undefined {
  if (previous && paidOn(company, doc, previous).length && !partyOf(company, previous))
    throw new Refusal('This document has payments – refund them before you cancel it')
}

/** What the payments of a document come to once they are money on account, in the company's currency. */
export const advanceFrom = (company: Company, doc: Doc, previous?: Doc) =>
  paidOn(company, doc, previous).reduce((sum, payment) => sum + advanceOf(company, doc, payment), 0)

/** A refund is money that the other side owes now. */
function advanceOf(company: Company, doc: Doc, payment: Payment): number {
  const way = isSale(doc) ? 1 : -1
  return moneyRound(way * payDir(company, payment) * payCash(company, payment), curDec(company))
}

/**
 * What was paid on a cancelled document stays with its party, as money on account. The version that was paid still has
 * to be there: it tells what the money was worth.
 */
export function releasePayments(company: Company, doc: Doc, previous?: Doc) {
  const paid = paidOn(company, doc, previous)
  if (!previous || !paid.length) return
  const sum = advanceFrom(company, doc, previous)
  const advances = paid.map(
    (payment): Payment => ({
      ...payment,
      amount: advanceOf(company, doc, payment),
      rate: undefined,
      fromDoc: doc.number,
      docId: '',
      partyId: previous.partyId,
      ptype: T[previous.type]?.party,
      note: [payment.note, `Advance – ${doc.number} cancelled`].filter(Boolean).join(' · '),
    }),
  )
  put(company, 'payments', ...advances)
  audit(company, 'Payments moved to advance', `${doc.number} · ${plain(company, sum)}`)
}
