import type { Collections, Company } from '../core/company'
import type { Name } from '../core/kinds/collections'
import { type AnyRecord, recordsOf } from '../core/kinds/references'
import { derived, derivedById, same } from '../core/records/derived'
import { differences } from '../core/records/lists'
import { snapshot } from '../core/records/noticed'
import { grouped } from '../core/records/records'
import { feature } from '../core/settings/features'
import { groupBy, inOrder } from '../core/values/values'
import {
  isSame,
  type JournalEntry,
  type JournalSource,
  OPENING,
  type Post,
  type RecordSource,
  withAmounts,
} from './entries'
import { appliedNotes, expenses, payments, transfers } from './money'
import { openings } from './openings'
import { chargedExpenses, expenseClaims, payRuns, staffTransactions } from './staff'
import { adjustments, landed, valueGaps } from './stock'
import { documents } from './trade'
import { vouchers } from './vouchers'

feature('acct', { group: 'Accounts', label: 'Full accounting (ledgers, vouchers, balance sheet)' })

// The books are kept month by month, each by its name: "2026-03". A change touches one or two of a hundred.

/** What the books follow from. If one fails, all do: books without some of their entries would look right and be wrong. */
export const journalSources: (JournalSource | RecordSource)[] = [
  ...[openings, documents, payments, appliedNotes, expenses, transfers, adjustments, landed, valueGaps],
  ...[payRuns, staffTransactions, expenseClaims, chargedExpenses, vouchers],
]

/**
 * What moves amounts of others to further ledgers. Each gets every entry, and answers it or another in its place. It may
 * ask for the record behind the entry, its party and settings.
 */
export const journalRewrites: ((company: Company, entry: JournalEntry) => JournalEntry)[] = []

/** What moved a ledger in a month. */
export interface LedgerMonth {
  dr: number
  cr: number
  entries: readonly JournalEntry[]
}

export interface BookMonth {
  /** By date. */
  entries: readonly JournalEntry[]
  /** Those that the entries touch, by id. */
  ledgers: ReadonlyMap<string, Readonly<LedgerMonth>>
  /** What each source posted. */
  parts: readonly (readonly JournalEntry[])[]
}

export const monthOf = (day: string) => day.slice(0, 7)

/** What goes into the books of all that is posted. */
function posted(company: Company, source: (post: Post) => void): JournalEntry[] {
  const entries: JournalEntry[] = []
  source(entry => {
    for (const rewrite of journalRewrites) entry = rewrite(company, entry)
    const lines = withAmounts(entry.lines)
    if (!lines.length) return
    entries.push(entry.date && lines === entry.lines ? entry : { ...entry, date: entry.date || OPENING, lines })
  })
  return entries
}

/** The entries of a source by month. Where a month says what it did, it stays the same list. */
type Months = ReadonlyMap<string, readonly JournalEntry[]>

/** Makes all entries again when a list has changed that the source reads. */
const allAtOnce = (source: JournalSource) =>
  derived((company, before?: Months): Months => {
    const entries = posted(company, post => source(company, post))
    const months = new Map<string, readonly JournalEntry[]>()
    for (const [month, now] of groupBy(entries, ({ date }) => monthOf(date))) {
      const old = before?.get(month) ?? []
      months.set(
        month,
        now.length === old.length && now.every((entry, i) => isSame(entry, old[i] as JournalEntry)) ? old : now,
      )
    }
    return months
  })

/** Makes only the entries of days again that a change touches. */
function byDay({ of, day, touched, post }: RecordSource) {
  const dayOf = (record: AnyRecord) => day(record as never) || OPENING
  const onDay = grouped((record: AnyRecord) => [dayOf(record)])
  function* touchedDays(company: Company, before: Company) {
    for (const record of differences(recordsOf(before, of), recordsOf(company, of))) yield dayOf(record)
    for (const record of touched(company, before)) if (record) yield dayOf(record as never)
  }
  const madeOn = derivedById(touchedDays, (company, day) =>
    posted(company, add => {
      for (const record of onDay(recordsOf(company, of), day)) post(company, record as never, add)
    }),
  )
  interface Known {
    months: Months
    /** The days of each. */
    days: Map<string, Set<string>>
    before: Company
  }
  const known = derived((company, last?: Known): Known => {
    const found = last ? touchedDays(company, last.before) : recordsOf(company, of).map(dayOf)
    const days = last?.days ?? new Map<string, Set<string>>()
    const months = new Map(last?.months)
    for (const [month, touched] of groupBy(new Set(found), monthOf)) {
      const all = new Set([...(days.get(month) ?? []), ...touched])
      days.set(month, all)
      months.set(
        month,
        [...all].sort().flatMap(day => madeOn(company, day)),
      )
    }
    return { months, days, before: snapshot(company) }
  })
  return { madeOn, months: (company: Company) => known(company).months }
}

interface Kept {
  months(company: Company): Months
  /** The entries of one day, where they can be made by themselves. */
  madeOn?(company: Company, day: string): unknown
}

const kept = new WeakMap<JournalSource | RecordSource, Kept>()

function keptOf(source: JournalSource | RecordSource): Kept {
  const made = kept.get(source) ?? (typeof source === 'function' ? { months: allAtOnce(source) } : byDay(source))
  kept.set(source, made)
  return made
}

/** Books the day of a record, so that nobody waits for all days at once. */
export const bookDay = <N extends Name>(source: RecordSource<N>, company: Company, record: Collections[N]) =>
  keptOf(source).madeOn?.(company, source.day(record))

type BookMonths = ReadonlyMap<string, BookMonth>

interface Books {
  /** Those in which something was booked, in their order. */
  months: BookMonths
  /** Debit minus credit of all ledgers that entries touch. */
  balances: ReadonlyMap<string, number>
}

const NONE: readonly JournalEntry[] = []

const books = derived((company, before?: Books): Books => {
  const sources = journalSources.map(source => keptOf(source).months(company))
  const names = new Set(sources.flatMap(months => [...months.keys()]))
  const months = new Map<string, BookMonth>()
  for (const month of [...names].sort()) {
    const parts = sources.map(months => months.get(month) ?? NONE)
    const old = before?.months.get(month)
    months.set(month, old && same(old.parts, parts) ? old : bookMonth(parts))
  }
  if (before && same([...before.months.values()], [...months.values()])) return before
  return { months, balances: balancesOf(months, before) }
})

function bookMonth(parts: BookMonth['parts']): BookMonth {
  const entries = parts.flat().sort((a, b) => inOrder(a.date, b.date))
  const ledgers = new Map<string, { dr: number; cr: number; entries: JournalEntry[] }>()
  for (const entry of entries)
    for (const { a, dr, cr } of entry.lines) {
      let ledger = ledgers.get(a)
      if (!ledger) {
        ledger = { dr: 0, cr: 0, entries: [] }
        ledgers.set(a, ledger)
      }
      ledger.dr += dr
      ledger.cr += cr
      if (ledger.entries.at(-1) !== entry) ledger.entries.push(entry)
    }
  return { entries, ledgers, parts }
}

/** The ledgers in which another amount moved than before. */
function movedLedgers(months: BookMonths, before: BookMonths): ReadonlySet<string> {
  const moved = new Set<string>()
  for (const month of new Set([...before.keys(), ...months.keys()])) {
    const [old, now] = [before, months].map(all => all.get(month)?.ledgers)
    for (const id of old === now ? [] : [...(old?.keys() ?? []), ...(now?.keys() ?? [])])
      if (old?.get(id)?.dr !== now?.get(id)?.dr || old?.get(id)?.cr !== now?.get(id)?.cr) moved.add(id)
  }
  return moved
}

/** They are always added up month by month, so that what changed before leaves no trace in the last digits. */
function balancesOf(months: BookMonths, before?: Books): Books['balances'] {
  const balances = new Map(before?.balances)
  const moved = before && movedLedgers(months, before.months)
  for (const id of moved ?? []) balances.set(id, 0)
  for (const { ledgers } of months.values())
    for (const id of moved ?? ledgers.keys()) {
      const { dr = 0, cr = 0 } = ledgers.get(id) ?? {}
      balances.set(id, (balances.get(id) ?? 0) + dr - cr)
    }
  for (const id of moved ?? []) if (![...months.values()].some(({ ledgers }) => ledgers.has(id))) balances.delete(id)
  return balances
}

/** What was booked in each month, in their order. */
export const bookMonths = (company: Company) => books(company).months

/** The balances of all ledgers that entries touch. */
export const usedLedgers = (company: Company) => books(company).balances

const journals = new WeakMap<BookMonths, readonly JournalEntry[]>()

/** Every entry in the books, by date. */
export function journal(company: Company): readonly JournalEntry[] {
  const { months } = books(company)
  const entries = journals.get(months) ?? [...months.values()].flatMap(({ entries }) => entries)
  journals.set(months, entries)
  return entries
}
