import type { Company } from '../company'
import { collection } from '../kinds/collections'
import { inCoins, isOwed } from '../money/money'
import { derived } from '../records/derived'
import { allBy } from '../records/records'
import { type Figure, num } from '../values/values'
import { amountOf, openStatus, payOk } from './payments'

/** Money spent on anything that isn't a purchase bill. */
export interface Expense {
  id: string
  number: string
  date: string
  due?: string
  category: string
  supplierId?: string
  payee?: string
  ref?: string
  desc?: string
  lines: ExpenseLine[]
  accountId?: string
  cc?: string
  notes?: string
  receipt?: string
  /** The employee who pays it back from his salary: who drove when the fine came, for one. */
  chargedTo?: string
  /** The vehicle that it was spent on. */
  vehId?: string
}

collection('expenses', {
  one: 'Expense',
  many: 'Expenses',
  modules: 'exp acc',
  binds: true,
  refs: ['expId'],
  tell: ['payee', 'desc'],
  found: ({ lines }) => lines.map(({ desc }) => desc),
  labels: { cc: 'Cost centre', desc: 'Description', tax: 'Tax %', chargedTo: 'Paid back by', vehId: 'Vehicle' },
  dates: ['date'],
  lacking: { number: '', date: '', category: '', lines: [] },
})

export interface ExpenseLine {
  desc?: string
  /** 1 when missing. */
  qty?: Figure
  price: Figure
  /** Percent. */
  tax?: Figure
}

export interface ExpenseTotals {
  net: number
  tax: number
  total: number
}

export const expQty = ({ qty }: ExpenseLine) => num(qty || 1)

/** What a line costs before tax. */
export const expAmount = (line: ExpenseLine) => expQty(line) * num(line.price)

export function expTotals(company: Company, { lines }: Pick<Expense, 'lines'>): ExpenseTotals {
  let [net, tax] = [0, 0]
  for (const line of lines) {
    const amount = expAmount(line)
    net += amount
    tax += (amount * num(line.tax)) / 100
  }
  if (company.settings.taxRound !== 'none') {
    net = inCoins(company, net)
    tax = inCoins(company, tax)
  }
  return { net, tax, total: net + tax }
}

/** What it cost before tax. */
export const expNet = (company: Company, expense: Expense) => expTotals(company, expense).net

export const payForExp = ({ payments }: Company, { id }: Expense) => allBy(payments, 'expId', id).filter(payOk)

export const expPaid = (company: Company, expense: Expense) => amountOf(payForExp(company, expense))

export const expBalance = (company: Company, expense: Expense) =>
  expTotals(company, expense).total - expPaid(company, expense)

/** Expenses that aren't fully paid, with what is left of each. */
export const openExpenses = derived((company: Company) =>
  company.expenses
    .map(expense => ({ expense, left: expBalance(company, expense) }))
    .filter(({ left }) => isOwed(company, left)),
)

export function expStatus(company: Company, expense: Expense): string {
  const paid = expPaid(company, expense)
  return !isOwed(company, expTotals(company, expense).total - paid) ? 'paid' : openStatus(paid, expense.due)
}
