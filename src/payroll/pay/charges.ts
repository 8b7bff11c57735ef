import { demand } from '../../core/access/access'
import type { Company } from '../../core/company'
import { differences } from '../../core/records/lists'
import { changeGuards } from '../../core/records/records'
import { isQuiet } from '../../core/saving/cycle'
import { type Expense, expTotals } from '../../core/trade/expenses'
import { expenseFinishers } from '../../finance/expenses/expenses'
import { keepWith } from '../employees'
import { renewRows } from './runs'

// Expenses that an employee pays back from his salary, such as a fine for driving too fast.

const takenFor = (company: Company, expense?: Expense) =>
  expense?.chargedTo ? `${expense.chargedTo} ${expTotals(company, expense).total}` : ''

/** Whoever decides what is taken off a salary has to be one who may. */
function demandPayroll(company: Company, expense: Expense, previous?: Expense) {
  if (takenFor(company, expense) !== takenFor(company, previous)) demand({ edit: 'payroll' })
}

/** Drafts of salaries follow, however such an expense came or went: approved, corrected or deleted. */
function followCharges(company: Company, before: Company) {
  if (isQuiet()) return
  const people = differences(before.expenses, company.expenses).flatMap(({ chargedTo }) => chargedTo || [])
  if (people.length) renewRows(company, '', new Set(people))
}

export function install() {
  keepWith('expenses', 'chargedTo')
  expenseFinishers.push(demandPayroll)
  changeGuards.push(followCharges)
}
