import { demand, Refusal } from '../../core/access/access'
import { locked } from '../../core/access/lock'
import { audit } from '../../core/audit'
import type { Company } from '../../core/company'
import { derived } from '../../core/records/derived'
import { byId, put, remove, whole } from '../../core/records/records'
import { isCheque, partsOf } from '../../core/trade/cheques'
import { fitCredits } from '../../core/trade/crediting'
import { partyList, T } from '../../core/trade/doctypes'
import { heldAs } from '../../core/trade/documents'
import { backOnAccount, releaseExcess } from '../../core/trade/onaccount'
import { hasBounced, type Payment, takenBack } from '../../core/trade/payments'
import { today } from '../../core/values/dates'
import { gid, num } from '../../core/values/values'

/** Every payment by cheque, those that came and those that went. */
export const cheques = derived(({ payments }: Company): readonly Payment[] =>
  payments.filter(payment => !payment.cnApp && isCheque(payment)),
)

function chequeOf(company: Company, id: string): Payment {
  const payment = byId(company.payments, id)
  if (!payment) throw new Refusal('Payment not found')
  return payment
}

/** Whether the books keep a cheque on its day although it bounces: nothing of a locked day may change. */
export const staysBooked = (company: Company, { date }: Payment) => locked(company, date)

/**
 * The bank paid nothing: all that the cheque was for is open again. Where the books of its day are locked, they take the
 * money back on the day on which it came back.
 */
export function bounce(company: Company, id: string, day = today()) {
  demand({ edit: 'books' })
  const cheque = chequeOf(company, id)
  const parts = partsOf(company, cheque).filter(part => !hasBounced(company, part))
  if (!parts.length) return
  const bounced = parts.map((payment): Payment => {
    if (!staysBooked(company, payment)) return { ...payment, status: 'bounced', cleared: '' }
    if (!(day >= payment.date && day <= today()))
      throw new Refusal('Enter the day on which the cheque came back', { field: 'day' })
    return {
      ...payment,
      id: `pm${gid()}`,
      date: day,
      amount: -num(payment.amount),
      cleared: '',
      note: ['Cheque bounced', payment.note].filter(Boolean).join(' · '),
      bounceOf: payment.id,
    }
  })
  whole(company, () => {
    put(company, 'payments', bounced)
    audit(company, 'Cheque bounced', cheque.chqNo ?? '')
  })
}

/** It was paid after all. What its documents no longer need by now stays with the party. */
export function unbounce(company: Company, id: string) {
  demand({ right: 'editSaved', edit: 'books' })
  const cheque = chequeOf(company, id)
  const parts = partsOf(company, cheque).filter(part => hasBounced(company, part))
  if (!parts.length) return
  whole(company, () => {
    for (const part of parts) paidAfterAll(company, part)
    audit(company, 'Cheque no longer bounced', cheque.chqNo ?? '')
  })
}

function paidAfterAll(company: Company, { status, ...payment }: Payment) {
  const back = takenBack(company, payment)
  if (back) remove(company, 'payments', back.id)
  else put(company, 'payments', payment)
  const doc = byId(company.docs, payment.docId)
  if (!doc || heldAs(doc) !== 'cancelled') {
    if (doc) fitCredits(company, doc)
    return releaseExcess(company, payment)
  }
  const ptype = T[doc.type]?.party ?? 'c'
  const hasParty = byId(company[partyList(ptype)], doc.partyId)
  if (hasParty) backOnAccount(company, { ...payment, fromDoc: doc.number, partyId: doc.partyId, ptype })
}
