import { currentUser, Refusal } from '../../core/access/access'
import type { Company } from '../../core/company'
import type { Employee, Salary } from '../../core/staff'
import { stepMonth, today } from '../../core/values/dates'
import { type Figure, inOrder, num } from '../../core/values/values'
import { allHeads, ownAmount } from './components'

export const SAL_KEYS = [
  ...(['payType', 'basic', 'housing', 'transport', 'otherAllow', 'dailyRate', 'hourlyRate', 'otRate'] as const),
]

/** What somebody earns from a month on. */
export interface SalaryHistoryEntry extends Salary {
  /** "0000-00" for what he earned before the first change. */
  from: string
  by: string
  on: string
  note?: string
  /** His own amounts of salary components, by key. */
  hv: Readonly<Record<string, Figure>>
}

declare module '../../core/staff' {
  interface Employee {
    salHist?: readonly SalaryHistoryEntry[]
  }
}

export const salaryEntry = ({ salHist = [] }: Employee, month: string) => salHist.findLast(({ from }) => from <= month)

const ownAmounts = (hv: SalaryHistoryEntry['hv']) =>
  Object.fromEntries(Object.entries(hv).map(([key, amount]) => [`h_${key}`, amount]))

/** An employee as he is paid in a month. */
export function salaryAt(employee: Employee, month: string): Employee {
  const entry = salaryEntry(employee, month)
  if (!entry) return employee
  const salary = Object.fromEntries(SAL_KEYS.filter(key => key in entry).map(key => [key, entry[key]]))
  return { ...employee, ...salary, ...ownAmounts(entry.hv) }
}

/** The month from which another salary can count: none before it is final. */
export function openFrom({ payruns }: Company, month: string): string {
  const last = payruns
    .flatMap(run => (run.month >= month && run.status !== 'draft' ? run.month : []))
    .sort()
    .at(-1)
  return last ? stepMonth(last, 1) : month
}

export type SalaryChange = Partial<Salary> & { hv?: Readonly<Record<string, Figure>> }

const isSame = (key: (typeof SAL_KEYS)[number], one: Salary, other: Salary) =>
  key === 'payType' ? (one[key] || 'monthly') === (other[key] || 'monthly') : num(one[key]) === num(other[key])

/**
 * Changes what an employee earns from a month on. What isn't named stays as it is in that month. Answers him as he is
 * then, or nothing where nothing changes.
 */
export function salChange(
  company: Company,
  employee: Employee,
  change: SalaryChange,
  from = today().slice(0, 7),
  note = '',
): Employee | undefined {
  if (!/^\d{4}-(0[1-9]|1[0-2])$/.test(from)) throw new Refusal('Give the month the new salary starts')
  const open = openFrom(company, from)
  if (open !== from) {
    const last = stepMonth(open, -1)
    throw new Refusal(`The pay run of ${last} is already final – the new salary can start from ${open} at the earliest`)
  }
  const keys = allHeads(company).flatMap(({ k, method }) => (method === 'emp' ? k : []))
  const stateOf = (person: Employee) => ({
    ...Object.fromEntries(SAL_KEYS.map(key => [key, person[key]])),
    hv: Object.fromEntries(keys.map(key => [key, num(ownAmount(person, key))])),
  })
  const now = stateOf(salaryAt(employee, from)) as Salary & Pick<SalaryHistoryEntry, 'hv'>
  const next = { ...now, ...change, hv: { ...now.hv, ...change.hv } }
  const isOther = SAL_KEYS.some(key => !isSame(key, now, next))
  if (!isOther && Object.keys(next.hv).every(key => num(next.hv[key]) === num(now.hv[key]))) return
  const before = employee.salHist ?? [
    { ...stateOf(employee), from: '0000-00', by: '(before history)', on: today() } as SalaryHistoryEntry,
  ]
  const entry: SalaryHistoryEntry = { ...next, from, by: currentUser()?.name ?? 'Admin', on: today(), note }
  const salHist = [...before.filter(other => other.from !== from), entry].sort((a, b) => inOrder(a.from, b.from))
  const changed = { ...employee, salHist }
  return salaryAt(changed, '9999-12')
}
