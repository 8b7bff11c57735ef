import type { Company } from '../../core/company'
import { sortedBy } from '../../core/records/find'
import { type Side, T } from '../../core/trade/doctypes'
import { type Doc, live, rate } from '../../core/trade/documents'
import { totalsOf } from '../../core/trade/figures'
import { paidFor } from '../../core/trade/payments'
import { datedIn } from '../../core/trade/turnover'

/** What a monthly statement is about: the documents of a side between two months, both included. */
export interface Statement {
  party: Side
  /** A type of documents. Without one, all that sell or buy. */
  type: string
  /** A customer or a supplier. Without one, all. */
  pid: string
  /** One of the company's own states of documents. Without one, all. */
  status?: string
  /** "YYYY-MM" */
  from: string
  to: string
  /** Order numbers; what was paid and is outstanding. */
  show: { po: boolean; bal: boolean }
}

/** A document with its amounts in the company's currency. Below zero it gives something back. */
export interface StatementRow {
  doc: Doc
  total: number
  paid: number
}

/** The types that a statement can be about. */
export const typesFor = (side: Side) => Object.keys(T).filter(key => T[key]?.party === side && T[key]?.prices)

const turnoverOf = ({ type }: Doc) => T[type]?.sale || T[type]?.buy || 0

export function statementRows(company: Company, { party, type, pid, status, from, to }: Statement): StatementRow[] {
  const found = datedIn(company.docs, `${from}-01`, `${to}-31`).filter(
    doc =>
      live(doc) &&
      T[doc.type]?.party === party &&
      (type ? doc.type === type : turnoverOf(doc) !== 0) &&
      (!pid || doc.partyId === pid) &&
      (!status || doc.intl?.status === status),
  )
  const numbered = sortedBy(found, ({ number }) => number, false)
  return sortedBy(numbered, ({ date }) => date, false).map(doc => {
    const worth = (turnoverOf(doc) || 1) * rate(company, doc)
    return { doc, total: worth * totalsOf(company, doc).total, paid: worth * paidFor(company, doc) }
  })
}
