import { gratDayOf } from '../../books/staff'
import { type BookRow, ledgerRows } from '../../books/statements'
import type { Company } from '../../core/company'
import { money } from '../../core/money/money'
import { allBy, byId } from '../../core/records/records'

/** An employee's ledger. What was set aside for the end of his service stands in it, too, though he isn't owed it yet. */
export function staffLedger(company: Company, empId: string, from: string, to: string): BookRow[] {
  const employee = byId(company.employees, empId)
  const rows = ledgerRows(company, `E:${empId}`, from, to)
  for (const { id, type, date, amount, note } of allBy(company.empTx, 'empId', empId)) {
    if (type !== 'gratuity' || date < from || date > to || (employee && gratDayOf(employee, date) !== undefined))
      continue
    const particulars = [`${money(company, amount)} set aside – owed when the employee leaves`, note].filter(Boolean)
    const at = rows.findLastIndex(row => row.date <= date)
    const { balance = 0 } = rows[at] ?? {}
    const row = { date, ref: 'EMP', type: 'Gratuity', particulars: particulars.join(' · ') }
    rows.splice(at + 1, 0, { ...row, narr: '', others: [], dr: 0, cr: 0, balance, src: { k: 'emp', id } })
  }
  return rows
}
