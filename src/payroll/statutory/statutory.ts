import type { Company } from '../../core/company'
import { moneyRound } from '../../core/money/money'
import type { Employee } from '../../core/staff'
import { type Figure, num } from '../../core/values/values'
import { fixedPay } from '../pay/components'
import type { StatutoryLine } from './lines'
import { PAYROLL_PACKS, type PayrollPack } from './packs'

declare module '../../core/staff' {
  interface Employee extends StatutoryChoices {}

  interface PayRunRow {
    /** Social insurance and salary tax, and what they follow from: what was earned without what isn't taxed. */
    stat?: readonly StatutoryLine[]
    taxed?: number
  }
}

/** What the law makes different for one employee. */
export interface StatutoryChoices {
  /** Two letters. His nationality as people write it stands beside it. */
  nat?: string
  /** Since when he is insured. */
  ssJoin?: string
  /** The wage that he contributes for, where it isn't worked out from his salary. */
  ssWage?: Figure
  /** Neither contributions nor tax. */
  statOff?: boolean
  /** No salary tax. */
  taxOff?: boolean
  /** India: provident fund, also above its limit, and state insurance. */
  pf?: boolean
  pfFull?: boolean
  esi?: boolean
  taxRegime?: '' | 'old'
  /** What he declared for a year under the old regime. */
  itDed?: Figure
  /** Pakistan: old-age benefits. */
  eobi?: boolean
  /** United Kingdom. */
  taxCode?: string
  niOff?: boolean
}

declare module '../../core/staff' {
  interface PayrollSettings {
    /** Nobody's salary has contributions or tax. */
    statOff?: boolean
    /** Pakistan: the minimum wage, and what the employer pays for the social security of the province, in percent. */
    minWage?: Figure
    ssPct?: Figure
  }
}

export const countryOf = ({ settings }: Company) => settings.country || 'AE'

export const payrollPack = (company: Company): PayrollPack | undefined => PAYROLL_PACKS[countryOf(company)]

/** What the law takes of a month's salary. `employee` has the salary of that month, `earned` is what is taxed of it. */
export function statutory(company: Company, employee: Employee, month: string, earned: number): StatutoryLine[] {
  if (company.settings.payroll.statOff || employee.statOff) return []
  const wage = num(employee.ssWage) || fixedPay(employee)
  const lines = payrollPack(company)?.rule({ company, employee, month, earned, wage }) ?? []
  return lines
    .filter(({ emp, er }) => emp || er)
    .map(line => ({ ...line, base: moneyRound(line.base), emp: moneyRound(line.emp), er: moneyRound(line.er) }))
}

/** Lines with no more of an employee's contributions than his pay can bear after tax. The employer owes the rest. */
export function borneBy(pay: number, lines: readonly StatutoryLine[]): StatutoryLine[] {
  const taxes = lines.reduce((sum, { kind, emp }) => sum + (kind === 'tax' ? emp : 0), 0)
  // Contributions have two decimals, whatever the currency.
  let left = Math.max(0, Math.floor((pay - taxes) * 100 + 1e-6) / 100)
  return lines.map(line => {
    if (line.kind === 'tax') return line
    const emp = Math.min(line.emp, left)
    left = moneyRound(left - emp)
    return emp < line.emp ? { ...line, emp, er: moneyRound(line.er + line.emp - emp) } : line
  })
}

/** What lines come to, as a row of a pay run holds it. */
export function statutorySums(stat: readonly StatutoryLine[]) {
  const sum = (amountOf: (line: StatutoryLine) => number) =>
    moneyRound(stat.reduce((total, line) => total + amountOf(line), 0))
  return {
    stat,
    statEmp: sum(({ emp }) => emp),
    statEr: sum(({ er }) => er),
    statTax: sum(({ kind, emp }) => (kind === 'tax' ? emp : 0)),
  }
}
