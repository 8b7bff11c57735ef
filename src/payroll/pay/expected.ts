import { type ExpectedMoney, expectedMoney } from '../../books/forecast'
import type { Company } from '../../core/company'
import { inCoins } from '../../core/money/money'
import { F } from '../../core/settings/features'
import type { Employee } from '../../core/staff'
import { addDays, monthEnd, monthsBetween, stepMonth } from '../../core/values/dates'
import { num } from '../../core/values/values'
import { empsForMonth } from '../employees'
import { calcPay, isMonthly } from './calc'
import { fixedPay } from './components'
import { finalRow, finalRuns, paidAhead } from './final'
import { leftToPay, runOf } from './runs'
import { salaryAt } from './salaries'

const payday = (month: string) => addDays(monthEnd(month), 3)

/** What somebody usually gets for a month; whoever is paid by the day or the hour, what he earned last. */
function usualPay(company: Company, person: Employee, month: string): number {
  const employee = salaryAt(person, month)
  if (isMonthly(employee)) return fixedPay(employee)
  const last = finalRuns(company, person.id).at(-1)
  return num(last && finalRow(company, person.id, last.month)?.gross)
}

/** What is left to be paid of final salaries, and what the others will come to until the month after next. */
export function salariesAhead(company: Company, today: string): ExpectedMoney[] {
  if (!F(company, 'hr')) return []
  const now = today.slice(0, 7)
  const final = company.payruns
    .filter(({ status }) => status !== 'draft')
    .map(run => ({
      date: payday(run.month),
      text: `Salaries ${run.month}`,
      amount: -run.rows.reduce((sum, row) => sum + leftToPay(company, run, row), 0),
    }))
  const ahead = new Map(company.employees.map(({ id }) => [id, paidAhead(company, id, now)]))
  function estimate(employee: Employee, month: string): number {
    // Advances are taken back of the salaries that are being worked on.
    const { advThis, advRec } = month > now ? {} : calcPay(company, employee, month)
    const pay = Math.max(0, usualPay(company, employee, month) - num(advThis) - num(advRec))
    const had = Math.min(pay, num(ahead.get(employee.id)))
    ahead.set(employee.id, num(ahead.get(employee.id)) - had)
    return pay - had
  }
  // Last month counts while somebody works on it.
  const open = monthsBetween(stepMonth(now, -1), stepMonth(now, 2)).filter(month => {
    const run = runOf(company, month)
    return run ? run.status === 'draft' : month >= now
  })
  const estimated = open.map(month => ({
    date: payday(month),
    text: `Salaries ${month} (estimate)`,
    amount: -empsForMonth(company, month).reduce((sum, employee) => sum + estimate(employee, month), 0),
  }))
  return [...final, ...estimated].filter(({ amount }) => inCoins(company, amount))
}

export function install() {
  expectedMoney.push(salariesAhead)
}
