/*
 * Uploads May and then June for 300 people as spreadsheets with deliberate slips, and compares the
 * resulting net pay with sums worked out independently while the rows are drawn. The months must
 * run in this order: June repeats the last days of May, which are kept from the first round, and
 * May is approved before June is read.
 */
import { expect, test } from 'vitest'
import { type Cell, xlsxBlob } from '../../../core/output/sheets'
import { byId } from '../../../core/records/records'
import { chance } from '../../../core/sample/chance'
import type { Employee } from '../../../core/staff'
import { num } from '../../../core/values/values'
import { monthDays } from '../../attendance/days'
import { approveAttendance, approveRun, runOf } from '../../pay/runs'
import { firm } from '../testing'
import { applyUpload, readUpload } from './upload'

// Two months that come as a firm's own sheets, with slips in them, against sums over what can be read there.

const draw = chance()
const pick = <Value>(...values: Value[]) => values[draw(0, values.length - 1)] as Value

/**
 * Person number `at` gets entry `at % 3`; the sums in `earned` rely on the same order.
 */
const PAY: Partial<Employee>[] = [
  { payType: 'hourly', hourlyRate: 7.5 },
  { payType: 'daily', dailyRate: 90 },
  { payType: 'monthly', basic: 3000 },
]
/**
 * Unreadable or forbidden as a fine; “1OO” is written with letters O.
 */
const SLIPS = ['8h', '1OO', '#REF!', '-5']

test('two uploaded months of 300 people come to what can be read in them, and each slip is named', async () => {
  const company = firm(Object.fromEntries(Array.from({ length: 300 }, (_, at) => [`p${at}`, PAY[at % 3] ?? {}])))
  const before = new Map<string, Cell[]>()

  for (const month of ['2026-05', '2026-06']) {
    const days = Array.from({ length: monthDays(month) }, (_, at) => at + 1)
    // June repeats the last days of May, which were paid with May.
    const late = before.size ? [30, 31] : []
    const slips: number[] = []
    const owed = new Map<string, number>()
    const rows = company.employees.map(({ id, code, name }, at): Cell[] => {
      const cells = days.map(() => pick<Cell>(8, 8, 8, 8, 10, 'A'))
      const [fine, bonus] = [pick<Cell>(0, 50), pick(0, 120.5)]
      const given = at % 20 === 7 ? SLIPS[(at / 20) & 3] : fine
      if (at % 20 === 13) cells[4] = 'XX'
      // Title, empty row and heads come first, so person 0 stands in spreadsheet row 4.
      if (given !== fine || cells[4] === 'XX') slips.push(at + 4)

      const worked = cells.filter(cell => typeof cell === 'number')
      const hours = worked.reduce((sum, cell) => sum + cell, 0)
      const absent = cells.filter(cell => cell === 'A').length
      // Hours × 7.5, days worked × 90, or 3000 less 100 for each absence, in May too. “XX” is
      // neither a number nor “A”, so it earns nothing and costs a monthly salary nothing.
      const earned = [hours * 7.5, worked.length * 90, 3000 - absent * 100][at % 3] ?? 0
      // A fine that can't be read is not deducted, though the rest of its row still counts.
      owed.set(name, earned - (given === fine ? num(fine) : 0) + bonus)
      // Must be read before the next line overwrites May's cells with June's.
      const tail = before.get(id)?.slice(-late.length) ?? []
      before.set(id, cells)
      return [code, name, at % 3 ? '' : 7.5, given, bonus, ...tail, ...cells]
    })
    const heads = ['SPONSOR', 'EMPLOYEE NAME', 'HOUR RATE', 'FINES', 'BONUS (+)', ...late, ...days]
    const title = ['SALARY FOR', late.length ? 'JUNE' : 'MAY', 2026]
    // Has to be recognised as a sum: taken for a person, it would add an employee and a figure of
    // 9999.
    const sums = ['', 'Grand Total', '', 9999, 9999]
    const plan = await readUpload(company, await xlsxBlob([['Salaries', [title, [], heads, ...rows, sums]]]), month)
    expect(plan.faults.map(({ row }) => row)).toEqual(slips)

    applyUpload(company, plan)
    const paid = runOf(company, month)?.rows.map(({ empId, net }) => [byId(company.employees, empId)?.name, net])
    expect(paid).toEqual([...owed])
    approveAttendance(company, month)
    approveRun(company, month)
  }
  // No name was added twice, and the repeated days taught the settings that the tail starts on the
  // 30th.
  expect([company.employees.length, company.settings.payroll.tailFrom]).toEqual([300, 30])
})
