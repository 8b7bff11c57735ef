/*
 * Checks from which month a salary counts when it is corrected, agreed ahead or moved, and that
 * final months keep what they were paid with. Each test builds its own company, and approving May
 * sets the limit. Results are read from the salary history and from the draft that follows it.
 */
import { expect, test } from 'vitest'
import { byId } from '../../core/records/records'
import type { Employee } from '../../core/staff'
import { moveSalary, storeEmployee } from '../employees'
import { firm } from '../sheet/testing'
import { approveRun, ensureRun, runOf } from './runs'
import { salaryAt, usualFrom } from './salaries'

const [MAY, JUNE, JULY, AUGUST] = ['2026-05', '2026-06', '2026-07', '2026-08'] as const

/**
 * `person` looks the employee up at each use, because every change is stored with a new history.
 * The default month of `correct` is worked out per call, too.
 */
function shop() {
  const company = firm({ ali: { basic: 300, joinDate: '2026-04-10' }, sam: { basic: 2000, joinDate: '2026-06-20' } })
  const person = (id: string) => byId(company.employees, id) as Employee
  return {
    company,
    person,
    /** As in his window, while June is being paid. */
    correct: (id: string, basic: number, month = usualFrom(company, person(id), JUNE)) =>
      storeEmployee(company, person(id), { basic }, { month, note: '' }),
    earns: (id: string, ...months: string[]) => months.map(month => salaryAt(person(id), month).basic),
  }
}

test('a salary that is corrected before it was ever paid is another in all months', () => {
  const { company, correct, earns } = shop()
  ensureRun(company, JUNE)
  // No run is final yet, so the change counts from April, when ali joined.
  correct('ali', 3000)
  expect([runOf(company, JUNE)?.rows[0]?.gross, earns('ali', '2026-04', JUNE)]).toEqual([3000, [3000, 3000]])
})

test('a new salary begins with the month that is worked on, and one agreed ahead is changed where it begins', () => {
  const { company, person, correct, earns } = shop()
  ensureRun(company, MAY)
  approveRun(company, MAY)
  // Sam wasn't there yet: what is final of others doesn't hold him.
  expect(['ali', 'sam'].map(id => usualFrom(company, person(id), JUNE))).toEqual([JUNE, JUNE])
  expect(usualFrom(company, person('ali'), '2026-04')).toBe(JUNE)
  correct('ali', 3000)
  correct('ali', 3500, AUGUST)
  // The change agreed for August lies beyond June, so this one lands there and replaces 3500.
  correct('ali', 3600)
  expect(earns('ali', MAY, JUNE, JULY, AUGUST)).toEqual([300, 3000, 3000, 3600])
  expect(() => correct('ali', 1, MAY)).toThrow(`from ${JUNE} at the earliest`)
})

test('the last change of a salary moves to another month, but into none that is final', () => {
  const { company, correct, earns } = shop()
  ensureRun(company, MAY)
  approveRun(company, MAY)
  expect(() => moveSalary(company, 'ali', JUNE)).toThrow('never changed')
  correct('ali', 3000, JULY)
  ensureRun(company, JUNE)
  moveSalary(company, 'ali', JUNE)
  expect([runOf(company, JUNE)?.rows[0]?.gross, earns('ali', MAY, JULY)]).toEqual([3000, [300, 3000]])
  // July falls back to 300. The move also changes June, so June must still be open, and it is a
  // draft.
  moveSalary(company, 'ali', AUGUST)
  expect(earns('ali', JULY, AUGUST)).toEqual([300, 3000])
  expect(() => moveSalary(company, 'ali', MAY)).toThrow('already final')
})
