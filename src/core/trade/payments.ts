import { Refusal } from '../access/access'
import type { Company } from '../company'
import { collection, marks } from '../kinds/collections'
import { recordsOf } from '../kinds/references'
import { isForeign, isOwed } from '../money/money'
import { differences } from '../records/lists'
import { allBy, byId } from '../records/records'
import { today } from '../values/dates'
import { type Figure, num } from '../values/values'
import { partyList, type Side, T, typeName } from './doctypes'
import { type Doc, docTotals, type Held, heldAs, live, rate } from './documents'
import { duesOf, heldOf } from './held'

/** Money received or paid: for a document, for an expense, or on account of a party. */
export interface Payment {
  id: string
  docId?: string
  expId?: string
  /** Whose money on account it is, or was until a document used it. */
  partyId?: string
  /** Whether that is a customer or a supplier. */
  ptype?: Side
  date: string
  /** In the currency of the document; without one, in the company's. Below zero where money was paid back. */
  amount: Figure
  method?: string
  accountId?: string
  note?: string
  /**
   * What paid, where no money moved: the credit note or return that was taken off an invoice or bill, or on the note that
   * invoice. A party's own id stands for what it had with us before the first record.
   */
  cnApp?: string
  chqNo?: string
  chqDate?: string
  bank?: string
  status?: 'bounced'
  /** The cheque whose money it takes back: that one bounced after its own day was locked, and stays in its books. */
  bounceOf?: string
  /** The day on which the bank cleared it. */
  cleared?: string
  /** What one unit of a foreign document's currency was worth on the day of the payment. */
  rate?: Figure
  /** Whether the rate table said so. */
  rateSrc?: 'table' | 'manual'
  /** Number of the cancelled document that it was for. */
  fromDoc?: string
}

collection('payments', {
  one: 'Payment',
  many: 'Payments',
  modules: 'pay sales purch pos acc exp',
  apart: true,
  binds: true,
  dates: ['date'],
  labels: { docId: 'Document', expId: 'Expense', chqNo: 'Cheque no.', chqDate: 'Cheque date' },
})
marks('payments', 'cleared')

/** Speak against a payment that was corrected, or comes back with its document, once it is in its place. */
export const payChecks: ((company: Company, payment: Payment, before?: Payment) => void)[] = []

/** A bounced cheque paid nothing. One that bounced after its day was locked did, until its money was taken back. */
export const payOk = ({ status }: Payment) => status !== 'bounced'

/** What takes the money of such a cheque back. */
export const takenBack = ({ payments }: Company, { id }: Payment): Payment | undefined =>
  allBy(payments, 'bounceOf', id)[0]

export const hasBounced = (company: Company, payment: Payment) =>
  !payOk(payment) || takenBack(company, payment) !== undefined

export const amountOf = (payments: readonly Payment[]) => payments.reduce((total, { amount }) => total + num(amount), 0)

/** The invoice that a credit note was taken off, or that note. It pays only while both count, for the same party. */
export function appliedTo({ docs }: Company, doc: Doc, { cnApp }: Payment): Doc | undefined {
  const other = byId(docs, cnApp)
  if (!other || !live(doc) || !live(other) || doc.partyId !== other.partyId) return
  const [a, b] = [T[doc.type], T[other.type]]
  if (a && b && (a.sale * b.sale === -1 || a.buy * b.buy === -1)) return other
}

/** Whether a party paid with what it had with us before the first record. */
export const isFromOpening = ({ partyId, cnApp }: Payment) => Boolean(cnApp) && cnApp === partyId

/** Whether one of a document's payments counts. */
export const paysFor = (company: Company, doc: Doc, payment: Payment) =>
  payOk(payment) && (!payment.cnApp || isFromOpening(payment) || appliedTo(company, doc, payment) !== undefined)

/** A draft without an id has none: money on account isn't paid for it. */
export const payFor = (company: Company, doc: Doc) =>
  doc.id ? allBy(company.payments, 'docId', doc.id).filter(payment => paysFor(company, doc, payment)) : []

export const paidFor = (company: Company, doc: Doc) => amountOf(payFor(company, doc))

/** What is open of a document. Of a cancelled one, nothing is. */
export const docBalance = (company: Company, doc: Doc) =>
  heldAs(doc) === 'cancelled' ? 0 : docTotals(company, doc).total - paidFor(company, doc)

/** What has to be paid of it by now or soon: what is held back isn't due. */
export const docOwed = (company: Company, doc: Doc) => docBalance(company, doc) - heldOf(company, doc)

export const openStatus = (paid: number, due: string | undefined) =>
  due && due < today() ? 'overdue' : paid > 0 ? 'partial' : 'unpaid'

/** `figures` spares the work where somebody has them already. */
export function docStatus(company: Company, doc: Doc, figures?: { total: number; paid: number }): string {
  const held = heldAs(doc)
  if (held) return held
  if (!T[doc.type]?.pay) return doc.status || 'draft'
  const { total, paid } = figures ?? { total: docTotals(company, doc).total, paid: paidFor(company, doc) }
  if (total > 0 && !isOwed(company, total - paid, doc.cur)) return 'paid'
  const back = heldOf(company, doc)
  const owed = total - paid - back
  // Nobody is late with what is held back.
  if (back && !isOwed(company, owed, doc.cur)) return openStatus(paid, undefined)
  return openStatus(paid, duesOf(company, doc, owed)[0]?.due)
}

/** Whether payments of a type of documents bring money in (1) or cost some (-1). */
export function typeDir(type = ''): -1 | 0 | 1 {
  if (!T[type]) return 0
  const refund = type === 'CN' || type === 'PR'
  return (T[type].party === 'c') === refund ? -1 : 1
}

/** Whether money came in (1) or went out (-1); 0 when the paid document is gone. */
export function payDir({ docs }: Company, { docId, expId, partyId, ptype }: Payment): -1 | 0 | 1 {
  if (expId) return -1
  if (partyId && !docId) return ptype === 's' ? -1 : 1
  return typeDir(byId(docs, docId)?.type)
}

/** A payment's amount in the company's currency. */
export function payBase(company: Company, { docId, expId, amount }: Payment): number {
  const doc = expId ? undefined : byId(company.docs, docId)
  return num(amount) * (doc ? rate(company, doc) : 1)
}

/** The money that really moved, in the company's currency: on the day of a payment, a foreign one had its own rate. */
export function payCash(company: Company, payment: Payment): number {
  const hasOwnRate = isForeign(company, byId(company.docs, payment.docId)?.cur) && num(payment.rate)
  return hasOwnRate ? num(payment.amount) * num(payment.rate) : payBase(company, payment)
}

/** What a payment was worth more on its day than on its document. */
export const payFx = (company: Company, payment: Payment) => payCash(company, payment) - payBase(company, payment)

/** The money with its way: below zero it went out. */
export const payMoved = (company: Company, payment: Payment) => payDir(company, payment) * payCash(company, payment)

/** A cheque counts from the day on which it may be cashed. */
export const payDate = ({ date, chqDate }: Payment) => (chqDate && chqDate > date ? chqDate : date)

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

/** The record that a payment leads to: what it paid, or else whose money it is. */
export function purposeRecord(company: Company, { docId, expId, partyId, ptype }: Payment) {
  const places = [['docs', docId] as const, ['expenses', expId] as const, [partyList(ptype ?? 'c'), partyId] as const]
  const [of, id] = places.find(([, id]) => id) ?? []
  return of && id && byId(recordsOf(company, of), id) ? { of, id } : undefined
}

/** The payments whose document or expense isn't the same as before. */
export function* withOtherPurpose({ payments, docs, expenses }: Company, before: Company) {
  for (const { id } of differences(before.docs, docs)) yield* allBy(payments, 'docId', id)
  for (const { id } of differences(before.expenses, expenses)) yield* allBy(payments, 'expId', id)
}
