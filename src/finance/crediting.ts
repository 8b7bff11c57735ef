import { Refusal } from '../core/access/access'
import { audit } from '../core/audit'
import type { Company } from '../core/company'
import { today } from '../core/dates'
import { demandOpen } from '../core/lock'
import { curDec, isOwed, moneyRound } from '../core/money/money'
import { allBy, put, whole } from '../core/records'
import { T } from '../core/trade/doctypes'
import { type Doc, live } from '../core/trade/documents'
import { balanceOf, isOpen } from '../core/trade/figures'
import { docBalance } from '../core/trade/payments'
import { gid } from '../core/values'

/** What a credit note can still pay: nothing of it was given back in money or taken off an invoice. */
export const creditLeft = (company: Company, note: Doc) => (live(note) ? docBalance(company, note) : 0)

export const hasCredit = (company: Company, note: Doc) =>
  note.type === 'CN' && isOwed(company, creditLeft(company, note), note.cur)

/** The invoices that a credit note can be taken off. */
export function creditable(company: Company, { partyId, cur }: Doc): Doc[] {
  const own = company.settings.currency
  return allBy(company.docs, 'partyId', partyId).filter(
    doc => partyId && T[doc.type]?.party === 'c' && (doc.cur || own) === (cur || own) && isOpen(company, doc),
  )
}

/** What would be taken off an invoice. */
export const creditFor = (company: Company, note: Doc, invoice: Doc) =>
  moneyRound(Math.min(creditLeft(company, note), balanceOf(company, invoice)), curDec(company, note.cur))

/** Takes a credit note off an invoice, as far as it goes. No money moves. Answers the amount. */
export function applyCredit(company: Company, note: Doc, invoice: Doc): number {
  const amount = creditable(company, note).includes(invoice) ? creditFor(company, note, invoice) : 0
  if (amount <= 0) throw new Refusal('There is nothing left to take off')
  const date = today()
  demandOpen(company, date)
  whole(company, () => {
    put(
      company,
      'payments',
      { id: `pm${gid()}`, docId: invoice.id, cnApp: note.id, date, amount, method: 'Credit note', note: note.number },
      {
        id: `pm${gid()}`,
        docId: note.id,
        cnApp: invoice.id,
        date,
        amount,
        method: 'Applied to invoice',
        note: invoice.number,
      },
    )
    audit(company, 'Credit note applied', `${note.number} → ${invoice.number}`)
  })
  return amount
}
