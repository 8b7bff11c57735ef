import { demand, Refusal } from '../../core/access/access'
import { demandOpen } from '../../core/access/lock'
import { audit } from '../../core/audit'
import type { Company } from '../../core/company'
import { derived } from '../../core/records/derived'
import { byId, put, whole } from '../../core/records/records'
import { isCheque } from '../../core/trade/cheques'
import { partyList, T } from '../../core/trade/doctypes'
import { heldAs } from '../../core/trade/documents'
import { backOnAccount, releaseExcess } from '../../core/trade/onaccount'
import { type Payment, payDate } from '../../core/trade/payments'

/** Every payment by cheque, those that came and those that went. */
export const cheques = derived(({ payments }: Company): readonly Payment[] =>
  payments.filter(payment => !payment.cnApp && isCheque(payment)),
)

function chequeOf(company: Company, id: string): Payment {
  const payment = byId(company.payments, id)
  if (!payment) throw new Refusal('Payment not found')
  // Its amount leaves the books of that day, or comes back into them.
  demandOpen(company, payDate(payment))
  return payment
}

/** The bank paid nothing: what the cheque was for is open again. */
export function bounce(company: Company, id: string) {
  demand({ edit: 'books' })
  const payment = chequeOf(company, id)
  whole(company, () => {
    put(company, 'payments', { ...payment, status: 'bounced', cleared: '' })
    audit(company, 'Cheque bounced', payment.chqNo ?? '')
  })
}

/** It was paid after all. What its document no longer needs by now stays with the party. */
export function unbounce(company: Company, id: string) {
  demand({ right: 'editSaved', edit: 'books' })
  const { status, ...payment } = chequeOf(company, id)
  if (status !== 'bounced') return
  whole(company, () => {
    put(company, 'payments', payment)
    audit(company, 'Cheque no longer bounced', payment.chqNo ?? '')
    const doc = byId(company.docs, payment.docId)
    if (!doc || heldAs(doc) !== 'cancelled') return releaseExcess(company, payment)
    const ptype = T[doc.type]?.party ?? 'c'
    const hasParty = byId(company[partyList(ptype)], doc.partyId)
    if (hasParty) backOnAccount(company, { ...payment, fromDoc: doc.number, partyId: doc.partyId, ptype })
  })
}
