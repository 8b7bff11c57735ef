import type { Company } from '../company'
import { isOwed } from '../money/money'
import { byId } from '../records'
import { derived, derivedFrom } from '../store'
import { isPayable } from './doctypes'
import { type Doc, docTotals, live, rate } from './documents'
import { docStatus, paidFor } from './payments'

// Amounts of stored documents, for what shows or adds up thousands of them: each is worked out once.

const totals = derivedFrom(
  ({ docs }, id) => [byId(docs, id)],
  (company, id) => {
    const { total, qty } = docTotals(company, byId(company.docs, id) as Doc)
    return { total, qty }
  },
)

/** Only for stored documents, as all others here. */
export const totalsOf = (company: Company, { id }: Doc) => totals(company, id)

/** The total in the company's currency. */
export const baseTotalOf = (company: Company, doc: Doc) => totalsOf(company, doc).total * rate(company, doc)

const paid = derived((_: Company) => new Map<string, number>())

export function paidOf(company: Company, doc: Doc): number {
  if (!isPayable(doc)) return 0
  const known = paid(company)
  const amount = known.get(doc.id) ?? paidFor(company, doc)
  known.set(doc.id, amount)
  return amount
}

export const balanceOf = (company: Company, doc: Doc) => totalsOf(company, doc).total - paidOf(company, doc)

export const statusOf = (company: Company, doc: Doc) =>
  docStatus(company, doc, { total: totalsOf(company, doc).total, paid: paidOf(company, doc) })

/** What is open of a document in the company's currency. */
export const openAmount = (company: Company, doc: Doc) => balanceOf(company, doc) * rate(company, doc)

/** Whether somebody still has to pay it. */
export const isOpen = (company: Company, doc: Doc) =>
  isPayable(doc) && live(doc) && isOwed(company, balanceOf(company, doc), doc.cur)

export const openDocs = derived((company: Company): readonly Doc[] => company.docs.filter(doc => isOpen(company, doc)))
