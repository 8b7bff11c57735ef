import { Refusal } from '../../core/access/access'
import { demandUnlocked, despiteLimits } from '../../core/access/lock'
import { audit } from '../../core/audit'
import type { Company } from '../../core/company'
import { inCoins } from '../../core/money/money'
import { runEach } from '../../core/records/lists'
import { allBy, byId, put, remove, whole } from '../../core/records/records'
import { F } from '../../core/settings/features'
import type { Employee, PayRun, PayRunRow, StaffTransaction } from '../../core/staff'
import { monthEnd, today } from '../../core/values/dates'
import { type Figure, gid, groupBy, num } from '../../core/values/values'
import { wrappable } from '../../core/wrappable'
import { type DayChange, daysChanged } from '../attendance/days'
import { tsCanApprove, tsPer, tsStatus } from '../attendance/months'
import { employeesChanged, empsForMonth } from '../employees'
import { calcPay, empOtPaid, rowOv, typeInRow } from './calc'
import { type PayHead, payHeads } from './components'
import { paidOf } from './final'

declare module '../../core/staff' {
  interface PayRun {
    /** The components that the month was paid with. Later ones don't change its payslips. */
    heads?: readonly Pick<PayHead, 'k' | 'n' | 'type'>[]
  }

  interface PayRunRow {
    /** Of a final month: whether overtime was paid for itself, and the cost centre. Older ones follow the employee. */
    otPaid?: boolean
    cc?: string
  }
}

export const runOf = ({ payruns }: Company, month: string): PayRun | undefined => allBy(payruns, 'month', month)[0]

/** What becomes of a pay run, in words. */
export const RUN_ST = { draft: 'Draft', approved: 'Approved', part: 'Part paid', paid: 'Paid' } as const

/** The month's pay run, started if there is none. */
export function ensureRun(company: Company, month: string): PayRun {
  const known = runOf(company, month)
  if (known) return known
  const rows = empsForMonth(company, month).map(employee => calcPay(company, employee, month))
  const run: PayRun = { id: `PR-${month}`, month, status: 'draft', rows, created: today() }
  put(company, 'payruns', run)
  return run
}

/** A row as it is now: everything follows the days, the salary and the settings, but for what was typed. */
function renewed(company: Company, month: string, row: PayRunRow): PayRunRow[] {
  const employee = byId(company.employees, row.empId)
  if (!employee) return []
  const next = calcPay(company, employee, month, rowOv(company, row))
  return [row.manual ? { ...next, manual: true } : next]
}

const draftOf = (company: Company, month: string): PayRun => {
  const run = runOf(company, month)
  if (!run) throw new Refusal(`There is no pay run for ${month} yet`)
  if (run.status !== 'draft') throw new Refusal(`This month is ${run.status}. Use “Back to draft” to change it.`)
  return run
}

/** Puts rows into a draft: each takes the place of the one its employee has, or goes to the end. */
export function putRows(company: Company, run: PayRun, rows: readonly PayRunRow[]) {
  const left = new Map(rows.map(row => [row.empId, row]))
  const known = run.rows.map(row => left.get(row.empId) ?? row)
  for (const { empId } of known) left.delete(empId)
  put(company, 'payruns', { ...run, rows: [...known, ...left.values()] })
}

/** Works out a draft anew, with those who joined since. */
export function recalculate(company: Company, month: string) {
  const run = draftOf(company, month)
  const known = new Set(run.rows.map(({ empId }) => empId))
  const fresh = empsForMonth(company, month).filter(({ id }) => !known.has(id))
  const rows = [
    ...run.rows.flatMap(row => renewed(company, month, row)),
    ...fresh.map(employee => calcPay(company, employee, month)),
  ]
  put(company, 'payruns', { ...run, rows })
}

/**
 * Works out the rows of some employees anew, or of all, in all drafts from a day's month on: each follows from those
 * before.
 */
export const renewRows = wrappable((company: Company, date: string, empIds?: ReadonlySet<string>) => {
  const isMeant = ({ empId }: PayRunRow) => !empIds || empIds.has(empId)
  const drafts = company.payruns.filter(
    ({ month, status, rows }) => status === 'draft' && month >= date.slice(0, 7) && rows.some(isMeant),
  )
  const renew = ({ month, rows }: PayRun) => rows.flatMap(row => (isMeant(row) ? renewed(company, month, row) : row))
  if (drafts.length)
    put(
      company,
      'payruns',
      drafts.map(run => ({ ...run, rows: renew(run) })),
    )
})

/** Works out all drafts anew, when something changed that all salaries follow from. */
export const renewDrafts = (company: Company) => renewRows(company, '')

function followDays(company: Company, changes: readonly DayChange[]) {
  const [first = ''] = changes.map(({ date }) => date).sort()
  renewRows(company, first, new Set(changes.map(({ empId }) => empId)))
}
daysChanged.push(followDays)
employeesChanged.push((company, employees) => renewRows(company, '', new Set(employees.map(({ id }) => id))))

/** What somebody typed for an employee's month: a figure by its name, a component as "h:" and its key. */
export interface TypedFigure {
  empId: string
  month: string
  key: string
  value: unknown
}

/** Types figures in one step. Starts the run of a month that has none. */
export function typeFigures(company: Company, figures: readonly TypedFigure[]) {
  const known = figures.filter(({ empId }) => byId(company.employees, empId))
  whole(company, () => {
    for (const [month, typed] of groupBy(known, ({ month }) => month)) {
      ensureRun(company, month)
      const run = draftOf(company, month)
      const rows = new Map(run.rows.map(row => [row.empId, row]))
      for (const { empId, key, value } of typed) {
        const employee = byId(company.employees, empId) as Employee
        const row = rows.get(empId) ?? calcPay(company, employee, month)
        rows.set(empId, typeInRow(company, employee, month, row, key, value))
      }
      put(company, 'payruns', { ...run, rows: [...rows.values()] })
    }
  })
}

/** One typed figure of an employee's month. */
export const typeFigure = (company: Company, month: string, empId: string, key: string, value: unknown) =>
  typeFigures(company, [{ empId, month, key, value }])

/** Lets a figure that somebody typed follow from the rest again. */
export function untype(company: Company, month: string, empId: string, key: string) {
  const run = runOf(company, month)
  if (run?.status !== 'draft') return
  const free = (row: PayRunRow) => {
    const { [key]: _, ...ed } = row.ed ?? {}
    return { ...row, ed }
  }
  put(company, 'payruns', { ...run, rows: run.rows.map(row => (row.empId === empId ? free(row) : row)) })
  renewRows(company, month, new Set([empId]))
}

const hasDays = ({ timesheets }: Company, month: string) =>
  allBy(timesheets, 'month', month).some(({ days }) => Object.keys(days).length > 0)

/** Salaries follow approved attendance only. Whoever may approve it does so on the spot. Answers whether he did. */
export function approveAttendance(company: Company, month: string): boolean {
  const { status } = tsPer(company, month)
  if (!F(company, 'ts') || !hasDays(company, month) || status === 'approved' || status === 'locked') return false
  if (!tsCanApprove() || status === 'rejected')
    throw new Refusal(
      `Approve the timesheet of ${month} first (HR Management → Timesheet). Payroll is worked out from approved attendance only.`,
    )
  const why = 'approved together with payroll'
  whole(company, () => {
    if (status === 'draft') tsStatus(company, month, 'submitted', why)
    tsStatus(company, month, 'approved', why)
  })
  return true
}

/** Hear of salaries that became final or were paid. */
export const salariesDone: ((company: Company) => void)[] = []

/** Makes the salaries of a month final, and posts them to everybody's ledger. */
export function approveRun(company: Company, month: string) {
  const run = draftOf(company, month)
  demandUnlocked(company, monthEnd(month))
  if (!run.rows.length) throw new Refusal('Add at least one employee')
  const [first, ...others] = run.rows.filter(({ net }) => num(net) < 0)
  if (first) {
    const more = others.length ? ` and ${others.length} more` : ''
    const name = byId(company.employees, first.empId)?.name
    throw new Refusal(`A net pay is below zero. Lower the deductions of ${name}${more} first.`)
  }
  whole(company, () => {
    const heads = payHeads(company).map(({ k, n, type }) => ({ k, n, type }))
    const rows = run.rows.map(row => finalRowOf(company, row))
    const signs = company.settings.payroll.msSign
    put(company, 'payruns', { ...run, status: 'approved', approved: new Date().toISOString(), rows, heads, signs })
    if (hasDays(company, month) && tsPer(company, month).status === 'approved') tsStatus(company, month, 'locked')
    renewOthers(company, run)
    audit(company, 'Payroll approved', month)
  })
  runEach(salariesDone, company)
}

/** What a final month follows from stays with it, whatever changes of the employee. */
function finalRowOf(company: Company, row: PayRunRow): PayRunRow {
  const employee = byId(company.employees, row.empId)
  return employee ? { ...row, otPaid: empOtPaid(company, employee), cc: employee.cc ?? '' } : row
}

/** What follows in all drafts when a month is approved or reopened: late days and what was paid ahead count in only one. */
const renewOthers = (company: Company, { rows }: PayRun) =>
  renewRows(company, '', new Set(rows.map(({ empId }) => empId)))

/** Payments that were made for all salaries of a month. What somebody got from his own ledger isn't among them. */
export const paymentsOf = ({ empTx }: Company, { id }: PayRun): readonly StaffTransaction[] =>
  allBy(empTx, 'payrunId', id)

/** What is left to be paid of somebody's salary. */
export const leftToPay = (company: Company, run: PayRun, { empId, net }: PayRunRow): number =>
  Math.max(0, inCoins(company, num(net) - paidOf(company, run, empId)))

/** How far a month of salaries is. It is paid when nobody has anything left to get, whatever others got too much. */
export function runState(company: Company, run: PayRun): keyof typeof RUN_ST {
  if (run.status === 'draft') return 'draft'
  if (run.rows.every(({ empId }) => !paidOf(company, run, empId))) return 'approved'
  return run.rows.some(row => leftToPay(company, run, row) > 0) ? 'part' : 'paid'
}

/** Takes a run back to a draft, with the payments that were made for it. */
export function reopenRun(company: Company, month: string) {
  const run = runOf(company, month)
  if (!run || run.status === 'draft') return
  const payments = paymentsOf(company, run)
  demandUnlocked(company, monthEnd(month))
  const { approved, paidDate, heads, signs, ...draft } = run
  whole(company, () => {
    despiteLimits(() =>
      remove(
        company,
        'empTx',
        payments.map(({ id }) => id),
      ),
    )
    put(company, 'payruns', { ...draft, status: 'draft' })
    if (tsPer(company, month).status === 'locked') tsStatus(company, month, 'approved')
    renewOthers(company, run)
    audit(company, 'Payroll reopened', month)
  })
}

/** Records what was paid of the salaries of a month. Answers how many people got something. */
export function payRun(
  company: Company,
  month: string,
  amounts: ReadonlyMap<string, Figure>,
  { date = today(), accountId = '' },
): number {
  const run = runOf(company, month)
  if (!run || run.status === 'draft') throw new Refusal('Approve the pay run first')
  const entries = [...amounts].flatMap(([empId, amount]): StaffTransaction[] => {
    const paid = inCoins(company, num(amount))
    const note = `Salary ${month}`
    return paid > 0
      ? [{ id: `et${gid()}`, empId, date, type: 'salary', amount: paid, accountId, note, payrunId: run.id }]
      : []
  })
  if (!entries.length) throw new Refusal('Nobody ticked')
  whole(company, () => {
    put(company, 'empTx', entries)
    put(company, 'payruns', { ...run, status: 'paid', paidDate: date })
    renewRows(company, '', new Set(entries.map(({ empId }) => empId)))
    audit(company, 'Payroll paid', month)
  })
  runEach(salariesDone, company)
  return entries.length
}
