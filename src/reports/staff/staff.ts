import { lastDay } from '../../books/staff'
import type { Company } from '../../core/company'
import { plainLetters, seeker } from '../../core/records/find'
import { byId } from '../../core/records/records'
import type { Employee, PayRun, PayRunRow } from '../../core/staff'
import { monthText } from '../../core/values/dates'
import { type Html, html, typed } from '../../core/values/html'
import { inOrder } from '../../core/values/values'
import { isOurHead } from '../../payroll/pay/components'
import { RUN_ST, runState } from '../../payroll/pay/runs'
import { isGone } from '../../payroll/sheet/columns'
import { EMP_STATUS } from '../../payroll/status'
import type { ReportFilter } from '../filter'
import { codes, type ReportColumn, type RowLink, sentences, texts } from '../report'
import { type ReportKind, report } from '../reports'

// What the reports about employees have in common: whom they are limited to, and the salaries that they count.

export const UNSET = '(not set)'

export const statusName = ({ status }: Pick<Employee, 'status'>): string => EMP_STATUS[status || 'active'] ?? status

/** Columns of texts that are ours: kinds, and what follows from figures. */
export const terms = (...labels: string[]) => texts(...labels).map(column => ({ ...column, words: true as const }))
export const shortTerms = (...labels: string[]) => codes(...labels).map(column => ({ ...column, words: true as const }))

/** Columns of what people typed, or left empty. */
export const typedOrNot = (...labels: string[]) =>
  texts(...labels).map(column => ({ ...column, words: (text: string) => text === UNSET }))

/** Columns whose heads were typed, but for those that we named. */
export const ownHeads = (columns: readonly ReportColumn[]) =>
  columns.map(column => ({ ...column, isTyped: column.label !== UNSET && !isOurHead(column.label) }))

/** The employees that somebody wants to see. Who left is among them where his status was chosen, or in `all`. */
export function staffOf(company: Company, { dept, site, status, who = '' }: ReportFilter, all = false) {
  const fits = seeker(who)
  return company.employees.filter(
    employee =>
      (status ? (employee.status || 'active') === status : all || !isGone(employee)) &&
      (!dept || employee.dept.trim() === dept) &&
      (!site || employee.site?.trim() === site) &&
      fits(plainLetters(`${employee.name} ${employee.code}`)),
  )
}

export const toEmployee = ({ id }: Employee): RowLink => ({ of: 'employees', id })

/** Whether somebody is on the staff at the end of a day. */
export function isHereOn(employee: Employee, day: string): boolean {
  const left = lastDay(employee)
  return !(employee.joinDate > day) && (left === undefined || left > day)
}

/** The salary of one employee for one month. */
export interface Paid {
  run: PayRun
  row: PayRunRow
  employee: Employee
  /** As reports write them: "Jan 2026", and how far the run is. */
  month: string
  state: string
}

/** The runs of the months that a period touches. */
export const runsOf = ({ payruns }: Company, { from, to }: ReportFilter): readonly PayRun[] =>
  payruns
    .filter(({ month }) => month >= from.slice(0, 7) && month <= to.slice(0, 7))
    .sort((a, b) => inOrder(a.month, b.month))

export const stateOf = (company: Company, run: PayRun) => RUN_ST[runState(company, run)]

/** The salaries that a report tells of, month by month. */
export function salariesOf(company: Company, filter: ReportFilter): Paid[] {
  const staff = new Set(staffOf(company, filter, true))
  return runsOf(company, filter)
    .filter(({ status }) => filter.drafts || status !== 'draft')
    .flatMap(run => {
      const shown = { month: monthText(run.month), state: stateOf(company, run) }
      return run.rows.flatMap(row => {
        const employee = byId(company.employees, row.empId)
        return employee && staff.has(employee) ? { run, row, employee, ...shown } : []
      })
    })
}

/** Tells what a report is limited to: on paper, nobody sees what was chosen. */
function limits({ dept, site, status, who }: ReportFilter): Html | false {
  const chosen = [
    dept && html`department ${typed(dept)}`,
    site && html`site ${typed(site)}`,
    status && statusName({ status } as Employee),
    who?.trim() && html`“${typed(who.trim())}”`,
  ].filter(Boolean)
  return chosen.length > 0 && html`Filter: ${chosen.map((limit, at) => html`${at > 0 && ' · '}${limit}`)}.`
}

/** Adds reports about employees, which can be limited to some of them. */
export const staffReports =
  (shared: Pick<ReportKind, 'group' | 'staff' | 'drafts'>) =>
  (key: string, title: string, description: string, build: ReportKind['build'], own: Partial<ReportKind> = {}) => {
    const kind = { staff: 'all', feature: 'hr', ...shared, key, title, description, ...own } as const
    report({
      ...kind,
      build(company, filter) {
        const made = build(company, filter)
        const runs = filter.drafts ? 'Includes draft pay runs.' : 'Approved and paid pay runs only.'
        return { ...made, note: sentences(limits(filter), kind.drafts && runs, made.note) }
      },
    })
  }
