import { Refusal } from '../../core/access/access'
import type { Company } from '../../core/company'
import { whole } from '../../core/records/records'
import type { Employee, PayRunRow, TimesheetDay } from '../../core/staff'
import { monthEnd, today, xDate } from '../../core/values/dates'
import { readNumber } from '../../core/values/values'
import { employeeOf, storeEmployee } from '../employees'
import { calcPay, isMonthly } from '../pay/calc'
import { runOf, typeFigure, untype } from '../pay/runs'
import { openFrom, salaryAt } from '../pay/salaries'
import { cellParse, retyped } from '../timesheet/cells'

// What is typed into the cells of the salary sheet, or comes with a workbook.

/** An amount as it was typed; nothing counts as 0. */
export function amountTyped(typed: string): number {
  const amount = readNumber(typed)
  const why = Number.isNaN(amount) ? 'numbers only' : amount < 0 && 'it cannot be negative'
  if (why) throw new Refusal(`“${typed.slice(0, 20)}” not saved – ${why}`)
  return amount
}

/**
 * What somebody is paid for an hour or a day, from a month on. Whoever had a monthly salary is paid by the hour from
 * then on. Answers the month from which it counts, and whether he is paid otherwise.
 */
export function typeRate(company: Company, month: string, empId: string, rate: number) {
  const employee = employeeOf(company, empId)
  const from = openFrom(company, month, empId)
  const salary = salaryAt(employee, from)
  const isNew = isMonthly(salary) && rate > 0
  const change: Partial<Employee> =
    salary.payType === 'daily' ? { dailyRate: rate } : { hourlyRate: rate, ...(isNew && { payType: 'hourly' }) }
  whole(company, () => {
    storeEmployee(company, employee, change, { month: from, note: '' })
    // An amount that was typed for the month would hide the new one.
    untype(company, from, empId, 'gross')
  })
  return { from, isNew }
}

/** What is taken back of advances each month. */
export const typeInstallment = (company: Company, empId: string, installment: number) =>
  storeEmployee(company, employeeOf(company, empId), { installment })

/** The figures of one total for all advances that are taken back: first those of this month, then older ones. */
export const advanceFigures = ({ advThis = 0 }: PayRunRow, total: number): [key: string, value: number][] =>
  total < advThis
    ? [
        ['advThis', total],
        ['advRec', 0],
      ]
    : [['advRec', total - advThis]]

export function typeAdvances(company: Company, month: string, empId: string, total: number) {
  const row = runOf(company, month)?.rows.find(row => row.empId === empId)
  const figures = advanceFigures(row ?? calcPay(company, employeeOf(company, empId), month), total)
  whole(company, () => {
    for (const [key, value] of figures) typeFigure(company, month, empId, key, value)
  })
}

/** A day as it was typed, in hours or as a code. Hours change nothing else that is known of it. */
export function typedDay(company: Company, typed: string, before?: TimesheetDay): TimesheetDay | undefined {
  const day = cellParse(company, typed.replace(/^-$/, ''))
  return day?.s === 'P' && before ? { ...before, ...day } : retyped(before, day)
}

/** Texts of an employee that stand in the sheet. */
export type SheetText = 'rem' | 'site' | 'trade'

/** "On leave (7-5-24)", as `statusTxt` writes it. A text without a day keeps the one that was there. */
export function readStatus(typed: string): Partial<Employee> {
  const text = typed.toLowerCase()
  const status = (['leave', 'cancel', 'left'] as const).find(status => text.includes(status)) ?? 'active'
  const date = xDate(/\((.+)\)/.exec(text)?.[1])
  return { status, ...(date && { [status === 'left' ? 'leaveDate' : 'statusDate']: date }) }
}

export function typeText(company: Company, month: string, empId: string, key: SheetText, typed: string) {
  const employee = employeeOf(company, empId)
  const text = typed.trim()
  const change = key === 'rem' ? readStatus(text) : { [key]: text }
  // Whoever left in a month that is over wasn't there afterwards.
  const isPast = change.status === 'left' && !employee.leaveDate && monthEnd(month) < today()
  storeEmployee(company, employee, { ...(isPast && { leaveDate: monthEnd(month) }), ...change })
}
