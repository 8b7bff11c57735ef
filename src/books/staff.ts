import { byId } from '../core/records/records'
import type { StaffTransaction } from '../core/staff'
import { monthEnd } from '../core/values/dates'
import { num } from '../core/values/values'
import { credit, debit, type JournalSource } from './entries'
import { GRATUITY, ledgerInfo, moneyLedger, SALARIES } from './ledgers'

export const payRuns: JournalSource = (company, post) => {
  for (const { id, month, status, rows } of company.payruns) {
    if (status === 'draft') continue
    const date = month && monthEnd(month)
    for (const { empId, earned, fine, ded, hDed } of rows) {
      const ledger = `E:${empId}`
      const { name } = ledgerInfo(company, ledger)
      const head = { date, ref: id, type: 'Payroll', src: { k: 'payrun', id }, cc: byId(company.employees, empId)?.cc }
      const taken = num(fine) + num(ded) + num(hDed)
      post({
        ...head,
        narr: `${name} · salary ${month}`,
        lines: [debit(SALARIES, num(earned)), credit(ledger, num(earned))],
      })
      post({
        ...head,
        narr: `Fines & deductions · ${name}`,
        lines: [debit(ledger, taken), credit('PAY_FINES', taken)],
      })
    }
  }
}

/** What each kind is called, and the ledgers of debit and credit: the employee's, the account's, or another. */
const KINDS: Record<StaffTransaction['type'], [name: string, debit: string, credit: string]> = {
  advance: ['Advance', 'employee', 'account'],
  loan: ['Loan', 'employee', 'account'],
  salary: ['Salary paid', 'employee', 'account'],
  repay: ['Repayment', 'account', 'employee'],
  bonus: ['Bonus', SALARIES, 'employee'],
  deduction: ['Deduction', 'employee', 'PAY_FINES'],
  gratuity: ['Gratuity', GRATUITY, 'employee'],
}

export const staffTransactions: JournalSource = (company, post) => {
  for (const { id, empId, date, type, amount, accountId, note } of company.empTx) {
    if (!Object.hasOwn(KINDS, type)) continue
    const [name, to, from] = KINDS[type]
    const ledgers: Record<string, string> = { employee: `E:${empId}`, account: moneyLedger(company, accountId) }
    post({
      date,
      ref: 'EMP',
      type: name,
      narr: ledgerInfo(company, `E:${empId}`).name + (note ? ` · ${note}` : ''),
      lines: [debit(ledgers[to] ?? to, num(amount)), credit(ledgers[from] ?? from, num(amount))],
      src: { k: 'emp', id },
    })
  }
}
