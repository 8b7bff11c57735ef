import { Refusal } from '../../core/access/access'
import { audit } from '../../core/audit'
import type { Company } from '../../core/company'
import { addRecords } from '../../core/kinds/newrecords'
import { byId, put, remove, whole } from '../../core/records/records'
import type { StaffTransaction } from '../../core/staff'
import { today } from '../../core/values/dates'
import { type Figure, gid, num } from '../../core/values/values'
import { changeMoney } from '../../finance/payments/payments'
import { employeeOf } from '../employees'
import { monthPaid, renewRows } from './runs'

/** Entries that move money. The others only change what one owes the other. */
export const MONEY_TYPES: readonly StaffTransaction['type'][] = ['advance', 'loan', 'salary', 'repay']

export interface StaffEntry {
  date: string
  amount: Figure
  accountId: string
  note: string
  /** Of an advance, what is taken back each month. */
  installment?: Figure
}

/** Stores an advance, a bonus or anything else between the company and an employee. */
export function storeEntry(company: Company, empId: string, type: StaffTransaction['type'], entry: StaffEntry) {
  const employee = employeeOf(company, empId)
  const amount = num(entry.amount)
  if (!(amount > 0)) throw new Refusal('Enter an amount')
  const date = entry.date || today()
  const accountId = MONEY_TYPES.includes(type) ? entry.accountId : ''
  const made = { id: `et${gid()}`, empId, date, type, amount, accountId, note: entry.note.trim() }
  const month = type === 'salary' && monthPaid(company, empId, amount)
  return whole(company, () => {
    if (entry.installment !== undefined) put(company, 'employees', { ...employee, installment: num(entry.installment) })
    audit(company, `Employee ${type}`, amount)
    const held = addRecords(company, { empTx: [month ? { ...made, payrunId: month.id } : made] })
    renewRows(company, date, new Set([empId]))
    return held
  })
}

/** Corrects an entry. Drafts follow from the earlier one of its days. */
export function changeEntry(company: Company, id: string, changes: Partial<StaffTransaction>) {
  const entry = byId(company.empTx, id)
  if (!entry) return
  whole(company, () => {
    changeMoney(company, 'empTx', id, changes)
    const { date = entry.date } = changes
    renewRows(company, date && date < entry.date ? date : entry.date, new Set([entry.empId]))
  })
}

export function deleteEntry(company: Company, id: string) {
  const entry = byId(company.empTx, id)
  if (!entry) return
  whole(company, () => {
    remove(company, 'empTx', id)
    renewRows(company, entry.date, new Set([entry.empId]))
    audit(company, 'Employee entry deleted', `${entry.type} ${entry.amount}`)
  })
}
