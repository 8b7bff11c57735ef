/*
 * Takes back one import by working through the undo steps it recorded, which hold what each
 * touched piece looked like after the import and, unless it was new, before it. A first pass only
 * reads: it compares the present records with the "after" side and collects reasons to refuse,
 * counts of later edits and the new people who have to stay. `demandRollback` turns that into a
 * refusal or a preview, and `rollBack` runs it again before writing the "before" side back: people
 * first, then days, pay items and salary components.
 */
import { Refusal } from '../../core/access/access'
import { audit } from '../../core/audit'
import type { Company } from '../../core/company'
import { whyStays } from '../../core/kinds/collections'
import { stored, usedAmong } from '../../core/kinds/references'
import { allBy, byId, choose, put, remove, whole } from '../../core/records/records'
import type { Employee, PayRunRow } from '../../core/staff'
import { groupBy } from '../../core/values/values'
import { tsRec, writeDays } from '../../payroll/attendance/days'
import { tsEditable, tsPer } from '../../payroll/attendance/months'
import { employeesChanged } from '../../payroll/employees'
import { finalRuns } from '../../payroll/pay/final'
import { renewDrafts, renewRows, runOf } from '../../payroll/pay/runs'
import { type HrImport, type TypedPart, typedPart, type UndoStep } from './log'

type Step<Type extends UndoStep['t']> = Extract<UndoStep, { t: Type }>
const stepsOf = <Type extends UndoStep['t']>({ undo }: HrImport, type: Type) =>
  undo.filter((step): step is Step<Type> => step.t === type)

/**
 * Compares by JSON text, so the order of keys counts, and a key set to undefined equals a missing
 * one.
 */
const isSame = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other)

const keysOf = ({ after }: Step<'var'>) => Object.keys(after.ed ?? {})
const rowOf = (company: Company, { empId, ym }: Step<'var'>) =>
  runOf(company, ym)?.rows.find(row => row.empId === empId)

/** What a rollback would meet. */
interface Rollback {
  /** Any of these refuses it. */
  reasons: readonly string[]
  /** Days and pay items that somebody changed since: they go back, too. */
  days: number
  items: number
  /** New people of whom there is more by now. */
  staying: readonly Employee[]
}

/** Why the salary that an import gave somebody has to stay. */
function paidSince(company: Company, { empId, before, after }: Step<'emp'>): string | undefined {
  // Entries are matched as text, so one that the import altered counts as new, just like one it
  // added.
  const known = before.salHist?.map(entry => JSON.stringify(entry)) ?? []
  const first = after.salHist?.find(entry => entry.from !== '0000-00' && !known.includes(JSON.stringify(entry)))
  // Months compare as text. A salary from 2026-05 is held by a final run of 2026-06, but not by
  // one of 2026-04.
  const run = first && finalRuns(company, empId).find(({ month }) => month >= first.from)
  return run && `pay run ${run.month} is ${run.status}`
}

function rollbackOf(company: Company, entry: HrImport): Rollback {
  // A set, so a reason met by hundreds of steps is told once. `paidSince` may add undefined, which
  // is taken out at the end.
  const reasons = new Set<string | undefined>()
  // New people who were deleted since are passed over: there is nothing left to remove.
  const fresh = stepsOf(entry, 'new').flatMap(step => {
    const employee = byId(company.employees, step.empId)
    return employee ? [{ ...step, employee }] : []
  })
  // Drafts of salaries follow by themselves.
  const used = usedAmong({ ...company, payruns: [] }, 'employees', new Set(fresh.map(({ empId }) => empId)))
  // These are kept rather than refused, so the rest of the import can still go back.
  const staying = fresh.flatMap(({ empId, employee }) =>
    used.has(empId) || whyStays(company, 'employees', employee) ? employee : [],
  )
  // Final pay runs and entries in `empTx` refuse the whole rollback, even for somebody who would
  // stay. A later change refuses only where the person would be removed, as the change would be
  // lost with him.
  for (const { empId, employee, after } of fresh)
    if (finalRuns(company, empId).length || allBy(company.empTx, 'empId', empId).length)
      reasons.add(`${employee.name} is already in an approved/paid pay run`)
    else if (!staying.includes(employee) && !isSame(employee, after))
      reasons.add(`${employee.name} was changed after the import`)
  for (const step of stepsOf(entry, 'emp')) {
    const employee = byId(company.employees, step.empId)
    if (employee && !isSame(employee, step.after)) reasons.add(`${employee.name} was changed after the import`)
    reasons.add(paidSince(company, step))
  }
  // These two only tell the user what would be overwritten; they never refuse anything.
  let [days, items] = [0, 0]
  for (const { empId, ym, after } of stepsOf(entry, 'att')) {
    if (!tsEditable(company, ym)) reasons.add(`timesheet ${ym} is ${tsPer(company, ym).status}`)
    const now = tsRec(company, empId, ym)?.days ?? {}
    // Only days that the import wrote are compared. If it wrote 05 and 06 and somebody changed 06
    // since, this adds 1.
    days += Object.keys(after).filter(key => !isSame(now[key], after[key])).length
  }
  for (const step of stepsOf(entry, 'var')) {
    // A month without a run counts as a draft, so it doesn't stand in the way.
    const { status = 'draft' } = runOf(company, step.ym) ?? {}
    if (status !== 'draft') reasons.add(`pay run ${step.ym} is ${status}`)
    const row = rowOf(company, step)
    // Where the row is gone, each of its imported items counts as changed.
    items += keysOf(step).filter(
      key => !row || !isSame(typedPart(row, [key]), typedPart(step.after as PayRunRow, [key])),
    ).length
  }
  const [heads] = stepsOf(entry, 'heads')
  if (heads && !isSame(heads.after, company.settings.payroll.heads))
    reasons.add('salary components were changed after the import')
  // Without this, the cast to strings below would be untrue and a lone undefined would refuse the
  // rollback.
  reasons.delete(undefined)
  return { days, items, staying, reasons: [...reasons] as string[] }
}

/** What has to be refused before the user is asked whether he is sure. */
export function demandRollback(company: Company, id: string): Rollback {
  const entry = stored(company, 'hrImports', id)
  const found = rollbackOf(company, entry)
  const { reasons, staying } = found
  if (reasons.length)
    throw new Refusal(`Cannot roll back: ${reasons.slice(0, 3).join('; ')}${reasons.length > 3 ? ' …' : ''}`)
  // Only steps for new people can stay, so equal counts mean that nothing would be taken back.
  // With 300 new people, 300 staying is refused and 299 goes ahead. An entry with no steps passes.
  if (staying.length && staying.length === entry.undo.length)
    throw new Refusal('Cannot roll back: all of them have days or other records by now. Roll these back first.')
  return found
}

/** A row as it was before some of its figures were typed. Others that were typed since stay. */
function untyped(row: PayRunRow, step: Step<'var'>): PayRunRow | undefined {
  // Only the keys that the import typed are reset. If `ed` holds a and b and the import typed b, a
  // is carried over as it is now.
  const keys = keysOf(step)
  const { manual, ...was }: TypedPart = step.before ?? typedPart({} as PayRunRow, keys)
  const others = Object.fromEntries(Object.entries(row.ed ?? {}).filter(([key]) => !keys.includes(key)))
  const ed = { ...others, ...was.ed }
  const isTyped = Object.keys(ed).length > 0
  // Returning nothing drops the row: no earlier state was recorded, the import didn't open the
  // run, and no typed figure is left.
  if (!step.before && !step.newRun && !isTyped) return
  // The order matters: earlier figures go over the present row, `heads` are merged one by one so
  // that others survive, and the merged `ed` comes last because both sides may bring their own.
  const { manual: _, ...left } = { ...row, ...was, heads: { ...row.heads, ...was.heads }, ed }
  // `manual` is left out rather than set to false, so a row that never had it gets its old shape
  // back.
  return isTyped || manual ? { ...left, manual: true } : left
}

function takeBackItems(company: Company, steps: readonly Step<'var'>[]) {
  // Grouped by month, so that each run is written once with all its rows.
  for (const [month, typed] of groupBy(steps, ({ ym }) => ym)) {
    const run = runOf(company, month)
    if (!run) continue
    const byEmployee = new Map(typed.map(step => [step.empId, step]))
    const rows = run.rows.flatMap(row => {
      const step = byEmployee.get(row.empId)
      return (step ? untyped(row, step) : row) ?? []
    })
    // A run that the import opened goes too, unless a row in it is still marked as manual.
    if (typed.some(({ newRun }) => newRun) && !rows.some(({ manual }) => manual)) remove(company, 'payruns', run.id)
    else {
      put(company, 'payruns', { ...run, rows })
      // What was stored with them is out of date.
      renewRows(company, month, new Set(byEmployee.keys()))
    }
  }
}

function takeBackDays(company: Company, steps: readonly Step<'att'>[]) {
  if (!steps.length) return
  // A day that was empty before the import is passed as undefined.
  writeDays(
    company,
    steps.flatMap(({ empId, ym, before, after }) =>
      Object.keys(after).map(key => ({ empId, date: `${ym}-${key}`, day: before[key] })),
    ),
  )
  // Read again after the write, since only then does it show which sheets have neither days nor a
  // note left.
  const sheets = steps.flatMap(({ empId, ym }) => tsRec(company, empId, ym) ?? [])
  const blank = sheets.filter(({ days, note }) => !Object.keys(days).length && !note)
  remove(
    company,
    'timesheets',
    blank.map(({ id }) => id),
  )
}

function takeBackPeople(company: Company, entry: HrImport, staying: readonly Employee[]) {
  // Somebody deleted since the import is not brought back by his old record.
  const before = stepsOf(entry, 'emp').flatMap(step => (byId(company.employees, step.empId) ? step.before : []))
  const gone = stepsOf(entry, 'new').filter(({ empId }) => !staying.some(({ id }) => id === empId))
  put(company, 'employees', before)
  remove(
    company,
    'employees',
    gone.map(({ empId }) => empId),
  )
  // Listeners hear once, after both writes, of the restored records and of the removed people as
  // the import had left them.
  const changed = [...before, ...gone.map(({ after }) => after)]
  if (changed.length) for (const hear of employeesChanged) hear(company, changed)
}

/** Puts everything back as it was before an import. */
export function rollBack(company: Company, id: string) {
  const entry = stored(company, 'hrImports', id)
  if (entry.undone) return
  // Checked again, because the books may have changed while the user was being asked.
  const { staying } = demandRollback(company, id)
  whole(company, () => {
    takeBackPeople(company, entry, staying)
    takeBackDays(company, stepsOf(entry, 'att'))
    takeBackItems(company, stepsOf(entry, 'var'))
    for (const { before } of stepsOf(entry, 'heads')) {
      // Only `heads` goes back; other payroll settings keep their present values. Drafts are
      // renewed afterwards so that they follow the restored components.
      choose(company, { payroll: { ...company.settings.payroll, heads: before } })
      renewDrafts(company)
    }
    put(company, 'hrImports', { ...entry, undo: [], undone: true, undoneAt: new Date().toISOString() })
    audit(company, 'Import rolled back', entry.file)
  })
}
