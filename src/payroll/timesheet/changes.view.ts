import { demand } from '../../core/access/access'
import { said } from '../../core/language/language'
import { byId } from '../../core/records/records'
import type { TimesheetDay } from '../../core/staff'
import { action } from '../../core/ui/actions'
import { toast } from '../../core/ui/dialogs'
import { CO, fdate, S } from '../../core/ui/state'
import { type DayChange, isEmployedOn, tsDay, writeDays } from '../attendance/days'
import { demandEditable, tsEditable } from '../attendance/months'

/** What was changed at once, and goes back at once. */
interface GridUndoStep {
  label: string
  ch: readonly (DayChange & { before: TimesheetDay | undefined })[]
}

declare module '../../core/ui/state' {
  interface ScreenState {
    /** What was changed in the timesheet, and what was undone of it, oldest first. */
    xl?: { undo: readonly GridUndoStep[]; redo: readonly GridUndoStep[] }
  }
}

const MOST = 200

const steps = () => S.xl ?? { undo: [], redo: [] }

/** Those that may still change. Of several months, some may be closed; where all are, the user is told. */
function open<Change extends DayChange>(changes: readonly Change[]): readonly Change[] {
  const company = CO()
  const left = changes.filter(
    ({ empId, date }) => tsEditable(company, date.slice(0, 7)) && byId(company.employees, empId),
  )
  if (changes[0] && !left.length) demandEditable(company, changes[0].date.slice(0, 7))
  return left
}

/** Days outside of somebody's employment are kept as typed, but never paid. Whoever types one may have a wrong date. */
export function tellUnpaid(changes: readonly DayChange[]) {
  for (const { empId, date, day } of changes) {
    const employee = byId(CO().employees, empId)
    if (!day || !employee || isEmployedOn(employee, date)) continue
    const { name, joinDate, leaveDate } = employee
    const why = date < joinDate ? `joined on ${fdate(joinDate)}` : `left on ${fdate(leaveDate)}`
    return toast(`${name} ${why}: ${fdate(date)} isn’t paid`, 'bad')
  }
}

/** Writes days so that it can be undone. Answers how many there were. */
export function changeDays(changes: readonly DayChange[], label: string): number {
  demand({ edit: 'ts' })
  const company = CO()
  const given = open(changes)
  const ch = given
    .map(change => ({ ...change, before: tsDay(company, change.empId, change.date) }))
    .filter(({ before, day }) => before !== day)
  if (!ch.length) return given.length
  writeDays(company, ch)
  tellUnpaid(ch)
  S.xl = { undo: [...steps().undo, { label, ch }].slice(-MOST), redo: [] }
  return given.length
}

export const xlUndo = action('xlUndo', { edit: 'ts' }, () => {
  const { undo, redo } = steps()
  const step = undo.at(-1)
  if (!step) return toast('Nothing to undo', 'ok')
  writeDays(
    CO(),
    open(step.ch).map(change => ({ ...change, day: change.before })),
  )
  S.xl = { undo: undo.slice(0, -1), redo: [...redo, step] }
  toast(`Undone: ${said(step.label)}`, 'ok')
})

export const xlRedo = action('xlRedo', { edit: 'ts' }, () => {
  const { undo, redo } = steps()
  const step = redo.at(-1)
  if (!step) return toast('Nothing to redo', 'ok')
  writeDays(CO(), open(step.ch))
  S.xl = { undo: [...undo, step], redo: redo.slice(0, -1) }
  toast(`Redone: ${said(step.label)}`, 'ok')
})

/** Keys of both grids. */
export const UNDO_KEYS = { 'Ctrl+Z': xlUndo, 'Ctrl+Y': xlRedo, 'Shift+Ctrl+Z': xlRedo }
