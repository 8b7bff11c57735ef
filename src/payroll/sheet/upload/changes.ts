/*
 * Turns an upload plan into a list of before and after texts, storing nothing itself. It takes the
 * plan row by row: first the fields of the employee, then the amounts of the month, then the days.
 * All three pass through one local function that drops whatever stays the same, so the list holds
 * real differences only.
 */
import type { Company } from '../../../core/company'
import { plain, qfmt } from '../../../core/money/money'
import { byId } from '../../../core/records/records'
import type { Employee } from '../../../core/staff'
import { fdate } from '../../../core/values/dates'
import { num } from '../../../core/values/values'
import { tsDay } from '../../attendance/days'
import { calcPay } from '../../pay/calc'
import { CHANNELS, chOf } from '../../pay/channels'
import { allHeads } from '../../pay/components'
import { msfItems } from '../../pay/formula'
import { runOf } from '../../pay/runs'
import { salaryAt } from '../../pay/salaries'
import { statusTxt } from '../../status'
import { dayValue } from '../columns'
import { EMP_COLS } from './empcolumns'
import { figureIn, type PlanRow, type UploadPlan } from './plan'

/** What an upload changes of somebody, as the user reads it before he says yes. */
export interface UploadChange {
  /**
   * Position in the list, as text; it is unique within one result but means nothing beyond it.
   */
  id: string
  code: string
  name: string
  what: string
  before: string
  after: string
}

/**
 * These keys are shown as one text, so a change of both status and date gives one line instead of
 * two.
 */
const STATUS: readonly string[] = ['status', 'statusDate', 'leaveDate']

/**
 * Needs the whole employee and not just the value, since the status text and the channel are
 * worked out from the record. The status keys are tested first; otherwise the two dates among them
 * would be caught by the date pattern below.
 */
function wordsOf(company: Company, employee: Employee, key: string): string {
  const value = employee[key as keyof Employee]
  if (STATUS.includes(key)) return statusTxt(employee)
  if (key === 'payChannel') return CHANNELS[chOf(employee)].name
  if (typeof value === 'number') return plain(company, value)
  return /Date$|Expiry$/.test(key) ? fdate(company, value) : String(value ?? '')
}

/** Fields of an employee by the heads of their columns. Status and its date are one matter. */
const fieldsIn = ({ fields }: PlanRow) =>
  [...new Set(Object.keys(fields).map(key => (STATUS.includes(key) ? 'status' : key)))].map(
    key => [key, EMP_COLS.find(([field]) => field === key)?.[1].split(' (')[0] ?? key] as const,
  )

export function changesIn(company: Company, plan: UploadPlan): UploadChange[] {
  const { month, heads = allHeads(company) } = plan
  const names = new Map([
    ...msfItems(heads).map(({ key, name }) => [key, name] as const),
    ['advThis', 'ADVANCES'],
    ['advRec', 'ADVANCE'],
  ])
  const run = runOf(company, month)
  const changes: UploadChange[] = []

  for (const row of plan.rows) {
    const employee = byId(company.employees, row.empId)
    // Counts the id from the entries pushed so far, so a dropped line leaves no gap.
    const say = (what: string, before: string, after: string) =>
      before !== after &&
      changes.push({ id: String(changes.length), code: row.code, name: row.name, what, before, after })
    if (employee) {
      // The comparison starts from the salary that holds in the month of the plan, which may
      // differ from today's.
      const paid = salaryAt(employee, month)
      const changed = { ...paid, ...row.fields }
      for (const [key, label] of fieldsIn(row)) say(label, wordsOf(company, paid, key), wordsOf(company, changed, key))
    } else {
      // Holds just the fields that the row brought, despite the cast; code and name are left out
      // of the text because the entry carries them already.
      const fresh = row.fields as Employee
      say(
        'New employee',
        '',
        fieldsIn(row)
          .filter(([key]) => key !== 'code' && key !== 'name')
          .map(([key, label]) => `${label} ${wordsOf(company, fresh, key)}`)
          .join(' · '),
      )
    }

    // Pay is calculated only if the row has amounts and the run has no row for this employee.
    // Somebody new has nothing stored to compare with.
    const amounts = Object.entries(row.amounts)
    const stored =
      employee && amounts.length
        ? (run?.rows.find(({ empId }) => empId === employee.id) ?? calcPay(company, employee, month))
        : undefined
    for (const [key, amount] of amounts)
      say(names.get(key) ?? key, plain(company, figureIn(stored, key)), plain(company, amount))

    // Days that had nothing before are counted by their text, whatever its case. “8”, “8” and “a”
    // become one line for 3 new days, 2 of 8 and 1 of A, while a day that replaces another gets
    // its own line.
    const fresh = new Map<string, number>()
    for (const [date, text] of Object.entries(row.days)) {
      const before = String(dayValue(employee && tsDay(company, employee.id, date)))
      if (before) say(fdate(company, date), before, text)
      else fresh.set(text.toUpperCase(), num(fresh.get(text.toUpperCase())) + 1)
    }
    const count = [...fresh.values()].reduce((sum, days) => sum + days, 0)
    if (count)
      say(`${count} new days`, '', [...fresh].map(([text, days]) => `${qfmt(company, days)} × ${text}`).join(', '))
  }
  return changes
}
