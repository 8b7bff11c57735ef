import { withGratDays } from '../books/staff'
import { demand, Refusal, refusal } from '../core/access/access'
import { despiteLimits } from '../core/access/lock'
import { audit } from '../core/audit'
import type { Company } from '../core/company'
import { inText, kindOf, type Name, stays, whyStays } from '../core/kinds/collections'
import { recordsOf, stored } from '../core/kinds/references'
import { allBy, byId, put, remove, whole } from '../core/records/records'
import { feature } from '../core/settings/features'
import type { Employee, Salary } from '../core/staff'
import { monthEnd, monthText, today } from '../core/values/dates'
import { gid, num } from '../core/values/values'
import { toChange } from './access'
import { finalRuns } from './pay/final'
import { SAL_KEYS, type SalaryChange, salaryAt, salChange, salMove } from './pay/salaries'
import { salaryDiff } from './pay/salarydiff'

feature('hr', { group: 'People', label: 'Employees & payroll' })

/** Whether somebody has left by a day, or lost his visa. */
export const empGone = ({ status, statusDate }: Employee, date: string) =>
  status === 'left' || (status === 'cancel' && (!statusDate || statusDate < date))

export const activeEmps = ({ employees }: Company): readonly Employee[] =>
  employees.filter(employee => !empGone(employee, today()))

/** Who is paid for a month. */
export function empsForMonth({ employees }: Company, month: string): readonly Employee[] {
  const [first, last] = [`${month}-01`, monthEnd(month)]
  return employees.filter(
    employee =>
      (!empGone(employee, first) || (employee.leaveDate && employee.leaveDate >= first)) &&
      !(employee.joinDate && employee.joinDate > last),
  )
}

/** An employee who may have been deleted meanwhile. */
export const employeeOf = (company: Company, id: string) => stored(company, 'employees', id)

/** Who may see what people earn. */
export const canPay = () => !refusal({ view: 'payroll' })

export const newEmployee = ({ employees }: Company): Employee => {
  let count = 11 + employees.length
  while (allBy(employees, 'code', `E-${count}`).length) count++
  return {
    id: `em${gid()}`,
    code: `E-${count}`,
    name: '',
    designation: '',
    dept: '',
    nationality: '',
    cc: '',
    payType: 'monthly',
    basic: 0,
    housing: 0,
    transport: 0,
    otherAllow: 0,
    installment: 0,
    status: 'active',
    contract: 'unlimited',
    joinDate: today(),
    molId: '',
    emiratesId: '',
    passportNo: '',
    eidExpiry: '',
    passportExpiry: '',
    visaExpiry: '',
    routing: '',
    iban: '',
  }
}

/** How somebody is paid of whom nobody said more than amounts. */
export const usualPayType = ({ payType, hourlyRate, dailyRate }: Salary) =>
  payType || (num(hourlyRate) ? 'hourly' : num(dailyRate) ? 'daily' : 'monthly')

/** Whether a field says what somebody earns: it has a history of its own. */
export const isOfSalary = (key: string) => (SAL_KEYS as readonly string[]).includes(key) || key.startsWith('h_')

/** Since when another salary counts, and why. */
export interface SalaryFrom {
  month: string
  note: string
}

/** Hear of employees who were stored or deleted, in the same step: drafts of pay runs follow. */
export const employeesChanged: ((company: Company, employees: readonly Employee[]) => void)[] = []

/** An employee to be stored, what changes of him, and since when another salary counts. */
export type EmployeeDraft = readonly [draft: Employee, changes?: Partial<Employee>, from?: SalaryFrom]

/** Stores an employee. Another salary counts from a month on, and goes into his history; so do his own amounts. */
export const storeEmployee = (company: Company, ...draft: EmployeeDraft) =>
  storeEmployees(company, [draft])[0] as Employee

/** Stores employees one after another, but in one step, so that drafts of pay runs follow only once. */
export function storeEmployees(company: Company, drafts: readonly EmployeeDraft[]): Employee[] {
  for (const draft of drafts) demandStorable(company, draft)
  return whole(company, () => {
    const employees = drafts.map(draft => {
      const employee = changed(company, ...draft)
      put(company, 'employees', employee)
      return employee
    })
    for (const hear of employeesChanged) hear(company, employees)
    return employees
  })
}

function demandStorable({ employees }: Company, [draft, changes = draft]: EmployeeDraft) {
  if (!draft.name.trim()) throw new Refusal('Name is required', { field: 'name' })
  if (!byId(employees, draft.id)) return demand({ edit: 'hr' })
  for (const key of Object.keys(changes)) demand(toChange(key))
}

/** An employee as he is to be stored. The audit log tells of it. */
function changed(
  company: Company,
  draft: Employee,
  changes: Partial<Employee> = draft,
  { month, note }: SalaryFrom = { month: '', note: '' },
): Employee {
  const name = draft.name.trim()
  const stored = byId(company.employees, draft.id)
  const given = stored ? changes : draft
  // What he earns has a history of its own.
  const pay = stored ? Object.entries(given).filter(([key]) => isOfSalary(key)) : []
  const others = Object.fromEntries(Object.entries(given).filter(([key]) => !stored || !isOfSalary(key)))
  let employee: Employee = { ...(stored ?? draft), ...others, name }
  employee.iban = employee.iban.replace(/\s/g, '').toUpperCase()
  if (stored && pay.length) {
    const change: SalaryChange = Object.fromEntries(pay.filter(([key]) => !key.startsWith('h_')))
    const hv = Object.fromEntries(pay.flatMap(([key, value]) => (key.startsWith('h_') ? [[key.slice(2), value]] : [])))
    const paid = salChange(company, employee, { ...change, hv } as SalaryChange, month || undefined, note.trim())
    if (paid) {
      employee = paid
      const from = month || today().slice(0, 7)
      const now = salaryDiff(company, salaryAt(stored, from), salaryAt(paid, from))
      audit(company, 'Salary changed', `${name} from ${from} · ${now}`)
    }
  }
  audit(company, 'Employee saved', name)
  return stored ? withGratDays(company, { ...employee, ...lastDayOf(employee, stored, changes) }, stored) : employee
}

/** Whoever leaves was here until today, if nobody says otherwise: else his last month wouldn't be paid. */
function lastDayOf(
  { status, leaveDate }: Employee,
  before: Employee,
  changes: Partial<Employee>,
): Pick<Employee, 'leaveDate'> {
  const [wasHere, isHere] = [before.status !== 'left', status !== 'left']
  if (wasHere && !isHere) return { leaveDate: leaveDate || today() }
  // Who is back has no last day any more.
  return { leaveDate: !wasHere && isHere ? (changes.leaveDate ?? '') : leaveDate }
}

/** Lets the last change of somebody's salary count from another month on. */
export function moveSalary(company: Company, id: string, month: string): Employee {
  demand({ edit: 'payroll' })
  const employee = salMove(company, employeeOf(company, id), month)
  whole(company, () => {
    put(company, 'employees', employee)
    for (const hear of employeesChanged) hear(company, [employee])
    audit(company, 'Salary changed', `${employee.name}: the last change counts from ${month}`)
  })
  return employee
}

// His salary would be owed to nobody.
stays('employees', (company, { id, name }) => {
  const run = finalRuns(company, id).at(-1)
  return run && `${name} stands in the final salaries of ${monthText(run.month)}. Set his status to “Left” instead.`
})

/** Keeps whoever has such records, which name him in a field. */
export const keepWith = (list: Name, field = 'empId') =>
  stays('employees', (company, { id, name }) => {
    const { length } = allBy(recordsOf(company, list), field, id)
    const { one, many } = kindOf(list)
    return length
      ? `${name} has ${length} ${inText(length > 1 ? many : one)}. Set his status to “Left” instead.`
      : undefined
  })

/** Refuses to delete whoever has to stay, before the user is asked whether he is sure. */
export function demandDeletable(company: Company, id: string) {
  const reason = whyStays(company, 'employees', employeeOf(company, id))
  if (reason) throw new Refusal(reason)
}

/** Deletes an employee with his days and his ledger, unless that would change books that are closed. */
export function deleteEmployee(company: Company, id: string) {
  const employee = byId(company.employees, id)
  if (!employee) return
  const entries = allBy(company.empTx, 'empId', id)
  demandDeletable(company, id)
  whole(company, () => {
    remove(
      company,
      'timesheets',
      allBy(company.timesheets, 'empId', id).map(sheet => sheet.id),
    )
    despiteLimits(() =>
      remove(
        company,
        'empTx',
        entries.map(entry => entry.id),
      ),
    )
    remove(company, 'employees', id)
    for (const hear of employeesChanged) hear(company, [employee])
    audit(company, 'Employee deleted', employee.name)
  })
}
