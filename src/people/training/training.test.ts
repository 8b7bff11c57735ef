/*
 * Checks which certificates count as due for renewal and that none may expire before its course.
 */
import { expect, test, vi } from 'vitest'
import { put } from '../../core/records/records'
import { firm } from '../../payroll/sheet/testing'
import { newTraining, type TrainingRecord, trDue, trSave } from './training'

// Fixes today at 1 June 2026, so 30 days ahead is 1 July. Only `Date` is faked; timers run as
// usual.
vi.useFakeTimers({ now: new Date('2026-06-01T12:00'), toFake: ['Date'] })

/**
 * Each record is a first aid course of ali a year ago, unless the case says otherwise.
 */
function taught(...records: Partial<TrainingRecord>[]) {
  const company = firm({ ali: {}, gone: { status: 'left' } })
  for (const record of records)
    trSave(company, { ...newTraining(), empId: 'ali', course: 'First aid', date: '2025-06-01', ...record })
  return company
}

// The limit itself is included. Only a later course with exactly the same name replaces one, so
// 'First Aid' doesn't renew 'First aid'.
test.each<[string, number, Partial<TrainingRecord>[]]>([
  ['in 30 days', 1, [{ expires: '2026-07-01' }]],
  ['in 31 days', 0, [{ expires: '2026-07-02' }]],
  ['a year ago', 1, [{ date: '2024-01-01', expires: '2025-01-01' }]],
  ['never', 0, [{}]],
  ['soon, but was renewed', 0, [{ expires: '2026-06-02' }, { date: '2026-05-01' }]],
  ['soon, and nobody passed since', 1, [{ expires: '2026-06-02' }, { date: '2026-05-01', result: 'Failed' }]],
  ['soon, and another course was taken', 1, [{ expires: '2026-06-02' }, { date: '2026-05-01', course: 'First Aid' }]],
  ['soon, of somebody who left', 0, [{ expires: '2026-06-02', empId: 'gone' }]],
])('a certificate that runs out %s: %d to renew', (_, due, records) => {
  expect(trDue(taught(...records))).toHaveLength(due)
})

test('a certificate can end with its course, but not before', () => {
  expect(() => taught({ expires: '2025-05-31' })).toThrow('The certificate cannot expire before the course')
  const company = taught({ expires: '2025-06-01' })
  // The certificate was due a moment ago; the list must follow a change to the employee alone.
  put(company, 'employees', { ...company.employees[0], status: 'left' } as never)
  expect(trDue(company)).toEqual([])
})
