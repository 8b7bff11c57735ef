import type { Company } from '../core/company'
import { derived } from '../core/store'
import { inOrder } from '../core/values'
import { type JournalEntry, type JournalSource, OPENING, withAmounts } from './entries'
import { appliedNotes, expenses, payments, transfers } from './money'
import { openings } from './openings'
import { payRuns, staffTransactions } from './staff'
import { adjustments, valueGaps } from './stock'
import { documents } from './trade'
import { vouchers } from './vouchers'

/** What the books follow from. If one fails, all do: books without some of their entries would look right and be wrong. */
export const journalSources: JournalSource[] = [
  ...[openings, documents, payments, appliedNotes, expenses, transfers, adjustments, valueGaps],
  ...[payRuns, staffTransactions, vouchers],
]

/**
 * What moves entries of others to further ledgers. Each gets all entries, still without order, and answers new ones in
 * place of those that it changes: the old ones are used again after the next change of data.
 */
export const journalRewrites: ((company: Company, entries: JournalEntry[]) => JournalEntry[])[] = []

/** A ledger with the entries that touch it, by date. */
export interface LedgerEntries {
  /** Debit minus credit of all of them. */
  balance: number
  entries: JournalEntry[]
}

interface Books {
  journal: readonly JournalEntry[]
  ledgers: ReadonlyMap<string, Readonly<LedgerEntries>>
}

const books = derived((company: Company): Books => {
  let journal: JournalEntry[] = []
  const post = (entry: JournalEntry) => {
    const lines = withAmounts(entry.lines)
    if (!lines.length) return
    journal.push(entry.date && lines === entry.lines ? entry : { ...entry, date: entry.date || OPENING, lines })
  }
  for (const source of journalSources) source(company, post)
  for (const rewrite of journalRewrites) journal = rewrite(company, journal)
  journal.sort((a, b) => inOrder(a.date, b.date))

  const ledgers = new Map<string, LedgerEntries>()
  for (const entry of journal)
    for (const { a, dr, cr } of entry.lines) {
      const ledger = ledgers.get(a)
      if (!ledger) ledgers.set(a, { balance: dr - cr, entries: [entry] })
      else {
        ledger.balance += dr - cr
        if (ledger.entries.at(-1) !== entry) ledger.entries.push(entry)
      }
    }
  return { journal, ledgers }
})

/** Every entry in the books, by date. */
export const journal = (company: Company) => books(company).journal

/** The ledgers that entries touch, by id. */
export const usedLedgers = (company: Company) => books(company).ledgers
