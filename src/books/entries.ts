import type { Company } from '../core/company'

/** An entry in the books. Amounts are in the company's currency and not rounded, so that what is settled leaves 0. */
export interface JournalEntry {
  /** `OPENING` for what was there before the first record. */
  date: string
  /** Number of the document or voucher, or a word for the kind of record. */
  ref: string
  /** What kind of entry it is, as shown. */
  type: string
  /** Narration. */
  narr: string
  lines: JournalLine[]
  /** The record that it follows from. */
  src?: EntrySource
  /** Cost centre. */
  cc?: string
}

export interface JournalLine {
  /** Id of a ledger. */
  a: string
  dr: number
  cr: number
}

export interface EntrySource {
  k: string
  id: string
}

/** The date of openings, and of whatever has none. */
export const OPENING = '1900-01-01'

/** Makes the entries that follow from some kind of records. */
export type JournalSource = (company: Company, post: (entry: JournalEntry) => void) => void

/** A line without an amount. Entries leave it out. */
export const NO_LINE: JournalLine = { a: '', dr: 0, cr: 0 }

/** An amount below zero stands on the other side. */
export function debit(a: string, amount: number): JournalLine {
  if (!amount) return NO_LINE
  return amount < 0 ? { a, dr: 0, cr: -amount } : { a, dr: amount, cr: 0 }
}

export const credit = (a: string, amount: number): JournalLine => debit(a, -amount)
