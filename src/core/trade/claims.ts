import type { Company } from '../company'
import { collection } from '../kinds/collections'
import { inCoins } from '../money/money'
import { derived } from '../records/derived'
import { byId } from '../records/records'
import type { ExpenseTotals } from './expenses'

/** What an employee paid for the company. Once somebody agrees, he is owed it. */
export interface ExpenseClaim {
  id: string
  no: string
  status: 'draft' | 'submitted' | 'approved' | 'rejected'
  created: string
  empId: string
  purpose: string
  /** In the company's currency. */
  lines: ClaimLine[]
  total: number
  /** When it was sent in last. */
  submitted?: string
  /** The last decision. The books know an approved one on its day. */
  decided?: { d: string; by: string; why: string }
  hist?: { d: string; s: 'Submitted' | 'Approved' | 'Rejected'; by: string; note: string }[]
}

export interface ClaimLine {
  date: string
  /** Category of expenses. */
  cat: string
  desc: string
  /** With tax. */
  amount: number
  /** The tax in it. */
  vat: number
  receipt: string
}

/** The day on which the books know of it; none while nobody has agreed. */
export const bookedOn = ({ status, decided }: ExpenseClaim) => (status === 'approved' ? decided?.d : undefined)

collection('claims', {
  one: 'Expense claim',
  many: 'Expense claims',
  modules: 'hr exp',
  saved: 'Expense claim saved',
  apart: true,
  binds: true,
  dates: claim => [bookedOn(claim) ?? []].flat(),
  lacking: { status: 'draft', lines: [], purpose: '', total: 0 },
})

/** One thing that money was spent on, whoever paid it first. */
export interface Spending extends ExpenseTotals {
  /** Of the expense or the claim. */
  id: string
  of: 'expenses' | 'claims'
  date: string
  number: string
  category: string
  payee: string
  /** What was bought. */
  lines: readonly { readonly desc?: string }[]
}

/** What the company spent through its employees. */
export const claimedCosts = derived((company: Company): readonly Spending[] =>
  company.claims.flatMap(claim => {
    const { id, no: number, empId, lines } = claim
    const date = bookedOn(claim)
    const payee = byId(company.employees, empId)?.name ?? '?'
    return date
      ? lines.map(line => {
          const { cat: category, amount: total, vat: tax } = line
          const net = inCoins(company, total - tax)
          return { id, of: 'claims', date, number, category, payee, lines: [line], net, tax, total }
        })
      : []
  }),
)
