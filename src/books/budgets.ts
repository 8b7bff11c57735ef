import type { Company } from '../core/company'
import { addDays, addMonths, p2 } from '../core/dates'
import { type Figure, num } from '../core/values'
import { balances } from './balances'
import { ledgerInfo } from './ledgers'

declare module '../core/settings' {
  interface Settings {
    /** What the company means to sell and to spend: by year and ledger, an amount for each month. */
    budgets?: Record<string, Record<string, readonly Figure[]>>
  }
}

export interface BudgetLine {
  /** Of the ledger. */
  id: string
  name: string
  budget: number
  actual: number
}

/** What was planned for the months that a period touches in its first year, and what came of it in them. */
export function budgetLines(company: Company, from: string, to: string): BudgetLine[] {
  const year = from.slice(0, 4)
  const first = Number(from.slice(5, 7))
  const last = to.slice(0, 4) > year ? 12 : Number(to.slice(5, 7))
  const actuals = balances(company, `${year}-${p2(first)}-01`, addDays(addMonths(`${year}-${p2(last)}-01`, 1), -1))
  return Object.entries(company.settings.budgets?.[year] ?? {}).map(([id, months]) => {
    const { name } = ledgerInfo(company, id)
    const budget = months.slice(first - 1, last).reduce<number>((sum, amount) => sum + num(amount), 0)
    const balance = actuals.get(id) ?? 0
    return { id, name, budget, actual: id === 'SALES' ? 0 - balance : balance }
  })
}
