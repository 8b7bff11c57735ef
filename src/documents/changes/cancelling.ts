import { Refusal } from '../../core/access/access'
import { audit } from '../../core/audit'
import type { Company } from '../../core/company'
import { isOwed, plain } from '../../core/money/money'
import { allBy } from '../../core/records/records'
import { isSale, T } from '../../core/trade/doctypes'
import type { Doc } from '../../core/trade/documents'
import { backOnAccount, comesBack, wasOnAccount } from '../../core/trade/onaccount'
import { type Payment, payMoved, payOk } from '../../core/trade/payments'
import { partyOf } from '../parties'

/** What was paid on a document that is being cancelled. */
const paidOn = ({ payments }: Company, { id, status }: Doc, previous?: Doc): Payment[] =>
  status === 'cancelled' && previous && previous.status !== 'cancelled'
    ? allBy(payments, 'docId', id).filter(payment => payOk(payment) && comesBack(payment))
    : []

/** What the payments of a document come to once they are money on account, in the company's currency. */
const advanceFrom = (company: Company, doc: Doc, previous?: Doc) =>
  paidOn(company, doc, previous).reduce((sum, payment) => sum + (isSale(doc) ? 1 : -1) * payMoved(company, payment), 0)

/** The money has to belong to somebody when its document is gone. */
export function demandParty(company: Company, doc: Doc, previous?: Doc): undefined {
  const isHeld = isOwed(company, Math.abs(advanceFrom(company, doc, previous)))
  if (previous && isHeld && !partyOf(company, previous))
    throw new Refusal('This document has payments – refund them before you cancel it')
}

/**
 * What was paid on a cancelled document stays with its party, as money on account. So does money on account that an
 * invoice used which is now another customer's. The version that was paid still has to be there.
 */
export function releasePayments(company: Company, doc: Doc, previous?: Doc) {
  if (!previous) return
  const paid = partyOf(company, previous) ? paidOn(company, doc, previous) : []
  if (paid.length) {
    const advances = paid.map(
      (payment): Payment => ({
        ...payment,
        fromDoc: doc.number,
        partyId: previous.partyId,
        ptype: T[previous.type]?.party,
        note: [payment.note, `Advance – ${doc.number} cancelled`].filter(Boolean).join(' · '),
      }),
    )
    backOnAccount(company, ...advances)
    audit(
      company,
      'Payments moved to advance',
      `${doc.number} · ${plain(company, advanceFrom(company, doc, previous))}`,
    )
  }
  const used = allBy(company.payments, 'docId', doc.id).filter(wasOnAccount)
  backOnAccount(company, ...used.filter(({ partyId }) => partyId !== doc.partyId))
}
