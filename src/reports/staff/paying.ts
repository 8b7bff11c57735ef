/*
 * Turns pay runs, employee entries and the monthly books into reports on what became of salaries.
 * Each builder takes the company and a filter, collects salaries, runs or journal entries, and
 * maps them to rows whose cells must stand in the same order as cols. The positions handed to
 * totals count those cells from 0, so a column added or moved shifts them too. The builders share
 * no state; install registers them, and until it has run none of these reports is offered.
 */
import { amountIn } from '../../books/balances'
import type { JournalEntry } from '../../books/entries'
import { bookMonths } from '../../books/journal'
import { ledgerInfo, SALARIES } from '../../books/ledgers'
import type { Company } from '../../core/company'
import { inCoins, moneyRound, plain } from '../../core/money/money'
import { inEmirates } from '../../core/money/region'
import { allBy, byId } from '../../core/records/records'
import { type Employee, isLent, type PayRun } from '../../core/staff'
import { monthEnd, monthText } from '../../core/values/dates'
import { groupBy, num } from '../../core/values/values'
import { CHANNELS, chOf } from '../../payroll/pay/channels'
import { paidOf } from '../../payroll/pay/final'
import { salaryParts } from '../../payroll/pay/parts'
import { leftToPay } from '../../payroll/pay/runs'
import type { ReportFilter } from '../filter'
import { inRange } from '../periods'
import {
  amounts,
  codes,
  dates,
  numbers,
  type Report,
  type ReportRow,
  states,
  texts,
  toLedger,
  toSource,
  totals,
} from '../report'
import { report } from '../reports'
import {
  type Paid,
  runsOf,
  salariesOf,
  shortTerms,
  staffOf,
  staffReports,
  stateOf,
  terms,
  typedOrNot,
  UNSET,
} from './staff'

// What became of salaries: who got his, what they cost, and whether the books say the same.

const sum = <Row>(rows: readonly Row[], amountOf: (row: Row) => number | undefined) =>
  rows.reduce((total, row) => total + num(amountOf(row)), 0)

/** What one employee got ahead of his salaries and gave back. He may have owed something before the first record. */
function lentTo(company: Company, { id, openBal }: Employee, salaries: readonly Paid[], filter: ReportFilter) {
  // Only a negative opening balance is a debt to the company: -500 opens at 500, while +500 opens
  // at 0.
  const moves = { opening: Math.max(0, -num(openBal)), given: 0, recovered: 0, repaid: 0 }
  // Puts an amount into the period or, if it is older, into the opening figure; what falls after
  // the period is dropped. With from at 2026-05-15, a loan of 900 given on 2026-04-10 raises the
  // opening by 900, and 300 recovered on 2026-04-30 lowers it to 600.
  const add = (kind: 'given' | 'recovered' | 'repaid', date: string, amount: number) => {
    if (inRange(date, filter)) moves[kind] += amount
    else if (date < filter.from) moves.opening += kind === 'given' ? amount : -amount
  }
  // In a repayment, dues takes the place of the amount wherever it is set, even at 0, so that just
  // this part lowers what he owes.
  for (const entry of allBy(company.empTx, 'empId', id)) {
    if (isLent(entry)) add('given', entry.date, num(entry.amount))
    // He may have given back a salary, too.
    if (entry.type === 'repay') add('repaid', entry.date, entry.dues ?? num(entry.amount))
  }
  // A salary has no day of its own here, so both of its advance figures count at the end of the
  // run's month. May's recovery is missing from a period that ends on 2026-05-20 and present in
  // one that ends on 2026-05-31.
  for (const { run, row } of salaries) {
    const { advances, advPay } = salaryParts(company, run, row)
    add('recovered', monthEnd(run.month), advances)
    add('given', monthEnd(run.month), advPay)
  }
  const { opening, given, recovered, repaid } = moves
  // The balance comes from the unrounded sums, and each figure is rounded afterwards. An opening
  // of 600 with 500 given, 200 recovered and 100 repaid leaves 800. The order here is the order of
  // the money columns.
  return [opening, given, recovered, repaid, opening + given - recovered - repaid].map(amount =>
    inCoins(company, amount),
  )
}

function advances(company: Company, filter: ReportFilter): Report {
  // The empty from lets in salaries older than the period, which lentTo needs for the opening
  // figure; with the filter's own from, old recoveries would be lost and the debt would look too
  // high. Drafts stay out whatever the filter says, as nothing has been recovered by them yet.
  const salaries = groupBy(salariesOf(company, { ...filter, from: '', drafts: false }), ({ employee }) => employee)
  const rows = staffOf(company, filter, true).flatMap((employee): ReportRow[] => {
    // The map is keyed by the employee object and not by his id, so this finds his salaries only
    // while staffOf and salariesOf hand out the same objects.
    const figures = lentTo(company, employee, salaries.get(employee) ?? [], filter)
    const { id, code, name } = employee
    // An employee whose five figures are all zero gets no row. One who borrowed and gave back
    // everything within the period stays, since given and repaid are not zero.
    return figures.some(Boolean) ? [{ cells: [code, name, ...figures], link: toLedger(`E:${id}`) }] : []
  })
  return {
    title: 'Advance & Loan Report',
    cols: [
      ...codes('Code'),
      ...texts('Name'),
      ...amounts('Opening', 'Given', 'Recovered in salary', 'Repaid in cash', 'Balance'),
    ],
    rows,
    foot: totals(rows, [2, 3, 4, 5, 6]),
    note: 'Advances and loans from the employee ledger; recovery from approved / paid pay runs (month end date).',
  }
}

function payments(company: Company, filter: ReportFilter): Report {
  const rows = salariesOf(company, filter).map(({ run, row, employee, month, state }): ReportRow => {
    const { id, code, name } = employee
    const [paid, left] = [paidOf(company, run, id), leftToPay(company, run, row)]
    // What is left decides first: with nothing left the salary is Paid, even if no payment was
    // recorded, as with a net of 0. With 500 left, 1,500 paid reads Part paid and 0 paid reads Not
    // paid.
    const told = left ? (paid ? 'Part paid' : 'Not paid') : 'Paid'
    const channel = CHANNELS[chOf(employee)].name
    return { cells: [month, state, code, name, channel, num(row.net), paid, left, told], link: toLedger(`E:${id}`) }
  })
  return {
    title: 'Payroll Payment Status',
    cols: [
      ...dates('Month'),
      ...states('Run status'),
      ...codes('Code'),
      ...texts('Name'),
      ...shortTerms('Channel'),
      ...amounts('Net pay', 'Paid', 'Still to pay'),
      ...states('Payment'),
    ],
    rows,
    foot: totals(rows, [5, 6, 7]),
    note: 'Paid = salary payments recorded against that pay run.',
  }
}

/** Where the file for a channel is made. Only the Emirates know one for banks. */
function fileOf(company: Company, channel: keyof typeof CHANNELS): string {
  // The false entries end up as 'no file': cash in every country, and bank outside the Emirates.
  const file = { c3: 'C3 file', lulu: 'Lulu file', bank: inEmirates(company) && 'WPS SIF', cash: false }[channel]
  return file ? `Salary sheet → ${file}` : 'no file'
}

/** Whether the file would have nowhere to send somebody's money. */
const lacksAccount = ({ iban, cardNo, c3Id, ...employee }: Employee) =>
  ({ bank: !iban, cash: false, c3: !(cardNo || c3Id || iban), lulu: !(cardNo || c3Id || iban) })[
    chOf(employee as Employee)
  ]

function channels(company: Company, filter: ReportFilter): Report {
  // The order in which CHANNELS lists its keys is also the order of the rows within a run.
  const order = Object.keys(CHANNELS)
  // Groups twice, first by run and then by channel, which gives one row for each channel used in a
  // run. A group has at least one salary, so the first one can supply the month for all.
  const rows = [...groupBy(salariesOf(company, filter), ({ run }) => run)].flatMap(([, paid]) =>
    [...groupBy(paid, ({ employee }) => chOf(employee))]
      .sort(([one], [other]) => order.indexOf(one) - order.indexOf(other))
      .map(([channel, paid]): ReportRow => {
        // Counts people, not money. A bank salary needs an IBAN; for c3 and lulu a card number, a
        // C3 id or an IBAN will do; cash needs nothing.
        const missing = paid.filter(({ employee }) => lacksAccount(employee)).length
        const net = sum(paid, ({ row }) => row.net)
        const name = CHANNELS[channel].name
        return { cells: [paid[0]?.month, name, paid.length, net, missing, fileOf(company, channel)] }
      }),
  )
  return {
    title: 'Payroll Bank Export Report',
    cols: [
      ...dates('Month'),
      ...terms('Paid through'),
      ...numbers('Employees'),
      ...amounts('Net pay'),
      ...numbers('Missing account / card no'),
      ...terms('Export'),
    ],
    rows,
    foot: totals(rows, [2, 3, 4]),
    note: 'Totals that go into each payment file. Account numbers are not shown here.',
  }
}

function entries(company: Company, filter: ReportFilter): Report {
  const staff = new Set(staffOf(company, filter, true).map(({ id }) => id))
  // Finds the employee behind an entry: a pay run entry carries his id in part, while an employee
  // entry has to be looked up in empTx by its source id. Entries from other sources lead to no
  // employee and drop out.
  const isOurs = ({ src }: JournalEntry) =>
    staff.has((src?.k === 'payrun' ? src.part : src?.k === 'emp' && byId(company.empTx, src.id)?.empId) || '')
  // Whole months are sifted first by their text, so 2026-05-15 lets in all of 2026-05, and inRange
  // then cuts the first and last month to the day. Each line of an entry becomes its own row with
  // the entry's date and reference repeated, and a zero debit or credit is left blank.
  const rows = [...bookMonths(company)]
    .filter(([month]) => month >= filter.from.slice(0, 7) && month <= filter.to.slice(0, 7))
    .flatMap(([, { entries }]) => entries)
    .filter(entry => inRange(entry.date, filter) && isOurs(entry))
    .flatMap(({ date, ref, type, narr, lines, src }) =>
      lines.map(
        ({ a, dr, cr }): ReportRow => ({
          cells: [date, ref, type, narr, ledgerInfo(company, a).name, dr || undefined, cr || undefined],
          link: toSource(src),
        }),
      ),
    )
  return {
    title: 'Payroll Journal Report',
    cols: [
      ...dates('Date'),
      ...codes('Ref'),
      ...shortTerms('Type'),
      ...texts('Narration', 'Ledger'),
      ...amounts('Debit', 'Credit'),
    ],
    rows,
    foot: totals(rows, [5, 6]),
    note: 'Ledger entries made by pay runs (salary, fines, statutory) and by employee payments (salary paid, advances, loans, repayments, gratuity).',
  }
}

/** What the staff of each department or site costs. */
const costs =
  (title: string, column: string, field: 'dept' | 'site') =>
  (company: Company, filter: ReportFilter): Report => {
    // Absence is already taken off earned, and the employer's share comes on top: 2,900 earned
    // with 375 statutory costs 3,275. The employee's own share is part of earned and must not be
    // added again.
    const costOf = ({ row }: Paid) => row.earned + num(row.statEr)
    const salaries = salariesOf(company, filter)
    // Taken over all groups before they are split, as the base for each share: 2,500 of 10,000 is
    // 25. A total of 0 makes the share 0 instead of dividing by it.
    const all = sum(salaries, costOf)
    const rows = [...groupBy(salaries, ({ employee }) => employee[field] || UNSET)]
      .map(([name, paid]) => {
        // Salaries and their parts run side by side, one part for each salary. People are counted
        // through a Set, so somebody with three months in the period is one employee while his
        // cost is added three times.
        const parts = paid.map(({ run, row }) => salaryParts(company, run, row))
        const cost = sum(paid, costOf)
        return {
          cells: [
            ...[name, new Set(paid.map(({ employee }) => employee)).size, cost],
            ...[sum(parts, ({ overtime }) => overtime), sum(paid, ({ row }) => row.statEr)],
            ...[sum(parts, ({ taken }) => taken), sum(parts, ({ net }) => net)],
            all ? moneyRound((cost / all) * 100) : 0,
          ],
        }
      })
      .sort((one, other) => Number(other.cells[2]) - Number(one.cells[2]))
    // Sorting reads the cost from cell 2, so that cell can't move alone. The final 100 is fixed
    // rather than added up, since rounded shares such as three times 33.33 would come to 99.99.
    return {
      title,
      cols: [
        ...typedOrNot(column),
        ...numbers('Employees'),
        ...amounts('Cost to company', 'of which overtime', 'of which employer statutory', 'Fines & deductions'),
        ...amounts('Net paid to staff'),
        ...numbers('% of cost'),
      ],
      rows,
      foot: [...totals(rows, [1, 2, 3, 4, 5, 6]), 100],
      note: 'Cost to company = salary earned after absence + employer statutory contributions.',
    }
  }

/** What a run moved in a ledger. */
const booked = (company: Company, { id, month }: PayRun, ledger: string) =>
  sum(
    (bookMonths(company).get(month)?.ledgers.get(ledger)?.entries ?? []).filter(
      ({ src }) => src?.k === 'payrun' && src.id === id,
    ),
    entry => amountIn(entry, ledger),
  )

function reconciliation(company: Company, filter: ReportFilter): Report {
  const round = (amount: number) => inCoins(company, amount)
  const rows = runsOf(company, filter)
    .filter(({ status }) => status !== 'draft')
    .map((run): ReportRow => {
      const { rows } = run
      // booked looks only in the run's own month and takes the entries that name this run as their
      // source. A month or ledger without entries gives 0, which then shows up as a difference.
      const [earned, salaries] = [sum(rows, row => row.earned), booked(company, run, SALARIES)]
      const taken = sum(rows, row => salaryParts(company, run, row).taken)
      // The sign is turned so that -100 in the ledger agrees with 100 taken in the run.
      const fines = -booked(company, run, 'PAY_FINES')
      const net = sum(rows, row => row.net)
      const paid = sum(rows, ({ empId }) => paidOf(company, run, empId))
      const left = sum(rows, row => leftToPay(company, run, row))
      // One may hide the other.
      const apart = [earned - salaries, taken - fines].map(round).filter(Boolean)
      // Differences that round to zero are gone by now. With 5,000 earned against 4,900 booked and
      // equal fines, the text names 100 alone; +50 and -50 are both named, although their sum is
      // zero.
      const told = apart.length
        ? `✗ difference ${apart.map(amount => plain(company, amount)).join(' and ')}`
        : '✓ agrees'
      // Rounded only for display, after the comparison has used the full amounts.
      const figures = [earned, salaries, taken, fines, net, paid, left].map(round)
      return { cells: [monthText(run.month), stateOf(company, run), ...figures, told] }
    })
  return {
    title: 'Payroll Reconciliation',
    cols: [
      ...dates('Month'),
      ...states('Status'),
      ...amounts('Earned (pay run)', 'Salaries & wages (ledger)', 'Fines & ded. (pay run)', 'Fines & ded. (ledger)'),
      ...amounts('Net pay', 'Paid', 'Not paid yet'),
      ...terms('Pay run vs ledger'),
    ],
    rows,
    foot: totals(rows, [2, 3, 4, 5, 6, 7, 8]),
    note:
      'Every approved / paid pay run against the entries it made in the ledger, and against the salary payments recorded. ' +
      'Net pay also takes off advance recovery and statutory amounts, so it is not earned − deductions.',
  }
}

export function install() {
  const add = staffReports({ group: 'Payroll reports' })
  // Passed to the reports that read salaries through the caller's filter. Advances shut drafts out
  // themselves, and the journal reads the books, so those two go without it.
  const DRAFTS = { drafts: true } as const
  // costs returns the builder itself, with the grouping field fixed, so both cost reports share
  // one calculation.
  const bySite = costs('Payroll Cost by Branch / Site', 'Branch / site', 'site')
  const byDepartment = costs('Payroll Cost by Department', 'Department', 'dept')
  add('p_adv', 'Advances & loans', 'Given, recovered and balance per employee', advances)
  add('p_paystat', 'Payment status', 'Net, paid and still to pay', payments, DRAFTS)
  add('p_bank', 'Bank export report', 'By payment channel (C3, Lulu, bank, cash)', channels, DRAFTS)
  add('p_jnl', 'Payroll journal', 'Ledger entries made by payroll', entries)
  add('p_dept', 'Payroll cost by department', 'Payroll cost per department', byDepartment, DRAFTS)
  add('p_site', 'Payroll cost by branch / site', 'Payroll cost per site / branch', bySite, DRAFTS)
  // Whole or not at all: no part of a run can be compared with the books.
  report({
    key: 'p_recon',
    group: 'Payroll reports',
    title: 'Payroll reconciliation',
    description: 'Pay runs vs ledger vs payments',
    feature: 'hr',
    build: reconciliation,
  })
}
