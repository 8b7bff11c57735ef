import { lockedTo } from '../core/access/lock'
import type { Company } from '../core/company'
import { inCoins, moneyRound } from '../core/money/money'
import { derivedFrom } from '../core/records/derived'
import { allBy, byId } from '../core/records/records'
import { recordsThat } from '../core/records/those'
import type { Employee, PayRun, PayRunRow, StaffTransaction } from '../core/staff'
import { bookedOn, type ClaimLine } from '../core/trade/claims'
import { expTotals } from '../core/trade/expenses'
import { addDays, monthEnd } from '../core/values/dates'
import { groupBy, num } from '../core/values/values'
import { credit, debit, type JournalEntry, type JournalLine, type JournalSource, withAmounts } from './entries'
import { GRATUITY, ledgerInfo, moneyLedger, SALARIES } from './ledgers'

declare module '../core/staff' {
  interface Employee {
    /** Since when he is owed what was set aside for the end of his service: each day is for what came before it. */
    gratDays?: readonly string[]
  }
}

const nameOf = (company: Company, empId: string) => ledgerInfo(company, `E:${empId}`).name

/** A month's salaries don't change once they are approved: neither do their entries, while others are worked on. */
const entriesOf = derivedFrom(
  ({ employees }, _run: PayRun) => [employees],
  (company, { id, month, rows }: PayRun) => rows.flatMap(row => rowEntries(company, id, month, row)),
)

function rowEntries(company: Company, id: string, month: string, row: PayRunRow): JournalEntry[] {
  const { empId, earned, fine, ded, hDed, statEmp, statTax, statEr, cc = byId(company.employees, empId)?.cc } = row
  const ledger = `E:${empId}`
  const name = nameOf(company, empId)
  const taken = num(fine) + num(ded) + num(hDed)
  const tax = num(statTax)
  const [insured, employer] = [moneyRound(num(statEmp) - tax), num(statEr)]
  const entry = (narr: string, ...lines: JournalLine[]): JournalEntry => ({
    date: month && monthEnd(month),
    ref: id,
    type: 'Payroll',
    narr,
    lines: withAmounts(lines),
    src: { k: 'payrun', id, part: empId },
    cc,
  })
  return [
    entry(`${name} · salary ${month}`, debit(SALARIES, num(earned)), credit(ledger, num(earned))),
    entry(`Fines & deductions · ${name}`, debit(ledger, taken), credit('PAY_FINES', taken)),
    entry(
      `Statutory contributions & tax · ${name} ${month}`,
      ...[debit(ledger, insured), credit('STAT_PAY', insured), debit(ledger, tax), credit('TAX_WH', tax)],
      ...[debit('STAT_EXP', employer), credit('STAT_PAY', employer)],
    ),
  ].filter(({ lines }) => lines.length)
}

export const payRuns: JournalSource = (company, post) => {
  for (const run of company.payruns)
    if (run.status !== 'draft') for (const entry of entriesOf(company, run)) post(entry)
}

/** What each kind is called, and the ledgers of debit and credit: the employee's, the account's, or another. */
const KINDS: Record<StaffTransaction['type'], [name: string, debit: string, credit: string]> = {
  advance: ['Advance', 'employee', 'account'],
  loan: ['Loan', 'employee', 'account'],
  salary: ['Salary paid', 'employee', 'account'],
  repay: ['Repayment', 'account', 'employee'],
  bonus: ['Bonus', SALARIES, 'employee'],
  deduction: ['Deduction', 'employee', 'PAY_FINES'],
  gratuity: ['Gratuity', GRATUITY, 'GRAT_DUE'],
}

/** The last day of somebody who left, empty where nobody knows it; nothing while he works here. */
export const lastDay = ({ status, leaveDate, statusDate }: Employee) =>
  leaveDate || (status === 'left' || status === 'cancel' ? (statusDate ?? '') : undefined)

/** The day on which an employee is owed what was set aside on a day; nothing while he works here. */
export function gratDayOf(employee: Employee, date: string): string | undefined {
  const left = lastDay(employee)
  const { gratDays = [left ?? ''] } = employee
  return gratDays.find(day => day >= date) ?? (left === undefined ? undefined : date)
}

/**
 * An employee who leaves, or comes back. He is owed what was set aside from his last day on, but in no month that is
 * closed: there, all stays as it was.
 */
export function withGratDays(company: Company, employee: Employee, before: Employee): Employee {
  const left = lastDay(employee)
  const aside = allBy(company.empTx, 'empId', employee.id).filter(({ type }) => type === 'gratuity')
  if (!aside.length || left === lastDay(before)) return employee
  const closed = lockedTo(company)
  const days = aside.flatMap(({ date }) => gratDayOf(before, date) ?? []).filter(day => day <= closed)
  if (left !== undefined) days.push(left > closed ? left : closed && addDays(closed, 1))
  return { ...employee, gratDays: [...new Set(days)].sort() }
}

/** What was set aside for the end of his service is owed to an employee when he leaves, and not before. */
function owedGratuity(company: Company, entry: JournalEntry, { empId, amount }: StaffTransaction): JournalEntry[] {
  const employee = byId(company.employees, empId)
  const date = employee && gratDayOf(employee, entry.date)
  if (date === undefined) return []
  return [{ ...entry, date, lines: withAmounts([debit('GRAT_DUE', num(amount)), credit(`E:${empId}`, num(amount))]) }]
}

export const staffTransactions: JournalSource = (company, post) => {
  for (const transaction of company.empTx) {
    const { id, empId, date, type, amount, accountId, note } = transaction
    if (!Object.hasOwn(KINDS, type)) continue
    const [name, to, from] = KINDS[type]
    const ledgers: Record<string, string> = { employee: `E:${empId}`, account: moneyLedger(company, accountId) }
    const entry: JournalEntry = {
      date,
      ref: 'EMP',
      type: name,
      narr: ledgerInfo(company, `E:${empId}`).name + (note ? ` · ${note}` : ''),
      lines: [debit(ledgers[to] ?? to, num(amount)), credit(ledgers[from] ?? from, num(amount))],
      src: { k: 'emp', id },
    }
    post(entry)
    if (type === 'gratuity') for (const owed of owedGratuity(company, entry, transaction)) post(owed)
  }
}

const charged = recordsThat('expenses', ({ chargedTo }) => chargedTo)

/** Expenses that employees pay back: they owe them from the day on. */
export const chargedExpenses: JournalSource = (company, post) => {
  for (const expense of charged(company)) {
    const { id, number, date, chargedTo = '', lines } = expense
    const { total } = expTotals(company, expense)
    post({
      ...{ date, ref: number, type: 'Deduction' },
      narr: [nameOf(company, chargedTo), lines[0]?.desc].filter(Boolean).join(' · '),
      lines: [debit(`E:${chargedTo}`, total), credit('PAY_FINES', total)],
      src: { k: 'exp', id },
    })
  }
}

/** What employees paid for the company: it owes them that from the day on which somebody agreed. */
export const expenseClaims: JournalSource = (company, post) => {
  for (const claim of company.claims) {
    const { id, no, empId, purpose, lines, total } = claim
    const date = bookedOn(claim)
    if (!date) continue
    const sum = (lines: readonly ClaimLine[], of: (line: ClaimLine) => number) =>
      inCoins(
        company,
        lines.reduce((total, line) => total + of(line), 0),
      )
    const net = ({ amount, vat }: ClaimLine) => amount - vat
    post({
      date,
      ref: no,
      type: 'Expense claim',
      narr: [`Expense claim ${no}`, nameOf(company, empId), purpose].filter(Boolean).join(' · '),
      lines: [
        ...[...groupBy(lines, ({ cat }) => cat)].map(([category, lines]) => debit(`X:${category}`, sum(lines, net))),
        debit(
          'VAT_IN',
          sum(lines, ({ vat }) => vat),
        ),
        credit(`E:${empId}`, total),
      ],
      src: { k: 'claim', id },
    })
  }
}
