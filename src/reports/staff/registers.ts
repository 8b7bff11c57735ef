/*
 * Builds four registers from the company's records: monthly fines, bonuses and deductions, the
 * uniform schedule, advances and loans given, and absences with their fines. A builder gets the
 * company and a filter, and returns a plain report whose cells are told apart by position alone.
 * So the order of the cells in a row, the order of the column helpers and the indexes handed to
 * the totals have to change together. The builders do nothing until install has registered them
 * under their keys.
 */
import type { Company } from '../../core/company'
import { inCoins } from '../../core/money/money'
import { byId } from '../../core/records/records'
import { isLent } from '../../core/staff'
import { monthsBetween, monthText, today } from '../../core/values/dates'
import { inOrder, num } from '../../core/values/values'
import { attSummary } from '../../payroll/attendance/summary'
import { empGone } from '../../payroll/employees'
import { payHeads } from '../../payroll/pay/components'
import { RUN_ST, runOf, runState } from '../../payroll/pay/runs'
import { UNIFORM } from '../../payroll/pay/settings'
import { uniformDue } from '../../payroll/pay/uniforms'
import type { ReportFilter } from '../filter'
import { inRange } from '../periods'
import { amounts, codes, dates, numbers, type Report, type ReportRow, salaries, states, texts, totals } from '../report'
import { report } from '../reports'
import { ownHeads, shortTerms, terms } from './staff'

// What payroll clerks look up month after month: who was charged, who was lent something, who was absent.

const codeAndName = (company: Company, empId: string) => {
  // An id that finds nobody gives two undefined cells, so the row keeps its width and the figures
  // after them stay under their own columns.
  const { code, name } = byId(company.employees, empId) ?? {}
  return [code, name]
}

/**
 * Months without a pay run add no rows. Runs aren't filtered by state: drafts come along with the
 * rest, and the last column tells them apart.
 */
function charges(company: Company, filter: ReportFilter): Report {
  const heads = payHeads(company)
  const rows = monthsBetween(filter.from, filter.to).flatMap(month => {
    const run = runOf(company, month)
    if (!run) return []
    const status = RUN_ST[runState(company, run)]
    return run.rows.flatMap(({ empId, fine, heads: own = {}, ded, bonus, advThis, advRec }): ReportRow[] => {
      // Same order as the columns below: fine, one figure for each pay head, deduction, bonus,
      // then advThis and advRec in one. With 200 and 300 in those two, the cell shows 500.
      const figures = [fine, ...heads.map(({ k }) => own[k]), ded, bonus, num(advThis) + num(advRec)].map(num)
      // Tests the figures one by one, not their sum, so a row whose figures cancel out is still
      // shown.
      if (figures.every(figure => figure === 0)) return []
      return [{ cells: [monthText(month), ...codeAndName(company, empId), ...figures, status] }]
    })
  })
  const own = ownHeads(amounts(...heads.map(({ n }) => n)))
  const figures = [...amounts('Fines'), ...own, ...amounts('Deduction', 'Bonus', 'Advance recovery')]
  // Month, code and name take places 0 to 2, so the totals start at 3. With two pay heads there
  // are six figures: places 3 to 8 are summed, and the status at 9 is left alone.
  return {
    title: 'Fines, Uniform, Bonus & Deductions Register',
    cols: [...shortTerms('Month'), ...codes('Code'), ...texts('Employee'), ...figures, ...states('Status')],
    rows,
    foot: totals(
      rows,
      figures.map((_, at) => 3 + at),
    ),
  }
}

function uniforms(company: Company, { to }: ReportFilter): Report {
  // Just the end of the range counts here: 2026-05-31 becomes 2026-05, and an empty end falls back
  // to the current month.
  const month = (to || today()).slice(0, 7)
  const rows = company.employees
    .filter(employee => !empGone(employee, today()))
    .map((employee): ReportRow => {
      const { code, name, site, uniforms = [] } = employee
      const { due, next, last, given } = uniformDue(company, employee, month)
      const charged = uniforms.reduce((sum, { amount }) => sum + num(amount), 0)
      // Given goes before due, so somebody who had a uniform this month isn't listed as due.
      const state = given ? 'Given this month' : due ? 'DUE' : 'OK'
      const since = last ?? 'never'
      return { cells: [code, name, site, since, next && monthText(next), uniforms.length, charged, state] }
    })
  // Reads the state from the last cell, so that column has to stay last. The two filters below put
  // due rows on top and keep the employees' order within both groups.
  const isDue = ({ cells }: ReportRow) => cells.at(-1) === 'DUE'
  return {
    title: `Uniform Schedule · every ${num(company.settings.payroll.uniform?.months) || UNIFORM.months} months`,
    cols: [
      ...codes('Code'),
      ...texts('Employee', 'Site'),
      ...dates('Last given'),
      ...shortTerms('Next due'),
      ...numbers('Times given'),
      ...salaries('Charged'),
      ...states('Status'),
    ],
    rows: [...rows.filter(isDue), ...rows.filter(row => !isDue(row))],
  }
}

function lent(company: Company, filter: ReportFilter): Report {
  // The filter makes a new array, so sorting it leaves the order of the company's own entries as
  // it was.
  const rows = company.empTx
    .filter(entry => isLent(entry) && inRange(entry.date, filter))
    .sort((a, b) => inOrder(a.date, b.date))
    .map(
      ({ id, date, empId, type, accountId, note, amount }): ReportRow => ({
        cells: [
          ...[date, ...codeAndName(company, empId), type === 'loan' ? 'Loan' : 'Advance'],
          ...[byId(company.accounts, accountId)?.name, note, num(amount)],
        ],
        link: { of: 'empTx', id },
      }),
    )
  return {
    title: 'Advances & Loans Given',
    cols: [
      ...dates('Date'),
      ...codes('Code'),
      ...texts('Employee'),
      ...terms('Type'),
      ...texts('Paid from', 'Note'),
      ...amounts('Amount'),
    ],
    rows,
    foot: totals(rows, [6]),
    note: 'Every advance goes straight into the employee ledger and comes back through “Advance recovery” on the salary sheet.',
  }
}

function absences(company: Company, filter: ReportFilter): Report {
  // “All time” has hundreds of months, and most of them no days.
  const months = new Set(company.timesheets.map(({ month }) => month))
  const rows = monthsBetween(filter.from, filter.to).flatMap(month => {
    if (!months.has(month)) return []
    // Without a run the map is empty, and the fine charged shows as 0 beside the suggested one.
    const fines = new Map(runOf(company, month)?.rows.map(({ empId, fine }) => [empId, num(fine)]))
    return company.employees.flatMap((employee): ReportRow[] => {
      const { A, H, U } = attSummary(company, employee, month)
      // Attendance decides who is listed: a fine charged to somebody without such days gets no row
      // here.
      if (!A && !H && !U) return []
      // The employee's own daily fine goes first; 0 or none falls back to the company's.
      const daily = num(employee.fine) || num(company.settings.payroll.fine)
      const { id, code, name } = employee
      // Absent days alone count: 2 of them at 50 suggest 100, and half days or unpaid leave add
      // nothing.
      const suggested = inCoins(company, A * daily)
      return [{ cells: [monthText(month), code, name, A, H, U, suggested, fines.get(id) ?? 0] }]
    })
  })
  return {
    title: 'Absent Days & Fines',
    cols: [
      ...shortTerms('Month'),
      ...codes('Code'),
      ...texts('Employee'),
      ...numbers('Absent', 'Half days', 'Unpaid leave'),
      ...amounts('Suggested fine', 'Fine charged'),
    ],
    rows,
    foot: totals(rows, [3, 4, 5, 6, 7]),
  }
}

export function install() {
  // Shared by the three payroll reports. The uniform schedule has its own group and view, and is
  // marked asOf because it tells the state at one date.
  const PAY = { group: 'Payroll reports', feature: 'hr', view: 'payroll' } as const
  report({
    ...PAY,
    key: 'payheads',
    title: 'Fines, uniform, bonus & deductions register',
    build: charges,
    description: 'Who got what each month',
  })
  report({
    key: 'uniformrep',
    group: 'HR reports',
    feature: 'hr',
    view: 'hr',
    title: 'Uniform schedule',
    description: 'Last given & next due',
    asOf: true,
    build: uniforms,
  })
  report({
    ...PAY,
    key: 'advgiven',
    title: 'Advances given (by cash / bank)',
    build: lent,
    description: 'Advances from petty cash / bank',
  })
  report({
    ...PAY,
    key: 'absrep',
    title: 'Absent days & fines',
    build: absences,
    description: 'Absents per employee per month',
  })
}
