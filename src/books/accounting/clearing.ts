import { demand, Refusal } from '../../core/access/access'
import type { Company } from '../../core/company'
import { marks, type Name } from '../../core/kinds/collections'
import type { AnyRecord } from '../../core/kinds/references'
import { put } from '../../core/records/records'
import type { BankLine } from '../balances'
import { markedIn, srcRec } from '../balances'

/** When the bank moved the money of an entry: its day, or an empty text. */
export interface Cleared {
  /** In all accounts that it touches, but for those named apart. */
  cleared?: string
  /** By account. A transfer is seen by two banks, each on its own day. */
  clearedIn?: Record<string, string>
}

declare module '../../core/money/accounts' {
  interface MoneyTransfer extends Cleared {}
}
declare module '../../core/money/ledgers' {
  interface Voucher extends Cleared {}
}
declare module '../../core/staff' {
  interface StaffTransaction extends Cleared {}
}

for (const name of ['transfers', 'vouchers', 'empTx'] as const) marks(name, 'cleared', 'clearedIn')

/** An amount on the statement of an account. */
export type AccountLine = Pick<BankLine, 'src'>

/** Where the day of an amount is noted: a voucher that is taken back later moves the money of an account twice. */
const placeOf = (account: string, { src }: AccountLine) => (src?.part ? `${account}-${src.part}` : account)

/** The marks of a record that no longer moves one of its amounts: another one may take its place. */
export const marksWithout = ({ clearedIn = {} }: Cleared, part: string): Cleared => ({
  clearedIn: Object.fromEntries(Object.entries(clearedIn).filter(([place]) => !place.endsWith(`-${part}`))),
})

/** The day on which the bank moved an amount, or an empty text. */
export function clearedOn(company: Company, account: string, line: AccountLine): string {
  const record = srcRec(company, line.src) as Cleared | undefined
  return record?.clearedIn?.[placeOf(account, line)] ?? record?.cleared ?? ''
}

/** Notes for some amounts of an account on which day the bank moved them; an empty text takes that back. */
export function setCleared(company: Company, account: string, marks: readonly (readonly [AccountLine, day: string])[]) {
  demand({ edit: 'books' })
  const changed = new Map<Name, Map<string, AnyRecord>>()
  for (const [line, day] of marks) {
    const name = markedIn(line.src)
    const stored = srcRec(company, line.src)
    if (!name || !stored) throw new Refusal('This entry can’t be ticked')
    const records = changed.get(name) ?? new Map()
    const record = records.get(stored.id) ?? stored
    // A payment touches one account only.
    const mark =
      name === 'payments' ? { cleared: day } : { clearedIn: { ...record.clearedIn, [placeOf(account, line)]: day } }
    changed.set(name, records.set(stored.id, { ...record, ...mark }))
  }
  for (const [name, records] of changed) put(company, name, [...records.values()] as never[])
}
