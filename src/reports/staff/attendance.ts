/*
 * Builds the attendance summary of one month, with a row for each employee on file, and registers
 * it among the HR reports. The counts come from attSummary; the fines are worked out here.
 */
import type { Company } from '../../core/company'
import { monthText } from '../../core/values/dates'
import { num } from '../../core/values/values'
import { attSummary } from '../../payroll/attendance/summary'
import type { ReportFilter } from '../filter'
import { numbers, type Report, type ReportRow, salaries, texts, totals } from '../report'
import { report } from '../reports'

/** The days and hours of everybody in the month in which the period ends. */
function attendance(company: Company, { to }: ReportFilter): Report {
  // A To date of 2026-05-31 gives 2026-05. The From date is not read, so a longer period still
  // shows one month.
  const month = to.slice(0, 7)
  const rows = company.employees.map((employee): ReportRow => {
    const { P, A, H, L, S, U, HO, W, hours, ot } = attSummary(company, employee, month)
    // The employee's own fine goes first, and the company's fills in when it is zero or missing.
    // Two absent days with no own fine and 50 in the settings give 100. An own fine of 0 therefore
    // doesn't exempt anybody.
    const fines = A * (num(employee.fine) || num(company.settings.payroll.fine))
    return {
      cells: [employee.name, employee.dept, P, A, H, L, S, U, HO, W, hours, ot, fines],
      link: { of: 'employees', id: employee.id },
    }
  })
  // The footer positions count the cells from 0, after name and department. A new column has to be
  // added to the cells, the headings and these positions alike.
  return {
    title: `Attendance Summary · ${monthText(month)}`,
    cols: [
      ...texts('Employee', 'Dept'),
      ...numbers('Present', 'Absent', 'Half', 'Leave', 'Sick', 'Unpaid', 'Holiday'),
      { label: 'Off', kind: 'number', whole: 'Weekly off' },
      ...numbers('Hours', 'OT hrs'),
      ...salaries('Fines'),
    ],
    rows,
    foot: totals(rows, [2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12]),
    note: 'Month taken from the To date.',
  }
}

export function install() {
  report({
    key: 'att',
    group: 'HR reports',
    title: 'Attendance summary',
    description: 'Days and hours of everybody in a month',
    feature: 'hr',
    view: 'hr',
    build: attendance,
  })
}
