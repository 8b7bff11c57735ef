import type { Company } from '../core/company'
import type { Name } from '../core/kinds/collections'
import { type AnyRecord, recordsOf } from '../core/kinds/references'
import { byId } from '../core/records/records'
import { today } from '../core/values/dates'
import type { EntrySource, JournalEntry } from './entries'
import { journal, usedLedgers } from './journal'

// A balance is debit minus credit.

/** The balances of all ledgers that entries of a period touch, or of those with a cost centre. */
export function balances(company: Company, from?: string, to?: string, cc?: string): Map<string, number> {
  const found = new Map<string, number>()
  // Up to today, that is usually all there is.
  const isAll = !to || (journal(company).at(-1)?.date ?? '') <= to
  if (!from && !cc && isAll) {
    for (const [id, { balance }] of usedLedgers(company)) found.set(id, balance)
    return found
  }
  for (const entry of journal(company)) {
    if ((from && entry.date < from) || (cc && entry.cc !== cc)) continue
    if (to && entry.date > to) break
    for (const { a, dr, cr } of entry.lines) found.set(a, (found.get(a) ?? 0) + dr - cr)
  }
  return found
}

/** What moved a ledger in a period, after the balance that it began with. */
export interface LedgerMoves {
  opening: number
  dr: number
  cr: number
}

/** The ledgers that entries touch until the end of a period. */
export function ledgerMoves(company: Company, from: string, to: string): Map<string, LedgerMoves> {
  const found = new Map<string, LedgerMoves>()
  for (const { date, lines } of journal(company)) {
    if (date > to) break
    for (const { a, dr, cr } of lines) {
      let moves = found.get(a)
      if (!moves) {
        moves = { opening: 0, dr: 0, cr: 0 }
        found.set(a, moves)
      }
      if (date < from) moves.opening += dr - cr
      else {
        moves.dr += dr
        moves.cr += cr
      }
    }
  }
  return found
}

export const entriesOf = (company: Company, ledger: string): readonly JournalEntry[] =>
  usedLedgers(company).get(ledger)?.entries ?? []

/** What an entry adds to a ledger. */
export const amountIn = ({ lines }: JournalEntry, ledger: string) =>
  lines.reduce((total, { a, dr, cr }) => (a === ledger ? total + dr - cr : total), 0)

/** The balance of a ledger at the end of a day, or altogether. `payRun` is left out. */
export function ledgerBal(company: Company, ledger: string, upto?: string, payRun?: string): number {
  const entries = entriesOf(company, ledger)
  // Up to today, that is usually all there is.
  const isAll = !upto || (entries.at(-1)?.date ?? '') <= upto
  if (isAll && !payRun) return usedLedgers(company).get(ledger)?.balance ?? 0
  let balance = 0
  for (const entry of entries) {
    if (upto && entry.date > upto) break
    if (!payRun || entry.src?.k !== 'payrun' || entry.src.id !== payRun) balance += amountIn(entry, ledger)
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

const MARKED: Record<string, Name> = { pay: 'payments', trf: 'transfers', emp: 'empTx', vch: 'vouchers' }

/** The list of such records. */
export const markedIn = (src: EntrySource | undefined): Name | undefined => MARKED[src?.k ?? '']

/** The record behind an entry that moved money: it remembers when the bank did so. */
export function srcRec(company: Company, src: EntrySource | undefined): AnyRecord | undefined {
  const name = markedIn(src)
  return name && byId(recordsOf(company, name), src?.id)
}
