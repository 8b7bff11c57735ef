/*
 * Builds the payroll register, the dues of all employees, the ledger of one employee and the list
 * of statutory contributions. Register and contributions walk through the pay runs that runsOf
 * picks, while dues and ledger read employee balances and ledger lines instead. Those two turn
 * amounts so that a positive figure means the company owes the employee. A row in dues links to
 * the ledger report by its key, empled, so the key has to stay the same in both places.
 */
import { ledgerRows } from '../../books/statements'
import type { Company } from '../../core/company'
import { allBy, byId } from '../../core/records/records'
import { isLent, type PayRunRow } from '../../core/staff'
import { fdate } from '../../core/values/dates'
import { num } from '../../core/values/values'
import { empBalance } from '../../payroll/pay/calc'
import { PAYROLL_CHECKED } from '../../payroll/statutory/packs'
import { payrollPack } from '../../payroll/statutory/statutory'
import { EMPLOYEE, type ReportFilter } from '../filter'
import {
  amounts,
  codes,
  dates,
  hint,
  type Report,
  type ReportRow,
  states,
  texts,
  toLedger,
  toSource,
  totals,
} from '../report'
import { report } from '../reports'
import { runsOf, stateOf, terms } from './staff'

/**
 * A run may outlast the employee's record; his id then stands in for the name.
 */
const nameOf = (company: Company, { empId }: PayRunRow) => byId(company.employees, empId)?.name ?? empId

function register(company: Company, filter: ReportFilter): Report {
  const rows = runsOf(company, filter).flatMap(run => {
    const status = stateOf(company, run)
    return run.rows.map((row): ReportRow => {
      const { empId, gross, absentDed, otPay, bonus, fine, ded, advThis, advRec, net } = row
      // Two kinds of advance recovery share one column, and figures that are not set show as 0.
      const taken = num(advThis) + num(advRec)
      const figures = [gross, absentDed, otPay, bonus, fine, ded, taken, net].map(num)
      return { cells: [run.month, nameOf(company, row), status, ...figures], link: toLedger(`E:${empId}`) }
    })
  })
  return {
    title: 'Payroll Register',
    cols: [
      ...codes('Month'),
      ...texts('Employee'),
      ...states('Status'),
      ...amounts('Gross', 'Absent ded.', 'OT', 'Bonus', 'Fine', 'Deduction', 'Advance rec.', 'Net'),
    ],
    rows,
    foot: totals(rows, [3, 4, 5, 6, 7, 8, 9, 10]),
  }
}

function dues(company: Company, { to }: ReportFilter): Report {
  const rows = company.employees.map(({ id, name, designation }): ReportRow => {
    // One signed balance feeds two columns, of which at least one is 0: -500 shows as 500 owed by
    // the employee, +2,570 as 2,570 owed to him.
    const balance = empBalance(company, id, to)
    // Everything lent up to the date, with repayments not taken off, so it can be far above what
    // he still owes.
    const lent = allBy(company.empTx, 'empId', id).filter(entry => isLent(entry) && entry.date <= to)
    return {
      cells: [
        ...[name, designation],
        lent.reduce((sum, { amount }) => sum + num(amount), 0),
        ...[Math.max(0, -balance), Math.max(0, balance)],
      ],
      link: { rep: 'empled', emp: id },
    }
  })
  return {
    title: `Employee Dues & Advances as of ${fdate(company, to)}`,
    cols: [
      ...texts('Employee', 'Designation'),
      ...amounts('Advances / loans given (total)', 'Employee owes company', 'Company owes employee'),
    ],
    rows,
    foot: totals(rows, [2, 3, 4]),
  }
}

function ledger(company: Company, { emp = '', from, to }: ReportFilter): Report {
  const employee = byId(company.employees, emp)
  // Without a matching employee there is no ledger to read, so a hint takes the place of the
  // table.
  if (!employee) return { title: 'Employee ledger', ...hint('No employees') }
  const lines = ledgerRows(company, `E:${emp}`, from, to)
  // Ledger lines count debits as positive, so the balance is turned round. Subtracting from 0
  // keeps an even balance at 0, where a plain minus sign would make it -0.
  const rows = lines.map(
    ({ date, ref, type, particulars, dr, cr, balance, src }): ReportRow => ({
      cells: [date, ref, type, particulars, cr || undefined, dr || undefined, 0 - balance],
      link: toSource(src),
    }),
  )
  // The 3 puts the word Total into the fourth cell, next to the sums. The running balance can't be
  // summed, so the foot ends with that of the last line, or 0 without lines: 2,000 earned and
  // 2,500 deducted close at -500.
  const foot = totals(rows, [4, 5], 3)
  return {
    title: `Employee Ledger – ${employee.name}`,
    cols: [
      ...dates('Date'),
      ...codes('Ref'),
      ...terms('Type', 'Details'),
      ...amounts('Earned (Cr)', 'Paid / deducted (Dr)', 'Company owes'),
    ],
    rows,
    foot: [...foot, 0 - (lines.at(-1)?.balance ?? 0)],
  }
}

function contributions(company: Company, filter: ReportFilter): Report {
  // Each contribution gets its own row, so an employee with two appears twice in a month and one
  // with none is absent. Drafts are dropped here even if the filter lets them in.
  const rows = runsOf(company, filter)
    .filter(({ status }) => status !== 'draft')
    .flatMap(({ month, rows }) =>
      rows.flatMap(row =>
        (row.stat ?? []).map(({ name, base, emp, er }): ReportRow => {
          const { nat } = byId(company.employees, row.empId) ?? {}
          return { cells: [month, nameOf(company, row), nat, name, base, emp, er, emp + er] }
        }),
      ),
    )
  const pack = payrollPack(company)?.name ?? 'none for this country'
  return {
    title: `Statutory contributions & salary tax · ${fdate(company, filter.from)} – ${fdate(company, filter.to)}`,
    cols: [
      ...codes('Month'),
      ...texts('Employee'),
      ...codes('Nationality'),
      ...terms('Contribution'),
      ...amounts('Base', 'Employee share', 'Employer share', 'Total'),
    ],
    rows,
    foot: totals(rows, [5, 6, 7]),
    note:
      'Approved payroll runs only. Use it for GOSI / GPSSA / SIO / SPF / GRSIA / PIFSS / NOSI / EPF / ESI / EOBI / tax ' +
      `filings – the official portal is where you file. Rules: ${pack}, checked ${fdate(company, PAYROLL_CHECKED)}.`,
  }
}

export function install() {
  // Spread first in each report, so that a key written after it wins; statpay relies on this to
  // move to another group.
  const PAY = { group: 'Payroll reports', feature: 'hr', view: 'payroll' } as const
  report({
    ...PAY,
    key: 'payreg',
    title: 'Monthly payroll (register)',
    build: register,
    description: 'What everybody earned, month by month',
  })
  // Reads just the end of the period, hence a report as of one day.
  report({
    ...PAY,
    key: 'empdue',
    title: 'Employee dues & advances',
    asOf: true,
    build: dues,
    description: 'What the company and its people owe each other',
  })
  // The builder needs an employee in the filter, which this pick supplies.
  report({
    ...PAY,
    key: 'empled',
    title: 'Employee ledger',
    picks: [EMPLOYEE],
    build: ledger,
    description: 'All that one employee earned and was paid',
  })
  report({
    ...PAY,
    key: 'statpay',
    group: 'HR reports',
    title: 'Statutory contributions & salary tax',
    description: 'Social insurance, pension and salary tax per employee',
    build: contributions,
  })
}
