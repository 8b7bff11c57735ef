/*
 * Builds the reports on who works here, who came and who left, along with contract and document
 * expiries. Most group or count the employees that staffOf chooses, and take their presence on a
 * day from isHereOn and their leaving from lastDay. Some show people as they are on file now,
 * others follow the period or its months. Department and status are read from the present record,
 * so past months are counted with today's departments.
 */
import { lastDay } from '../../books/staff'
import type { Company } from '../../core/company'
import { moneyRound } from '../../core/money/money'
import { APP_NAME } from '../../core/settings/features'
import type { Employee } from '../../core/staff'
import {
  addDays,
  addMonths,
  daysBetween,
  fdate,
  monthEnd,
  monthsBetween,
  monthText,
  today,
} from '../../core/values/dates'
import { groupBy, inOrder } from '../../core/values/values'
import { paperName, papersOf } from '../../payroll/papers'
import { EMP_STATUS } from '../../payroll/status'
import type { ReportFilter } from '../filter'
import { inRange } from '../periods'
import { codes, dates, numbers, type Report, type ReportRow, texts, totals } from '../report'
import { report } from '../reports'
import {
  isHereOn,
  ownHeads,
  shortTerms,
  staffOf,
  staffReports,
  statusName,
  terms,
  toEmployee,
  typedOrNot,
  UNSET,
} from './staff'

// Who works here, who came and who left.

function directory(company: Company, filter: ReportFilter): Report {
  // Working staff unless the filter asks for a status. The order is the one staffOf gives.
  return {
    title: 'Employee Directory',
    cols: [
      ...codes('Code'),
      ...texts('Name', 'Designation', 'Department', 'Site', 'Trade', 'Nationality'),
      ...codes('Phone'),
      ...texts('Email'),
      ...dates('Joined'),
      ...shortTerms('Status'),
    ],
    rows: staffOf(company, filter).map(employee => {
      const { code, name, designation, dept, site, trade, nationality, phone, email, joinDate } = employee
      return {
        cells: [
          ...[code, name, designation, dept, site, trade, nationality, phone, email, joinDate],
          statusName(employee),
        ],
        link: toEmployee(employee),
      }
    }),
  }
}

/**
 * Also names the pay types for others. An employee without a pay type counts as monthly in the
 * summary below.
 */
export const PAY_TYPES = { monthly: 'Monthly', daily: 'Daily', hourly: 'Hourly' }

/**
 * The values in the summary that are words of the program; whatever else stands in that column was
 * typed by somebody. A typed department that happens to be called “Monthly” is taken for one of
 * these words too.
 */
const OURS = [...Object.values(EMP_STATUS), ...Object.values(PAY_TYPES), UNSET]

/** What employees are counted by. How they are paid says something of what they earn. */
const GROUPINGS: readonly [name: string, of: (employee: Employee) => string | undefined, view?: ReportRow['view']][] = [
  ['Status', statusName],
  ['Department', ({ dept }) => dept],
  ['Designation', ({ designation }) => designation],
  ['Nationality', ({ nationality }) => nationality],
  ['Pay type', ({ payType }) => PAY_TYPES[payType || 'monthly'], 'payroll'],
  ['Site', ({ site }) => site],
]

function summary(company: Company, filter: ReportFilter): Report {
  // The third argument brings in those who left as well, as the note under the report promises.
  const staff = staffOf(company, filter, true)
  // Each grouping counts everybody once, the largest group first; groups of equal size stay in the
  // order in which they were found. The `view` goes onto the rows, and so the pay type rows are
  // dropped for users who may not see payroll while the others stay.
  return {
    title: 'Employee Summary',
    cols: [
      ...terms('Grouped by'),
      ...texts('Value').map(column => ({ ...column, words: (text: string) => OURS.includes(text) })),
      ...numbers('Employees'),
    ],
    rows: GROUPINGS.flatMap(([name, of, view]) =>
      [...groupBy(staff, employee => of(employee) || UNSET)]
        .sort(([, one], [, other]) => other.length - one.length)
        .map(([value, { length }]) => ({ cells: [name, value, length], view })),
    ),
    note: 'All employees on file, including those who left.',
  }
}

/**
 * Dates written year first sort correctly as text. The position is that of the day in the cells,
 * here the first.
 */
const byDay = (at: number) => (one: ReportRow, other: ReportRow) =>
  inOrder(String(one.cells[at]), String(other.cells[at]))

function joined(company: Company, filter: ReportFilter): Report {
  // Includes people who have left since: the report tells who joined in the period, and the last
  // column their status today.
  const rows = staffOf(company, filter, true)
    .filter(({ joinDate }) => joinDate && inRange(joinDate, filter))
    .map((employee): ReportRow => {
      const { joinDate, code, name, designation, dept, site, nationality } = employee
      const cells = [joinDate, code, name, designation, dept, site, nationality, statusName(employee)]
      return { cells, link: toEmployee(employee) }
    })
    .sort(byDay(0))
  return {
    title: 'Employee Joining Report',
    cols: [
      ...dates('Joined'),
      ...codes('Code'),
      ...texts('Name', 'Designation', 'Department', 'Site', 'Nationality'),
      ...shortTerms('Status now'),
    ],
    rows,
    foot: ['Total', `${rows.length} joined`],
  }
}

/**
 * One row for each person whose last day falls into the period, sorted by that day.
 */
function left(company: Company, filter: ReportFilter): Report {
  const rows = staffOf(company, filter, true)
    .flatMap((employee): ReportRow[] => {
      const day = lastDay(employee)
      // Somebody marked as left without any date has no last day and can't be placed in a period,
      // so he is missing here.
      if (!day || !inRange(day, filter)) return []
      const { code, name, designation, dept, joinDate } = employee
      // The average year of 365.25 days evens out leap years: 1461 days are 4 years. Without a
      // joining date the cell stays empty instead of showing 0.
      const years = joinDate ? moneyRound(daysBetween(joinDate, day) / 365.25) : undefined
      const cells = [day, code, name, designation, dept, statusName(employee), joinDate, years]
      return [{ cells, link: toEmployee(employee) }]
    })
    .sort(byDay(0))
  return {
    title: 'Employee Leaving Report',
    cols: [
      ...dates('Left on'),
      ...codes('Code'),
      ...texts('Name', 'Designation', 'Department'),
      ...shortTerms('Status'),
      ...dates('Joined'),
      ...numbers('Service (years)'),
    ],
    rows,
    foot: ['Total', `${rows.length} left`],
    note: 'Date = last working date, or the status date for visa cancelled / left.',
  }
}

/**
 * Counts whatever is truthy, so a test may return a date or an empty text as well as true or
 * false.
 */
const countOf = (staff: readonly Employee[], counts: (employee: Employee) => unknown) => staff.filter(counts).length

/** How many people each department or designation has, and who came and left. */
const groups =
  (column: string, field: 'dept' | 'designation') =>
  (company: Company, filter: ReportFilter): Report => {
    // The columns look at different times: working on the To date, on leave by today's status,
    // joined and left within the period, and all on file. Somebody who came and went in the period
    // counts under both. Sorted by those working, the largest first.
    const rows = [...groupBy(staffOf(company, filter, true), employee => employee[field] || UNSET)]
      .map(([name, staff]) => ({
        cells: [
          name,
          countOf(staff, employee => isHereOn(employee, filter.to)),
          countOf(staff, ({ status }) => status === 'leave'),
          countOf(staff, ({ joinDate }) => joinDate && inRange(joinDate, filter)),
          countOf(staff, employee => lastDay(employee) && inRange(lastDay(employee) ?? '', filter)),
          staff.length,
        ],
      }))
      .sort((one, other) => Number(other.cells[1]) - Number(one.cells[1]))
    return {
      title: `${column} Report`,
      cols: [
        ...typedOrNot(column),
        ...numbers(`Working on ${fdate(company, filter.to)}`, 'On leave now', 'Joined in period', 'Left in period'),
        ...numbers('All on file'),
      ],
      rows,
      foot: totals(rows, [1, 2, 3, 4, 5]),
    }
  }

function statuses(company: Company, filter: ReportFilter): Report {
  const order = Object.keys(EMP_STATUS)
  // An empty status counts as active. A status that isn't in the list gets place -1 and so comes
  // before the known ones.
  const place = ({ status }: Employee) => order.indexOf(status || 'active')
  return {
    title: 'Employee Status Report',
    cols: [
      ...shortTerms('Status'),
      ...dates('Status date'),
      ...codes('Code'),
      ...texts('Name', 'Department', 'Site'),
      ...dates('Last working date'),
    ],
    rows: staffOf(company, filter, true)
      .sort((one, other) => place(one) - place(other) || inOrder(one.name, other.name))
      .map(employee => {
        // The leaving date is shown as entered, even where the leaving report would fall back on
        // the status date.
        const { statusDate, code, name, dept, site, leaveDate } = employee
        return {
          cells: [statusName(employee), statusDate, code, name, dept, site, leaveDate],
          link: toEmployee(employee),
        }
      }),
  }
}

/**
 * A contract type that isn't listed here is shown just as it was entered.
 */
const CONTRACTS: Readonly<Record<string, string>> = { unlimited: 'Unlimited', limited: 'Limited' }

/**
 * Day 0, the day of expiry itself, is still “Renew now”. 30 is the last day for that and 60 the
 * last for “Renew soon”, so 45 gives “Renew soon” and 61 “OK”.
 */
function dueIn(days: number): string {
  if (days < 0) return 'EXPIRED'
  return days <= 30 ? 'Renew now' : days <= 60 ? 'Renew soon' : 'OK'
}

function contracts(company: Company, filter: ReportFilter): Report {
  const rows = staffOf(company, filter).map((employee): ReportRow => {
    const { code, name, contract, lcExpiry } = employee
    // Counted from today and not from the end of the period. Undefined, unlike 0, says that no
    // date was entered, and the action then stays empty.
    const days = lcExpiry ? daysBetween(today(), lcExpiry) : undefined
    const kind = CONTRACTS[contract] ?? contract
    return {
      cells: [code, name, kind, lcExpiry || 'not entered', days, days === undefined ? '' : dueIn(days)],
      link: toEmployee(employee),
    }
  })
  // Rows without a date go to the end, behind the furthest expiry. Without the fallback they would
  // compare as NaN and upset the order. A card that expires today has 0 and keeps its place, as
  // `??` replaces only a missing value.
  const left = ({ cells }: ReportRow) => Number(cells[4] ?? Number.MAX_VALUE)
  return {
    title: 'Employee Contract Expiry',
    cols: [
      ...codes('Code'),
      ...texts('Name'),
      ...shortTerms('Contract'),
      ...dates('Labour card / work permit expiry'),
      ...numbers('Days left'),
      ...shortTerms('Action'),
    ],
    rows: rows.sort((one, other) => left(one) - left(other)),
    note: `${APP_NAME} keeps the contract end as the labour card / work permit expiry (employee window → Labour card expiry).`,
  }
}

/**
 * Takes no filter: papers are looked at as of today, whatever period or staff is chosen. A person
 * can have several rows, one for each paper found.
 */
function papers(company: Company): Report {
  return {
    cols: [...texts('Employee'), ...shortTerms('Document'), ...dates('Expires'), ...numbers('Days left')],
    rows: papersOf(company, today()).map(found => ({
      cells: [found.employee.name, paperName(company, found), found.expiry, found.days],
      link: toEmployee(found.employee),
    })),
  }
}

/** Twenty years. A year with a slip of the pen has thousands of months. */
const MOST_MONTHS = 240

/** The months of a period since the first of them joined: “All time” begins long before. */
function monthsOf({ from, to }: ReportFilter, staff: readonly Employee[]): string[] {
  // The earliest joining date; people without one are passed over. If nobody has one, the empty
  // text sorts before any date and doesn't affect the start.
  const [first = ''] = staff.flatMap(({ joinDate }) => joinDate || []).sort()
  // The latest of three days wins. For a period from 2000-01-01 with the first joining on
  // 2024-01-01, the rows begin in January 2024. If the period ends in May 2026, they can't begin
  // before June 2006, which makes exactly 240 months.
  const [start = ''] = [from, first, addMonths(to, 1 - MOST_MONTHS)].sort().reverse()
  return monthsBetween(start, to)
}

function turnover(company: Company, filter: ReportFilter): Report {
  const staff = staffOf(company, filter, true)
  const rows = monthsOf(filter, staff).map(month => {
    const [first, last] = [`${month}-01`, monthEnd(month)]
    const hereOn = (day: string) => countOf(staff, employee => isHereOn(employee, day))
    // The start is the headcount on the day before the month, so somebody who joins on the 1st
    // counts as joined and not as there already. Somebody whose last day is the last of the month
    // is no longer in the end.
    const [start, end] = [hereOn(addDays(first, -1)), hereOn(last)]
    const came = countOf(staff, ({ joinDate }) => joinDate?.startsWith(month))
    const gone = countOf(staff, employee => lastDay(employee)?.startsWith(month))
    // One leaver with 3 at the start and 2 at the end gives 1 ÷ 2.5, that is 40 %. If nobody was
    // there at either end the share is 0, which avoids dividing by zero.
    const share = start + end ? moneyRound((gone / ((start + end) / 2)) * 100) : 0
    return { cells: [monthText(month), start, came, gone, end, share] }
  })
  // Only those who joined and left are added up. Headcounts of several months overlap, and
  // percentages can't be summed.
  return {
    title: 'Employee Turnover',
    cols: [...shortTerms('Month'), ...numbers('At start', 'Joined', 'Left', 'At end', 'Turnover %')],
    rows,
    foot: totals(rows, [2, 3]),
    note: 'Turnover % = left ÷ average of start and end headcount.',
  }
}

function headcount(company: Company, filter: ReportFilter): Report {
  const staff = staffOf(company, filter, true)
  // The sorted list decides both the headings and the order of the counts in each row, so the two
  // can't drift apart. Somebody who moved is counted under his present department in past months
  // too.
  const departments = [...groupBy(staff, ({ dept }) => dept || UNSET)].sort(([one], [other]) => inOrder(one, other))
  return {
    title: 'Headcount Report (month end)',
    cols: [...shortTerms('Month'), ...ownHeads(numbers(...departments.map(([name]) => name))), ...numbers('Total')],
    rows: monthsOf(filter, staff).map(month => {
      const last = monthEnd(month)
      // The inner `staff` is that of one department and hides the outer list. Since everybody is
      // in exactly one group, the sum of these counts is the headcount of the whole company or of
      // the chosen staff.
      const counts = departments.map(([, staff]) => countOf(staff, employee => isHereOn(employee, last)))
      return { cells: [monthText(month), ...counts, counts.reduce((sum, count) => sum + count, 0)] }
    }),
  }
}

/**
 * NOW goes to the reports here whose builders don't read the period themselves. Those marked as
 * working are also the ones that call staffOf without its third argument; the two belong together,
 * or the filter line would offer “Working staff” for a report that lists everybody.
 */
export function install() {
  const add = staffReports({ group: 'HR reports' })
  const NOW = { now: true } as const
  const OF_WORKING = { ...NOW, staff: 'working' } as const
  add('h_dir', 'Employee directory', 'Who works here – contact and post', directory, OF_WORKING)
  add('h_sum', 'Employee summary', 'Counts by status, department, nationality', summary, NOW)
  add('h_join', 'Joining report', 'Joined in the period', joined)
  add('h_leave', 'Leaving report', 'Left or visa cancelled in the period', left)
  add('h_dept', 'Department report', 'Headcount and movement per department', groups('Department', 'dept'))
  add('h_desig', 'Designation report', 'Headcount per designation', groups('Designation', 'designation'))
  add('h_status', 'Employee status', 'Every employee with status and date', statuses, NOW)
  const ofContracts = 'Contract type and labour card / work permit expiry'
  add('h_contract', 'Contract expiry', ofContracts, contracts, OF_WORKING)
  add('h_turn', 'Employee turnover', 'Joiners, leavers and turnover % by month', turnover)
  add('h_head', 'Headcount', 'Headcount at each month end by department', headcount)
  report({
    key: 'docexp',
    group: 'HR reports',
    title: 'Document expiry',
    description: 'Visa / ID / passport expiries',
    feature: 'hr',
    now: true,
    build: papers,
  })
}
