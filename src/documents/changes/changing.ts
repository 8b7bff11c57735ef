import type { Company } from '../../core/company'
import { byId } from '../../core/records/records'
import { isNote, isSale } from '../../core/trade/doctypes'
import { atCounter, type Doc, type DocContent } from '../../core/trade/documents'
import { nextNumber } from '../../core/trade/numbering'
import { addDays, today } from '../../core/values/dates'
import { num } from '../../core/values/values'
import { retax, retaxFor } from '../lines'
import { dueDays, usualTerms } from '../making'
import { partyOf, partySnap } from '../parties'
import { priceByRate, usualDisc } from '../prices'
import { rateByDate } from '../rates'
import { EXPORT, withMark } from '../settings/marks'

// What follows for a document that is being written when somebody gives it another type, date or party.

const isNew = (company: Company, { id }: Doc) => !byId(company.docs, id)

/** The number of a new document follows its type and date, unless the user gave it one of his own. */
function renumber(company: Company, doc: Doc, before: Partial<Doc>) {
  const { type, date } = { ...doc, ...before }
  if (isNew(company, doc) && doc.number === nextNumber(company, type, date))
    doc.number = nextNumber(company, doc.type, doc.date)
}

export function typeChanged(company: Company, doc: Doc, before: string) {
  renumber(company, doc, { type: before })
  if (doc.terms === usualTerms(company, before)) doc.terms = usualTerms(company, doc.type)
  retax(company, doc, { ...doc, type: before })
}

/** Answers how many lines are taxed otherwise on the new day. */
export function dateChanged(company: Company, doc: Doc, before: string): number {
  renumber(company, doc, { date: before })
  // While a date is typed, there is none now and then.
  const dueFrom = (date: string) => addDays(date || today(), dueDays(company, doc))
  const isFresh = isNew(company, doc)
  if (isFresh && doc.due === dueFrom(before)) doc.due = dueFrom(doc.date)
  const { rate } = doc
  rateByDate(company, doc)
  if (doc.rate !== rate) priceByRate(company, doc)
  return isFresh ? retaxFor(company, doc, before) : 0
}

/** A payment term that names its days moves the due date, unless somebody typed that. */
export function payTermChanged(company: Company, doc: Doc, before: string) {
  const dueFrom = (payTerm = '') => addDays(doc.date || today(), dueDays(company, { ...doc, payTerm }))
  if (doc.due === dueFrom(before)) doc.due = dueFrom(doc.payTerm)
}

/** Takes over the chosen party. One that isn't in the list has only its name. */
export function partyChanged(company: Company, doc: Doc, before: string) {
  const old = { ...doc, partyId: before }
  const [party, previous] = [partyOf(company, doc), partyOf(company, old)]
  // What the party before brought along goes with it. What was typed stays.
  for (const [key, value] of Object.entries(previous ? partySnap(doc.date, previous) : {}))
    if (doc[key as keyof Doc] === value) Object.assign(doc, { [key]: '' })
  // Where the one before is supplied says nothing of the next.
  if (!atCounter(doc)) delete doc.pos
  const { due, ...snap }: Partial<DocContent> = party ? partySnap(doc.date, party) : {}
  if (party) Object.assign(doc, snap)
  else if (doc.partyId) Object.assign(doc, { partyId: '', partyName: doc.partyId })
  if (isNote(doc)) doc.payTerm = ''
  if (due || !doc.due) doc.due = addDays(doc.date, dueDays(company, doc))
  if (!isSale(doc)) return
  for (const line of doc.lines)
    if (num(line.disc) === usualDisc(company, old, line.itemId)) line.disc = usualDisc(company, doc, line.itemId)
  retax(company, doc, old)
}

/** Marks a special kind of sale. Exports aren't taxed. */
export function markSale(company: Company, doc: DocContent, flag: number, on: boolean) {
  const before = { ...doc }
  doc.ptx = withMark(doc, flag, on)
  if (flag === EXPORT) retax(company, doc, before)
}
