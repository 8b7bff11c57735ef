import { Refusal } from '../../core/access/access'
import type { Company } from '../../core/company'
import { kindsWith, type Name } from '../../core/kinds/collections'
import { bookDates } from '../../core/kinds/fields'
import { type AnyRecord, recordsOf } from '../../core/kinds/references'
import { curDec } from '../../core/money/money'
import { aheadOfAll } from '../../core/records/ahead'
import { differences } from '../../core/records/lists'
import { withSettings } from '../../core/records/noticed'
import { allBy, byId, changeGuards } from '../../core/records/records'
import { isQuiet } from '../../core/saving/cycle'
import type { Settings } from '../../core/settings/settings'
import { type Item, oldCostsOf } from '../../core/stock/items'
import { inStore } from '../../core/store'
import { fdate, monthEnd } from '../../core/values/dates'
import { firstWhere, num } from '../../core/values/values'
import { itemFinishers } from '../../inventory/items/items'
import { type JournalEntry, OPENING } from '../entries'
import { journal } from '../journal'
import { vatFigures } from '../taxreturn'

// Closed months stay as they are, whatever somebody changes: also what has no date, such as an opening balance, an item
// or a setting. Nobody could name all that the books follow from, so what they say is compared before and after.

/** What a company's closed months say. */
interface ClosedBooks {
  entries: readonly JournalEntry[]
  /** The figures of the tax return. */
  tax: readonly number[]
  /** Whether they may say something else with other settings. */
  differs(one: Settings, other: Settings): boolean
}

function closedBooks(company: Company): ClosedBooks {
  const to = company.settings.closedTo
  const [said, differs] = withSettings(() => {
    const entries = journal(company)
    return {
      entries: entries.slice(
        0,
        firstWhere(entries, ({ date }) => date > to),
      ),
      tax: Object.values(vatFigures(company, { from: OPENING, to })),
    }
  })
  return { ...said, differs }
}

/** As they were after the last change that could have touched them. */
const known = new WeakMap<Company, ClosedBooks>()

function remember(company: Company) {
  if (company.settings.closedTo) known.set(company, closedBooks(company))
}

/** Whether a change could have touched closed months. To look at them takes long in a large company. */
function reachesBack(company: Company, before: Company): boolean {
  const { closedTo } = company.settings
  /** Money that moved for a document is booked on its own day, but by the document's rate and party. */
  const daysOf = (name: Name, record: AnyRecord) => {
    if (name === 'payruns') return [monthEnd(String(record.month))]
    const paid = name === 'docs' ? 'docId' : name === 'expenses' && 'expId'
    const payments = paid ? allBy(company.payments, paid, record.id) : []
    return [...bookDates(name, record), ...payments.map(({ date }) => date)]
  }
  return (
    kindsWith(({ unbooked }) => !unbooked).some(name =>
      differences(recordsOf(before, name), recordsOf(company, name)).some(record => {
        const days = daysOf(name, record)
        return !days.length || days.some(day => day <= closedTo)
      }),
    ) || hasOtherSettings(company, before)
  )
}

/** Whether a setting is another that closed months follow from. Only their books tell which these are. */
function hasOtherSettings(company: Company, { settings }: Company): boolean {
  if (company.settings === settings) return false
  const books = known.get(company) ?? closedBooks(company)
  if (books.differs(company.settings, settings)) return true
  known.set(company, books)
  return false
}

/** What differs between two versions of the closed months: the largest amount of any ledger in any month. */
function largestChange(before: readonly JournalEntry[], now: readonly JournalEntry[]): number {
  const moved = new Map<string, number>()
  const add = (entries: readonly JournalEntry[], others: ReadonlySet<JournalEntry>, sign: 1 | -1) => {
    for (const entry of entries) {
      if (others.has(entry)) continue
      for (const { a, dr, cr } of entry.lines) {
        const key = `${entry.date.slice(0, 7)} ${a}`
        moved.set(key, (moved.get(key) ?? 0) + sign * (dr - cr))
      }
    }
  }
  add(before, new Set(now), -1)
  add(now, new Set(before), 1)
  let largest = 0
  for (const amount of moved.values()) largest = Math.max(largest, Math.abs(amount))
  return largest
}

/** What an item began with is in stock in every closed month, also where it cost nothing. */
const hasOtherStart = (company: Company, before: Company) =>
  differences(before.items, company.items).some(({ id }) => {
    const [old, now] = [byId(before.items, id), byId(company.items, id)]
    const start = (item: Item | undefined) => (item?.track ? num(item.openQty) : 0)
    return start(old) !== start(now)
  })

/** Refuses a change of closed months. */
function keepClosed(company: Company, before: Company) {
  const { closedTo } = company.settings
  const isOther = closedTo !== before.settings.closedTo
  if (!inStore(company) || !closedTo || (!isOther && !reachesBack(company, before))) return
  // What another computer changed has happened: the screen of closed months tells of it.
  if (isQuiet()) return void known.delete(company)
  // Who closes or reopens a month changes nothing else.
  if (isOther) return remember(company)
  const old = known.get(company) ?? closedBooks(before)
  const now = closedBooks(company)
  const taxes = now.tax.map((amount, at) => Math.abs(amount - (old.tax[at] ?? 0)))
  // Less than a tenth of a coin is what binary fractions leave.
  const isChanged = Math.max(largestChange(old.entries, now.entries), ...taxes) > 0.1 / 10 ** curDec(company)
  if (isChanged || hasOtherStart(company, before))
    throw new Refusal(
      `This would change closed months (closed up to ${fdate(company, closedTo)}). ` +
        'Reopen them in Accounting → Period close.',
    )
  known.set(company, now)
}

/** Closed months keep the cost price that an item had. */
function keepOldCost({ settings: { closedTo } }: Company, item: Item, previous?: Item) {
  // A copy has no past.
  if (!previous) delete item.oldCosts
  if (!previous || num(item.cost) === num(previous.cost)) return
  const steps = oldCostsOf(previous)
  const closed = steps.filter(({ to }) => to < closedTo)
  const last = steps[closed.length]?.cost ?? previous.cost
  if (closedTo) item.oldCosts = [...closed, { to: closedTo, cost: last }]
  else delete item.oldCosts
}

export function install() {
  changeGuards.push(keepClosed)
  itemFinishers.push(keepOldCost)
  aheadOfAll(remember)
}
