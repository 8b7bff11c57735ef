/*
 * Decides which documents somebody has to go on with, in five groups. Each has a title, the screen
 * that lists it and a function that finds its documents in a company. The filter of the document
 * list uses these same functions, so a changed condition here changes the opened list too.
 */
import type { Company } from '../../core/company'
import { derived } from '../../core/records/derived'
import { thisDay } from '../../core/records/noticed'
import { allBy } from '../../core/records/records'
import { isDelivery, madeFor } from '../../core/stock/orders'
import { isSale } from '../../core/trade/doctypes'
import { type Doc, live } from '../../core/trade/documents'
import { dueDate, openDocs, overdueSales } from '../../core/trade/figures'
import { addDays } from '../../core/values/dates'
import { isOpenOrder } from '../../inventory/ordering/available'
import { isOpenOffer } from '../../reports/trade/orders'

/** Documents that somebody has to go on with. */
interface Waiting {
  title: string
  /** The screen that lists them. */
  of: 'sales' | 'purch'
  docs: (company: Company) => readonly Doc[]
}

/** Orders of a type from which nothing was made yet that counts as the next step. */
const ordersWithout = (type: string, isNext: (doc: Doc) => boolean) =>
  derived((company: Company) =>
    allBy(company.docs, 'type', type).filter(
      doc => isOpenOrder(doc) && !doc.blanket && !madeFor(company, doc, next => live(next) && isNext(next)).length,
    ),
  )

/**
 * `satisfies` checks each entry but keeps the five keys as literal types, from which `WaitingKey`
 * is made.
 */
export const WAITING = {
  overdue: { title: 'Invoices overdue', of: 'sales', docs: company => overdueSales(company, thisDay()) },
  quotes: {
    title: 'Open quotations',
    of: 'sales',
    docs: derived(company => allBy(company.docs, 'type', 'QT').filter(doc => isOpenOffer(company, doc))),
  },
  orders: { title: 'Orders to deliver', of: 'sales', docs: ordersWithout('SO', isDelivery) },
  bills: {
    title: 'Bills due this week',
    of: 'purch',
    docs: derived(company => {
      const last = addDays(thisDay(), 7)
      // A bill without a due date goes by its own date. Only the end is limited: due in 7 days
      // counts, in 8 not, and one long overdue still does.
      return openDocs(company).filter(doc => !isSale(doc) && (dueDate(company, doc) || doc.date) <= last)
    }),
  },
  pos: { title: 'Purchase orders open', of: 'purch', docs: ordersWithout('PO', ({ type }) => type === 'PB') },
} satisfies Record<string, Waiting>

export type WaitingKey = keyof typeof WAITING
