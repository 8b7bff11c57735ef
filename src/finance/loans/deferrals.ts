/*
 * Spreads a cost or an income that was booked at once over the months it belongs to. deferSave
 * checks and stores a schedule, and deferSchedule works out its months from amount, count and
 * start. The journal source turns them into postings: the whole amount moves to a holding ledger
 * at the start, and a part comes back at each month's end. The postings aren't stored with the
 * schedule but follow from it, so an edit changes them too. DEFERRALS holds what differs between
 * the two kinds.
 */
import { credit, debit, type JournalSource } from '../../books/entries'
import { journalSources } from '../../books/journal'
import { allLedgers, SYS } from '../../books/ledgers'
import { demand, Refusal } from '../../core/access/access'
import { locked } from '../../core/access/lock'
import { audit } from '../../core/audit'
import type { Company } from '../../core/company'
import { collection, stays, writing } from '../../core/kinds/collections'
import { inCoins, money } from '../../core/money/money'
import { derivedFrom } from '../../core/records/derived'
import { thisDay } from '../../core/records/noticed'
import { byId, put, whole } from '../../core/records/records'
import { periodEnd, today } from '../../core/values/dates'
import { type Figure, gid, num } from '../../core/values/values'

/** Paid or invoiced at once, and spent or earned month by month: an insurance, a maintenance contract. */
export interface Deferral {
  id: string
  kind: 'prepaid' | 'deferred'
  created: string
  name: string
  /** Without tax. */
  amount: Figure
  /**
   * May be text while it is being typed. deferSave stores a whole number from 1 to 240.
   */
  months: Figure
  start: string
  /** Where the bill or the invoice was booked. */
  ledger: string
}

declare module '../../core/company' {
  interface Collections {
    deferrals: Deferral
  }
}

collection('deferrals', {
  one: 'Schedule',
  many: 'Prepaid expenses and deferred income',
  modules: 'books acc',
  apart: true,
  binds: true,
  dates: ['start'],
  lacking: { kind: 'prepaid', ledger: '' },
})

interface DeferralKind {
  name: string
  /** The ledger in which it waits. */
  held: string
  /** The groups of those from which it comes. */
  groups: readonly string[]
  /** What its entries are called, and the user is told who chose another ledger. */
  type: string
  begins: string
  goesOn: string
  missing: string
}

/**
 * The groups are used twice, by the form to narrow the choice of ledgers and by deferSave to check
 * it. The held names must match the ledgers that install adds to SYS.
 */
export const DEFERRALS: Readonly<Record<Deferral['kind'], DeferralKind>> = {
  prepaid: {
    name: 'Prepaid expense',
    held: 'PREPAID',
    groups: ['direxp', 'indexp', 'purch'],
    type: 'Prepaid',
    begins: 'Prepaid expense set up',
    goesOn: 'Prepaid expense used',
    missing: 'Choose the expense ledger the cost was booked to',
  },
  deferred: {
    name: 'Deferred income',
    held: 'DEF_INC',
    groups: ['sales', 'dirinc', 'indinc'],
    type: 'Deferred income',
    begins: 'Income deferred',
    goesOn: 'Income recognised',
    missing: 'Choose the income ledger the invoice was booked to',
  },
}

interface DeferralMonth {
  k: number
  date: string
  amt: number
  /**
   * What is still held after this month's part.
   */
  left: number
}

/** The last month takes what rounding left. */
export const deferSchedule = derivedFrom(
  () => [],
  (company, { amount, months, start }: Deferral): readonly DeferralMonth[] => {
    const count = Math.round(num(months))
    let left = num(amount)
    return Array.from({ length: count }, (_, at) => {
      // 100 over 3 months gives 33.33, 33.33 and then the remaining 33.34, with two decimals. With
      // a single month the whole amount goes at once.
      const amt = at === count - 1 ? left : inCoins(company, num(amount) / count)
      // Rounded after each step, so that fractions too small for a coin don't pile up in the last
      // month.
      left = inCoins(company, left - amt)
      return { k: at + 1, date: periodEnd(start, at + 1), amt, left }
    })
  },
)

/** What is still held at the end of a day. */
export function deferLeft(company: Company, deferral: Deferral, day: string): number {
  // Nothing is held before the start. From then until the first month's end it is the full amount:
  // 1,200 over 12 months stands at 1,200, and at 1,100 after one month's end.
  if (deferral.start > day) return 0
  const passed = deferSchedule(company, deferral).findLast(({ date }) => date <= day)
  return passed ? passed.left : num(deferral.amount)
}

export const newDeferral = (kind: Deferral['kind']): Deferral => ({
  ...{ id: `df${gid()}`, kind, created: today(), name: '', amount: '', months: 12, start: today(), ledger: '' },
})

export function deferSave(company: Company, draft: Deferral, changes: Partial<Deferral>) {
  demand(writing('deferrals'))
  // What is stored wins over the draft, and the changes win over both. A new schedule isn't found
  // by its id, so it is made of draft and changes.
  const filled = { ...draft, ...byId(company.deferrals, draft.id), ...changes }
  const { kind, start, ledger } = filled
  const name = filled.name.trim()
  // Rounding comes before the check, so an amount that rounds to 0 is refused as well.
  const amount = inCoins(company, num(filled.amount))
  const months = Math.round(num(filled.months))
  if (!name) throw new Refusal('Give it a name', { field: 'name' })
  // Must come before the table is read below, because an unknown kind has no entry there.
  if (!Object.hasOwn(DEFERRALS, kind)) throw new Refusal('Choose prepaid expense or deferred income')
  if (amount <= 0) throw new Refusal('Give the amount', { field: 'amount' })
  if (months <= 0 || months > 240) throw new Refusal('Months: 1 to 240', { field: 'months' })
  if (!start) throw new Refusal('Give the start date', { field: 'start' })
  if (locked(company, start)) throw new Refusal('The start date is in a closed period')
  const { groups, missing } = DEFERRALS[kind]
  if (!allLedgers(company).some(({ id, group }) => id === ledger && groups.includes(group))) throw new Refusal(missing)
  whole(company, () => {
    put(company, 'deferrals', { ...filled, name, amount, months })
    audit(company, `${DEFERRALS[kind].name} saved`, `${name} · ${money(company, amount)}`)
  })
}

const deferrals: JournalSource = (company, post) => {
  const now = thisDay()
  for (const deferral of company.deferrals) {
    const { id, kind, name, start, ledger } = deferral
    // A schedule that starts later posts nothing yet.
    if (start > now) continue
    const { held, type, begins, goesOn } = DEFERRALS[kind]
    const rows = deferSchedule(company, deferral)
    /** Above zero it comes back to its ledger. */
    const move = (date: string, what: string, amount: number) => {
      // One sign serves both kinds. Setting up a prepaid 1,200 calls this with -1,200, so the
      // expense gets a debit of -1,200 and the holding ledger a credit of -1,200, which raises the
      // asset. For deferred income the sign is turned, so the income is debited and the liability
      // credited.
      const back = kind === 'prepaid' ? amount : -amount
      const lines = [debit(ledger, back), credit(held, back)]
      post({ date, ref: 'DEFER', type, narr: `${what} · ${name}`, lines, src: { k: 'defer', id } })
    }
    move(start, begins, -num(deferral.amount))
    // Months that haven't ended are left out until their date comes. As the parts add up to the
    // amount, the holding ledger is back at 0 after the last one.
    for (const { k, date, amt } of rows) if (date <= now) move(date, `${goesOn} ${k}/${rows.length}`, amt)
  }
}

export function install() {
  SYS.PREPAID = { name: 'Prepaid expenses', group: 'advances' }
  SYS.DEF_INC = { name: 'Deferred income', group: 'curliab' }
  journalSources.push(deferrals)
  // Deleting a schedule removes its postings, which would change the books of a closed period.
  stays('deferrals', (company, { start }) =>
    locked(company, start) ? 'This started in a closed period and cannot be deleted' : undefined,
  )
}
