import type { Company } from '../company'
import { isOwed } from '../money/money'
import { derivedById, derivedFrom } from '../records/derived'
import { differences } from '../records/lists'
import { allBy, byId } from '../records/records'
import { recordsThat } from '../records/those'
import { inOrder } from '../values/values'
import { isPayable, isSale } from './doctypes'
import { type Doc, type DocLine, docTotals, heldAs, lineCalc, live, partLeft, rate } from './documents'
import { type Due, duesOf, heldOf, touchedHeld } from './held'
import { docStatus, paidFor } from './payments'

// Amounts of stored documents, for what shows or adds up thousands of them: each is worked out once.

/** Only for stored documents, as all others here. */
export const totalsOf = derivedFrom(
  () => [],
  (company, doc: Doc) => {
    const totals = docTotals(company, doc)
    const { net, tax, rc, total, qty, extra } = totals
    const other = extra.reduce((sum, { amount }) => sum + amount, 0)
    return { net, tax, rc, other, total, qty, left: partLeft(totals), base: total * rate(company, doc) }
  },
)

/** The total in the company's currency. */
export const baseTotalOf = (company: Company, doc: Doc) => totalsOf(company, doc).base

/** The net of a line after all discounts, in the company's currency: those of all lines make up the document's. */
export const lineNet = (company: Company, doc: Doc, line: DocLine) =>
  lineCalc(line, doc.taxInc).net * totalsOf(company, doc).left * rate(company, doc)

/** The ids of documents that a change touched, by itself or by a payment. */
function* touchedIds(company: Company, before: Company) {
  const { docs, payments } = company
  yield* touchedHeld(company, before)
  for (const { docId } of differences(before.payments, payments)) yield docId
  for (const { id } of differences(before.docs, docs)) {
    yield id
    // What was taken off an invoice pays for it only while both count.
    for (const { docId } of allBy(payments, 'cnApp', id)) yield docId
  }
}

/** The documents whose figures may be others after a change. */
export function* touchedDocs(company: Company, before: Company) {
  for (const id of touchedIds(company, before)) yield byId(company.docs, id)
}

const paidById = derivedById(touchedIds, (company, id) => {
  const doc = byId(company.docs, id)
  return doc && isPayable(doc) ? paidFor(company, doc) : 0
})

export const paidOf = (company: Company, { id }: Doc) => paidById(company, id)

export const balanceOf = (company: Company, doc: Doc) =>
  heldAs(doc) === 'cancelled' ? 0 : totalsOf(company, doc).total - paidOf(company, doc)

export const statusOf = (company: Company, doc: Doc) =>
  docStatus(company, doc, { total: totalsOf(company, doc).total, paid: paidOf(company, doc) })

/** What has to be paid of a document by now or soon: its balance without what is held back. */
export const owedOf = (company: Company, doc: Doc) => balanceOf(company, doc) - heldOf(company, doc)

/** The same by the days on which it is due, the oldest first. */
export const duesIn = (company: Company, doc: Doc): readonly Due[] => duesOf(company, doc, owedOf(company, doc))

/** Since when something of it is due, or from when on. */
export const dueDate = (company: Company, doc: Doc) => duesIn(company, doc)[0]?.due

/** What has to be paid of a document, in the company's currency. */
export const openAmount = (company: Company, doc: Doc) => owedOf(company, doc) * rate(company, doc)

/** What was paid of a document in the company's currency. */
export const paidAmount = (company: Company, doc: Doc) => paidOf(company, doc) * rate(company, doc)

/** What documents come to by one of their amounts, such as `paidAmount`. */
export const sumOf = (company: Company, docs: readonly Doc[], amount: (company: Company, doc: Doc) => number) =>
  docs.reduce((sum, doc) => sum + amount(company, doc), 0)

/** Whether somebody still has to pay it. */
export const isOpen = (company: Company, doc: Doc) =>
  isPayable(doc) && live(doc) && isOwed(company, owedOf(company, doc), doc.cur)

export const openDocs = recordsThat('docs', (doc, company) => isOpen(company, doc), touchedDocs)

/** Invoices that should have been paid before a day, the oldest first. */
export const overdueSales = derivedFrom(
  company => [openDocs(company)],
  (company, day: string): readonly Doc[] =>
    openDocs(company)
      .filter(isSale)
      .map(doc => ({ doc, due: dueDate(company, doc) }))
      .filter(({ due }) => due && due < day)
      .sort((a, b) => inOrder(a.due, b.due))
      .map(({ doc }) => doc),
)
