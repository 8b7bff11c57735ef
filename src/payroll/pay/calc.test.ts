/*
 * Checks how calcPay turns an employee, his attendance codes, the payroll settings and his ledger
 * entries into one row of a pay run. `shop` builds a company for June 2026 from short notations,
 * and `pay` calculates its only employee. The table covers one rule per case; the last test
 * follows a whole row, then types over an amount and calculates again from what was typed.
 */
import { expect, test } from 'vitest'
import { type Company, newCompany } from '../../core/company'
import type { Settings } from '../../core/settings/settings'
import type { Employee, PayRunRow, PayrollSettings, StaffTransaction, Timesheet } from '../../core/staff'
import { openStore, storeWith } from '../../core/store'
import { newEmployee } from '../employees'
import { calcPay, fineLadder, type PayOverride, rowOv, typeInRow } from './calc'

/** A company with one employee. `days` are his codes in the month, one after another. */
function shop(
  person: Partial<Employee>,
  days: string,
  payroll: Partial<PayrollSettings> = {},
  empTx: Partial<StaffTransaction>[] = [],
  more: Partial<Settings> = {},
) {
  // This first company only supplies defaults for the employee and the settings; the one returned
  // at the end holds the test's data.
  const company = newCompany({})
  openStore(storeWith(company))
  const employee: Employee = { ...newEmployee(company), id: 'ali', name: 'Ali', joinDate: '2020-01-01', ...person }
  const codes = days.split(' ').filter(Boolean)
  // The position gives the day, so the third code is day 03. `P+2` is 8 hours and 2 of overtime,
  // `H` is 4 hours, and other codes have none.
  const marked = codes.map((code, at) => {
    const [s = '', ot = '0'] = code.split('+')
    return [String(at + 1).padStart(2, '0'), { s, h: s === 'P' ? 8 : s === 'H' ? 4 : 0, ot: Number(ot) }]
  })
  const sheet: Timesheet = { id: 'ali_2026-06', empId: 'ali', month: '2026-06', days: Object.fromEntries(marked) }
  // Entries are advances of January unless they say otherwise, so they count as old debts in June;
  // a case that needs a new advance gives a date in June.
  const entries = empTx.map((entry, at) => ({
    id: `t${at}`,
    empId: 'ali',
    date: '2026-01-05',
    type: 'advance' as const,
    amount: 0,
    accountId: 'acCash',
    note: '',
    ...entry,
  }))
  const settings = { ...company.settings, ...more, payroll: { ...company.settings.payroll, ...payroll } }
  return newCompany({ employees: [employee], timesheets: [sheet], empTx: entries, settings })
}
const pay = (company: Company, typed?: PayOverride, month = '2026-06') =>
  calcPay(company, company.employees[0] as Employee, month, typed)

/**
 * Together 4000 a month, which is 133.33 a day when divided by 30.
 */
const monthly = { basic: 3000, housing: 1000 }
const hourly = { payType: 'hourly', hourlyRate: 20 } as const

// In the first case, 2.5 days at 133.33 are deducted, but only the two whole absences are fined, 2
// × 50. Who joins on the 10th is paid 21 of 30 days: 4000 × 21 / 30 = 2800. Where money runs
// short, new advances come before instalments: of 1000, 900 goes to the new one and only 100 of
// the instalment of 200 is left.
test.each<[string, Company, Partial<PayRunRow>]>([
  [
    'absence and half days of a month',
    shop(monthly, 'A A H', { fine: 50, fineMode: 'auto' }),
    { absDays: 2.5, dRate: 133.33, absentDed: 333.33, fine: 100 },
  ],
  ['the days of the month itself', shop(monthly, 'A', { dayBasis: 'month' }), { dRate: 133.33, absentDed: 133.33 }],
  ['who joined on the 10th', shop({ ...monthly, joinDate: '2026-06-10' }, ''), { gross: 2800 }],
  ['who left on the 20th', shop({ ...monthly, leaveDate: '2026-06-20' }, ''), { gross: 2666.67 }],
  [
    'absence before somebody joined, which no salary is paid for',
    shop({ ...monthly, joinDate: '2026-06-10' }, 'A U H', { fine: 50, fineMode: 'auto' }),
    { gross: 2800, absentDed: 0, fine: 0 },
  ],
  [
    'hours before somebody joined and after his last day',
    shop({ ...hourly, joinDate: '2026-06-02', leaveDate: '2026-06-04' }, 'P+1 P P+2 P P'),
    { gross: 520, att: expect.objectContaining({ marked: 3 }) },
  ],
  ['hours, with overtime among them', shop(hourly, 'P P+2'), { gross: 360, otPay: 0, absentDed: 0 }],
  ['hours, with overtime paid apart', shop({ ...hourly, otMode: 'paid' }, 'P P+2'), { gross: 320, otPay: 50 }],
  ['days', shop({ payType: 'daily', dailyRate: 100 }, 'P P H L W A'), { gross: 350, absDays: 1, absentDed: 0 }],
  [
    'a fine by the table',
    shop(monthly, 'A A H', { fineMode: 'ladder', fineLadder: [0, 10, 20, 30] }),
    { fine: 30, fineSug: 30 },
  ],
  [
    'old advances in instalments, new ones at once',
    shop({ ...monthly, installment: 200 }, '', {}, [{ amount: 700 }, { amount: 300, date: '2026-06-05' }]),
    { prevBal: -1000, advThis: 300, advRec: 200, net: 3500 },
  ],
  [
    'new advances that aren’t taken back at once',
    shop({ ...monthly, installment: 200 }, '', { advThisAuto: false }, [{ amount: 300, date: '2026-06-05' }]),
    { advThis: 0, advRec: 200, net: 3800 },
  ],
  [
    'a whole month of unpaid days, of which there are more than a salary has',
    shop({ basic: 3000, joinDate: '2026-06-02' }, 'U '.repeat(30)),
    { gross: 2900, absentDed: 2900, net: 0 },
  ],
  [
    'contributions for a whole month of somebody who came at its end',
    shop({ basic: 6000, joinDate: '2026-06-29', nat: 'AE', installment: 90 }, '', {}, [{ amount: 500 }]),
    { gross: 400, statEmp: 400, statEr: 1010, advRec: 0, net: 0 },
  ],
  [
    'old-age benefits of a month without hours',
    shop(hourly, '', {}, [], { country: 'PK' }),
    { statEmp: 0, statEr: 2400, net: 0 },
  ],
  [
    'advances of more than the month has',
    shop({ basic: 1000, installment: 200 }, '', {}, [{ amount: 700 }, { amount: 900, date: '2026-06-05' }]),
    { advThis: 900, advRec: 100, net: 0 },
  ],
])('%s', (_, company, expected) => {
  // Only the fields that a case names are compared, so a new field in the row breaks nothing here.
  expect(pay(company)).toMatchObject(expected)
})

test('a whole row adds up, and what was typed stays while everything else follows', () => {
  const person = {
    basic: 2000,
    housing: 500,
    transport: 300,
    otherAllow: 200,
    otMode: 'paid',
    installment: 150,
  } as const
  const advances = [{ amount: 400 }, { amount: 200, date: '2026-06-02' }]
  const company = shop(person, 'A A U H P+6', { fineMode: 'auto', fine: 50 }, advances)
  // `_ed` marks which fields were typed; a head is marked with `h:` before its name.
  const row = pay(company, { heads: { gas: 25 }, bonus: 100, _ed: { 'h:gas': true, bonus: true } })
  // Earned is 3000 − 350 + 62.5 + 100 = 2812.5, with the bonus in it. The fine of 100 and the 25
  // for gas leave 2687.5, and the advances of 200 and 150 leave 2337.5.
  expect(row).toMatchObject({
    gross: 3000,
    dRate: 100,
    absDays: 3.5,
    absentDed: 350,
    otPay: 62.5,
    fine: 100,
    advThis: 200,
    advRec: 150,
    earned: 2812.5,
    afterDed: 2687.5,
    net: 2337.5,
    prevBal: -600,
  })
  const [employee] = company.employees as [Employee]
  const raised = typeInRow(company, employee, '2026-06', row, 'gross', '3300')
  // The 300 more in gross goes straight to net, 2337.5 + 300, while the deduction for absence
  // stays at 350.
  expect(raised).toMatchObject({
    gross: 3300,
    absentDed: 350,
    bonus: 100,
    heads: { gas: 25 },
    manual: true,
    net: 2637.5,
  })
  // What rowOv keeps of a row must be enough to calculate the same row again.
  expect(pay(company, rowOv(company, raised))).toMatchObject({ gross: 3300, net: 2637.5 })
  // The ladder is the default one here, since `shop` was given only `fine` and `fineMode`. Half
  // days count too: 2 days cost 100, and 2.5 cost 180.
  expect([0, 1, 2, 2.5, 10, 11].map(days => fineLadder(company, days))).toEqual([0, 0, 100, 180, 750, 0])
})
