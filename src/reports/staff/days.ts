/*
 * Builds the reports that rest on timesheets: one day, a month as a grid, absences, overtime,
 * lateness, leave and hours by project. Builders take the company and the filter and return plain
 * columns and rows, with footers where sums make sense. Most choose their people with staffOf and
 * read days through tsDay, tsRec or daysWithin, or ready counts from attSummary. Footer positions
 * count cells from 0, so they must move along with the columns. Some reports look at the whole
 * period, others just at the day, month or year of the To date.
 */
import type { Company } from '../../core/company'
import { moneyRound } from '../../core/money/money'
import type { Employee, TimesheetDay } from '../../core/staff'
import { daysBetween, fdate, monthText, p2 } from '../../core/values/dates'
import { html, typed } from '../../core/values/html'
import { groupBy, inOrder, num } from '../../core/values/values'
import { attCode, attCodes, attKind } from '../../payroll/attendance/codes'
import { hoursPerDay, minutesLate, monthDays, tsDay, tsRec, workStart } from '../../payroll/attendance/days'
import { type AttendanceSummary, attSummary, daysWithin } from '../../payroll/attendance/summary'
import { leaveInfo } from '../../payroll/leave'
import { otMult, ratesOf } from '../../payroll/pay/calc'
import { salaryAt } from '../../payroll/pay/salaries'
import type { ReportFilter } from '../filter'
import { codes, dates, numbers, type Report, type ReportRow, salaries, sentences, texts, totals } from '../report'
import { report } from '../reports'
import { isHereOn, shortTerms, staffOf, staffReports, terms, toEmployee } from './staff'

// What timesheets say of everybody's days: worked, late, absent and on leave.

const codeName = (company: Company, code: string) => attCode(company, code)?.name || code

/**
 * One row for each chosen employee who is here on the To date, marked or not. Whoever has no entry
 * for the day still gets a row, with empty times and zero hours.
 */
function daily(company: Company, filter: ReportFilter): Report {
  const day = filter.to
  const rows = staffOf(company, filter)
    .filter(employee => isHereOn(employee, day))
    .map((employee): ReportRow => {
      const { code, name, dept, site } = employee
      const { s, in: came = '', out, h, ot } = tsDay(company, employee.id, day) ?? {}
      // The cell holds just the word, and the footer counts by it; how many minutes it was is told
      // by the late arrival report.
      const late = minutesLate(company, { in: came, out }) ? 'late' : ''
      const state = s ? codeName(company, s) : 'not marked'
      return {
        cells: [code, name, dept, site, state, came, out, num(h), num(ot), late],
        link: toEmployee(employee),
      }
    })
  // Counts by the exact text of a cell. The “not marked” written into the rows and the one asked
  // for in the footer must therefore stay the same.
  const count = (at: number, text: string) => rows.filter(({ cells }) => cells[at] === text).length
  // Hours and overtime are cells 7 and 8. The number of late people is appended behind them, so it
  // stands under “Late” as long as the totals end with overtime and “Late” is the last column.
  const sums = totals(rows, [7, 8])
  return {
    title: `Daily Attendance · ${fdate(company, day)}`,
    cols: [
      ...codes('Code'),
      ...texts('Name', 'Department', 'Site'),
      ...terms('Attendance'),
      ...codes('Time in', 'Time out'),
      ...numbers('Hours', 'Overtime'),
      ...shortTerms('Late'),
    ],
    rows,
    foot: sums
      .with(1, `${rows.length} staff`)
      .with(4, `not marked: ${count(4, 'not marked')}`)
      .concat(count(9, 'late')),
    note: 'The day is the “To” date of the report.',
  }
}

function monthly(company: Company, filter: ReportFilter): Report {
  const month = filter.to.slice(0, 7)
  // Two digits, because the days of a timesheet are kept under keys such as “04”. The headings
  // turn them back into plain numbers.
  const days = Array.from({ length: monthDays(month) }, (_, at) => p2(at + 1))
  // Only a present day shows hours: 8 and 2 of overtime become 10, and none at all falls back to
  // “P”. Other codes are shown as they are, so a half day with 4 hours reads “H”.
  const cellOf = ({ s, h, ot }: TimesheetDay) => (s === 'P' ? num(h) + num(ot) || 'P' : s)
  return {
    title: `Monthly Attendance · ${monthText(month)}`,
    cols: [
      ...codes('Code'),
      ...texts('Name'),
      ...codes(...days.map(day => String(Number(day)))),
      ...numbers('P', 'A', 'L', 'S', 'U', 'Hours', 'OT'),
    ],
    rows: staffOf(company, filter).map(employee => {
      // An employee without a sheet for the month gets a row of empty days. The counts behind the
      // days come from the summary, not from these cells.
      const sheet = tsRec(company, employee.id, month)?.days ?? {}
      const { P, A, L, S, U, hours, ot } = attSummary(company, employee, month)
      const cells = days.map(day => sheet[day] && cellOf(sheet[day]))
      return { cells: [employee.code, employee.name, ...cells, P, A, L, S, U, hours, ot], link: toEmployee(employee) }
    }),
    note: sentences(
      'Cells: hours worked, or the code (A, L, S, U, H …).',
      html`<span>Codes:</span> ${attCodes(company).map(({ code, name }, at) => html`${at > 0 && ', '}${typed(code)} ${name}`)}.`,
      'The month is the month of the “To” date.',
    ),
  }
}

/** A row for each month of an employee of which `cellsOf` has something to say. */
function byMonth(
  company: Company,
  filter: ReportFilter,
  cellsOf: (summary: AttendanceSummary, employee: Employee) => ReportRow['cells'] | undefined,
): ReportRow[] {
  // The people are chosen once for all months, and so a row depends on what the summary of that
  // month says, not on whether the person was here then.
  const staff = staffOf(company, filter)
  // Months come from the timesheets themselves, so a month for which nobody has a sheet gives no
  // rows. The set is needed because several employees may have a sheet for the same month.
  const months = new Set(company.timesheets.map(({ month }) => month))
  // Whole months are compared: a period from 15 May to 10 June takes in all of May and all of
  // June. Year and month as text sort in the order of time.
  return [...months]
    .filter(month => month >= filter.from.slice(0, 7) && month <= filter.to.slice(0, 7))
    .sort()
    .flatMap(month =>
      staff.flatMap((employee): ReportRow[] => {
        // Returning undefined leaves the employee out for this month. What is returned goes behind
        // month, code, name and department, that is from cell 4 on.
        const cells = cellsOf(attSummary(company, employee, month), employee)
        const { code, name, dept } = employee
        return cells ? [{ cells: [monthText(month), code, name, dept, ...cells], link: toEmployee(employee) }] : []
      }),
    )
}

// A month is no name: the link stands on the employee.
const MONTHLY = [...dates('Month'), ...codes('Code'), ...texts('Name', 'Department')]

function absences(company: Company, filter: ReportFilter): Report {
  // A half day counts as half a day lost: 1 absent, 1 half and no unpaid day make 1.5. A month
  // with none of the three gives no row.
  const rows = byMonth(company, filter, ({ A, H, U }) => (A || H || U ? [A, H, U, A + H / 2 + U] : undefined))
  return {
    title: 'Absence Report',
    cols: [...MONTHLY, ...numbers('Absent', 'Half days', 'Unpaid leave', 'Days lost')],
    rows,
    foot: totals(rows, [4, 5, 6, 7]),
    note: 'Days only – the money taken off is in Payroll reports → Unpaid leave & absence deduction.',
  }
}

function overtime(company: Company, filter: ReportFilter): Report {
  // Normal hours appear only beside overtime; a month without overtime is left out. The site takes
  // cell 4, which moves the sums to 5 and 6.
  const rows = byMonth(company, filter, ({ hours, ot }, { site }) => (ot ? [site, hours, ot] : undefined))
  return {
    title: 'Overtime Report (hours)',
    cols: [...MONTHLY, ...texts('Site'), ...numbers('Normal hours', 'Overtime hours')],
    rows,
    foot: totals(rows, [5, 6]),
    note: 'Hours from the timesheet. Overtime pay is in Payroll reports → Overtime payment.',
  }
}

function late(company: Company, filter: ReportFilter): Report {
  // The start is shown in each row for comparison, and the grace is told in the note. Whether a
  // day is late is decided by minutesLate.
  const { start, grace } = workStart(company)
  const rows = staffOf(company, filter).flatMap(employee =>
    daysWithin(company, employee.id, filter).flatMap(([date, day]): ReportRow[] => {
      // Zero minutes or no result means no row, so the number of rows is the number of late days,
      // and the footer uses it as such. Somebody late on three days has three rows.
      const minutes = minutesLate(company, day)
      const { code, name, dept } = employee
      return minutes ? [{ cells: [date, code, name, dept, start, day.in, minutes], link: toEmployee(employee) }] : []
    }),
  )
  return {
    title: 'Late Arrival Report',
    cols: [
      ...dates('Date'),
      ...codes('Code'),
      ...texts('Name', 'Department'),
      ...codes('Normal start', 'Came in'),
      ...numbers('Minutes late'),
    ],
    rows,
    foot: totals(rows, [6]).with(1, `${rows.length} late days`),
    note: `Normal start ${start}, grace ${grace} min (HR settings). Uses “Time in” from the attendance import – days without a time in are not counted.`,
  }
}

/** Codes of days on which somebody is on leave. */
const leaveCodes = (company: Company) => attCodes(company).filter(({ kind }) => ['L', 'S', 'U'].includes(kind))

/**
 * The code stands beside the name, as a company can have several codes of one kind.
 */
const leaveName = (company: Company, code: string) => `${codeName(company, code)} (${code})`

function leaveTaken(company: Company, filter: ReportFilter): Report {
  const leaves = leaveCodes(company)
  const rows = staffOf(company, filter).flatMap((employee): ReportRow[] => {
    const days = daysWithin(company, employee.id, filter)
    // One count for each leave code, in the order in which the headings below are made from the
    // same list. Whoever took none of them in the period has no row.
    const counts = leaves.map(({ code }) => days.filter(([, { s }]) => s === code).length)
    const total = counts.reduce((sum, count) => sum + count, 0)
    const { code, name, dept } = employee
    return total ? [{ cells: [code, name, dept, ...counts, total], link: toEmployee(employee) }] : []
  })
  // The extra empty entry stands for the total column. With three leave codes the positions are 3,
  // 4, 5 and 6.
  return {
    title: 'Leave Summary',
    cols: [
      ...codes('Code'),
      ...texts('Name', 'Department'),
      ...numbers(...leaves.map(({ code }) => leaveName(company, code)), 'Total days'),
    ],
    rows,
    foot: totals(
      rows,
      [...leaves, ''].map((_, at) => 3 + at),
    ),
  }
}

/**
 * The balance of the year in which the period ends. The From date plays no part, so a period
 * across New Year shows the later year.
 */
function leaveBalance(company: Company, filter: ReportFilter): Report {
  const year = filter.to.slice(0, 4)
  const rows = staffOf(company, filter).map((employee): ReportRow => {
    const { ent, L, S, U } = leaveInfo(company, employee, year)
    const { code, name, joinDate } = employee
    // Only annual leave reduces the balance: 30 days less 12 taken leave 18, however many sick or
    // unpaid days there were. More taken than granted gives a negative balance.
    return { cells: [code, name, joinDate, ent, L, S, U, moneyRound(ent - L)], link: toEmployee(employee) }
  })
  return {
    title: `Leave Balance · ${year}`,
    cols: [
      ...codes('Code'),
      ...texts('Name'),
      ...dates('Joined'),
      ...numbers('Entitlement', 'Annual taken', 'Sick', 'Unpaid', 'Annual balance'),
    ],
    rows,
    foot: totals(rows, [3, 4, 5, 6, 7]),
    note: `Entitlement ${company.settings.payroll.leavePerYear} days a year, part year for new staff (Payroll settings). Year of the “To” date.`,
  }
}

/**
 * `days` counts the days marked with the code, not the calendar days from `from` to `to`: leave on
 * the 9th and 11th around a weekly off is 2 days. The note is that of the first day.
 */
interface Leave {
  code: string
  from: string
  to: string
  days: number
  note: string
}

/** Days off that belong together: weekly offs and a gap without any entry don't part them. */
function leavesOf(company: Company, empId: string, filter: ReportFilter): Leave[] {
  const codes = leaveCodes(company).map(({ code }) => code)
  const leaves: Leave[] = []
  let open: Leave | undefined
  // The days have to come in the order of their dates, as each is compared with the end of the
  // leave before it.
  for (const [date, { s, note = '' }] of daysWithin(company, empId, filter)) {
    // A weekly off leaves the leave open. Any other entry, such as a present or absent day, closes
    // it, so the next leave day starts a new one even if it is near.
    if (!codes.includes(s)) {
      if (attKind(company, s) !== 'W') open = undefined
      continue
    }
    // Same code and at most 3 days after the last leave day: from the 1st to the 4th is one leave,
    // from the 1st to the 5th two. Weekly offs count in this distance too.
    if (open?.code === s && daysBetween(open.to, date) <= 3) {
      open.to = date
      open.days++
      continue
    }
    open = { code: s, from: date, to: date, days: 1, note }
    // The list holds the same object that `open` points to, so later days lengthen the leave that
    // is already in it.
    leaves.push(open)
  }
  return leaves
}

/**
 * A row for each leave, not for each employee, and so the same person can appear several times.
 * The footer adds up the days.
 */
function leaveHistory(company: Company, filter: ReportFilter): Report {
  const rows = staffOf(company, filter).flatMap(employee =>
    leavesOf(company, employee.id, filter).map(
      ({ code, from, to, days, note }): ReportRow => ({
        cells: [employee.code, employee.name, leaveName(company, code), from, to, days, note],
        link: toEmployee(employee),
      }),
    ),
  )
  return {
    title: 'Leave History',
    cols: [
      ...codes('Code'),
      ...texts('Name'),
      ...terms('Leave'),
      ...dates('From', 'To'),
      ...numbers('Days'),
      ...texts('Note'),
    ],
    rows,
    foot: totals(rows, [5]),
    note: 'Days next to each other (weekly off days in between allowed) are one leave.',
  }
}

/**
 * Stands in for an empty project, and the column recognises it by this text to tell it from names
 * that people typed.
 */
const NO_PROJECT = '(no project)'

/** What everybody worked for each project, and about what it cost. */
function projects(company: Company, filter: ReportFilter): Report {
  const byProject = new Map<string, Map<Employee, [hours: number, ot: number, cost: number]>>()
  const overtime = otMult(company)
  // Goes through everybody on file and not through staffOf, so a choice of department, site or
  // status doesn't limit this report.
  for (const employee of company.employees) {
    // Split by month because pay may change within the period: the hours of a month are valued at
    // the salary of that month.
    const months = groupBy(daysWithin(company, employee.id, filter), ([date]) => date.slice(0, 7))
    for (const [month, days] of months) {
      // The rate for a day divided by the hours of a day. In the tests a basic salary of 2400
      // comes to 10 an hour.
      const hour = ratesOf(company, salaryAt(employee, month), month).day / hoursPerDay(company)
      for (const [, { h, ot, proj }] of days) {
        const [hours, more] = [num(h), num(ot)]
        // Absent days and present days without hours would otherwise bring in projects and people
        // with nothing but zeros.
        if (!hours && !more) continue
        const project = proj || NO_PROJECT
        const people = byProject.get(project) ?? new Map()
        const [sum = 0, ots = 0, cost = 0] = people.get(employee) ?? []
        // Overtime is weighted for the cost but listed unweighted: 16 hours and 2 of overtime at
        // 10 an hour, with a factor of 1.25, cost 160 + 25 = 185.
        people.set(employee, [sum + hours, ots + more, cost + (hours + more * overtime) * hour])
        // Needed for a project met for the first time, whose map was only just made; for the
        // others it changes nothing.
        byProject.set(project, people)
      }
    }
  }
  const rows = [...byProject]
    .sort(([one], [other]) => inOrder(one, other))
    .flatMap(([project, people]) =>
      [...people].map(
        ([employee, sums]): ReportRow => ({ cells: [project, employee.name, ...sums], link: toEmployee(employee) }),
      ),
    )
  return {
    title: 'Hours by Project',
    cols: [
      ...texts('Project / cost centre').map(column => ({ ...column, words: (text: string) => text === NO_PROJECT })),
      ...texts('Employee'),
      ...numbers('Hours', 'OT hours'),
      ...salaries('Labour cost (est.)'),
    ],
    rows,
    foot: totals(rows, [2, 3, 4]),
  }
}

/**
 * The reports added through `add` share the group and start from working staff. Hours by project
 * is registered on its own, with its own feature, because it doesn't use the staff filter.
 */
export function install() {
  const add = staffReports({ group: 'HR reports', staff: 'working' })
  add('h_daily', 'Daily attendance', 'Everyone on one day', daily)
  add('h_month', 'Monthly attendance', 'Day by day grid for a month', monthly)
  add('h_abs', 'Absence report', 'Absent, half and unpaid days', absences)
  add('h_late', 'Late arrival', 'Days started after the normal start time', late)
  add('h_ot', 'Overtime hours', 'Overtime hours from the timesheet', overtime)
  add('h_lvsum', 'Leave summary', 'Leave days taken in the period', leaveTaken)
  add('h_lvbal', 'Leave balance', 'Entitlement, taken and balance', leaveBalance)
  add('h_lvhist', 'Leave history', 'Each leave from–to', leaveHistory)
  report({
    key: 'projhrs',
    group: 'HR reports',
    title: 'Hours by project',
    description: 'Hours of everybody for each project',
    feature: 'ts',
    build: projects,
  })
}
