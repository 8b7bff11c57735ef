import type { Company } from '../company'
import { F } from '../settings/features'
import { ST } from '../store'
import { addDays, fdate, today } from '../values/dates'
import { num } from '../values/values'
import { currentUser, isAdmin, Refusal, right } from './access'

declare module '../store' {
  interface StoreMeta {
    /** Whether entries of earlier days are locked every night, for everybody but Admins. */
    readonly dailyLock?: boolean
  }
}

/** Keeps records of some dates as they are. */
export interface LockRule {
  key: string
  holds(company: Company, date: string): boolean
  /** What the user is told. */
  text(company: Company, date: string): string
  /** Only for what the signed-in user enters himself: it stops no sync, no schedule and no approval. */
  personal?: true
}

/** The earliest date that the user may enter without the right to old ones. */
export function backLimit(): string {
  const days = currentUser()?.backDays ?? ''
  return addDays(today(), -(days === '' ? 3 : num(days)))
}

/** The first rule that holds tells why. */
export const lockRules: LockRule[] = [
  {
    key: 'closedTo',
    holds: ({ settings: { closedTo } }, date) => date <= closedTo,
    text: (company, date) =>
      `${fdate(company, date)} is in a closed period (closed up to ${fdate(company, company.settings.closedTo)}). ` +
      'Reopen it in Accounting → Period close.',
  },
  {
    key: 'lockDate',
    holds: (company, date) => F(company, 'lock') && date <= company.settings.lockDate,
    text: (company, date) =>
      `Books are locked up to ${fdate(company, company.settings.lockDate)}. ` +
      `Change the lock date in Settings to edit ${fdate(company, date)}.`,
  },
  {
    key: 'dailyLock',
    holds: (_, date) => Boolean(ST.meta.dailyLock) && !isAdmin() && date < today(),
    text: () => 'Entries before today are locked after midnight. Ask the Admin.',
    personal: true,
  },
  {
    key: 'backdate',
    holds: (_, date) => !right('backdate') && date < backLimit(),
    text: company => `Your user can only enter or change dates from ${fdate(company, backLimit())}. Ask an Admin.`,
    personal: true,
  },
]

/** The last day that nobody may change anything of. */
export function lockedTo(company: Company): string {
  const { closedTo, lockDate } = company.settings
  return F(company, 'lock') && lockDate > closedTo ? lockDate : closedTo
}

/** What doesn't stop the changes that are being made. */
let passed: { readonly limits?: true; readonly locks?: true } = {}

function passing<Result>(what: typeof passed, changes: () => Result): Result {
  const before = passed
  passed = { ...before, ...what }
  try {
    return changes()
  } finally {
    passed = before
  }
}

/**
 * Makes changes that the signed-in user doesn't enter himself: the program does, or he only agrees to them. How far back
 * he may go doesn't count, only what nobody may change. They can't wait for anything.
 */
export const despiteLimits = <Result>(changes: () => Result) => passing({ limits: true }, changes)

/**
 * Makes changes after which every day says what it said before, whatever becomes of its records: money on account that
 * pays a later invoice, for one. Locked days let them pass. They can't wait for anything.
 */
export const despiteLocks = <Result>(changes: () => Result) => passing({ locks: true }, changes)

/** Whether records of locked days stay as they are. */
export const locksHold = () => !passed.locks

/** Why nothing of a date may change, or nothing when it may. */
export const lockMsg = (company: Company, date: string | undefined): string | undefined =>
  date
    ? lockRules.find(rule => !(rule.personal && passed.limits) && rule.holds(company, date))?.text(company, date)
    : undefined

export const locked = (company: Company, date: string | undefined) => lockMsg(company, date) !== undefined

/**
 * Stops what would change a locked day. Stored records guard their own dates (kinds/locked.ts): this is for what has to
 * be refused before the user is asked something, and for days on which something is booked that their records don't show.
 */
export function demandOpen(company: Company, ...dates: (string | undefined)[]) {
  for (const date of dates) {
    const reason = lockMsg(company, date)
    if (reason) throw new Refusal(reason)
  }
}

/** The same, whatever the signed-in user's own limit is. */
export const demandUnlocked = (company: Company, ...dates: (string | undefined)[]) =>
  despiteLimits(() => demandOpen(company, ...dates))
