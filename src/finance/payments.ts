import { Refusal } from '../core/access/access'
import { audit } from '../core/audit'
import type { Collections, Company } from '../core/company'
import { today } from '../core/dates'
import { storeEdited } from '../core/kinds/fields'
import { addRecords } from '../core/kinds/newrecords'
import { demandOpen } from '../core/lock'
import { isForeign, money } from '../core/money/money'
import { allBy, byId, remove, whole } from '../core/records'
import { partyList, typeName } from '../core/trade/doctypes'
import { type Doc, type Held, heldAs, rate } from '../core/trade/documents'
import type { Payment } from '../core/trade/payments'
import { type Figure, gid, num } from '../core/values'
import { makeReceipt } from './receipts'

export const METHODS = ['Cash', 'Bank Transfer', 'Cheque', 'Card', 'Online / Link', 'Wallet', 'Other'] as const

/** What somebody says of money that came or went, whatever it was for. */
export interface PayEntry {
  amount: Figure
  date: string
  method: string
  accountId: string
  note: string
  chqNo: string
  chqDate: string
  bank: string
}

export const newEntry = ({ accounts }: Company, amount: number): PayEntry => ({
  amount,
  date: today(),
  method: METHODS[0],
  accountId: (accounts[1] ?? accounts[0])?.id ?? '',
  note: '',
  chqNo: '',
  chqDate: '',
  bank: '',
})

/** What a payment is for, and its amount in the currency of that. */
type Purpose = Pick<Payment, 'docId' | 'expId' | 'partyId' | 'ptype' | 'amount' | 'rate'>

export function paymentFor({ chqNo, chqDate, bank, ...entry }: PayEntry, purpose: Purpose): Payment {
  const cheque = chqNo.trim() && { method: 'Cheque', chqNo: chqNo.trim(), chqDate, bank }
  return { id: `pm${gid()}`, ...entry, date: entry.date || today(), ...cheque, ...purpose }
}

/** Refuses what nobody can have paid. */
export function demandPayable(company: Company, { amount, date, chqNo, chqDate, bank }: PayEntry) {
  if (!(num(amount) > 0)) throw new Refusal('Enter an amount above zero')
  if ((chqDate || bank.trim()) && !chqNo.trim()) throw new Refusal('Enter the cheque number')
  demandOpen(company, date || today())
}

/** Stores payments of one save, and a receipt over them. Answers what the user is told when they have to wait. */
export function storePayments(
  company: Company,
  payments: Payment[],
  { action, amount, receipt }: { action: string; amount: string; receipt?: boolean },
): string | undefined {
  return whole(company, () => {
    audit(company, action, amount)
    const held = addRecords(company, { payments })
    if (receipt && !held) makeReceipt(company, payments)
    return held
  })
}

const UNPAYABLE: Record<Held, string> = {
  cancelled: 'This document is cancelled',
  draft: 'This is a draft – open it and press Save to finish it first',
  pending: 'This document has to be approved first',
  rejected: 'This document was rejected',
}

/** Refuses to pay what doesn't count. */
export function demandPosted(doc: Doc) {
  const held = heldAs(doc)
  if (held) throw new Refusal(UNPAYABLE[held])
}

export function payDocument(company: Company, doc: Doc, entry: PayEntry, receipt = false): string | undefined {
  demandPosted(doc)
  demandPayable(company, entry)
  const amount = money(company, entry.amount, doc.cur)
  // The money that moved stays the same when somebody corrects the rate of the document.
  const own = isForeign(company, doc.cur) && { rate: rate(company, doc) }
  const payment = paymentFor(entry, { docId: doc.id, amount: num(entry.amount), ...own })
  return storePayments(company, [payment], { action: 'Payment', amount, receipt })
}

/** Corrects a saved payment or an employee's entry. */
export function changeMoney<N extends 'payments' | 'empTx'>(
  company: Company,
  name: N,
  id: string,
  changes: Partial<Collections[N]>,
) {
  const entry = byId<Collections[N]>(company[name] as readonly Collections[N][], id)
  if (!entry) return
  const edited = { ...entry, ...changes }
  // A refund that became money on account is below zero.
  if ('amount' in changes && !(num(edited.amount) > 0)) throw new Refusal('Amount must be above zero')
  storeEdited(company, name, id, edited)
}

export function deletePayment(company: Company, id: string) {
  const payment = byId(company.payments, id)
  if (!payment) return
  const { docId, cnApp, amount } = payment
  // A credit note taken off an invoice is a payment on each of them: both go together.
  const counterpart =
    cnApp && allBy(company.payments, 'docId', cnApp).find(other => other.cnApp === docId && other.amount === amount)
  demandOpen(company, payment.date)
  whole(company, () => {
    remove(company, 'payments', id, ...(counterpart ? [counterpart.id] : []))
    const cur = byId(company.docs, payment.docId)?.cur
    audit(company, 'Payment deleted', money(company, payment.amount, cur))
  })
}

/** What a payment was for, in words. */
export function purposeOf(company: Company, { docId, expId, partyId, ptype, fromDoc }: Payment) {
  const expense = byId(company.expenses, expId)
  if (expense) return { number: expense.number, kind: 'Expense', party: expense.payee || expense.category }
  const doc = byId(company.docs, docId)
  if (doc) return { number: doc.number, kind: typeName(company, doc.type), party: doc.partyName ?? '' }
  const party = byId(company[partyList(ptype ?? 'c')], partyId)
  if (partyId && !docId) return { number: 'On account', kind: fromDoc ?? '', party: party?.name ?? '(deleted)' }
  return { number: '(deleted)', kind: '', party: '' }
}
