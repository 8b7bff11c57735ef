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
  /** Only for the user who is signed in: it stops no sync and no closing of books. */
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

/** Why nothing of a date may change, or nothing when it may. */
export const lockMsg = (company: Company, date: string | undefined, rules = lockRules): string | undefined =>
  date ? rules.find(rule => rule.holds(company, date))?.text(company, date) : undefined

/** Why nobody may change anything of a date, whatever the user's own limit for old dates is. */
export const closedMsg = (company: Company, date: string | undefined) =>
  lockMsg(
    company,
    date,
    lockRules.filter(({ personal }) => !personal),
  )

export const locked = (company: Company, date: string | undefined) => lockMsg(company, date) !== undefined

const refusing =
  (whyNot: (company: Company, date: string | undefined) => string | undefined) =>
  (company: Company, ...dates: (string | undefined)[]) => {
    for (const date of dates) {
      const reason = whyNot(company, date)
      if (reason) throw new Refusal(reason)
    }
  }

/** Stops a change of records whose dates are locked. */
export const demandOpen = refusing(lockMsg)

/** Stops only what nobody may change: how far back the user himself may enter something doesn't count. */
export const demandUnlocked = refusing(closedMsg)
