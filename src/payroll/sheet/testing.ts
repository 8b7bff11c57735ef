/*
 * Sets up a company for payroll tests and fills its June with attendance. The company comes first:
 * the days are written into it, for one of the ids it was built with.
 */
import { newCompany } from '../../core/company'
import { choose, put } from '../../core/records/records'
import type { Employee, PayrollSettings, TimesheetDay } from '../../core/staff'
import { openStore, storeWith } from '../../core/store'
import { writeDays } from '../attendance/days'
import { newEmployee } from '../employees'

/** A firm whose people are called by their ids. */
export function firm(people: Record<string, Partial<Employee>>, payroll: Partial<PayrollSettings> = {}) {
  const company = newCompany({})
  openStore(storeWith(company))
  // What a test passes is laid over the new company's own payroll settings, so it names just what
  // differs.
  choose(company, { payroll: { ...company.settings.payroll, ...payroll } })
  const employees = Object.entries(people).map(([id, more]) => ({
    ...newEmployee(company),
    id,
    code: id.toUpperCase(),
    name: `${id} Khan`,
    joinDate: '2024-01-01',
    ...more,
  }))
  put(company, 'employees', employees)
  return company
}

/** Days of June one after another: "8 A 8+2 H". */
export function worked(
  company: ReturnType<typeof firm>,
  empId: string,
  days: string,
  more: Partial<TimesheetDay> = {},
) {
  writeDays(
    company,
    days.split(' ').map((text, at) => {
      // “8+2” splits into 8 hours and 2 of overtime; without a plus the overtime is 0.
      const [code = '', ot = 0] = text.split('+')
      const isHours = /\d/.test(code)
      // H stands for 4 hours and other codes for none, so “8 A 8+2 H” gives 8, 0, 8 and 4 hours on
      // 1 to 4 June.
      const h = isHours ? Number(code) : code === 'H' ? 4 : 0
      const day = { s: isHours ? 'P' : code, h, ot: Number(ot), ...more }
      return { empId, date: `2026-06-${String(at + 1).padStart(2, '0')}`, day }
    }),
  )
}
