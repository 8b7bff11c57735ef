/*
 * Turns a stored salary row into the lines, words and totals of a payslip. Nothing is paid or
 * worked out anew here: amounts come from the row, while labels and signs come from the columns of
 * its run and the salary agreed for that month. wages gives the lines for the work itself,
 * payLines adds all other earnings and deductions, and payslip puts the rest around them. Earnings
 * less deductions plus advPay must come to the stored net, so an amount may be split or change
 * sides but not get lost.
 */
import type { Company } from '../../core/company'
import { halfCoin, plain, qfmt } from '../../core/money/money'
import { words } from '../../core/money/words'
import { byId } from '../../core/records/records'
import type { Employee, PayRun, PayRunRow } from '../../core/staff'
import { num } from '../../core/values/values'
import { empOtPaid } from './calc'
import { fixedPay } from './components'
import { headsOf, msSgn, type Sign } from './formula'
import { salaryAt } from './salaries'

export interface PayLine {
  label: string
  amount: number
}

/** What a payslip says: everything that was added and taken off, and what is left. */
export interface Payslip {
  /**
   * Missing when the row's employee isn't found. His pay then stands in a single line.
   */
  employee?: Employee
  month: string
  earnings: readonly PayLine[]
  deductions: readonly PayLine[]
  /** An advance that comes with the salary. */
  advPay: number
  net: number
  words: string
  attendance: string
}

/** Pay for the month as it was agreed: its parts where all of it was earned. */
function wages(company: Company, employee: Employee | undefined, month: string, row: PayRunRow): PayLine[] {
  const gross = num(row.gross)
  if (!employee) return [{ label: 'Salary', amount: gross }]
  // Takes the pay that was agreed for that month, so a later raise doesn't change the lines of an
  // older payslip.
  const { payType, basic, housing, transport, otherAllow, hourlyRate, ...paid } = salaryAt(employee, month)
  if (payType === 'hourly') {
    const { hours = 0, ot = 0 } = row.att ?? {}
    // Overtime that is paid by itself has its own line, so its hours are left out here. With 160
    // hours and 5 of overtime, this says 160 if overtime is paid and 165 if not. What the row
    // stored goes before the employee's setting.
    const all = hours + ((row.otPaid ?? empOtPaid(company, { ...paid, payType })) ? 0 : ot)
    return [{ label: `Wages (${qfmt(company, all)} h × ${plain(company, hourlyRate)})`, amount: gross }]
  }
  if (payType === 'daily') return [{ label: 'Wages', amount: gross }]
  // The parts are listed only if they add up to the gross within half a coin. Parts of 4,333.33
  // against a gross of 4,000 give one line, or the payslip wouldn't add up.
  if (Math.abs(fixedPay({ basic, housing, transport, otherAllow }) - gross) > halfCoin(company))
    return [{ label: 'Salary', amount: gross }]
  return [
    { label: 'Basic', amount: num(basic) },
    { label: 'Housing', amount: num(housing) },
    { label: 'Transport', amount: num(transport) },
    { label: 'Other allowance', amount: num(otherAllow) },
  ]
}

/** All that was added to a salary and taken off it, in the words of the payslip. */
export function payLines(company: Company, run: PayRun, row: PayRunRow): Pick<Payslip, 'earnings' | 'deductions'> {
  const items: [key: string, label: string, amount: number][] = [
    ['ot', 'Overtime', num(row.otPay)],
    ['bonus', 'Bonus', num(row.bonus)],
    ['fine', 'Fines', num(row.fine)],
    ['ded', row.dedNote ? `Other: ${row.dedNote}` : 'Other', num(row.ded)],
    ...headsOf(company, run).map(({ k, n }): [string, string, number] => [`h:${k}`, n, num(row.heads?.[k])]),
  ]
  // Columns with the sign 0 match neither call below and so don't appear on the payslip.
  const signed = (sign: Sign) =>
    items.flatMap(([key, label, amount]) => (msSgn(company, key, run) === sign ? { label, amount } : []))
  const { stat = [] } = row
  const share = stat.flatMap(({ name, emp }) => (emp ? { label: name || 'Statutory deduction', amount: emp } : []))
  // Without any named share that isn't zero, the total of the row stands in one line.
  const law = share.length ? share : [{ label: 'Social security / salary tax', amount: num(row.statEmp) }]
  // Charged expenses are part of advRec, so they are taken out of the recovery line below. With
  // advRec 300 and 120 charged, the lines say 120 and 180.
  const charged = Object.values(row.charged ?? {}).reduce((sum, amount) => sum + amount, 0)
  // Only zeros are dropped; a negative amount stays, as the sum would be wrong without it.
  const shown = (lines: PayLine[]) => lines.filter(({ amount }) => amount !== 0)
  return {
    earnings: shown([
      ...wages(company, byId(company.employees, row.empId), run.month, row),
      ...signed('+'),
      // Tax that he gets back.
      ...law.flatMap(({ label, amount }) => (amount < 0 ? { label, amount: -amount } : [])),
    ]),
    deductions: shown([
      { label: 'Absent / unpaid days', amount: num(row.absentDed) },
      ...signed('-'),
      ...law.filter(({ amount }) => amount > 0),
      { label: 'Advance given this month', amount: num(row.advThis) },
      { label: 'Fines & costs paid back', amount: charged },
      { label: 'Advance recovery', amount: num(row.advRec) - charged },
    ]),
  }
}

export function payslip(company: Company, run: PayRun, row: PayRunRow): Payslip {
  const { P = 0, A = 0, H = 0, L = 0, S = 0, hours = 0, ot = 0 } = row.att ?? {}
  return {
    ...payLines(company, run, row),
    employee: byId(company.employees, row.empId),
    month: run.month,
    advPay: num(row.advPay),
    net: num(row.net),
    words: words(company, num(row.net)),
    attendance: [
      `Present ${P}`,
      `Absent ${A}`,
      `Half ${H}`,
      `Leave ${L + S}`,
      `Hours ${qfmt(company, hours)}`,
      `OT ${qfmt(company, ot)}`,
    ].join(' · '),
  }
}
