import type { Company } from '../company'
import { derivedFrom } from '../records/derived'
import { grouped } from '../records/records'
import { landedValue, stockValue } from '../stock/docvalue'
import { monthsBetween } from '../values/dates'
import type { Period } from '../values/periods'
import { num } from '../values/values'
import { claimedCosts, type Spending } from './claims'
import { type DocType, T } from './doctypes'
import { type Doc, inTurnover, rate } from './documents'
import { expTotals } from './expenses'
import { baseTotalOf, totalsOf } from './figures'

// What the company sold and spent by its documents and expenses, in its own currency. Only for stored records. What it
// earned, `plFigures` tells (books/statements.ts).

const typeOf = (doc: Doc): Partial<DocType> => (inTurnover(doc) && T[doc.type]) || {}

/** The net of a document with what is charged for shipping. */
const netOf = (company: Company, doc: Doc) => (totalsOf(company, doc).net + num(doc.shipping)) * rate(company, doc)

/** What documents add to sales or to purchases; below zero where they take it back. */
const countedIn = (side: 'sale' | 'buy', amountOf: typeof netOf) => (company: Company, doc: Doc) => {
  const sign = typeOf(doc)[side]
  return sign ? sign * amountOf(company, doc) : 0
}

export const salesValue = countedIn('sale', baseTotalOf)
export const purchValue = countedIn('buy', baseTotalOf)
/** The same without tax. */
export const salesNet = countedIn('sale', netOf)
export const purchNet = countedIn('buy', netOf)

/** The tax on a sale or a purchase, in the company's currency; below zero it was given back. */
export function taxIn(company: Company, doc: Doc): number {
  const { sale, buy } = typeOf(doc)
  return ((sale || buy) ?? 0) * totalsOf(company, doc).tax * rate(company, doc)
}

/** What a purchase cost that didn't go into stock. */
function nonStockPurch(company: Company, doc: Doc): number {
  return typeOf(doc).buy ? purchNet(company, doc) - stockValue(company, doc.id) : 0
}

type Dated = { readonly id: string; readonly date: string }
// What another program stored may have no date.
const ofMonth = grouped(({ date = '' }: Dated) => [date.slice(0, 7)])

/** The records of a period, both days included. Nobody goes through those of ten years for them. */
export function datedIn<R extends Dated>(records: readonly R[], from: string, to: string): R[] {
  const found: R[] = []
  for (const month of monthsBetween(from, to))
    for (const record of ofMonth(records, month) as R[])
      if (from <= record.date && record.date <= to) found.push(record)
  return found
}

/** All that was spent in a period, on expenses and on what employees paid for the company. */
export const spendingIn = (company: Company, from: string, to: string): Spending[] => [
  ...datedIn(company.expenses, from, to).map((expense): Spending => {
    const { id, date, number, category, payee = '', lines } = expense
    return { id, of: 'expenses', date, number, category, payee, lines, ...expTotals(company, expense) }
  }),
  ...datedIn(claimedCosts(company), from, to),
]

export interface Turnover {
  /** What counts in sales: invoices, debit and credit notes. */
  sales: readonly Doc[]
  /** What counts in purchases: bills and returns. */
  purchases: readonly Doc[]
  /** With tax. */
  value: number
  net: number
  expenses: readonly Spending[]
  /** The same without tax. */
  spent: number
  nonStock: number
  /** What of both went into the cost of goods instead, such as freight. */
  landed: number
  /** Purchase bills with tax. */
  bills: number
}

const periods = derivedFrom(
  company => {
    const { docs, expenses, items, stockAdj, landCosts } = company
    return [docs, expenses, claimedCosts(company), items, stockAdj, landCosts]
  },
  (company, period: string): Turnover => {
    const [from = '', to = ''] = period.split(' ')
    const docs = datedIn(company.docs, from, to)
    const expenses = spendingIn(company, from, to)
    const sum = (amount: (company: Company, doc: Doc) => number) =>
      docs.reduce((total, doc) => total + amount(company, doc), 0)
    const spent = expenses.reduce((total, { net }) => total + net, 0)
    const landed = datedIn(company.landCosts, from, to).reduce((total, cost) => total + landedValue(company, cost), 0)
    return {
      sales: docs.filter(doc => typeOf(doc).sale),
      purchases: docs.filter(doc => typeOf(doc).buy),
      value: sum(salesValue),
      net: sum(salesNet),
      expenses,
      spent,
      nonStock: sum(nonStockPurch),
      landed,
      bills: sum((company, doc) => (typeOf(doc).buy === 1 ? baseTotalOf(company, doc) : 0)),
    }
  },
)

/** What was sold, bought and spent in a period, both days included. */
export const turnover = (company: Company, { from, to }: Period) => periods(company, `${from} ${to}`)
