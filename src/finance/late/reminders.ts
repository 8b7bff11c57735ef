/*
 * Writes the reminder for a document and sets the matching stamp on it. Both take the due date
 * from dueDate and judge it with isLate, so the message and the paper agree on whether it is
 * overdue. reminderFor stores nothing, while stampAsReminder stores the document and adds a line
 * to the audit.
 */
import { Refusal } from '../../core/access/access'
import { audit } from '../../core/audit'
import type { Company } from '../../core/company'
import { isOwed, money } from '../../core/money/money'
import { byId, put } from '../../core/records/records'
import { typeName } from '../../core/trade/doctypes'
import type { Doc } from '../../core/trade/documents'
import { dueDate, owedOf } from '../../core/trade/figures'
import { daysBetween, fdate, today } from '../../core/values/dates'
import type { Message } from '../../documents/output/messages'
import { dueOf } from '../payments/onaccount'

/**
 * Dates are compared as text. The check for '' is needed because an empty text sorts before any
 * date and would count as late. A document due today isn't late yet.
 */
const isLate = (due = '') => due !== '' && due < today()

/** Asks for what is open of a document. */
export function reminderFor(company: Company, doc: Doc): Message {
  const { type, number, date, partyName, partyEmail = '' } = doc
  const due = dueDate(company, doc) ?? ''
  const days = due ? daysBetween(due, today()) : 0
  const late = `, which was due on ${fdate(company, due)} (${days} ${days === 1 ? 'day' : 'days'} ago)`
  const left = dueOf(company, doc)
  if (!isOwed(company, left, doc.cur)) throw new Refusal(`Nothing is left to be paid of ${number}`)
  // owedOf leaves out the money on account and dueOf takes it off, so the difference is the part
  // that is covered.
  const held = owedOf(company, doc) - left
  const open = `has a balance of ${money(company, left, doc.cur)}`
  // This is false when nothing was taken off, hence the fallback to an empty text in the body.
  const less =
    isOwed(company, held, doc.cur) && ` We took off ${money(company, held, doc.cur)} that you have on account.`
  const when = isLate(due) ? late : due && ` due on ${fdate(company, due)}`
  const body = [
    `Dear ${partyName},`,
    `This is a friendly reminder that ${typeName(company, type).toLowerCase()} ${number} dated ${fdate(company, date)} ${open}${when}.${less || ''}`,
    'Please arrange payment at your earliest convenience. If you have already paid, kindly ignore this message.',
    `Thank you,\n${company.settings.name}`,
  ]
  return { to: partyEmail, subj: `Payment reminder: ${number}`, body: body.join('\n\n') }
}

/** Stamps a document that awaits payment, so that the next paper says so. */
export function stampAsReminder(company: Company, id: string) {
  const doc = byId(company.docs, id)
  if (!doc) return
  const stamp = isLate(dueDate(company, doc)) ? 'OVERDUE' : 'REMINDER'
  // Stores a copy with the stamp instead of changing the document in place.
  put(company, 'docs', { ...doc, stamp })
  audit(company, `Stamped ${typeName(company, doc.type)}`, `${doc.number} · ${stamp}`)
}
