/*
 * Keeps openings and applicants, and turns an applicant into an employee. Each function that
 * writes first demands the right to edit HR, then checks its input, and then writes the record and
 * its audit line together inside whole. An applicant is saved for an opening, moves between stages
 * with a line of history for each move, and ends as rejected or hired. Hiring has its own path,
 * since it also stores an employee, links the two records and may fill the opening.
 */
import { demand, myName, Refusal, refusal } from '../../core/access/access'
import { audit } from '../../core/audit'
import type { Company } from '../../core/company'
import { collection } from '../../core/kinds/collections'
import { stored } from '../../core/kinds/references'
import { filledIn } from '../../core/kinds/storing'
import { allBy, byId, put, whole } from '../../core/records/records'
import type { Employee } from '../../core/staff'
import { today } from '../../core/values/dates'
import { type Figure, gid, num } from '../../core/values/values'
import { newEmployee, storeEmployee } from '../../payroll/employees'

// Jobs that are open, and the people who apply for them. Whoever is taken becomes an employee.

export interface JobOpening {
  id: string
  title: string
  dept: string
  /** How many people are sought. */
  slots: Figure
  /** Offered for a month. */
  salary: Figure
  desc: string
  opened: string
  /**
   * Set to filled by appHire once enough applicants are hired; other changes come through
   * hrJobSave.
   */
  status: 'open' | 'filled' | 'closed'
}

/** How far an applicant can get. The last two are final. */
export const HIRE_STAGES = ['Applied', 'Screening', 'Interview', 'Offer', 'Hired', 'Rejected'] as const
export type Stage = (typeof HIRE_STAGES)[number]

export interface Applicant {
  id: string
  jobId: string
  name: string
  email: string
  phone: string
  /** Where he heard of the job. */
  source: string
  /** The salary that he expects for a month. */
  expect: Figure
  notes: string
  /** From 0 to 5. */
  score?: Figure
  stage: Stage
  added: string
  /**
   * Grows by one entry with each move, oldest first: the day, the stage reached, who did it and
   * perhaps a note.
   */
  hist: { d: string; s: Stage; by: string; note?: string }[]
  /** The employee that he became. */
  empId?: string
}

declare module '../../core/company' {
  interface Collections {
    jobs: JobOpening
    applicants: Applicant
  }
}
declare module '../../core/staff' {
  interface Employee {
    /** As whom he applied. */
    fromApplicant?: string
  }
}

const KIND = { modules: 'hr', unbooked: true, dates: [] } as const
collection('jobs', {
  ...KIND,
  one: 'Opening',
  many: 'Openings',
  refs: ['jobId'],
  tell: ['dept'],
  labels: { slots: 'Places', dept: 'Department', desc: 'Description' },
  fixed: ['status'],
  lacking: { status: 'open' },
})
collection('applicants', {
  ...KIND,
  one: 'Applicant',
  many: 'Applicants',
  refs: ['fromApplicant'],
  // What became of him needs no employee any more.
  binds: ({ jobId }) => ({ jobId }),
  lacking: { hist: [], stage: 'Applied' },
  fixed: ['stage'],
})

const HIRING = { edit: 'hr' }

export const newOpening = (): JobOpening => ({
  id: `jb${gid()}`,
  title: '',
  dept: '',
  slots: 1,
  salary: '',
  desc: '',
  opened: today(),
  status: 'open',
})

/**
 * Without separate changes, the whole draft counts as changed.
 */
export function hrJobSave(company: Company, draft: JobOpening, changes: Partial<JobOpening> = draft) {
  demand(HIRING)
  const opening = filledIn(company, 'jobs', draft, changes)
  if (!opening.title) throw new Refusal('Give the job title', { field: 'title' })
  // At least one place, in whole numbers: 2.6 gives 3, while an empty box or -4 gives 1. appHire
  // compares the number of people hired with this.
  const slots = Math.max(1, Math.round(num(opening.slots)))
  whole(company, () => {
    put(company, 'jobs', { ...opening, slots, salary: num(opening.salary) })
    audit(company, 'Opening saved', opening.title)
  })
}

export const openings = ({ jobs }: Company) => allBy(jobs, 'status', 'open')

/**
 * An opening that is no longer open is not taken over: jobId stays empty, and appSave then asks
 * for one.
 */
export const newApplicant = (company: Company, jobId = ''): Applicant => ({
  id: `ap${gid()}`,
  jobId: byId(openings(company), jobId)?.id ?? '',
  name: '',
  email: '',
  phone: '',
  source: '',
  expect: '',
  notes: '',
  stage: 'Applied',
  added: today(),
  hist: [{ d: today(), s: 'Applied', by: myName() }],
})

export function appSave(company: Company, draft: Applicant, changes: Partial<Applicant> = draft): Applicant {
  demand(HIRING)
  // Looked up among all openings, not just the open ones, so an applicant can still be edited
  // after his opening is filled.
  if (!byId(company.jobs, draft.jobId)) throw new Refusal('Choose the opening', { field: 'jobId' })
  if (!draft.name.trim()) throw new Refusal('Give the applicant’s name', { field: 'name' })
  const applicant = filledIn(company, 'applicants', draft, changes)
  const { id, jobId, name, email, phone, expect, score = '' } = applicant
  // The same person is known by e-mail or phone within one opening. His own record is passed over,
  // or saving him again would fail, and empty contacts match nobody.
  const other = allBy(company.applicants, 'jobId', jobId).find(
    known => known.id !== id && ((email && known.email === email) || (phone && known.phone === phone)),
  )
  if (other) throw new Refusal(`This person already applied for this opening (${other.name})`)
  // An empty rating is none: the one before stays.
  const rating = score === '' ? byId(company.applicants, id)?.score : Math.min(Math.max(num(score), 0), 5)
  // A rating typed as 7 is stored as 5. If there is none now or before, the field is left out
  // instead of being stored as undefined.
  const saved = { ...applicant, expect: num(expect), ...(rating !== undefined && { score: rating }) }
  whole(company, () => {
    put(company, 'applicants', saved)
    audit(company, 'Applicant saved', name)
  })
  return saved
}

/**
 * Answers a copy with the new stage and one more entry in the history, and leaves storing to the
 * caller. Stage and history have to change together, so both appMove and appHire go through here.
 */
const reach = (applicant: Applicant, stage: Stage, note?: string): Applicant => ({
  ...applicant,
  stage,
  hist: [...applicant.hist, { d: today(), s: stage, by: myName(), ...(note !== undefined && { note }) }],
})

/** Whether an applicant can still get on. */
export const isInPlay = ({ stage }: Applicant) => stage !== 'Hired' && stage !== 'Rejected'

/**
 * Moves forwards, backwards or past several stages are all allowed; what is barred is leaving a
 * final stage, and reaching Hired this way.
 */
export function appMove(company: Company, id: string, stage: Stage, given: string) {
  demand(HIRING)
  const applicant = stored(company, 'applicants', id)
  const note = given.trim()
  // The type holds only while compiling; this also stops a stage that comes in as some other text.
  if (!HIRE_STAGES.includes(stage)) throw new Refusal('Unknown stage')
  if (applicant.stage === 'Hired') throw new Refusal('Already hired')
  if (applicant.stage === 'Rejected') throw new Refusal('This applicant was rejected')
  // An applicant marked as hired here would have no employee and no empId.
  if (stage === 'Hired') throw new Refusal('Use “Hire” to make the employee record')
  // The note was trimmed above, so blanks alone do not count as a reason.
  if (stage === 'Rejected' && !note) throw new Refusal('Write why the applicant was not taken', { field: 'note' })
  whole(company, () => {
    put(company, 'applicants', reach(applicant, stage, note))
    audit(company, 'Applicant moved', `${applicant.name} → ${stage}`)
  })
}

export interface Hiring {
  /**
   * When empty, today is taken.
   */
  joinDate: string
  basic: Figure
}

/** What somebody will earn, unless other is typed. */
export const offered = (company: Company, { expect, jobId }: Applicant) =>
  num(expect) || num(byId(company.jobs, jobId)?.salary)

/** Makes an applicant an employee. His salary is left to those who look after salaries. */
export function appHire(company: Company, id: string, { joinDate, basic }: Hiring): Employee {
  demand(HIRING)
  const applicant = stored(company, 'applicants', id)
  // Without this, a second click would make a second employee of the same applicant.
  if (applicant.stage === 'Hired') throw new Refusal('Already hired')
  if (applicant.stage === 'Rejected') throw new Refusal('This applicant was rejected')
  const { name, email, phone, jobId } = applicant
  const opening = byId(company.jobs, jobId)
  // Whoever may not edit payroll adds no basic at all, so the one from newEmployee stays.
  // Otherwise the typed figure counts, then the salary expected, then the one offered. A typed 0
  // counts as nothing typed: with 2000 expected, it gives 2000.
  const pay = refusal({ edit: 'payroll' }) ? {} : { basic: num(basic) || offered(company, applicant) }
  return whole(company, () => {
    // Stored before the applicant, who needs the new id for empId. fromApplicant points back the
    // other way.
    const employee = storeEmployee(company, {
      ...newEmployee(company),
      ...{ name, email, phone, designation: opening?.title ?? '', dept: opening?.dept ?? '', fromApplicant: id },
      ...pay,
      joinDate: joinDate || today(),
    })
    put(company, 'applicants', { ...reach(applicant, 'Hired'), empId: employee.id })
    // Counted after the applicant is put, so that he is among them. With two places, the first
    // hire gives 1 and the opening stays as it is; the second gives 2 and fills it.
    const hired = allBy(company.applicants, 'jobId', jobId).filter(({ stage }) => stage === 'Hired')
    if (opening && hired.length >= num(opening.slots)) put(company, 'jobs', { ...opening, status: 'filled' })
    audit(company, 'Applicant hired', `${name} → ${employee.code}`)
    return employee
  })
}
