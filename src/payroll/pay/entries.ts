import { Refusal } from '../../core/access/access'
import { audit } from '../../core/audit'
import type { Company } from '../../core/company'
import { addRecords } from '../../core/kinds/newrecords'
import { inCoins } from '../../core/money/money'
import { allBy, byId, put, remove, whole } from '../../core/records/records'
import type { StaffTransaction } from '../../core/staff'
import { bookedOn } from '../../core/trade/claims'
import { today } from '../../core/values/dates'
import { type Figure, gid, num } from '../../core/values/values'
import { changeMoney } from '../../finance/payments/payments'
import { employeeOf } from '../employees'
import { empBalance } from './calc'
import { finalRow, finalRuns, paidAhead } from './final'
import { leftToPay, renewRows } from './runs'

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

/** What somebody earned besides his salaries, and wasn't paid: for claims, bonuses and what was open at the start. */
function earnedBesides(company: Company, empId: string): number {
  const claims = allBy(company.claims, 'empId', empId).filter(bookedOn)
  const entries = allBy(company.empTx, 'empId', empId).map(({ type, amount, dues }) => {
    if (type === 'salary') return -num(dues)
    return type === 'bonus' ? num(amount) : type === 'deduction' ? -num(amount) : 0
  })
  const amounts = [...claims.map(({ total }) => total), ...entries]
  return amounts.reduce((sum, amount) => sum + amount, Math.max(0, num(employeeOf(company, empId).openBal)))
}

/** How much of a payment is for what somebody is owed besides his salaries: that is settled first. */
function duesIn(company: Company, empId: string, amount: number): number {
  const open = finalRuns(company, empId).reduce((sum, run) => {
    const row = finalRow(company, empId, run.month)
    return sum + (row ? leftToPay(company, run, row) : 0)
  }, 0)
  const owed = inCoins(company, empBalance(company, empId) - open)
  // A loan hides it, though he pays that back month by month.
  const dues = owed < 0 ? earnedBesides(company, empId) : owed
  return Math.max(0, inCoins(company, Math.min(amount, dues)))
}

/** How much of what somebody pays back isn't a salary that he got ahead. That comes last. */
function debtsIn(company: Company, empId: string, amount: number): number {
  const ahead = paidAhead(company, empId, '9999-12')
  const debts = Math.max(0, -empBalance(company, empId) - ahead)
  return inCoins(company, amount - Math.min(ahead, Math.max(0, amount - debts)))
}

/** Stores an advance, a bonus or anything else between the company and an employee. */
export function storeEntry(company: Company, empId: string, type: StaffTransaction['type'], entry: StaffEntry) {
  const employee = employeeOf(company, empId)
  const amount = num(entry.amount)
  if (!(amount > 0)) throw new Refusal('Enter an amount', { field: 'amount' })
  const date = entry.date || today()
  const accountId = MONEY_TYPES.includes(type) ? entry.accountId : ''
  const made: StaffTransaction = {
    ...{ id: `et${gid()}`, empId, date, type, amount, accountId, note: entry.note.trim() },
    ...(type === 'salary' && { dues: duesIn(company, empId, amount) }),
    ...(type === 'repay' && { dues: debtsIn(company, empId, amount) }),
    // What is recovered month by month isn't taken back whole in the first.
    ...(type === 'loan' && num(entry.installment) > 0 && { noAuto: true }),
  }
  return whole(company, () => {
    if (entry.installment !== undefined) put(company, 'employees', { ...employee, installment: num(entry.installment) })
    audit(company, `Employee ${type}`, amount)
    const held = addRecords(company, { empTx: [made] })
    renewRows(company, '', new Set([empId]))
    return held
  })
}

/** Corrects an entry. All drafts follow: what was paid for one month may have been paid ahead for another. */
export function changeEntry(company: Company, id: string, changes: Partial<StaffTransaction>) {
  const entry = byId(company.empTx, id)
  if (!entry) return
  whole(company, () => {
    changeMoney(company, 'empTx', id, changes)
    renewRows(company, '', new Set([entry.empId]))
  })
}

export function deleteEntry(company: Company, id: string) {
  const entry = byId(company.empTx, id)
  if (!entry) return
  whole(company, () => {
    remove(company, 'empTx', id)
    renewRows(company, '', new Set([entry.empId]))
    audit(company, 'Employee entry deleted', `${entry.type} ${entry.amount}`)
  })
}
