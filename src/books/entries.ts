import type { Collections, Company } from '../core/company'
import type { Name } from '../core/kinds/collections'

/**
 * An entry in the books. Amounts are in the company's currency and not rounded, so that what is settled leaves 0.
 * Entries of records that didn't change are used again, so nobody may change one: make another.
 */
export interface JournalEntry {
  /** `OPENING` for what was there before the first record. */
  readonly date: string
  /** Number of the document or voucher, or a word for the kind of record. */
  readonly ref: string
  /** What kind of entry it is, as shown. */
  readonly type: string
  /** Narration. */
  readonly narr: string
  readonly lines: readonly JournalLine[]
  /** The record that it follows from. */
  readonly src?: EntrySource
  /** Cost centre. */
  readonly cc?: string
}

export interface JournalLine {
  /** Id of a ledger. */
  readonly a: string
  readonly dr: number
  readonly cr: number
}

export interface EntrySource {
  k: string
  id: string
  /** Tells amounts apart that one record moved in the same account: each has its own line on a statement. */
  part?: string
}

/** The date of openings, and of whatever has none. */
export const OPENING = '1900-01-01'

export type Post = (entry: JournalEntry) => void

/** Makes the entries that follow from some kind of records. */
export type JournalSource = (company: Company, post: Post) => void

/** The same for tens of thousands of records: after a change, only those of the days that it touches are asked again. */
export interface RecordSource<N extends Name = Name> {
  /** Their list. */
  of: N
  /** On which day a record is booked. */
  day(record: Readonly<Collections[N]>): string
  /** The records besides those that changed whose entries may say something else than before. */
  touched(company: Company, before: Company): Iterable<Readonly<Collections[N]> | undefined>
  post(company: Company, record: Readonly<Collections[N]>, post: Post): void
}

/** A line without an amount. Entries leave it out. */
const NO_LINE: JournalLine = { a: '', dr: 0, cr: 0 }

/** An amount below zero stands on the other side. */
export function debit(a: string, amount: number): JournalLine {
  if (!amount) return NO_LINE
  return amount < 0 ? { a, dr: 0, cr: -amount } : { a, dr: amount, cr: 0 }
}

export const credit = (a: string, amount: number): JournalLine => debit(a, -amount)

/**
 * Only the lines that have an amount; none where all of them together hardly have one. Beside larger ones, the last
 * digits are what binary fractions leave.
 */
export function withAmounts(lines: readonly JournalLine[]): readonly JournalLine[] {
  let largest = 0
  for (const { dr, cr } of lines) largest = Math.max(largest, dr, cr)
  if (largest <= 1e-6) return []
  const least = Math.max(largest * 1e-13, 1e-9)
  const counts = ({ dr, cr }: JournalLine) => dr > least || cr > least
  let used = 0
  for (const line of lines) if (counts(line)) used++
  if (used === lines.length) return lines
  // Made in its size: what `filter` answers takes three times the memory.
  const kept = new Array<JournalLine>(used)
  let at = 0
  for (const line of lines) if (counts(line)) kept[at++] = line
  return kept
}

/** Whether two entries say the same. */
export const isSame = (one: JournalEntry, other: JournalEntry): boolean =>
  one === other ||
  (one.date === other.date &&
    one.ref === other.ref &&
    one.type === other.type &&
    one.narr === other.narr &&
    one.cc === other.cc &&
    one.src?.k === other.src?.k &&
    one.src?.id === other.src?.id &&
    one.src?.part === other.src?.part &&
    one.lines.length === other.lines.length &&
    one.lines.every(({ a, dr, cr }, i) => {
      const line = other.lines[i]
      return a === line?.a && dr === line.dr && cr === line.cr
    }))
