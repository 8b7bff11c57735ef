import { demand, Refusal } from '../../core/access/access'
import { audit } from '../../core/audit'
import type { Company } from '../../core/company'
import { collection } from '../../core/kinds/collections'
import { filledIn } from '../../core/kinds/storing'
import { inCoins } from '../../core/money/money'
import { derived } from '../../core/records/derived'
import { allBy, byId, put, whole } from '../../core/records/records'
import { addDays, today } from '../../core/values/dates'
import { type Figure, gid, num } from '../../core/values/values'
import { keepWith } from '../../payroll/employees'

export const RESULTS = ['Completed', 'Passed', 'Failed', 'Attended'] as const

/** A course that an employee took. What it cost is only noted here: it is paid as an expense or a bill. */
export interface TrainingRecord {
  id: string
  empId: string
  course: string
  provider: string
  date: string
  hours: Figure
  cost: Figure
  /** The last day of its certificate; empty where it has none, or it is valid for good. */
  expires: string
  result: (typeof RESULTS)[number]
}

declare module '../../core/company' {
  interface Collections {
    trainings: TrainingRecord
  }
}

collection('trainings', {
  one: 'Training record',
  many: 'Training records',
  modules: 'hr',
  saved: 'Training saved',
  unbooked: true,
  binds: true,
  dates: [],
  lacking: { course: '', date: '', expires: '' },
})

keepWith('trainings')

export const newTraining = (): TrainingRecord => ({
  id: `tr${gid()}`,
  empId: '',
  course: '',
  provider: '',
  date: today(),
  hours: '',
  cost: '',
  expires: '',
  result: 'Completed',
})

export function trSave(company: Company, draft: TrainingRecord, changes: Partial<TrainingRecord> = draft) {
  demand({ edit: 'hr' })
  const record = filledIn(company, 'trainings', draft, changes)
  const { empId, course, date, hours, cost, expires } = record
  const employee = byId(company.employees, empId)
  if (!employee) throw new Refusal('Choose the employee', { field: 'empId' })
  if (!course) throw new Refusal('Give the course name', { field: 'course' })
  if (!date) throw new Refusal('Give the date', { field: 'date' })
  if (expires && expires < date)
    throw new Refusal('The certificate cannot expire before the course', { field: 'expires' })
  whole(company, () => {
    put(company, 'trainings', { ...record, hours: num(hours), cost: inCoins(company, num(cost)) })
    audit(company, 'Training saved', `${employee.name} · ${course}`)
  })
}

/**
 * The certificates that people here need anew once they run out. A later course takes the place of an earlier one, unless
 * it ended in a failure.
 */
export const certificates = derived((company: Company): readonly TrainingRecord[] =>
  company.trainings.filter(({ empId, course, date, expires, result }) => {
    const { status = 'left' } = byId(company.employees, empId) ?? {}
    if (!expires || status === 'left' || result === 'Failed') return false
    return !allBy(company.trainings, 'empId', empId).some(
      other => other.course === course && other.date > date && other.result !== 'Failed',
    )
  }),
)

/** Those that run out within some days, or already have. */
export const trDue = (company: Company, days = 30) =>
  certificates(company).filter(({ expires }) => expires <= addDays(today(), days))
