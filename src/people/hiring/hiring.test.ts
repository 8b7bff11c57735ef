/*
 * Checks hiring against a fresh company made before each test. The helpers save an opening, put
 * applicants on it and hire them through the same functions that the screens call. An opening has
 * to come first, because an applicant without a stored one is refused.
 */
import { beforeEach, expect, test } from 'vitest'
import { signInAs } from '../../core/access/access'
import { newUser } from '../../core/access/users'
import type { Company } from '../../core/company'
import { binRecord } from '../../core/kinds/recordbin'
import { chooseMeta } from '../../core/store'
import { firm } from '../../payroll/sheet/testing'
import { type Applicant, appHire, appMove, appSave, hrJobSave, newApplicant, newOpening } from './hiring'

let company: Company
/**
 * Answers the id, which the applicants need. The blanks around the title show that it is stored
 * trimmed.
 */
function open(slots: string | number): string {
  const opening = { ...newOpening(), title: ' Driver ', dept: 'Stores', slots, salary: 1800 }
  hrJobSave(company, opening)
  return opening.id
}
const apply = (jobId: string, more: Partial<Applicant> = {}) =>
  appSave(company, { ...newApplicant(company, jobId), name: 'Omar', ...more })
/**
 * With an empty basic, the salary expected or offered counts; an empty date means today.
 */
const hire = ({ id }: Applicant, basic = '') => appHire(company, id, { joinDate: '', basic })

beforeEach(() => {
  signInAs('')
  company = firm({ ali: {}, sam: {} })
})

test.each([
  [2.6, 3],
  ['', 1],
  [-4, 1],
])('%s places are %d', (typed, slots) => {
  // 2.6 is rounded to 3. An empty box counts as 0, so it is raised to 1 just as -4 is.
  open(typed)
  expect(company.jobs[0]).toMatchObject({ title: 'Driver', slots })
})

test('nobody applies twice for an opening, and a rating stays within five stars', () => {
  const [one, other] = [open(1), open(1)]
  const omar = apply(one, { phone: '050 1', score: 7 })
  expect(omar.score).toBe(5)
  expect(() => apply(one, { name: 'O. Said', phone: ' 050 1 ' })).toThrow('already applied for this opening (Omar)')
  // The same phone passes here, because duplicates are sought within one opening.
  apply(other, { phone: '050 1' })
  // Without phone and e-mail there is nothing to compare, so the same name may come again.
  apply(one)
  apply(one)
  expect(appSave(company, { ...omar, score: '' }).score).toBe(5)
  expect(() => binRecord(company, 'jobs', one)).toThrow('still used by 3 applicants')
})

test('an applicant gets from stage to stage until he is hired or rejected', () => {
  const job = open(2)
  const [omar, zaid, huda] = [apply(job, { expect: 2000 }), apply(job, { name: 'Zaid' }), apply(job, { name: 'Huda' })]
  expect(() => appMove(company, omar.id, 'Hired', '')).toThrow('Use “Hire”')
  expect(() => appMove(company, huda.id, 'Rejected', ' ')).toThrow('Write why')
  appMove(company, huda.id, 'Rejected', 'No licence')
  expect(() => hire(huda)).toThrow('This applicant was rejected')
  expect(hire(omar)).toMatchObject({ code: 'E-13', designation: 'Driver', dept: 'Stores', basic: 2000 })
  // One hired for two places leaves the opening open; the second one fills it.
  expect(company.jobs[0]?.status).toBe('open')
  // Zaid named no salary, so the 1800 of the opening counts.
  expect(hire(zaid)).toMatchObject({ basic: 1800, fromApplicant: zaid.id })
  expect(company.jobs[0]?.status).toBe('filled')
  expect(() => hire(omar)).toThrow('Already hired')
})

test('who looks after people, but not after salaries, hires without one', () => {
  const omar = apply(open(1), { expect: 2000 })
  chooseMeta({ login: true, users: [{ ...newUser('HR Manager'), id: 'hr' }] })
  signInAs('hr')
  // Neither the 2500 typed nor the 2000 expected gets through without the right to edit payroll.
  expect(hire(omar, '2500').basic).toBe(0)
})
