import { Refusal } from '../core/access/access'
import { demandOpen, despiteLocks } from '../core/access/lock'
import type { Company } from '../core/company'
import { collection, stays } from '../core/kinds/collections'
import { isDate } from '../core/kinds/fields'
import { inCoins, qfmt } from '../core/money/money'
import { allBy, byId, put } from '../core/records/records'
import type { Employee } from '../core/staff'
import type { Project } from '../core/trade/projects'
import { fdate, today } from '../core/values/dates'
import { type Figure, gid, num, r2 } from '../core/values/values'
import { billedOn } from '../documents/billing'
import { keepWith } from '../payroll/employees'
import { isMonthly, ratesOf } from '../payroll/pay/calc'
import { fixedPay } from '../payroll/pay/components'
import { salaryAt } from '../payroll/pay/salaries'

/** Hours that somebody worked on a project. */
export interface ProjectTimeEntry {
  id: string
  projId: string
  empId: string
  date: string
  hours: Figure
  /** What they cost when they were entered. */
  cost: number
  billable: boolean
  /** A task of the project. */
  task: string
  note: string
  /** The day of a timesheet that it was taken from. */
  src?: string
}

declare module '../core/company' {
  interface Collections {
    projTime: ProjectTimeEntry
  }
}

collection('projTime', {
  one: 'Time entry',
  many: 'Time entries',
  modules: 'proj hr',
  unbooked: true,
  binds: true,
  loose: true,
  dates: ['date'],
  called: (company, { empId, date }) => `${byId(company.employees, empId)?.name ?? '?'} · ${fdate(company, date)}`,
  lacking: { billable: true, task: '', note: '', cost: 0 },
  // What an hour costs tells what somebody earns.
  guarded: [{ fields: ['cost'], access: { right: 'cost', view: 'payroll' } }],
})
keepWith('projTime')

export const newTime = (projId: string): ProjectTimeEntry => ({
  id: `pt${gid()}`,
  projId,
  empId: '',
  date: today(),
  hours: 1,
  cost: 0,
  billable: true,
  task: '',
  note: '',
})

/** Working hours of a month: 26 days of 8. */
const MONTH = 208

/** What an hour of somebody's work costs on a day. */
export function empCostHr(company: Company, employee: Employee | undefined, date = today()): number {
  if (!employee) return 0
  if (num(employee.costHr)) return num(employee.costHr)
  const paid = salaryAt(employee, date.slice(0, 7))
  return isMonthly(paid) ? fixedPay(paid) / MONTH : ratesOf(company, paid).hour
}

/** What an hour of somebody is billed at. */
export const projRate = ({ employees }: Company, { rates, rate }: Project, empId: string): number =>
  num(rates[empId]) || num(rate) || num(byId(employees, empId)?.billRate)

export const timeOf = ({ projTime }: Company, { id }: Project) => allBy(projTime, 'projId', id)

/** What is still to be billed of a project's hours. */
export const unbilledTime = (company: Company, project: Project) =>
  timeOf(company, project).filter(({ id, billable }) => billable && !billedOn(company, id))

export const hoursOf = (entries: readonly ProjectTimeEntry[]) =>
  r2(entries.reduce((sum, { hours }) => sum + num(hours), 0))

const whyBilled = (company: Company, { id }: ProjectTimeEntry) => {
  const doc = billedOn(company, id)
  return doc && `These hours are invoiced on ${doc.number}: change that first`
}
stays('projTime', whyBilled)

/** Logs time, or corrects what was logged. */
export function timeAdd(company: Company, given: Partial<ProjectTimeEntry>): ProjectTimeEntry {
  const before = byId(company.projTime, given.id)
  const entry = { ...newTime(''), ...before, ...given }
  const { id, projId, empId, date } = entry
  const employee = byId(company.employees, empId)
  const hours = num(entry.hours)
  if (!byId(company.projects, projId)) throw new Refusal('Project not found')
  if (!employee) throw new Refusal('Pick an employee', { field: 'empId' })
  if (!(hours > 0 && hours <= 24)) throw new Refusal('Hours must be between 0 and 24', { field: 'hours' })
  if (!isDate(date)) throw new Refusal('Pick a date', { field: 'date' })
  demandOpen(company, date, before?.date)
  const why = before && whyBilled(company, before)
  if (why) throw new Refusal(why)
  const others = allBy(company.projTime, 'empId', empId).filter(other => other.date === date && other.id !== id)
  const known = hoursOf(others)
  if (r2(known + hours) > 24)
    throw new Refusal(`${employee.name} already has ${qfmt(company, known)} h on ${fdate(company, date)}`, {
      field: 'hours',
    })
  // Another salary changes nothing of what work cost before.
  const isSame = before && before.empId === empId && num(before.hours) === hours
  const cost = isSame ? before.cost : inCoins(company, empCostHr(company, employee, date) * hours)
  const logged = { ...entry, hours, cost }
  put(company, 'projTime', logged)
  return logged
}

/** Works out what hours cost that were logged by somebody who needn't know what people earn, or corrected since. */
export function renewCosts(company: Company, before: readonly ProjectTimeEntry[]) {
  const renewed = company.projTime.flatMap(entry => {
    const { id, empId, date, hours } = entry
    const old = byId(before, id)
    const isCorrected = old?.cost === entry.cost && (old.empId !== empId || old.hours !== hours)
    if (entry.cost && !isCorrected) return []
    const cost = inCoins(company, empCostHr(company, byId(company.employees, empId), date) * num(hours))
    return cost === entry.cost ? [] : { ...entry, cost }
  })
  if (renewed.length) despiteLocks(() => put(company, 'projTime', renewed))
}

/** Takes over the days on which people were on a project by their timesheets, each once. Answers how many came in. */
export function timeImport(company: Company, project: Project): number {
  const found = company.timesheets.flatMap(({ id: sheet, empId, month, days }) =>
    Object.entries(days).flatMap(([day, { proj, h, ot }]): ProjectTimeEntry[] => {
      const src = `${sheet}|${day}`
      const hours = num(h) + num(ot)
      const employee = byId(company.employees, empId)
      if (proj !== project.cc || hours <= 0 || !employee || allBy(company.projTime, 'src', src).length) return []
      const date = `${month}-${day.padStart(2, '0')}`
      const cost = inCoins(company, empCostHr(company, employee, date) * hours)
      // Deleted and brought in again, it is the same entry.
      return [{ ...newTime(project.id), id: `pt_${src}`, empId, date, hours, cost, note: 'From attendance', src }]
    }),
  )
  // They were worked, whoever locked the day since.
  despiteLocks(() => put(company, 'projTime', found))
  return found.length
}
