/*
 * Checks the staff reports on days and on headcount through buildReport, the way they are
 * registered, and compares their cells as text. Each test builds a small company with companyOf,
 * which also opens it as the store, and asks for May 2026 unless it gives other dates. The clock
 * stands still at 10 June 2026, so that days left until an expiry stay the same.
 */
import { beforeAll, expect, test, vi } from 'vitest'
import { type Company, newCompany } from '../../core/company'
import { choose, put } from '../../core/records/records'
import type { Employee, TimesheetDay } from '../../core/staff'
import { openStore, storeWith } from '../../core/store'
import { attSummary } from '../../payroll/attendance/summary'
import { newEmployee } from '../../payroll/employees'
import type { ReportFilter } from '../filter'
import { buildReport } from '../reports'
import { install as days } from './days'
import { install as headcount } from './headcount'

// Reports have to be registered before buildReport can find them by key. Only Date is faked, so
// timers and promises run as usual.
beforeAll(() => {
  days()
  headcount()
  vi.useFakeTimers({ now: new Date('2026-06-10T12:00'), toFake: ['Date'] })
})

/**
 * Everybody joined on 2024-01-01 unless a test says otherwise, and code and name equal the id,
 * which makes the expected rows short.
 */
const person = (id: string, more: Partial<Employee> = {}): Employee => ({
  ...newEmployee(newCompany({})),
  ...{ id, code: id, name: id, joinDate: '2024-01-01', ...more },
})

/**
 * Marked days all belong to the employee “ali”. A day that gives no code counts as present without
 * hours.
 */
function companyOf(employees: Employee[], marked: Record<string, Partial<TimesheetDay>> = {}): Company {
  const company = newCompany({ employees })
  openStore(storeWith(company))
  for (const [date, day] of Object.entries(marked)) {
    const month = date.slice(0, 7)
    // The month alone finds the sheet, as there is just one employee with sheets. Days put earlier
    // are spread into the new record, or the second day of a month would wipe out the first.
    const sheet = company.timesheets.find(sheet => sheet.month === month)
    const days = { ...sheet?.days, [date.slice(8)]: { s: 'P', h: 0, ot: 0, ...day } }
    put(company, 'timesheets', { id: `ali_${month}`, empId: 'ali', month, days })
  }
  return company
}

const see = (company: Company, key: string, filter: Partial<ReportFilter> = {}) =>
  buildReport(company, key, { from: '2026-05-01', to: '2026-05-31', ...filter })
const cells = (...given: Parameters<typeof see>) => see(...given).rows.map(({ cells }) => cells.join(' '))

test('who works here, came and left', () => {
  const company = companyOf([
    person('ali', { dept: 'Shop' }),
    person('eva', { dept: 'Shop', status: 'left', leaveDate: '2026-05-31', joinDate: '2026-05-02' }),
    person('sam', { status: 'cancel', statusDate: '2026-04-09' }),
    person('joy', { status: '' as 'active', lcExpiry: '2026-07-25' }),
    person('old', { status: 'left', lcExpiry: '2026-06-01' }),
  ])
  const codes = (key: string, filter: Partial<ReportFilter> = {}, at = 0) =>
    see(company, key, filter).rows.map(({ cells }) => cells[at])
  expect(codes('h_dir')).toEqual(['ali', 'joy'])
  expect(codes('h_dir', { status: 'left' })).toEqual(['eva', 'old'])
  expect(codes('h_dir', { status: 'active' })).toEqual(['ali', 'joy'])
  // Sorted by the order of the statuses, then by name. An empty status counts as active, which
  // puts “joy” beside “ali”.
  expect(codes('h_status', {}, 2)).toEqual(['ali', 'joy', 'sam', 'eva', 'old'])
  expect(cells(company, 'h_sum').slice(0, 3)).toEqual(['Status Active 2', 'Status Left 2', 'Status Visa cancelled 1'])
  expect(codes('h_join', {}, 1)).toEqual(['eva'])
  // “sam” has no leaving date and is found by the status date, while “old” has neither and is
  // missing.
  expect(codes('h_leave', { from: '2026-01-01' }, 1)).toEqual(['sam', 'eva'])
  // On the day on which somebody left, he no longer counts.
  expect(cells(company, 'h_dept')).toEqual(['Shop 1 0 1 1 2', '(not set) 1 0 0 0 3'])
  // April starts with ali, sam and joy and ends with two: 1 left ÷ 2.5 on average is 40 %. In May
  // eva comes and goes, so 1 ÷ 2 is 50 %.
  expect(cells(company, 'h_turn', { from: '2026-04-01' })).toEqual(['Apr 2026 3 0 1 2 40', 'May 2026 2 1 1 2 50'])
  // The period begins in 2000, but the rows begin with the month in which the first of them
  // joined. People without a department stand before “Shop”.
  expect(cells(company, 'h_head', { from: '2000-01-01' }).slice(0, 1)).toEqual(['Jan 2024 2 1 3'])
  // From 10 June to 25 July are 45 days. Whoever has no expiry date goes last.
  expect(cells(company, 'h_contract')).toEqual([
    'joy joy Unlimited 2026-07-25 45 Renew soon',
    'ali ali Unlimited not entered  ',
  ])
})

// Three days from one leave day to the next still make one leave, four make two. A weekly off in
// between is bridged but not counted; an absence or another leave code starts a new leave.
test.each([
  ['2026-05-01 L, 2026-05-04 L', ['2026-05-01 2026-05-04 2']],
  ['2026-05-01 L, 2026-05-05 L', ['2026-05-01 2026-05-01 1', '2026-05-05 2026-05-05 1']],
  ['2026-05-09 L, 2026-05-10 W, 2026-05-11 L', ['2026-05-09 2026-05-11 2']],
  ['2026-05-09 L, 2026-05-10 A, 2026-05-11 L', ['2026-05-09 2026-05-09 1', '2026-05-11 2026-05-11 1']],
  ['2026-05-09 L, 2026-05-10 S', ['2026-05-09 2026-05-09 1', '2026-05-10 2026-05-10 1']],
])('days off that belong together: %s', (marked, leaves) => {
  const days = marked.split(', ').map(day => [day.slice(0, 10), { s: day.slice(11) }])
  const company = companyOf([person('ali')], Object.fromEntries(days))
  expect(see(company, 'h_lvhist').rows.map(({ cells }) => cells.slice(3, 6).join(' '))).toEqual(leaves)
})

test('days of everybody: late, absent, and hours for each project', () => {
  const company = companyOf([person('ali', { basic: 2400 }), person('joy')], {
    '2026-05-04': { h: 8, ot: 2, in: '08:10', proj: 'Tower' },
    '2026-05-05': { h: 8, in: '08:15', proj: 'Tower' },
    '2026-05-06': { in: 'early' },
    '2026-05-07': { s: 'A' },
    '2026-05-08': { in: '22:00', out: '06:00' },
    '2026-05-31': { s: 'H', h: 4, in: '08:01' },
  })
  const late = (grace: number) => {
    choose(company, { payroll: { ...company.settings.payroll, lateGrace: grace } })
    return see(company, 'h_late').rows.map(({ cells }) => cells.at(-1))
  }
  // The minutes count from the normal start, not from the end of the grace: with 10 minutes of
  // grace 08:15 is still 15 late, and 08:10 isn't late at all. The unreadable time and the night
  // shift give no row.
  expect(late(0)).toEqual([10, 15, 1])
  expect(late(10)).toEqual([15])
  // The grace of 10 minutes set just before still holds, so 08:01 isn't marked as late here.
  expect(cells(company, 'h_daily')).toEqual(['ali ali   Half day 08:01  4 0 ', 'joy joy   not marked   0 0 '])
  expect(cells(company, 'h_abs')).toEqual(['May 2026 ali ali  1 1 0 1.5'])
  // Code and name come first, so day 4 is cell 5 and day 31 is cell 32. Day 4 shows 8 + 2 hours,
  // and day 6 has no hours and shows its code.
  const month = see(company, 'h_month').rows[0]?.cells ?? []
  expect([month[5], month[7], month[8], month[32]]).toEqual([10, 'P', 'A', 'H'])
  const { hours, ot } = attSummary(company, { id: 'ali' }, '2026-05')
  expect(month.slice(-2)).toEqual([hours, ot])
  // An hour is worth 10.
  expect(cells(company, 'projhrs')).toEqual(['(no project) ali 4 0 40', 'Tower ali 16 2 185'])
})
