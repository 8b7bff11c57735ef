import { demand } from '../core/access/access'
import type { Company } from '../core/company'
import { choose } from '../core/records/records'
import { feature } from '../core/settings/features'
import { firstSettings } from '../core/settings/settings'
import { monthEnd, monthStart, monthsBetween, p2 } from '../core/values/dates'
import { given } from '../core/values/given'
import { type Figure, num } from '../core/values/values'
import { balances } from './balances'
import { ledgerInfo } from './ledgers'

feature('budget', { group: 'Accounts', label: 'Budgets' })

declare module '../core/settings/settings' {
  interface Settings {
    /** What the company means to sell and to spend: by year and ledger, an amount for each month. */
    budgets: Record<string, Record<string, readonly Figure[]>>
  }
}
firstSettings({ budgets: {} })

export interface BudgetLine {
  /** Of the ledger. */
  id: string
  name: string
  budget: number
  actual: number
}

/** What was planned for the months that a period touches, and what came of it in them. */
export function budgetLines(company: Company, from: string, to: string): BudgetLine[] {
  const planned = new Map<string, number>()
  for (const month of monthsBetween(from, to)) {
    const [year = '', number] = month.split('-')
    for (const [id, amounts] of Object.entries(company.settings.budgets[year] ?? {}))
      planned.set(id, (planned.get(id) ?? 0) + num(amounts[Number(number) - 1]))
  }
  const actuals = balances(company, monthStart(from), monthEnd(to))
  return [...planned].map(([id, budget]) => {
    const balance = actuals.get(id) ?? 0
    return { id, name: ledgerInfo(company, id).name, budget, actual: id === 'SALES' ? 0 - balance : balance }
  })
}

/** The ledgers that can have a budget, with their names. */
export const budgetLedgers = (company: Company) => [
  { id: 'SALES', name: given('Sales (income)') },
  ...company.settings.expCats.map(category => ({
    id: `X:${category}`,
    name: ledgerInfo(company, `X:${category}`).name,
  })),
]

export const budgetOf = ({ settings: { budgets } }: Company, year: string, ledger: string): readonly Figure[] =>
  budgets[year]?.[ledger] ?? Array(12).fill('')

export const budgetSum = (amounts: readonly Figure[]) => amounts.reduce<number>((sum, amount) => sum + num(amount), 0)

function store(company: Company, year: string, rows: Record<string, Figure[]>) {
  demand({ edit: 'books' })
  const { budgets } = company.settings
  choose(company, { budgets: { ...budgets, [year]: { ...budgets[year], ...rows } } })
}

/** `month` counts from 0. */
export const setBudget = (company: Company, year: string, ledger: string, month: number, amount: Figure) =>
  store(company, year, { [ledger]: budgetOf(company, year, ledger).with(month, amount) })

/** Takes over what was sold and spent in the year before, in whole units of money. */
export function fillBudget(company: Company, year: string) {
  const rows: Record<string, Figure[]> = {}
  for (let month = 0; month < 12; month++) {
    const first = `${Number(year) - 1}-${p2(month + 1)}-01`
    for (const [id, balance] of balances(company, first, monthEnd(first))) {
      if (id !== 'SALES' && !id.startsWith('X:')) continue
      rows[id] ??= Array(12).fill(0)
      rows[id][month] = Math.round(id === 'SALES' ? -balance : balance) || 0
    }
  }
  store(company, year, rows)
}
