/*
 * Checks the gratuity rule of each country and the yearly leave against one company without a
 * database of staff: employees are built by `from` and handed straight to the functions.
 * Timesheets are tied to them only by the id `ali`.
 */
import { expect, test } from 'vitest'
import { newCompany } from '../core/company'
import type { Employee } from '../core/staff'
import { openStore, storeWith } from '../core/store'
import { newEmployee } from './employees'
import { gratuity, leaveInfo } from './leave'

const company = newCompany({})
openStore(storeWith(company))
/**
 * Paid monthly unless `more` says otherwise, so a day of wage is 3000 / 30 = 100.
 */
const from = (joinDate: string, more: Partial<Employee> = {}): Employee => ({
  ...newEmployee(company),
  id: 'ali',
  joinDate,
  basic: 3000,
  ...more,
})
const daily = { payType: 'daily', dailyRate: 50 } as const

// Years have 365 days each.
test.each<[country: string, employee: Employee, end: string, amount: number]>([
  ['AE', from('2019-01-01'), '2025-12-30', 16_500],
  ['AE', from('1990-01-01'), '2026-01-01', 72_000],
  ['AE', from('2026-01-01'), '2026-11-01', 0],
  ['SA', from('2024-01-01', { basic: 3650 }), '2025-12-31', 3_650],
  ['KW', from('2016-01-01', daily), '2025-12-29', 6_250],
  ['OM', from('2020-07-30'), '2026-07-30', 13_508.22],
  ['IN', from('2018-06-01', { basic: 26_000 }), '2025-12-31', 120_000],
  ['IN', from('2021-05-01', { basic: 26_000 }), '2025-12-31', 0],
  ['GB', from('2010-01-01'), '2026-01-01', 0],
])('%s: the end of service after the country’s own rule', (country, employee, end, amount) => {
  const there = { ...company, settings: { ...company.settings, country } }
  // For Oman, three years under the old rule give 45 days and the 1096 days after them 90.08, so
  // 135.08 days at 100 make 13,508.22.
  expect(gratuity(there, employee, end).amount).toBeCloseTo(amount, 2)
})

test('unpaid days are no service, and leave grows from the day of joining', () => {
  const days = Object.fromEntries(['01', '02', '03'].map((day, at) => [day, { s: 'AUL'[at] ?? '', h: 0, ot: 0 }]))
  const there = newCompany({ timesheets: [{ id: 't', empId: 'ali', month: '2026-05', days }] })
  expect(gratuity(there, from('2020-01-01'), '2026-06-30').absent).toBe(2)
  // From 1 July 184 days remain: 30 × 184 / 365 = 15.1. The absence `A` lowers service, but isn't
  // counted in `U`.
  expect(leaveInfo(there, from('2026-07-01'), '2026')).toEqual({ ent: 15.1, L: 1, S: 0, U: 1 })
  // A leap year is capped at the full 30 days, and a year before he joined gives 0.
  expect([leaveInfo(there, from('2020-01-01'), '2028').ent, leaveInfo(there, from('2027-01-01'), '2026').ent]).toEqual([
    30, 0,
  ])
})
