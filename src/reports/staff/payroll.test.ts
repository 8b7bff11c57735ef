/*
 * Runs one small company through two months of payroll and checks that the register, statutory,
 * dues, ledger and attendance reports agree with each other and with the books. The reports are
 * installed once, before the test. The steps build on each other: the first register is read while
 * May is approved but unpaid, and the later checks need Sam's payment.
 */
import { expect, test, vi } from 'vitest'
import { balances } from '../../books/balances'
import { newCompany } from '../../core/company'
import { openStore, storeWith } from '../../core/store'
import { writeDays } from '../../payroll/attendance/days'
import { newEmployee, storeEmployee } from '../../payroll/employees'
import { storeEntry } from '../../payroll/pay/entries'
import { approveAttendance, approveRun, ensureRun, payRun } from '../../payroll/pay/runs'
import { buildReport } from '../reports'
import { install as attendance } from './attendance'
import { install as payroll } from './payroll'

attendance()
payroll()
// Only Date is faked, which fixes today at 30 June 2026 and leaves real timers running.
vi.useFakeTimers({ now: new Date('2026-06-30T12:00'), toFake: ['Date'] })

test('reports on pay and attendance say what the books say', () => {
  const company = newCompany({})
  openStore(storeWith(company))
  const person = { ...newEmployee(company), joinDate: '2025-01-01' }
  storeEmployee(company, { ...person, id: 'ali', name: 'Ali', basic: 3000, nat: 'AE', fine: 40 })
  storeEmployee(company, { ...person, id: 'sam', name: 'Sam', basic: 2000 })
  writeDays(company, [{ empId: 'ali', date: '2026-05-04', day: { s: 'A', h: 0, ot: 0 } }])
  // More than one salary can cover: June's draft takes 2,000 of it and leaves Sam a net of 0.
  storeEntry(company, 'sam', 'loan', { date: '2026-06-05', amount: 2500, accountId: 'acCash', note: '' })
  for (const month of ['2026-04', '2026-05', '2026-06']) ensureRun(company, month)
  approveAttendance(company, '2026-05')
  approveRun(company, '2026-05')
  // Undefined cells join as empty text, which explains the runs of spaces in the expected lines.
  const see = (key: string, emp = '') => {
    const { rows, foot } = buildReport(company, key, { from: '2026-05-15', to: '2026-06-10', emp })
    return [...rows.map(({ cells }) => cells.join(' ')), foot?.join(' ')]
  }

  // Ali contributes 330 of the 2,900 that he earned.
  expect(see('payreg')).toEqual([
    '2026-05 Ali Approved 3000 100 0 0 0 0 0 2570',
    '2026-05 Sam Approved 2000 0 0 0 0 0 0 2000',
    '2026-06 Ali Draft 3000 0 0 0 0 0 0 2670',
    '2026-06 Sam Draft 2000 0 0 0 0 0 2000 0',
    'Total   10000 100 0 0 0 0 2000 7240',
  ])
  // Paying Sam alone makes the whole run part paid, and Ali's row shows that run status as well.
  payRun(company, '2026-05', new Map([['sam', 2000]]), {})
  expect(see('payreg')[0]).toContain('Ali Part paid')
  expect(see('statpay')).toEqual(['2026-05 Ali AE GPSSA pension (2023 law) 3000 330 375 705', 'Total     330 375 705'])
  expect(balances(company).get('STAT_PAY')).toBe(-705)
  // By 10 June Sam had 2,000 credited and 2,500 lent, so he owes 500; the salary payment isn't in
  // these figures.
  expect(see('empdue')).toEqual(['Ali  0 0 2570', 'Sam  2500 500 0', 'Total  2500 500 2570'])
  expect(see('empled', 'sam').at(-1)).toBe('   Total 2000 2500 -500')
  const may = buildReport(company, 'att', { to: '2026-05-31' })
  expect(may.rows[0]?.cells.slice(2, 4).concat(may.rows[0]?.cells.at(-1))).toEqual([0, 1, 40])
})
