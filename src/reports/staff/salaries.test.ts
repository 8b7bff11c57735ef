/*
 * Builds a small company with real pay runs and checks that the pay reports agree with its
 * payslips, ledger balances and payments. The setup leaves four approved months, the last of them
 * partly paid, and one draft, and the tests read report totals by column label to compare them
 * with sums made another way. Further tests cover filters, drafts, the origin of changed figures,
 * and a reconciliation whose errors would cancel out. The reports have to be registered and the
 * company set up before a helper can build anything.
 */
import { beforeAll, expect, test, vi } from 'vitest'
import { balances } from '../../books/balances'
import { journalRewrites } from '../../books/journal'
import { SALARIES } from '../../books/ledgers'
import { signInAs } from '../../core/access/access'
import { type Company, newCompany } from '../../core/company'
import { choose } from '../../core/records/records'
import type { Employee, PayRunRow } from '../../core/staff'
import { openStore, storeWith } from '../../core/store'
import { monthEnd } from '../../core/values/dates'
import { html } from '../../core/values/html'
import { num } from '../../core/values/values'
import { writeDays } from '../../payroll/attendance/days'
import { newEmployee, storeEmployee } from '../../payroll/employees'
import { empBalance } from '../../payroll/pay/calc'
import { storeEntry } from '../../payroll/pay/entries'
import { payslip } from '../../payroll/pay/payslip'
import {
  approveAttendance,
  approveRun,
  ensureRun,
  payRun,
  renewDrafts,
  runOf,
  typeFigures,
} from '../../payroll/pay/runs'
import { applyImport } from '../../people/imports/applying'
import type { ReportFilter } from '../filter'
import type { Report } from '../report'
import { buildReport } from '../reports'
import { install as paying } from './paying'
import { install as payroll } from './payroll'
import { install as salaries } from './salaries'

/**
 * The helpers below read this variable, and begin replaces it, so a test has to call begin first
 * and doesn't see the entries of the one before.
 */
let company: Company

beforeAll(() => {
  payroll()
  salaries()
  paying()
})

/**
 * Reaches into May on purpose of the draft: without the drafts filter, the May run must stay out
 * of the reports.
 */
const YEAR = { from: '2026-01-01', to: '2026-05-31' }
const MONTHS = ['2026-01', '2026-02', '2026-03', '2026-04']

/**
 * Id, code and name are the same word, so a test can find an employee by whichever of them a
 * report shows.
 */
const hire = (id: string, more: Partial<Employee>) =>
  storeEmployee(company, { ...newEmployee(company), id, code: id, name: id, joinDate: '2024-01-01', ...more })

const typed = (month: string, empId: string, key: string, value: number) =>
  typeFigures(company, [{ month, empId, key, value }])

/** Four final months and a draft: part months, debts from before, loans, people who left, and what was typed. */
function begin(country: string, currency: string) {
  // A time without a zone is read as local, so today is 10 June wherever the tests run. Just Date
  // is faked; timers work as usual.
  vi.useFakeTimers({ now: new Date('2026-06-10T12:00'), toFake: ['Date'] })
  signInAs('')
  company = newCompany({})
  openStore(storeWith(company))
  choose(company, { country, currency })
  // One component is earned and one deducted, so both the allowances and the deductions report get
  // a column of their own.
  const heads = [
    { k: 'food', n: 'Food', type: 'earn' as const },
    { k: 'gas', n: 'Gas', type: 'ded' as const },
  ]
  const rest = { method: 'manual' as const, val: '', depts: [], from: '', to: '', taxable: true, off: false }
  choose(company, { payroll: { ...company.settings.payroll, heads: heads.map(head => ({ ...head, ...rest })) } })
  const office = { dept: 'Office', site: 'North' }
  const paid = { basic: 9000, housing: 2500, transport: 500, nat: country, ssJoin: '2020-01-01' }
  hire('ali', { ...office, ...paid })
  // Starts with a balance of -1500 from before and an installment of 400, so there is something to
  // recover without an advance in these months.
  hire('old', { ...paid, dept: 'Works', basic: 4000, openBal: -1500, installment: 400 })
  // Joins in the middle of February, which makes that a part month.
  hire('new', { ...paid, dept: 'Works', joinDate: '2026-02-16' })
  // Leaves on 11 March, another part month, and has a basic that doesn't divide evenly.
  hire('out', { ...office, ...paid, basic: 3333.33, status: 'left', leaveDate: '2026-03-11' })
  // Paid by the day, with paid overtime: the three days written below at 1.5 hours come to 4.5
  // hours a month.
  hire('day', { dept: 'Works', payType: 'daily', dailyRate: 120, otMode: 'paid' })
  for (const month of MONTHS)
    writeDays(company, [
      ...['03', '04', '05'].map(day => ({ empId: 'day', date: `${month}-${day}`, day: { s: 'P', h: 8, ot: 1.5 } })),
      { empId: 'ali', date: `${month}-09`, day: { s: month === '2026-03' ? 'A' : 'P', h: 8, ot: 0 } },
    ])
  // An advance, a repayment and a loan with its own installment, all entered before the runs are
  // made.
  storeEntry(company, 'ali', 'advance', { date: '2026-01-10', amount: 700, accountId: 'acCash', note: '' })
  storeEntry(company, 'old', 'repay', { date: '2026-03-20', amount: 100, accountId: 'acCash', note: '' })
  storeEntry(company, 'new', 'loan', {
    date: '2026-03-05',
    amount: 2000,
    accountId: 'acCash',
    note: '',
    installment: 250,
  })
  // May gets a run, too, but the loop below doesn't approve it, so it stays a draft.
  for (const month of [...MONTHS, '2026-05']) ensureRun(company, month)
  // Figures are typed while the runs are still drafts. The cents in them let rounding differences
  // show up in the sums.
  typed('2026-02', 'ali', 'fine', 55.5)
  typed('2026-02', 'ali', 'h:food', 210.1)
  typed('2026-03', 'old', 'h:gas', 33.33)
  typed('2026-03', 'ali', 'bonus', 400)
  typed('2026-04', 'ali', 'advPay', 300)
  for (const month of MONTHS) {
    // In the last month, bonuses are only shown, and fines come on top.
    if (month === '2026-04') {
      // By now the three earlier runs are approved, so the new signs are meant for April. The
      // draft is renewed before the bonus is typed; these 999 must not reach the pay, which is why
      // the bonus total expected further down is 400.
      choose(company, { payroll: { ...company.settings.payroll, msSign: { bonus: '0', ot: '0' } } })
      renewDrafts(company)
      typed(month, 'ali', 'bonus', 999)
    }
    approveAttendance(company, month)
    approveRun(company, month)
    // Read after the approval, so that what is paid is the final net of each row.
    const nets = runOf(company, month)?.rows.map(({ empId, net }) => [empId, num(net)] as const)
    if (month !== '2026-04') payRun(company, month, new Map(nets), { date: monthEnd(month), accountId: 'acBank' })
  }
  // April is paid in part, to one employee and in the following month. That leaves amounts still
  // to pay for the reports to show.
  payRun(company, '2026-04', new Map([['ali', 1000]]), { date: '2026-05-02', accountId: 'acBank' })
}

/**
 * What a test passes goes over the default range, so it can move one end and keep the other.
 */
const made = (key: string, filter: Partial<ReportFilter> = {}) => buildReport(company, key, { ...YEAR, ...filter })
const column = ({ cols }: Report, label: string) => cols.findIndex(column => column.label === label)
/**
 * A label that isn't there gives index -1, then undefined, then NaN. NaN is close to nothing, so a
 * renamed column fails the test.
 */
const total = (report: Report, label: string) => Number(report.foot?.[column(report, label)])
/**
 * Compares with the first figure to six decimals, which forgives floating-point noise but not a
 * missing cent.
 */
const isClose = (what: string, ...figures: number[]) => {
  for (const figure of figures) expect(figure, what).toBeCloseTo(figures[0] as number, 6)
}
/**
 * Leaves out drafts, as the reports do by default, so both sides speak of the same rows.
 */
const finalRows = () =>
  company.payruns.flatMap(run => (run.status === 'draft' ? [] : run.rows.map(row => ({ run, row }))))
const sum = (of: (row: PayRunRow) => unknown) => finalRows().reduce((total, { row }) => total + num(of(row)), 0)

test.each([
  ['AE', 'AED'],
  ['SA', 'SAR'],
  ['IN', 'INR'],
])('in %s, reports on pay say what payslips and books say', (country, currency) => {
  begin(country, currency)
  const slips = finalRows().map(({ run, row }) => payslip(company, run, row))
  // Deductions are turned negative, so that earnings and deductions can be summed in one list.
  const lines = slips.flatMap(({ earnings, deductions }) => [
    ...earnings,
    ...deductions.map(({ label, amount }) => ({ label, amount: -amount })),
  ])
  // Deductions come out negative here, hence the minus signs where fines, absence and advances are
  // compared.
  const onSlips = (label: RegExp) => lines.reduce((sum, line) => (label.test(line.label) ? sum + line.amount : sum), 0)
  const taken = slips.flatMap(({ deductions }) => deductions).reduce((sum, { amount }) => sum + amount, 0)
  const moved = balances(company)
  const ledger = (id: string) => moved.get(id) ?? 0
  const [months, people, cuts, extras] = ['p_sum', 'p_emp', 'p_ded', 'p_allow'].map(key => made(key)) as Report[]
  if (!months || !people || !cuts || !extras) return

  const net = slips.reduce((sum, { net }) => sum + net, 0)
  // The first two name their column; for the other reports it is looked up in the loop.
  for (const [report, label] of [
    [months, 'Net pay'],
    [people, 'Net'],
    ...['p_net', 'p_slip', 'p_bank', 'p_paystat', 'p_recon', 'p_dept', 'p_site'].map(key => [made(key)] as const),
  ] as [Report, string?][]) {
    // Takes the first label that begins with Net or is exactly Total. “Total deductions” in the
    // payslip register doesn't match, so its Net column is found.
    const of = label ?? report.cols.find(({ label }) => /^Net|^Total$/.test(label))?.label ?? ''
    isClose(`net of ${report.title}`, net, total(report, of))
  }
  const parts = (report: Report, plus: string[], minus: string[]) =>
    plus.reduce((sum, label) => sum + total(report, label), 0) -
    minus.reduce((sum, label) => sum + total(report, label), 0)
  // An advance paid with the salary is inside the net but in none of the columns added up below,
  // so it is taken out first. The 300 typed for April is such a case.
  const advPay = sum(row => row.advPay)
  isClose(
    'what salaries are made of',
    net - advPay,
    parts(
      months,
      ['Gross', 'Overtime', 'Bonus & allowances'],
      ['Absence ded.', 'Fines & deductions', 'Advance recovery', 'Statutory'],
    ),
    parts(
      people,
      ['Gross', 'Overtime', 'Bonus & allow.'],
      ['Absence ded.', 'Fines & ded.', 'Advance rec.', 'Statutory'],
    ),
  )
  isClose('overtime', onSlips(/^Overtime/), total(months, 'Overtime'), total(made('p_ot'), 'OT pay'))
  isClose('bonus', onSlips(/^Bonus/), total(extras, 'Bonus'), 400)
  // The pattern catches an earning and a deduction, so the slips give their difference: 210.1 less
  // 33.33 is 176.77.
  isClose('components', onSlips(/^(Food|Gas)/), total(extras, 'Food') - total(cuts, 'Gas'), 210.1 - 33.33)
  isClose('fines', -onSlips(/^Fines/), total(cuts, 'Fines'))
  isClose('absence', -onSlips(/^Absent/), total(cuts, 'Absence'), total(made('p_unpaid'), 'Deducted'))
  isClose('advances', -onSlips(/^Advance/), total(cuts, 'Advance recovery'), total(months, 'Advance recovery'))
  isClose('deductions', taken, total(made('p_slip'), 'Total deductions'))
  isClose(
    'what the law takes',
    sum(row => row.statEmp),
    total(cuts, 'Statutory / tax'),
    total(months, 'Statutory'),
  )

  // The books.
  isClose('cost', ledger(SALARIES) + ledger('STAT_EXP'), total(made('p_dept'), 'Cost to company'))
  const recon = made('p_recon')
  // Checks the reconciliation from both ends: what the runs say was earned and what the ledger
  // holds.
  isClose('salaries', ledger(SALARIES), total(recon, 'Earned (pay run)'), total(recon, 'Salaries & wages (ledger)'))
  isClose('fines', -ledger('PAY_FINES'), total(recon, 'Fines & ded. (ledger)'), total(months, 'Fines & deductions'))
  // One row for each approved month, and each has to agree by itself; matching totals alone
  // wouldn't show that.
  expect(recon.rows.map(({ cells }) => cells.at(-1))).toEqual(MONTHS.map(() => '✓ agrees'))
  const journal = made('p_jnl')
  isClose('journal', total(journal, 'Debit'), total(journal, 'Credit'))
  // The fifth cell of a journal row holds the account's name; the side is found by its label.
  const booked = (name: string, side: string) =>
    journal.rows.reduce((sum, { cells }) => sum + (cells[4] === name ? num(cells[column(journal, side)]) : 0), 0)
  isClose('salaries in the journal', ledger(SALARIES), booked('Salaries & wages', 'Debit'))

  // Money: who was paid everything owes his advances and nothing else.
  const states = made('p_paystat')
  const paid = company.empTx.reduce((sum, { type, amount }) => (type === 'salary' ? sum + amount : sum), 0)
  isClose('paid', paid, total(states, 'Paid'), total(recon, 'Paid'))
  isClose('to pay', net - paid, total(states, 'Still to pay'), total(recon, 'Not paid yet'))
  // An employee's balance is the salary he is still owed less the advances he owes. With 5000 open
  // and a balance of 4300, the difference of 700 must be what the advances report shows last.
  for (const { cells } of made('p_adv').rows) {
    const id = String(cells[0])
    const open = states.rows.reduce((sum, { cells }) => (cells[2] === id ? sum + Number(cells[7]) : sum), 0)
    isClose(`advances of ${id}`, open - empBalance(company, id), Number(cells.at(-1)))
  }
})

test('reports on pay are limited to some employees, and tell drafts and hand-made changes apart', () => {
  begin('AE', 'AED')
  // Takes the first cell that is an employee's id. The set drops repeats, since a person has a row
  // for each month.
  const names = (key: string, filter: Partial<ReportFilter> = {}) =>
    new Set(
      made(key, filter).rows.map(({ cells }) => cells.find(cell => company.employees.some(({ id }) => id === cell))),
    )
  expect([...names('p_emp', { status: 'left' })]).toEqual(['out'])
  // Both limits apply together and case doesn't matter: “new” is in Works, too, but has no d in
  // his name.
  expect([...names('p_gross', { dept: 'Works', who: 'D' })]).toEqual(['old', 'day'])
  // The space before the d is gone in the note, and the report's own note follows the filter's.
  expect(html`${made('p_emp', { dept: 'Works', who: ' d', drafts: true }).note}`.text).toBe(
    'Filter: department Works · “d”. Includes draft pay runs. Use the employee filter for one person.',
  )
  expect(made('p_sum').rows).toHaveLength(4)
  expect(made('p_sum', { drafts: true }).rows.at(-1)?.cells.slice(0, 2)).toEqual(['May 2026', 'Draft'])
  // Others in the same runs aren't his.
  const journal = made('p_jnl', { who: 'ali' })
  expect(journal.rows.every(({ cells }) => String(cells[3]).includes('ali'))).toBe(true)
  // Cutting the journal down to one person must keep whole entries, or debit and credit would no
  // longer match.
  isClose('his own journal', total(journal, 'Debit'), total(journal, 'Credit'))

  const states = made('p_paystat', { from: '2026-04-01', who: 'ali' })
  const { net = 0 } = runOf(company, '2026-04')?.rows.find(({ empId }) => empId === 'ali') ?? {}
  // From the sixth cell on: net, paid, still to pay and state. The 1000 paid in May counts for
  // April, the month it was paid for.
  expect(states.rows.map(({ cells }) => cells.slice(5))).toEqual([[net, 1000, net - 1000, 'Part paid']])

  // Both figures arrive by import. The fine is then typed over, from 5 to 6, and so must lose its
  // file, while the untouched bonus of 77 keeps it.
  const figures = [
    { empId: 'ali', month: '2026-05', key: 'bonus', value: 77 },
    { empId: 'ali', month: '2026-05', key: 'fine', value: 5 },
  ]
  const row = { id: '2', row: 2, given: {}, errs: [], warns: [], act: 'change' as const, changes: { figures } }
  applyImport(company, 'var', { name: 'may.xlsx', tpl: '' }, [row])
  typed('2026-05', 'ali', 'fine', 6)
  typed('2026-05', 'ali', 'h:gas', 3)
  const changes = made('p_adj', { from: '2026-05-01', drafts: true, who: 'ali' })
  // The first four cells are month, state, code and name; what is compared is the changed item,
  // its value and its origin.
  expect(changes.rows.map(({ cells }) => cells.slice(4).join(' '))).toEqual([
    'Bonus 77 imported: may.xlsx',
    'Fine 6 typed on the salary sheet',
    'Gas 3 typed on the salary sheet',
  ])
})

test('a reconciliation tests each difference, not their sum', () => {
  begin('AE', 'AED')
  // The books of February have 10 less of salaries, and 10 less of fines.
  const less = { [SALARIES]: 10, PAY_FINES: 10 } as Record<string, number>
  // This list is shared with the journal itself, so the rewrite works on whatever is built until
  // it is taken off again.
  journalRewrites.push((_, entry) => {
    const isFirst = entry.src?.id === 'PR-2026-02' && entry.narr.includes('ali')
    // Entries that aren't meant get -1, which finds no line, and they pass unchanged. In the
    // others, the first line on one of the two accounts is changed.
    const at = isFirst ? entry.lines.findIndex(({ a }) => less[a]) : -1
    const line = entry.lines[at]
    if (!line) return entry
    // A side that is 0 or empty stays so: a debit of 300 becomes 290 and its credit isn't touched.
    // The missing 10 goes to another account on the same side, so the entry still balances.
    const [dr, cr] = [line.dr && line.dr - 10, line.cr && line.cr - 10]
    return {
      ...entry,
      lines: [...entry.lines.with(at, { ...line, dr, cr }), { a: 'SUSP', dr: line.dr && 10, cr: line.cr && 10 }],
    }
  })
  const told = made('p_recon').rows.map(({ cells }) => cells.at(-1))
  // Taken off before the expectation, so a failed comparison doesn't leave the rewrite behind for
  // other tests.
  journalRewrites.pop()
  // Salaries are 10 short in debit and fines 10 short in credit. Added up they would cancel, so
  // both have to be named.
  expect(told).toEqual(['✓ agrees', '✗ difference 10.00 and 10.00', '✓ agrees', '✓ agrees'])
})
