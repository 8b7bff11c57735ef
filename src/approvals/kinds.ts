import type { Company } from '../core/company'
import type { Name } from '../core/kinds/collections'
import type { NewRecords } from '../core/kinds/newrecords'
import { byId } from '../core/records/records'
import { avgCost } from '../core/stock/costing'
import { isPayable, isSale } from '../core/trade/doctypes'
import { baseTotal, type Doc } from '../core/trade/documents'
import { expTotals } from '../core/trade/expenses'
import { type Payment, payCash, purposeOf } from '../core/trade/payments'
import { num } from '../core/values/values'
import type { ApprovalRequest } from './requests'

/** Something that can need approval. */
export interface RequestKind {
  key: string
  label: string
  /** The module whose users see what waits. */
  of: string
  /** The list whose new records wait apart from it. Documents wait where they are. */
  list?: Name
  /** What the rules judge, in the company's currency. */
  amount(company: Company, records: NewRecords): number
  /** What it is about, where its record has neither number nor name. */
  about?(company: Company, records: NewRecords): string
  /** What follows from the last approval, where that isn't only that its records count. */
  release?(company: Company, request: ApprovalRequest): void
}

const total = <Row>(rows: readonly Row[] = [], amount: (row: Row) => number) =>
  rows.reduce((sum, row) => sum + Math.abs(amount(row)), 0)

const docAmount: RequestKind['amount'] = (company, { docs }) => total(docs, doc => baseTotal(company, doc))

/** What is saved together counts as the first kind that has a record in it: an expense with its payment is an expense. */
export const APPR_KINDS: RequestKind[] = [
  { key: 'sale', label: 'Sales documents', of: 'sales', amount: docAmount },
  { key: 'purch', label: 'Purchase documents & orders', of: 'purch', amount: docAmount },
  {
    key: 'exp',
    label: 'Expenses',
    of: 'exp',
    list: 'expenses',
    amount: (company, { expenses }) => total(expenses, expense => expTotals(company, expense).total),
  },
  {
    key: 'pay',
    label: 'Payments',
    of: 'pay',
    list: 'payments',
    amount: (company, { payments }) => total(payments, payment => payCash(company, payment)),
    about: (company, { payments: [payment, ...others] = [] }) => {
      const { number, party } = purposeOf(company, payment as Payment)
      // What was paid too much of the first isn't for something else.
      const more = others.filter(({ docId, expId }) => docId || expId).length
      return [number, party, more && `and ${more} more`].filter(Boolean).join(' · ')
    },
  },
  {
    key: 'jv',
    label: 'Journal vouchers',
    of: 'books',
    list: 'vouchers',
    amount: (_, { vouchers }) => total(vouchers, ({ lines }) => total(lines, ({ dr }) => num(dr))),
  },
  {
    key: 'adj',
    label: 'Stock adjustments',
    of: 'stock',
    list: 'stockAdj',
    amount: (company, { stockAdj }) =>
      total(stockAdj, ({ itemId, qty, cost }) => num(qty) * (num(cost) || avgCost(company, itemId))),
    about: (company, { stockAdj: [entry] = [] }) => {
      const change = `${byId(company.items, entry?.itemId)?.name} ${num(entry?.qty) > 0 ? '+' : ''}${entry?.qty}`
      return [change, entry?.reason].filter(Boolean).join(' · ')
    },
  },
  {
    key: 'supp',
    label: 'New suppliers',
    of: 'supp',
    list: 'suppliers',
    amount: () => 0,
    about: (_, { suppliers: [first, ...others] = [] }) =>
      [first?.name, others.length && `and ${others.length} more`].filter(Boolean).join(' '),
  },
]

export const apprKind = (key: string) => APPR_KINDS.find(kind => kind.key === key)

/** The kind of requests that a document makes; offers, deliveries and what gives money back make none. */
export function docApprKind(doc: Doc): string | undefined {
  if (isPayable(doc)) return isSale(doc) ? 'sale' : 'purch'
  return doc.type === 'PO' ? 'purch' : undefined
}
