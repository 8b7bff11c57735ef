/*
 * Takes the attendance of a month through its stages and guards its days along the way. `tsStatus`
 * makes the moves, and `NEXT` says which exist. Whoever writes days calls `demandEditable` first,
 * which refuses unless the month is a draft or was rejected. A month without a record counts as a
 * draft, and its record is first stored when it moves.
 */
import { currentUser, isAdmin, myName, Refusal } from '../../core/access/access'
import { audit } from '../../core/audit'
import type { Company } from '../../core/company'
import { collection, inText } from '../../core/kinds/collections'
import { allBy, byId, put, whole } from '../../core/records/records'

// The attendance of a month is handed in, approved, and locked once it was paid for.

export type TimesheetStatus = keyof typeof TS_ST

export const TS_ST = {
  draft: { text: 'Draft', color: '#64748b' },
  submitted: { text: 'Submitted – waiting for approval', color: '#b45309' },
  approved: { text: 'Approved', color: '#15803d' },
  rejected: { text: 'Rejected – correct and submit again', color: '#dc2626' },
  locked: { text: 'Locked (payroll approved)', color: '#0f766e' },
} as const

export interface TimesheetPeriod {
  /** The month. */
  id: string
  status: TimesheetStatus
  /**
   * Oldest first: `tsStatus` adds each move at the end.
   */
  hist: TimesheetHistoryEntry[]
}

export interface TimesheetHistoryEntry {
  /** ISO time. */
  d: string
  by: string
  from: TimesheetStatus
  to: TimesheetStatus
  why: string
}

declare module '../../core/company' {
  interface Collections {
    tsPeriods: TimesheetPeriod
  }
}

collection('tsPeriods', {
  one: 'Timesheet month',
  many: 'Timesheet months',
  modules: 'hr',
  unbooked: true,
  apart: true,
  dates: [],
})

/** A month that nobody has touched is a draft. */
export const tsPer = ({ tsPeriods }: Company, month: string): TimesheetPeriod =>
  byId(tsPeriods, month) ?? { id: month, status: 'draft', hist: [] }

/**
 * Rejected months are open again, as they have to be corrected before they are handed in once
 * more.
 */
export const tsEditable = (company: Company, month: string) =>
  ['draft', 'rejected'].includes(tsPer(company, month).status)

/** Who may approve attendance: the rights of a role alone aren't enough. */
export const tsCanApprove = () => isAdmin() || Boolean(currentUser()?.rights?.approve)

/** Why the days of a month that was handed in can't be changed. */
export function whyLocked(company: Company, month: string): string | undefined {
  if (tsEditable(company, month)) return
  const { status } = tsPer(company, month)
  const way = status === 'submitted' ? 'Reject it to correct.' : 'Reopen it with a reason.'
  return `The timesheet of ${month} is ${inText(TS_ST[status].text)} – it cannot be changed. ${way}`
}

export function demandEditable(company: Company, month: string) {
  const reason = whyLocked(company, month)
  if (reason) throw new Refusal(reason)
}

/**
 * From each status, those that can follow. A locked month can't go straight back to draft: it has
 * to become approved first, and then be reopened with a reason.
 */
const NEXT: Record<TimesheetStatus, readonly TimesheetStatus[]> = {
  draft: ['submitted'],
  rejected: ['submitted'],
  submitted: ['approved', 'rejected'],
  approved: ['draft', 'locked'],
  locked: ['approved'],
}

/** Moves a month on, or back with a reason. */
export function tsStatus(company: Company, month: string, to: TimesheetStatus, reason = ''): TimesheetPeriod {
  const period = tsPer(company, month)
  const from = period.status
  const why = reason.trim()
  if (!NEXT[from].includes(to))
    throw new Refusal(`A ${inText(TS_ST[from].text)} timesheet cannot become ${inText(TS_ST[to].text)}`)
  // Sending a month back needs a reason, and spaces alone don't count as one.
  if ((to === 'rejected' || to === 'draft') && !why) throw new Refusal('Write the reason')
  // Moves into or out of `locked` go with the pay run. They ask for no right to approve here and
  // write no audit line, but do enter the history.
  const isAutomatic = from === 'locked' || to === 'locked'
  if (to !== 'submitted' && !isAutomatic && !tsCanApprove())
    throw new Refusal('Only an Admin or a user who may approve payroll can approve timesheets')
  // An approved month can't be reopened while its pay run is past the draft, or days could change
  // under salaries that are already settled.
  const run = allBy(company.payruns, 'month', month)[0]
  if (from === 'approved' && to === 'draft' && run && run.status !== 'draft')
    throw new Refusal(`The pay run of ${month} is ${run.status} – reopen it first`)
  const entry = { d: new Date().toISOString(), by: myName(), from, to, why }
  // A new record with a new history; the one that was read stays unchanged.
  const moved = { ...period, status: to, hist: [...period.hist, entry] }
  whole(company, () => {
    put(company, 'tsPeriods', moved)
    if (!isAutomatic) audit(company, `Timesheet ${inText(TS_ST[to].text)}`, [month, why].filter(Boolean).join(' · '))
  })
  return moved
}
