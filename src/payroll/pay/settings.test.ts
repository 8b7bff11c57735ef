/*
 * Checks the wording and the order of the audit entries that follow from changed pay rules, sheet
 * columns and an employee's rate.
 */
import { expect, test } from 'vitest'
import { firm } from '../sheet/testing'
import { typeRate } from '../sheet/typing'
import { saveColumns } from './changeformula'
import { changePayroll } from './settings'

test('the audit log tells which rules of pay changed, and whose rate', () => {
  const company = firm({ ali: { payType: 'hourly', hourlyRate: 10 } })
  // Only entries from here on are compared, whatever setting up the company wrote.
  const before = company.audit.length
  changePayroll(company, { hoursPeriod: 'tail', fineMode: 'manual' })
  changePayroll(company, { weekOff: [0, 5] })
  // A tailFrom of 25 equals the usual value in the rules, so it leaves no entry; hourlyOT goes
  // from its usual false to true and does.
  saveColumns(company, { columns: [], payroll: { tailFrom: 25, hourlyOT: true, msShow: { bonus: true }, msOff: {} } })
  typeRate(company, '2026-06', 'ali', 12)
  expect(company.audit.slice(before).map(({ action, detail }) => `${action}: ${detail}`)).toEqual([
    'Working hours period: month → tail',
    'Weekly off days: Sunday → Sunday, Friday',
    'Hourly staff: pay overtime premium: no → yes',
    'Master Sheet column shown: bonus',
    'Salary sheet columns saved: ',
    'Salary changed: ali Khan from 2026-06 · hour rate 10.00 → 12.00',
    'Employee saved: ali Khan',
  ])
})
