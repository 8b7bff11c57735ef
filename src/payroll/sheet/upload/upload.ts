import { Refusal } from '../../../core/access/access'
import { audit } from '../../../core/audit'
import type { Company } from '../../../core/company'
import { halfCoin } from '../../../core/money/money'
import { type ReadSheet, readFormulas, readSheets } from '../../../core/output/sheets'
import { byId, choose, whole } from '../../../core/records/records'
import type { PayRun, PayRunRow } from '../../../core/staff'
import { num } from '../../../core/values/values'
import { hoursPerDay, tsDay, writeDays } from '../../attendance/days'
import { type EmployeeDraft, employeeOf, newEmployee, storeEmployees } from '../../employees'
import { calcPay, typeInRow } from '../../pay/calc'
import { ensureRun, putRows, recalculate, renewDrafts, runOf } from '../../pay/runs'
import { openFrom } from '../../pay/salaries'
import { advanceFigures, typedDay } from '../typing'
import { countsOf, figureIn, joinRows, type PlanRow, type UploadPlan } from './plan'
import { readEmployees, readTwoSheets, unreadNote } from './reademployees'
import { readMaster } from './readmaster'

/** Some programs write formulas and leave it to others to work them out: every figure would be missing. */
function demandResults(sheets: readonly ReadSheet[], formulas: readonly ReadSheet[]) {
  const results = formulas.flatMap(([, rows], at) =>
    rows.flatMap((row, line) =>
      // An empty text is a result, too.
      row.flatMap((formula, place) => (formula && !/""/.test(String(formula)) ? [sheets[at]?.[1][line]?.[place]] : [])),
    ),
  )
  if (results.length && results.every(result => result == null))
    throw new Refusal(
      'The formulas of this workbook have no results. Open it in your spreadsheet program, save it there, and choose it again',
    )
}

/** Reads a file, and changes nothing. `month` is the one that counts where the file names none. */
export async function readUpload(company: Company, file: Blob, month: string): Promise<UploadPlan> {
  const [sheets, formulas] = [await readSheets(file), await readFormulas(file)]
  demandResults(sheets, formulas)
  const plan = readMaster(company, sheets, formulas, month)
  if (!plan) {
    const { rows, ...read } = readTwoSheets(company, sheets, month)
    return { ...read, rows: joinRows(rows) }
  }
  // Its other sheet has what there is no room for in the first.
  const list = sheets.find(([name]) => /^employees$/i.test(name))
  if (!list) return plan
  const { rows, warnings, unread } = readEmployees(company, list, plan.faults)
  return {
    ...plan,
    rows: joinRows([...plan.rows, ...rows]),
    warnings: [...plan.warnings, ...warnings, ...unreadNote(list[0], unread)],
  }
}

/** A day has at most 24 hours, but a firm's own sheet counts as it is. */
function dayIn(company: Company, text: string, empId: string, date: string) {
  const before = tsDay(company, empId, date)
  const usual = hoursPerDay(company)
  return num(text) > 24 ? { ...before, s: 'P', h: usual, ot: num(text) - usual } : typedDay(company, text, before)
}

/** What is said of an employee. Whoever is new has no changes. */
function draftIn(company: Company, month: string, { empId, code, name, fields, days }: PlanRow): EmployeeDraft {
  const employee = byId(company.employees, empId)
  // Late hours of the month before are paid only to those who were there.
  const worked = fields.payType === 'hourly' ? Object.keys(days) : []
  const [joinDate = ''] = [`${month}-01`, ...worked].sort()
  if (!employee) return [{ ...newEmployee(company), joinDate, ...fields, code, name }]
  return [employee, fields, { month: openFrom(company, month, employee.id), note: 'Salary sheet' }]
}

/** Somebody's row with his amounts. What follows from the days and the salary by itself goes on doing so. */
function rowWith(company: Company, month: string, { empId, amounts }: PlanRow): PayRunRow | undefined {
  const employee = employeeOf(company, empId ?? '')
  let row = runOf(company, month)?.rows.find(row => row.empId === empId)
  for (const [key, amount] of Object.entries(amounts)) {
    if (row && Math.abs(amount - figureIn(row, key)) <= halfCoin(company)) continue
    row ??= calcPay(company, employee, month)
    const figures = key === 'advDed' ? advanceFigures(row, amount) : [[key, amount] as const]
    for (const [key, value] of figures) row = typeInRow(company, employee, month, row, key, value)
  }
  return row
}

/** Does what a plan says. All of it, or nothing. */
export function applyUpload(company: Company, plan: UploadPlan) {
  const { month, rows, signs, heads, tailFrom, starts } = plan
  const counts = countsOf(plan)
  whole(company, () => {
    if (tailFrom) {
      choose(company, { payroll: { ...company.settings.payroll, hoursPeriod: 'tail', tailFrom } })
      audit(company, 'Working hours period', `from the ${tailFrom}th of the previous month (from the uploaded sheet)`)
    }
    if (signs) choose(company, { payroll: { ...company.settings.payroll, msSign: signs, heads } })
    const drafts = rows.map(row => draftIn(company, month, row))
    const people = drafts.map(([{ id }], at) => ({ ...(rows[at] as PlanRow), empId: id }))
    storeEmployees(
      company,
      drafts.filter(([, changes]) => !changes || Object.keys(changes).length),
    )
    if (starts || counts.amounts) ensureRun(company, month)
    const days = people.flatMap(({ empId, days }) =>
      Object.entries(days).map(([date, text]) => ({ empId, date, day: dayIn(company, text, empId, date) })),
    )
    if (days.length) writeDays(company, days)
    renewDrafts(company)
    if (runOf(company, month)?.status === 'draft') {
      // With those who are new.
      recalculate(company, month)
      const typed = people.flatMap(person => rowWith(company, month, person) ?? [])
      putRows(company, runOf(company, month) as PayRun, typed)
    }
    audit(company, 'Master Sheet upload', `${counts.added} new, ${counts.updated} updated, ${counts.days} days`)
  })
  return counts
}
