/*
 * Checks that hours at the end of a month are paid once, whichever month is approved first and
 * whatever changes in between. Each test sets up a small company with one employee, approves the
 * runs of May and June in a given order and compares the gross pay.
 */
import { expect, test } from 'vitest'
import { byId, choose } from '../../core/records/records'
import type { Employee, PayrollSettings } from '../../core/staff'
import { num } from '../../core/values/values'
import { storeEmployee } from '../employees'
import { approveRun, ensureRun, recalculate, reopenRun, runOf } from '../pay/runs'
import { firm } from '../sheet/testing'
import { writeDays } from './days'

const [MAY, JUNE] = ['2026-05', '2026-06'] as const
/**
 * From this day on, the hours of a month can be paid with the next one.
 */
const late = (tailFrom: number): Partial<PayrollSettings> => ({ hoursPeriod: 'tail', tailFrom })
const month: Partial<PayrollSettings> = { hoursPeriod: 'month' }

/** Somebody who gets 80 a day, for three days in May and one in June. */
function shop(payroll: Partial<PayrollSettings>, person: Partial<Employee> = {}) {
  const company = firm({ ali: { payType: 'hourly', hourlyRate: 10, ...person } }, payroll)
  // The 27th and the 30th lie on either side of a first late day of 30, and both are late from 26.
  const days = [`${MAY}-04`, `${MAY}-27`, `${MAY}-30`, `${JUNE}-01`]
  writeDays(
    company,
    days.map(date => ({ empId: 'ali', date, day: { s: 'P', h: 8, ot: 0 } })),
  )
  const rule = (payroll: Partial<PayrollSettings>) =>
    choose(company, { payroll: { ...company.settings.payroll, ...payroll } })
  const approve = (month: string) => {
    ensureRun(company, month)
    recalculate(company, month)
    approveRun(company, month)
  }
  const paid = (month: string) => num(runOf(company, month)?.rows[0]?.gross)
  return { company, rule, approve, paid }
}

// The last column is the order of approval. In the third case June goes first and `attPeriod`
// gives it 27 and 30 May besides its own day; May is then left with the 4th, though the rule has
// moved.
test.each<[string, before: Partial<PayrollSettings>, now: Partial<PayrollSettings>, order: string[]]>([
  ['begins to count late hours with the next month', month, late(26), [MAY, JUNE]],
  ['moves the first late day back', late(30), late(26), [MAY, JUNE]],
  ['moves it on', late(26), late(30), [JUNE, MAY]],
  ['stops before the earlier month is approved', late(26), month, [JUNE, MAY]],
])(
  'a company that %s pays each hour once, also when a month is reopened',
  (_, before, now, [first = '', second = '']) => {
    const { company, rule, approve, paid } = shop(before)
    approve(first)
    rule(now)
    approve(second)
    expect(paid(MAY) + paid(JUNE)).toBe(4 * 80)
    // The first month is worked out again under the new rule, so it has to respect what the other
    // one has already paid.
    reopenRun(company, first)
    approve(first)
    expect(paid(MAY) + paid(JUNE)).toBe(4 * 80)
  },
)

test.each([[[MAY, JUNE]], [[JUNE, MAY]]])(
  'whoever had a monthly salary isn’t paid its last days again by the hour: %s',
  order => {
    const { company, approve, paid } = shop(late(26), { payType: 'monthly', basic: 3000 })
    const ali = byId(company.employees, 'ali') as Employee
    // The hourly pay starts with June, so May still counts as a month of salary and leaves no late
    // days behind.
    storeEmployee(company, ali, { payType: 'hourly', hourlyRate: 10 }, { month: JUNE, note: '' })
    for (const month of order) approve(month)
    // June gets its single day of 8 hours at 10. With the two late days of May it would be 240.
    expect([paid(MAY), paid(JUNE)]).toEqual([3000, 80])
  },
)
