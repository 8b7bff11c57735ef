import { sendForApproval } from '../../approvals/holding'
import { APPR_KINDS } from '../../approvals/kinds'
import { apprRuleFor } from '../../approvals/rules'
import { type Access, currentUser, demand, isAdmin, Refusal, right } from '../../core/access/access'
import { audit } from '../../core/audit'
import type { Company } from '../../core/company'
import { collection } from '../../core/kinds/collections'
import { derived } from '../../core/records/derived'
import { choose, put, whole } from '../../core/records/records'
import { settingSteps } from '../../core/settings/changesettings'
import { firstSettings, type Settings } from '../../core/settings/settings'
import { addDays, fdate, monthEnd, monthStart, monthText, today } from '../../core/values/dates'
import { given } from '../../core/values/given'
import { gid, r2 } from '../../core/values/values'
import { balances } from '../balances'
import { OPENING } from '../entries'
import { journal } from '../journal'
import { ledgerInfo } from '../ledgers'
import { type CloseCheck, closeChecks } from './checks'

/** A month that was closed or reopened. */
export interface CloseLogEntry {
  id: string
  act: 'close' | 'reopen'
  /** The month. */
  ym: string
  /** Up to which day the books were closed then; empty when nothing was. */
  to: string
  /** Where the months begin that were closed together; empty for the first ones. */
  from?: string
  /** Up to which day they were closed before they were reopened. */
  was?: string
  by: string
  /** ISO time. */
  at: string
  /** The warnings that the user had reviewed. */
  warns?: string[]
  ticks?: { t: string; done: true }[]
  note?: string
  reason?: string
  /** The balances of all ledgers up to that day. */
  snap?: Record<string, number>
}

declare module '../../approvals/requests' {
  interface ApprovalRequest {
    /** A closed month that is to be opened again. */
    reopen?: { ym: string; reason: string }
  }
}
declare module '../../core/company' {
  interface Collections {
    closeLog: CloseLogEntry
  }
}
declare module '../../core/settings/settings' {
  interface Settings {
    /** What has to be ticked before a month is closed. */
    closeItems: string[]
  }
}
firstSettings({
  closeItems: [
    'Bank and card statements checked',
    'Cash counted and matches the books',
    'Bills and expenses for the month entered',
  ].map(given),
})

collection('closeLog', {
  one: 'Period close',
  many: 'Period closes',
  modules: 'books',
  unbooked: true,
  apart: true,
  lasting: true,
  dates: [],
})

export const warningsIn = (checks: readonly CloseCheck[]) => checks.filter(({ lvl }) => lvl === 'warn')

const said = ({ t, n }: CloseCheck) => (n ? `${t} – ${n}` : t)

/** What the user says before he closes a month. */
export interface CloseAnswers {
  reviewed: boolean
  /** The points of the checklist that he ticked. */
  ticked: readonly string[]
  note: string
}

/** What a user needs to close a month. */
export const CLOSING: Access = { right: 'approve', edit: 'books' }

/** Closes a month, and with it those before. */
export function closeMonth(company: Company, month: string, { reviewed, ticked, note }: CloseAnswers) {
  if (!right('approve')) throw new Refusal('Only the Admin (or a user with the approve right) can close a period')
  demand(CLOSING)
  const { closedTo } = company.settings
  const to = monthEnd(month)
  if (to <= closedTo) throw new Refusal(`${monthText(month)} is already closed`)
  if (to >= today()) throw new Refusal('You can close a month only after it ends')
  const checks = closeChecks(company, month)
  const failure = checks.find(({ lvl }) => lvl === 'fail')
  if (failure) throw new Refusal(`Cannot close: ${said(failure)}`)
  const warns = warningsIn(checks).map(said)
  if (warns.length && !reviewed) throw new Refusal(`Tick “I reviewed the warnings” first (${warns.length})`)
  const items = company.settings.closeItems
  const open = items.find(item => !ticked.includes(item))
  if (open) throw new Refusal(`Tick every item of your checklist: ${open}`)
  whole(company, () => {
    choose(company, { closedTo: to })
    put(company, 'closeLog', {
      id: `cl${gid()}`,
      act: 'close',
      ym: month,
      to,
      from: addDays(closedTo, 1),
      by: currentUser()?.name ?? '',
      at: new Date().toISOString(),
      warns,
      ticks: items.map(t => ({ t, done: true })),
      note: note.trim(),
      snap: closeSnapshot(company, to),
    })
    audit(company, 'Period closed', monthText(month) + (warns.length ? ` (${warns.length} warnings reviewed)` : ''))
  })
}

/** The balances of all ledgers at the end of a day. */
function closeSnapshot(company: Company, to: string): Record<string, number> {
  const all = [...balances(company, undefined, to)].filter(([, balance]) => Math.abs(balance) >= 0.005)
  return Object.fromEntries(all.map(([id, balance]) => [id, r2(balance)]))
}

export interface Drift {
  /** Id of the ledger. */
  k: string
  name: string
  was: number
  now: number
}

/** The ledgers that say something else of the closed months than when they were closed: another device changed them. */
export const closeDrift = derived((company): readonly Drift[] => {
  const { closedTo } = company.settings
  const snap = closedTo && company.closeLog.findLast(({ to }) => to === closedTo)?.snap
  if (!snap) return []
  const present = closeSnapshot(company, closedTo)
  return Object.keys({ ...snap, ...present }).flatMap(k => {
    const [was, now] = [snap[k] ?? 0, present[k] ?? 0]
    return Math.abs(now - was) >= 0.0099 ? { k, name: ledgerInfo(company, k).name, was, now } : []
  })
})

/** Whether somebody besides the Admin can ask for it. */
export const mayAskToReopen = ({ settings }: Company) =>
  isAdmin() || settings.apprRules.some(({ kind, on }) => kind === 'reopen' && on !== false)

/**
 * Reopens a closed month, and with it those behind, or asks for that where a rule wants it approved. Answers what the
 * user is told.
 */
export function askToReopen(company: Company, month: string, given: string): string {
  const reason = given.trim()
  if (reason.length < 5) throw new Refusal('Write a reason (at least 5 characters)')
  const rule = apprRuleFor(company, 'reopen', 0)
  if (rule) {
    const what = `${monthText(month)} – ${reason}`
    whole(company, () => {
      const reopen = { ym: month, reason }
      sendForApproval(company, rule, {
        kind: 'reopen',
        label: `Reopen ${what}`,
        recs: [],
        reopen,
        amount: 0,
        ref: month,
      })
      audit(company, 'Reopening requested', what)
    })
    return 'Reopening sent for approval'
  }
  if (!isAdmin()) throw new Refusal('Only the Admin can reopen a closed period')
  reopenMonth(company, month, reason, currentUser()?.name ?? '')
  return `${monthText(month)} reopened`
}

/** Opens a month and all behind it, but none before. What is open already stays as it is. */
function reopenMonth(company: Company, month: string, reason: string, by: string) {
  const { closedTo: was } = company.settings
  const from = monthStart(month)
  if (was < from) return
  // With the first month, what the company began with is open again, too.
  const isFirst = !journal(company).some(({ date }) => date !== OPENING && date < from)
  const to = isFirst ? '' : addDays(from, -1)
  whole(company, () => {
    choose(company, { closedTo: to })
    const snap = to ? closeSnapshot(company, to) : undefined
    const at = new Date().toISOString()
    put(company, 'closeLog', { id: `cl${gid()}`, act: 'reopen', ym: month, to, was, by, at, reason, snap })
    audit(company, 'Period reopened', `${monthText(month)} – ${reason}`)
  })
}

/** Up to which day a log closes the books, in whatever order several people closed and reopened months elsewhere. */
export const closedBy = (log: readonly CloseLogEntry[]): string =>
  log.reduce((closed, { act, to, was = '' }) => {
    const [, last = ''] = [closed, act === 'close' ? to : was].sort()
    return (act === 'close' ? last : [last, to].sort()[0]) ?? ''
  }, '')

export const ADMIN_ITEMS = 'Only the Admin can change the checklist'

export function setCloseItems(company: Company, items: readonly string[]) {
  demand({ admin: ADMIN_ITEMS })
  whole(company, () => {
    choose(company, { closeItems: items.map(item => item.trim()).filter(Boolean) })
    audit(company, 'Close checklist changed')
  })
}

/** The lock date can't open what is closed. */
function keepLocked(company: Company, { lockDate }: Partial<Settings>) {
  const { closedTo } = company.settings
  if (lockDate === undefined || !closedTo || lockDate >= closedTo) return
  throw new Refusal(
    `Books are closed up to ${fdate(company, closedTo)} – reopen the period in Accounting → Period close`,
  )
}

export function install() {
  settingSteps.push(keepLocked)
  APPR_KINDS.push({
    key: 'reopen',
    label: 'Reopening a closed period',
    of: 'books',
    amount: () => 0,
    release: (company, { reopen }) => reopen && reopenMonth(company, reopen.ym, reopen.reason, 'approved'),
  })
}
