import type { Company } from '../company'
import { derived, derivedFrom } from '../derived'
import { isOwed } from '../money/money'
import { byId } from '../records'
import { inOrder, num } from '../values'
import { isPayable, isSale } from './doctypes'
import { type Doc, docTotals, heldAs, live, rate } from './documents'
import { docStatus, paysFor } from './payments'

// Amounts of stored documents, for what shows or adds up thousands of them: each is worked out once.

/** Only for stored documents, as all others here. */
export const totalsOf = derivedFrom(
  () => [],
  (company, doc: Doc) => {
    const { net, total, qty } = docTotals(company, doc)
    return { net, total, qty }
  },
)

/** The total in the company's currency. */
export const baseTotalOf = (company: Company, doc: Doc) => totalsOf(company, doc).total * rate(company, doc)

/** What was paid for each document. To go through all payments takes less than to ask for those of thousands. */
const paid = derived((company: Company): ReadonlyMap<string, number> => {
  const sums = new Map<string, number>()
  for (const payment of company.payments) {
    const doc = byId(company.docs, payment.docId)
    if (doc && paysFor(company, doc, payment)) sums.set(doc.id, (sums.get(doc.id) ?? 0) + num(payment.amount))
  }
  return sums
})

export const paidOf = (company: Company, doc: Doc) => (isPayable(doc) && paid(company).get(doc.id)) || 0

export const balanceOf = (company: Company, doc: Doc) =>
  heldAs(doc) === 'cancelled' ? 0 : totalsOf(company, doc).total - paidOf(company, doc)

export const statusOf = (company: Company, doc: Doc) =>
  docStatus(company, doc, { total: totalsOf(company, doc).total, paid: paidOf(company, doc) })

/** What is open of a document in the company's currency. */
export const openAmount = (company: Company, doc: Doc) => balanceOf(company, doc) * rate(company, doc)

/** Whether somebody still has to pay it. */
export const isOpen = (company: Company, doc: Doc) =>
  isPayable(doc) && live(doc) && isOwed(company, balanceOf(company, doc), doc.cur)

export const openDocs = derived((company: Company): readonly Doc[] => company.docs.filter(doc => isOpen(company, doc)))

/** Invoices that should have been paid before a day, the oldest first. */
export const overdueSales = derivedFrom(
  company => [openDocs(company)],
  (company, day: string): readonly Doc[] =>
    openDocs(company)
      .filter(doc => isSale(doc) && doc.due && doc.due < day)
      .sort((a, b) => inOrder(a.due, b.due)),
)
