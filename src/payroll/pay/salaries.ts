import { myName, Refusal } from '../../core/access/access'
import type { Company } from '../../core/company'
import type { Employee, Salary } from '../../core/staff'
import { stepMonth, today } from '../../core/values/dates'
import { type Figure, inOrder, num } from '../../core/values/values'
import { allHeads, ownAmount } from './components'
import { finalRuns } from './final'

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

/** The month from which another salary of somebody can count: none before it is final. */
export function openFrom(company: Company, month: string, empId: string): string {
  const last = finalRuns(company, empId).at(-1)?.month
  return last && last >= month ? stepMonth(last, 1) : month
}

/**
 * From when a new salary counts if nobody says otherwise: the month that is worked on. Until somebody was paid once, it
 * is a correction of all his months. What was agreed ahead is changed where it begins.
 */
export function usualFrom(company: Company, { id, joinDate, salHist = [] }: Employee, month: string): string {
  const last = salHist.at(-1)?.from ?? ''
  if (last > month) return openFrom(company, last, id)
  return joinDate && !finalRuns(company, id).length ? joinDate.slice(0, 7) : openFrom(company, month, id)
}

function demandOpenFrom(company: Company, from: string, empId: string) {
  if (!/^\d{4}-(0[1-9]|1[0-2])$/.test(from))
    throw new Refusal('Give the month the new salary starts', { field: '_from' })
  const open = openFrom(company, from, empId)
  if (open === from) return
  const last = stepMonth(open, -1)
  throw new Refusal(`The pay run of ${last} is already final – the new salary can start from ${open} at the earliest`)
}

/** Lets the last change of a salary count from another month on. */
export function salMove(company: Company, employee: Employee, from: string): Employee {
  const { id, salHist = [] } = employee
  const last = salHist[1] && salHist.at(-1)
  if (!last) throw new Refusal(`The salary of ${employee.name} never changed. Type the new one, too`)
  demandOpenFrom(company, from < last.from ? from : last.from, id)
  return { ...employee, salHist: [...salHist.slice(0, -1).filter(entry => entry.from < from), { ...last, from }] }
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
  demandOpenFrom(company, from, employee.id)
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
  const entry: SalaryHistoryEntry = { ...next, from, by: myName(), on: today(), note }
  const salHist = [...before.filter(other => other.from !== from), entry].sort((a, b) => inOrder(a.from, b.from))
  const changed = { ...employee, salHist }
  return salaryAt(changed, '9999-12')
}
