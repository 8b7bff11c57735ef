import type { Company } from '../core/company'
import { derived } from '../core/records/derived'
import { differences } from '../core/records/lists'
import { feature } from '../core/settings/features'
import { firstWhere } from '../core/values/values'
import { isSame, type JournalEntry, type JournalSource, OPENING, withAmounts } from './entries'
import { appliedNotes, expenses, payments, transfers } from './money'
import { openings } from './openings'
import { payRuns, staffTransactions } from './staff'
import { adjustments, landed, valueGaps } from './stock'
import { documents } from './trade'
import { vouchers } from './vouchers'

feature('acct', { group: 'Accounts', label: 'Full accounting (ledgers, vouchers, balance sheet)' })

/** What the books follow from. If one fails, all do: books without some of their entries would look right and be wrong. */
export const journalSources: JournalSource[] = [
  ...[openings, documents, payments, appliedNotes, expenses, transfers, adjustments, landed, valueGaps],
  ...[payRuns, staffTransactions, vouchers],
]

/** What moves amounts of others to further ledgers. Each gets every entry, and answers it or another in its place. */
export const journalRewrites: ((company: Company, entry: JournalEntry) => JournalEntry)[] = []

/** A ledger with the entries that touch it, by date. */
export interface LedgerEntries {
  /** Debit minus credit of all of them. */
  balance: number
  entries: readonly JournalEntry[]
}

interface Books {
  /** The entries of each source. */
  parts: readonly (readonly JournalEntry[])[]
  journal: readonly JournalEntry[]
  ledgers: ReadonlyMap<string, Readonly<LedgerEntries>>
}

/** The entries of a source, made again only when a list has changed that it reads. */
const entriesFrom = (source: JournalSource) =>
  derived((company): readonly JournalEntry[] => {
    const entries: JournalEntry[] = []
    source(company, entry => {
      for (const rewrite of journalRewrites) entry = rewrite(company, entry)
      const lines = withAmounts(entry.lines)
      if (!lines.length) return
      entries.push(entry.date && lines === entry.lines ? entry : { ...entry, date: entry.date || OPENING, lines })
    })
    return entries
  })

const known = new WeakMap<JournalSource, (company: Company) => readonly JournalEntry[]>()

function madeBy(source: JournalSource, company: Company) {
  const entries = known.get(source) ?? entriesFrom(source)
  known.set(source, entries)
  return entries(company)
}

/** A ledger that a change touches: its entries before, and all of the days on which some came or went. */
interface Touched {
  before: readonly JournalEntry[]
  days: Set<string>
  now: JournalEntry[]
  /** Of those. */
  sum: number
}

const NO_BOOKS: Books = { parts: [], journal: [], ledgers: new Map() }

/** After a change, only the days and ledgers that it touches are put in order again. */
const books = derived((company, before: Books = NO_BOOKS): Books => {
  const parts = journalSources.map(source => madeBy(source, company))
  const days = new Map<string, JournalEntry[]>()
  const touched = new Map<string, Touched>()
  for (const [i, part] of parts.entries())
    for (const { date, lines } of differences(before.parts[i] ?? [], part, isSame)) {
      if (!days.has(date)) days.set(date, [])
      for (const { a } of lines) {
        let ledger = touched.get(a)
        if (!ledger) {
          ledger = { before: before.ledgers.get(a)?.entries ?? [], days: new Set(), now: [], sum: 0 }
          touched.set(a, ledger)
        }
        if (ledger.before.length) ledger.days.add(date)
      }
    }
  if (!days.size) return { ...before, parts }

  for (const part of parts) for (const entry of part) days.get(entry.date)?.push(entry)
  const dates = [...days.keys()].sort()
  const now = ([] as JournalEntry[]).concat(...dates.map(date => days.get(date) ?? []))
  for (const entry of now)
    for (const { a, dr, cr } of entry.lines) {
      const ledger = touched.get(a)
      if (!ledger || (ledger.before.length && !ledger.days.has(entry.date))) continue
      if (ledger.now.at(-1) !== entry) ledger.now.push(entry)
      ledger.sum += dr - cr
    }
  const ledgers = new Map(before.ledgers)
  for (const [id, { before, days, now, sum }] of touched) {
    const entries = renewed(before, now, [...days].sort())
    if (entries.length) ledgers.set(id, { balance: before.length ? balanceOf(entries, id) : sum, entries })
    else ledgers.delete(id)
  }
  return { parts, journal: renewed(before.journal, now, dates), ledgers }
})

/** Puts the entries of some days in the place of those that stood there. */
function renewed(before: readonly JournalEntry[], now: readonly JournalEntry[], days: readonly string[]) {
  if (!before.length) return now
  const pieces: (readonly JournalEntry[])[] = []
  let [from, at] = [0, 0]
  for (const day of days) {
    pieces.push(
      before.slice(
        from,
        firstWhere(before, ({ date }) => date >= day),
      ),
    )
    from = firstWhere(before, ({ date }) => date > day)
    const start = at
    while (now[at]?.date === day) at++
    pieces.push(now.slice(start, at))
  }
  return ([] as JournalEntry[]).concat(...pieces, before.slice(from))
}

function balanceOf(entries: readonly JournalEntry[], ledger: string): number {
  let balance = 0
  for (const { lines } of entries) for (const { a, dr, cr } of lines) if (a === ledger) balance += dr - cr
  return balance
}

/** Every entry in the books, by date. */
export const journal = (company: Company) => books(company).journal

/** The ledgers that entries touch, by id. */
export const usedLedgers = (company: Company) => books(company).ledgers
