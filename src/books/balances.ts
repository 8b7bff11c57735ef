import type { Company } from '../core/company'
import type { Name } from '../core/kinds/collections'
import { type AnyRecord, recordsOf } from '../core/kinds/references'
import { byId } from '../core/records/records'
import { today } from '../core/values/dates'
import type { EntrySource, JournalEntry } from './entries'
import { bookMonths, monthOf, usedLedgers } from './journal'

// A balance is debit minus credit.

/** Stands for a cost centre where entries without any are meant. */
export const UNTAGGED = '__none__'

interface Range {
  from?: string
  to?: string
  /** A cost centre, or `UNTAGGED`. */
  cc?: string
}

/** Tells what a period moved in each ledger, a month at a time where all of it counts. */
export function eachMove(
  company: Company,
  { from = '', to, cc }: Range,
  tell: (ledger: string, dr: number, cr: number) => void,
) {
  for (const [month, { entries, ledgers }] of bookMonths(company)) {
    if (month < monthOf(from)) continue
    if (to && month > monthOf(to)) break
    const isIn = ({ date }: JournalEntry) => date >= from && (!to || date <= to)
    const isOf = (centre = '') => !cc || centre === (cc === UNTAGGED ? '' : cc)
    if (!cc && [entries[0], entries.at(-1)].every(entry => entry && isIn(entry)))
      for (const [id, { dr, cr }] of ledgers) tell(id, dr, cr)
    else
      for (const entry of entries)
        if (isIn(entry) && isOf(entry.cc)) for (const { a, dr, cr } of entry.lines) tell(a, dr, cr)
  }
}

/** The balances of all ledgers that entries of a period touch, or of those with a cost centre. */
export function balances(company: Company, from?: string, to?: string, cc?: string): Map<string, number> {
  if (!from && !to && !cc) return new Map(usedLedgers(company))
  const found = new Map<string, number>()
  eachMove(company, { from, to, cc }, (id, dr, cr) => found.set(id, (found.get(id) ?? 0) + dr - cr))
  return found
}

export const entriesOf = (company: Company, ledger: string): readonly JournalEntry[] =>
  [...bookMonths(company).values()].flatMap(({ ledgers }) => ledgers.get(ledger)?.entries ?? [])

/** What an entry adds to a ledger. */
export const amountIn = ({ lines }: JournalEntry, ledger: string) =>
  lines.reduce((total, { a, dr, cr }) => (a === ledger ? total + dr - cr : total), 0)

/** The balance of a ledger at the end of a day, or altogether. `payRun` is left out. */
export function ledgerBal(company: Company, ledger: string, upto?: string, payRun?: string): number {
  if (!upto && !payRun) return usedLedgers(company).get(ledger) ?? 0
  const counts = ({ date, src }: JournalEntry) =>
    (!upto || date <= upto) && (!payRun || src?.k !== 'payrun' || src.id !== payRun)
  let balance = 0
  for (const [month, { ledgers }] of bookMonths(company)) {
    if (upto && month > monthOf(upto)) break
    const { dr = 0, cr = 0, entries = [] } = ledgers.get(ledger) ?? {}
    // Of most months, all counts.
    if (!payRun && upto && month < monthOf(upto)) balance += dr - cr
    else for (const entry of entries.filter(counts)) balance += amountIn(entry, ledger)
  }
  return balance
}

/** What is in an account at the end of a day. */
export const accBalance = (company: Company, accountId: string, upto = today()) =>
  ledgerBal(company, `A:${accountId}`, upto)

export interface BankLine extends Pick<JournalEntry, 'date' | 'ref' | 'narr' | 'type' | 'src'> {
  /** Below zero it went out. */
  amt: number
}

/** What came into an account and left it. */
export const bankLines = (company: Company, accountId: string, from: string, to: string): BankLine[] => {
  const ledger = `A:${accountId}`
  return entriesOf(company, ledger)
    .filter(({ date }) => date >= from && date <= to)
    .flatMap(({ date, ref, narr, type, src, lines }) =>
      lines.flatMap(({ a, dr, cr }) => (a === ledger ? [{ date, ref, narr, type, src, amt: dr - cr }] : [])),
    )
}

const MARKED: Record<string, Name> = {
  pay: 'payments',
  trf: 'transfers',
  emp: 'empTx',
  vch: 'vouchers',
  asset: 'assets',
  lease: 'leases',
  loan: 'loans',
}

/** The list of such records. */
export const markedIn = (src: EntrySource | undefined): Name | undefined => MARKED[src?.k ?? '']

/** The record behind an entry that moved money: it remembers when the bank did so. */
export function srcRec(company: Company, src: EntrySource | undefined): AnyRecord | undefined {
  const name = markedIn(src)
  return name && byId(recordsOf(company, name), src?.id)
}
