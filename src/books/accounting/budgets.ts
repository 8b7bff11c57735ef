import { demand } from '../../core/access/access'
import type { Company } from '../../core/company'
import { addDays, addMonths, p2 } from '../../core/dates'
import { choose } from '../../core/records'
import { type Figure, num } from '../../core/values'
import { balances } from '../balances'
import { ledgerInfo } from '../ledgers'

declare module '../../core/settings' {
  interface Settings {
    /** By year and ledger, an amount for each month: what is sold and what is spent, both above zero. */
    budgets?: Record<string, Record<string, Figure[]>>
  }
}

/** The ledgers that can have a budget, with their names. */
export const budgetLedgers = (company: Company) => [
  { id: 'SALES', name: 'Sales (income)' },
  ...company.settings.expCats.map(category => ({
    id: `X:${category}`,
    name: ledgerInfo(company, `X:${category}`).name,
  })),
]

export const budgetOf = ({ settings: { budgets } }: Company, year: string, ledger: string): readonly Figure[] =>
  budgets?.[year]?.[ledger] ?? Array(12).fill('')

export const budgetSum = (amounts: readonly Figure[]) => amounts.reduce<number>((sum, amount) => sum + num(amount), 0)

function store(company: Company, year: string, rows: Record<string, Figure[]>) {
  demand({ edit: 'books' })
  const { budgets } = company.settings
  choose(company, { budgets: { ...budgets, [year]: { ...budgets?.[year], ...rows } } })
}

/** `month` counts from 0. */
export const setBudget = (company: Company, year: string, ledger: string, month: number, amount: Figure) =>
  store(company, year, { [ledger]: budgetOf(company, year, ledger).with(month, amount) })

/** Takes over what was sold and spent in the year before, in whole units of money. */
export function fillBudget(company: Company, year: string) {
  const rows: Record<string, Figure[]> = {}
  for (let month = 0; month < 12; month++) {
    const first = `${Number(year) - 1}-${p2(month + 1)}-01`
    for (const [id, balance] of balances(company, first, addDays(addMonths(first, 1), -1))) {
      if (id !== 'SALES' && !id.startsWith('X:')) continue
      rows[id] ??= Array(12).fill(0)
      rows[id][month] = Math.round(id === 'SALES' ? -balance : balance) || 0
    }
  }
  store(company, year, rows)
}
