/*
 * Turns the rows of pay runs into payroll reports: summaries, tables by month, allowances,
 * deductions, overtime, unpaid days, payslips and changed figures. The builders take their
 * salaries from one filtered list that joins a run, a row and an employee, and lay the figures out
 * as cells told apart by position. Most amounts come from the same split of a salary into parts,
 * which keeps the reports in step with each other. Columns, cells and the indexes of the totals
 * must therefore be changed together.
 */
import type { Company } from '../../core/company'
import { inCoins, moneyRound } from '../../core/money/money'
import type { PayRun, PayRunRow } from '../../core/staff'
import { groupBy, num } from '../../core/values/values'
import { isMonthly } from '../../payroll/pay/calc'
import { allHeads } from '../../payroll/pay/components'
import { headsOf, msSgn, type Sign } from '../../payroll/pay/formula'
import { salaryParts } from '../../payroll/pay/parts'
import { payLines } from '../../payroll/pay/payslip'
import { salaryAt } from '../../payroll/pay/salaries'
import type { ReportFilter } from '../filter'
import { amounts, codes, dates, numbers, type Report, type ReportRow, states, texts, toLedger, totals } from '../report'
import { ownHeads, type Paid, salariesOf, staffReports, terms } from './staff'

// What everybody earned, month by month, and what it was made of.

const ledgerOf = ({ employee }: Paid) => toLedger(`E:${employee.id}`)

/** Columns from one place to another. */
const places = (from: number, count: number) => Array.from({ length: count }, (_, at) => from + at)

// A month is no name: the link stands on the employee.
const MONTH = dates('Month')
const MONTH_OF_RUN = [...MONTH, ...states('Status')]
const WHO = [...codes('Code'), ...texts('Name')]

/** What a salary was made of, in the order of the columns that tell it. */
function partsIn(company: Company, { run, row }: Paid): number[] {
  // The net isn't quite the sum of the parts before it: an advance paid with the salary is inside
  // the net but has no column here.
  const { gross, overtime, added, absent, taken, advances, law, net } = salaryParts(company, run, row)
  return [gross, overtime, added, absent, taken, advances, law, net]
}

function months(company: Company, filter: ReportFilter): Report {
  // Grouped by the run object itself, so there is one row for each run that has salaries left
  // after filtering.
  const rows = [...groupBy(salariesOf(company, filter), ({ run }) => run)].map(([, paid]): ReportRow => {
    // All salaries of a group share month and state, so the first one tells them. The default is
    // there for the types.
    const [{ month, state } = { month: '', state: '' }] = paid
    const parts = paid.map(salary => partsIn(company, salary))
    // Adds up column by column: place 0 is the gross of everybody in the run, place 7 their net.
    const sums = places(0, 8).map(at => parts.reduce((sum, amounts) => sum + num(amounts[at]), 0))
    return { cells: [month, state, paid.length, ...sums] }
  })
  // Totals cover places 2 to 10, the headcount included. Its total counts salaries, not persons:
  // five people over three months make 15.
  return {
    title: 'Payroll Summary',
    cols: [
      ...MONTH_OF_RUN,
      ...numbers('Employees'),
      ...amounts('Gross', 'Overtime', 'Bonus & allowances', 'Absence ded.', 'Fines & deductions'),
      ...amounts('Advance recovery', 'Statutory', 'Net pay'),
    ],
    rows,
    foot: totals(rows, places(2, 9)),
  }
}

function people(company: Company, filter: ReportFilter): Report {
  const rows = salariesOf(company, filter).map((paid): ReportRow => {
    const { month, state, employee, row } = paid
    const { code, name, dept } = employee
    return {
      cells: [month, state, code, name, dept, num(row.fixed), ...partsIn(company, paid)],
      link: ledgerOf(paid),
    }
  })
  // Totals start at place 5, the fixed salary, and run through the eight parts to place 13.
  return {
    title: 'Employee-wise Payroll',
    cols: [
      ...MONTH_OF_RUN,
      ...WHO,
      ...texts('Department'),
      ...amounts('Fixed salary', 'Gross', 'Overtime', 'Bonus & allow.', 'Absence ded.', 'Fines & ded.'),
      ...amounts('Advance rec.', 'Statutory', 'Net'),
    ],
    rows,
    foot: totals(rows, places(5, 9)),
    note: 'Use the employee filter for one person.',
  }
}

/** One figure of everybody, with a column for each month. */
const table =
  (title: string, figure: (paid: Paid) => number | undefined, note?: string) =>
  (company: Company, filter: ReportFilter): Report => {
    // The outer call fixes the title and the figure, and the function it returns is the builder
    // that gets registered.
    const salaries = salariesOf(company, filter)
    // Months in the order they first turn up among the salaries. A month without any salary gets
    // no column.
    const months = [...new Set(salaries.map(({ month }) => month))]
    const rows = [...groupBy(salaries, ({ employee }) => employee)].map(([{ code, name, dept }, own]): ReportRow => {
      const byMonth = groupBy(own, ({ month }) => month)
      // Somebody without a salary in one of the months gets 0 there, so his later months stay
      // under their own headings.
      const sums = months.map(month =>
        inCoins(
          company,
          (byMonth.get(month) ?? []).reduce((sum, paid) => sum + num(figure(paid)), 0),
        ),
      )
      // Added from the rounded months, so the total matches what the row shows. Rounding again
      // clears what floating-point sums leave behind, as in 0.1 + 0.2.
      const total = inCoins(
        company,
        sums.reduce((sum, amount) => sum + amount, 0),
      )
      return { cells: [code, name, dept, ...sums, total], link: own[0] && ledgerOf(own[0]) }
    })
    // Code, name and department come first, so two months give totals at 3, 4 and 5, the last
    // being the row's own total.
    return {
      title,
      cols: [...WHO, ...texts('Department'), ...amounts(...months, 'Total')],
      rows,
      foot: totals(rows, places(3, months.length + 1)),
      note,
    }
  }

/** What was agreed for the month; nobody has a fixed basic who is paid by the day or the hour. */
function basicOf({ employee, run, row }: Paid) {
  // The salary as it stood in the month of the run, so a later raise doesn't change what is told
  // about earlier months.
  const salary = salaryAt(employee, run.month)
  return isMonthly(salary) ? num(salary.basic) : row.fixed
}

/** The components that were added to these salaries or taken off them, and what each of them came to. */
function components(company: Company, salaries: readonly Paid[], sign: Sign) {
  // Signs are asked run by run, because the same component may count in one run and be merely
  // shown in another. For each run this keeps the components that have the wanted sign there.
  const headsIn = new Map(
    [...new Set(salaries.map(({ run }) => run))].map(run => [
      run,
      new Map(headsOf(company, run).flatMap(({ k, n }) => (msSgn(company, `h:${k}`, run) === sign ? [[k, n]] : []))),
    ]),
  )
  // One column for each key found in any of the runs. If a component was renamed, the name from
  // the later run in the list wins, while the column keeps its first place.
  const names = new Map([...headsIn.values()].flatMap(heads => [...heads]))
  return {
    names: [...names.values()],
    // Goes through the same keys as the names, so cells and columns line up. A component without
    // this sign in the salary's own run gives 0, even if the row holds a figure for it.
    of: ({ run, row }: Paid) => [...names.keys()].map(k => (headsIn.get(run)?.has(k) ? num(row.heads?.[k]) : 0)),
  }
}

const sumOf = (amounts: readonly number[]) => amounts.reduce((sum, amount) => sum + amount, 0)

function allowances(company: Company, filter: ReportFilter): Report {
  const salaries = salariesOf(company, filter)
  const earned = components(company, salaries, '+')
  const rows = salaries.flatMap((paid): ReportRow[] => {
    const { month, run, row, employee } = paid
    const salary = salaryAt(employee, run.month)
    // Agreed amounts, not a share for days worked. Those who aren't paid by the month get 0.
    const fixed = [salary.housing, salary.transport, salary.otherAllow].map(amount =>
      isMonthly(salary) ? num(amount) : 0,
    )
    const own = earned.of(paid)
    // The bonus is what remains of the added part once the components are taken out: 610.10 with
    // 210.10 for food leaves 400. A bonus that is merely shown in a run thus doesn't appear.
    const bonus = inCoins(company, salaryParts(company, run, row).added - sumOf(own))
    const figures = [...fixed, ...own, bonus]
    if (figures.every(figure => !figure)) return []
    return [{ cells: [month, employee.code, employee.name, ...figures], link: ledgerOf(paid) }]
  })
  const own = ownHeads(amounts(...earned.names))
  const columns = [...amounts('Housing', 'Transport', 'Other allowance'), ...own, ...amounts('Bonus')]
  // Totals follow the number of columns: with one component there are five figures, at places 3 to
  // 7.
  return {
    title: 'Allowances Report',
    cols: [...MONTH, ...WHO, ...columns],
    rows,
    foot: totals(rows, places(3, columns.length)),
    note: 'Housing, transport and other allowance as agreed for a full month.',
  }
}

function deductions(company: Company, filter: ReportFilter): Report {
  const salaries = salariesOf(company, filter)
  const taken = components(company, salaries, '-')
  const rows = salaries.flatMap((paid): ReportRow[] => {
    const { month, run, row, employee } = paid
    const parts = salaryParts(company, run, row)
    // A fine that doesn't count as a deduction in this run must be 0 here, or it would be
    // subtracted from a part that doesn't contain it.
    const fine = msSgn(company, 'fine', run) === '-' ? num(row.fine) : 0
    const own = taken.of(paid)
    // Whatever was taken and has no column of its own: 138.83 less a fine of 55.50 and 33.33 for
    // gas leaves 50.
    const other = inCoins(company, parts.taken - fine - sumOf(own))
    const figures = [parts.absent, fine, ...own, other, parts.advances, parts.law]
    // A note alone doesn't make a row; some figure has to differ from 0.
    if (figures.every(figure => !figure)) return []
    // The note comes after the figures, out of reach of the totals, which stop at the last amount.
    return [{ cells: [month, employee.code, employee.name, ...figures, row.dedNote], link: ledgerOf(paid) }]
  })
  const own = ownHeads(amounts(...taken.names))
  const others = amounts('Other deduction', 'Advance recovery', 'Statutory / tax')
  const columns = [...amounts('Absence', 'Fines'), ...own, ...others]
  return {
    title: 'Deductions Report',
    cols: [...MONTH, ...WHO, ...columns, ...texts('Note')],
    rows,
    foot: totals(rows, places(3, columns.length)),
  }
}

function overtime(company: Company, filter: ReportFilter): Report {
  const rows = salariesOf(company, filter).flatMap((paid): ReportRow[] => {
    const { month, run, row, employee } = paid
    // The hours are those on the row, but the pay is the part that counts in this run, so there
    // can be hours with a pay of 0. Such rows are kept.
    const [hours, pay] = [num(row.otHrs), salaryParts(company, run, row).overtime]
    if (!hours && !pay) return []
    const { code, name, dept } = employee
    // Worked back from the pay, not read from a setting: 67.50 for 4.5 hours is 15. Without hours
    // it is 0, since dividing would give Infinity.
    const rate = hours ? moneyRound(pay / hours) : 0
    return [{ cells: [month, code, name, dept, hours, rate, pay], link: ledgerOf(paid) }]
  })
  // Takes the sums of hours and pay from places 4 and 6. The foot is put together by hand and
  // leaves the rate blank, as adding up rates means nothing.
  const [, , , , hours, , pay] = totals(rows, [4, 6])
  return {
    title: 'Overtime Payment Report',
    cols: [...MONTH, ...WHO, ...texts('Department'), ...numbers('OT hours'), ...amounts('Rate / hour', 'OT pay')],
    rows,
    foot: ['Total', '', '', '', hours, '', pay],
  }
}

function unpaid(company: Company, filter: ReportFilter): Report {
  const rows = salariesOf(company, filter).flatMap((paid): ReportRow[] => {
    const { month, row, employee } = paid
    const { att, absDays, dRate, absentDed } = row
    // Either is enough: days without an amount are shown, and so is an amount without days.
    if (!num(absentDed) && !num(absDays)) return []
    const figures = [att?.A, att?.H, att?.U, absDays, dRate, absentDed].map(num)
    return [{ cells: [month, employee.code, employee.name, ...figures], link: ledgerOf(paid) }]
  })
  // Place 7, the day rate, is left out of the totals.
  return {
    title: 'Unpaid Leave & Absence Deduction',
    cols: [
      ...MONTH,
      ...WHO,
      ...numbers('Absent', 'Half days', 'Unpaid leave', 'Days deducted'),
      ...amounts('Day rate', 'Deducted'),
    ],
    rows,
    foot: totals(rows, [3, 4, 5, 6, 8]),
  }
}

function slips(company: Company, filter: ReportFilter): Report {
  const rows = salariesOf(company, filter).map((paid): ReportRow => {
    const { month, state, run, row, employee } = paid
    const { code, name, id } = employee
    // Added from the lines of the payslip itself, so the register shows the total that the printed
    // deductions come to.
    const taken = inCoins(company, sumOf(payLines(company, run, row).deductions.map(({ amount }) => amount)))
    // For 2026-05 and the code ali this gives PS-202605-ali. An employee without a code gets his
    // id instead, so the number isn't left without an ending.
    const no = `PS-${run.month.replace('-', '')}-${code || id}`
    return { cells: [no, month, state, code, name, num(row.gross), taken, num(row.net)], link: ledgerOf(paid) }
  })
  return {
    title: 'Payslip Register',
    cols: [...codes('Payslip no'), ...MONTH_OF_RUN, ...WHO, ...amounts('Gross', 'Total deductions', 'Net')],
    rows,
    foot: totals(rows, [5, 6, 7]),
    note:
      'Net has overtime, bonus and allowances, too. Payslips are printed from the salary sheet → Pay files → Payslips PDF ' +
      'for approved months; the number is fixed per employee and month.',
  }
}

/**
 * Labels for the keys under which a row notes its changed figures. Components aren't listed, as
 * their keys begin with h: and their names come from the pay heads.
 */
const TYPED: Readonly<Record<string, string>> = {
  gross: 'Gross (typed)',
  absDays: 'Absent days',
  otHrs: 'Overtime hours',
  fine: 'Fine',
  ded: 'Other deduction',
  advThis: 'Advance given',
  advRec: 'Advance recovery',
  advPay: 'Advance paid with the salary',
  bonus: 'Bonus',
  dedNote: 'Deduction note',
}

/**
 * Tells these fixed labels from the names of components, which share the same column in the
 * report.
 */
const isTyped = (name: string) => Object.values(TYPED).includes(name)

/**
 * The key h:food reads food among the row's components; other keys are fields of the row. The cast
 * just satisfies the types, since any field may be asked for.
 */
const figureOf = (row: Partial<PayRunRow>, key: string) =>
  key.startsWith('h:') ? row.heads?.[key.slice(2)] : (row[key as 'dedNote'] as string | number | undefined)

/** Tells which file a figure came from. What somebody typed over it isn't from there. */
function filesOf({ hrImports }: Company) {
  // Keyed by month, employee and figure, as in “2026-05 ali bonus”, with the value the import left
  // behind.
  const files = new Map<string, { file: string; value: unknown }>()
  // Imports are gone through in their stored order, so if two of them set the same figure, the
  // later one is kept.
  for (const { undo, file } of hrImports)
    for (const step of undo)
      if (step.t === 'var')
        for (const key of Object.keys(step.after.ed ?? {}))
          files.set(`${step.ym} ${step.empId} ${key}`, { file, value: figureOf(step.after, key) })
  return ({ run, row }: Paid, key: string) => {
    const found = files.get(`${run.month} ${row.empId} ${key}`)
    // The file is named as long as the figure is still the imported one. Import 5 and type 6, and
    // it is gone; type 5 again, and the file is named once more.
    return found?.value === figureOf(row, key) ? found?.file : undefined
  }
}

function adjustments(company: Company, filter: ReportFilter): Report {
  // Built once for the whole report, so the imports aren't searched again for each figure.
  const fileOf = filesOf(company)
  // Looks for a fixed label first, then among the components of the run, then among all of the
  // company's. If none has it, the key itself is shown, so the row is never without a name.
  const nameOf = (run: PayRun, key: string) =>
    TYPED[key] ?? [...headsOf(company, run), ...allHeads(company)].find(({ k }) => key === `h:${k}`)?.n ?? key
  return {
    title: 'Payroll Adjustment Report',
    cols: [
      ...MONTH_OF_RUN,
      ...WHO,
      ...texts('Changed').map(column => ({ ...column, words: isTyped })),
      ...amounts('Value'),
      ...terms('How'),
    ],
    rows: salariesOf(company, filter).flatMap(paid => {
      const { month, state, run, employee, row } = paid
      // One row for each changed figure; a salary without changes adds none.
      return Object.keys(row.ed ?? {}).map((key): ReportRow => {
        const file = fileOf(paid, key)
        const how = file ? `imported: ${file}` : 'typed on the salary sheet'
        return {
          cells: [month, state, employee.code, employee.name, nameOf(run, key), figureOf(row, key), how],
          link: ledgerOf(paid),
        }
      })
    }),
    note: 'Every amount changed by hand on the salary sheet or imported from a “Monthly pay items” file.',
  }
}

export function install() {
  // What is given here goes for all the reports below: they share the group, and the filter may
  // include drafts.
  const add = staffReports({ group: 'Payroll reports', drafts: true })
  // These three differ in the figure they read and in their notes; months, rounding and totals
  // come from the shared table.
  const gross = table('Gross Salary Report', ({ row }) => row.gross)
  const net = table('Net Salary Report', ({ row }) => row.net)
  const basic = table(
    'Basic Salary Report',
    basicOf,
    'Monthly staff: basic salary of that month (salary history). Daily / hourly staff: fixed pay of the month.',
  )
  add('p_sum', 'Payroll summary', 'Totals per month', months)
  add('p_emp', 'Employee-wise payroll', 'Every employee and month with the full breakdown', people)
  add('p_gross', 'Gross salary', 'Gross per employee per month', gross)
  add('p_net', 'Net salary', 'Net per employee per month', net)
  add('p_basic', 'Basic salary', 'Basic per employee per month', basic)
  add('p_allow', 'Allowances', 'Housing, transport, other and allowance components', allowances)
  add('p_ded', 'Deductions', 'Fines, deductions, advance recovery, absence', deductions)
  add('p_ot', 'Overtime payment', 'Overtime hours and pay', overtime)
  add('p_unpaid', 'Unpaid leave & absence deduction', 'Absent / unpaid days and the amount taken off', unpaid)
  add('p_slip', 'Payslip register', 'Payslip number per employee per month', slips)
  add('p_adj', 'Payroll adjustments', 'Hand edits and imported pay items', adjustments)
}
