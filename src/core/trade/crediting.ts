import { Refusal } from '../access/access'
import { demandOpen, despiteLocks } from '../access/lock'
import { audit } from '../audit'
import type { Company } from '../company'
import { exactly, isOwed } from '../money/money'
import { allBy, put, remove, whole } from '../records/records'
import { today } from '../values/dates'
import { gid, num } from '../values/values'
import { isNote, isSale } from './doctypes'
import { type Doc, live, rate } from './documents'
import { balanceOf, isOpen } from './figures'
import { appliedTo, docBalance, type Payment } from './payments'

/** What a credit note can still pay: nothing of it was given back in money or taken off an invoice. */
export const creditLeft = (company: Company, note: Doc) => (live(note) ? docBalance(company, note) : 0)

export const hasCredit = (company: Company, note: Doc) =>
  isNote(note) && isOwed(company, creditLeft(company, note), note.cur)

export const sameCurrency = ({ settings: { currency } }: Company, a: Doc, b: Doc) =>
  (a.cur || currency) === (b.cur || currency)

/** The invoices that a credit note can be taken off, or the bills that a purchase return can. */
export const creditable = (company: Company, note: Doc): Doc[] =>
  allBy(company.docs, 'partyId', note.partyId).filter(
    doc => note.partyId && isSale(doc) === isSale(note) && sameCurrency(company, doc, note) && isOpen(company, doc),
  )

/** What would be taken off an invoice. */
export const creditFor = (company: Company, note: Doc, invoice: Doc) =>
  exactly(company, Math.min(creditLeft(company, note), balanceOf(company, invoice)), note.cur)

/** The two payments that take a credit note off an invoice: one on each of them. */
export function applied(note: Doc, invoice: Doc, amount: number): Payment[] {
  const [method, reverse] = isSale(note)
    ? ['Credit note', 'Applied to invoice']
    : ['Purchase return', 'Applied to bill']
  const half = { date: today(), amount }
  return [
    { ...half, id: `pm${gid()}`, docId: invoice.id, cnApp: note.id, method, note: note.number },
    { ...half, id: `pm${gid()}`, docId: note.id, cnApp: invoice.id, method: reverse, note: invoice.number },
  ]
}

/** Takes a credit note off an invoice, as far as it goes. No money moves. Answers the amount. */
export function applyCredit(company: Company, note: Doc, invoice: Doc): number {
  const amount = creditable(company, note).includes(invoice) ? creditFor(company, note, invoice) : 0
  if (amount <= 0) throw new Refusal('There is nothing left to take off')
  whole(company, () => {
    put(company, 'payments', applied(note, invoice, amount))
    audit(company, 'Credit note applied', `${note.number} → ${invoice.number}`)
  })
  return amount
}

/** What was taken off with a credit note, or off an invoice, as far as it counts. */
export const applications = (company: Company, doc: Doc) =>
  allBy(company.payments, 'docId', doc.id).flatMap(payment => {
    const other = payment.cnApp && appliedTo(company, doc, payment)
    return other ? [{ payment, other }] : []
  })

/** The other half of an application. */
export const counterpart = ({ payments }: Company, { docId, cnApp, amount }: Payment) =>
  cnApp ? allBy(payments, 'docId', cnApp).find(other => other.cnApp === docId && other.amount === amount) : undefined

/**
 * An invoice that counts again gets only what its credit note didn't pay elsewhere meanwhile, and a note never pays
 * more than its total.
 */
export function fitCredits(company: Company, doc: Doc) {
  for (const { payment, other } of applications(company, doc)) {
    const over = -Math.min(docBalance(company, doc), docBalance(company, other))
    const half = counterpart(company, payment)
    if (!half || !isOwed(company, over, doc.cur)) continue
    // Where the rates differ, the books of that day hold the difference. Else no money moved, and they say nothing.
    if (rate(company, doc) !== rate(company, other)) demandOpen(company, payment.date)
    const amount = exactly(company, num(payment.amount) - over, doc.cur)
    despiteLocks(() => {
      if (isOwed(company, amount, doc.cur))
        put(company, 'payments', [
          { ...payment, amount },
          { ...half, amount },
        ])
      else remove(company, 'payments', [payment.id, half.id])
    })
  }
}
