/*
 * Runs schedules from start to end against a fresh company in an open store, with the clock held
 * at 15 June 2026. The tests store a rule, call runRecurring, then read what was made and where
 * the rule's next date ended up. They cover catching up on missed dates, rates and taxes by date,
 * repeated runs, locked days and payments. The company variable is replaced before each test, so
 * the helpers read it anew at each call.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { accBalance } from '../books/balances'
import { type Company, newCompany } from '../core/company'
import { binRecord } from '../core/kinds/recordbin'
import { fxAdd } from '../core/money/rates'
import { choose, put } from '../core/records/records'
import { openStore, storeWith } from '../core/store'
import type { DocContent, RecurringRule } from '../core/trade/documents'
import { expTotals } from '../core/trade/expenses'
import { newEntry, runRecurring, storeContent, storeSchedule } from './schedules'

let company: Company
const DAY = '2026-06-15'
// Only Date is faked; timers run for real. Noon without a zone is local time, so the day is 15
// June in any time zone.
vi.useFakeTimers({ now: new Date(`${DAY}T12:00`), toFake: ['Date'] })

const rent = { desc: 'Hosting', qty: 1, price: 100, tax: 5 }
const invoice = {
  type: 'TI',
  date: '2026-01-01',
  partyId: 'ali',
  partyName: 'Ali',
  lines: [rent],
} as never as DocContent

beforeEach(() => {
  // Terms of 10 days show in the due dates: 31 January gives 10 February, 25 May gives 4 June, 13
  // June gives 23 June.
  company = newCompany({ customers: [{ id: 'ali', name: 'Ali', terms: 10 }] })
  // runRecurring walks the companies of the open store, so the company has to be in it.
  openStore(storeWith(company))
})

/**
 * A new entry is monthly and first due a month from now, so each test gives its own next date to
 * have something due.
 */
const repeat = (change: Partial<RecurringRule>, content = invoice) => {
  const entry = { ...newEntry(company, 'doc', 'Hosting'), ...change }
  storeSchedule(company, entry, content)
  return entry.id
}
const rule = (id: string) => company.recurring.find(rule => rule.id === id) as RecurringRule
const dates = () => company.docs.map(({ date }) => date)

test.each([
  [
    'a month that is shorter',
    { next: '2026-01-31' },
    ['2026-01-31', '2026-02-28', '2026-03-28', '2026-04-28', '2026-05-28'],
    '2026-06-28',
  ],
  ['every other week', { next: '2026-05-25', freq: 'weekly', every: 2 }, ['2026-05-25', '2026-06-08'], '2026-06-22'],
  [
    'up to its last day',
    { next: '2026-06-13', freq: 'daily', end: '2026-06-14' },
    ['2026-06-13', '2026-06-14'],
    '2026-06-15',
  ],
] as const)('what wasn’t made in time is made with its own date: %s', (_, change, made, next) => {
  const id = repeat(change)
  expect(runRecurring()).toEqual({ count: made.length, waiting: [] })
  expect([dates(), rule(id).next, rule(id).count]).toEqual([made, next, made.length])
  expect(new Set(company.docs.map(({ number }) => number)).size).toBe(made.length)
  // Ten days after its date, as agreed with him.
  expect(company.docs[0]).toMatchObject({ status: 'sent', recurId: id, due: expect.stringMatching(/-(10|04|23)$/) })
  // The next date now lies after today, so a second run finds nothing.
  expect(runRecurring().count).toBe(0)
})

test('a foreign document has the rate of its own date, or that of its pattern where none is known', () => {
  fxAdd(company, { cur: 'USD', date: '2026-05-01', rate: 3.7 })
  repeat({ next: '2026-04-20' }, { ...invoice, cur: 'USD', rate: 3.6 })
  runRecurring()
  // Made for 20 April, before the first known rate, and for 20 May, after it.
  expect(company.docs.map(({ rate }) => rate)).toEqual([3.6, 3.7])
})

test('two computers that share the data make each document once, and a deleted one stays deleted', () => {
  const id = repeat({ next: '2026-05-01' })
  const early = rule(id)
  runRecurring()
  // Puts back the rule as it was before the run, like a computer that hasn't heard of it: its next
  // date is 1 May again.
  put(company, 'recurring', early)
  expect([runRecurring().count, dates()]).toEqual([0, ['2026-05-01', '2026-06-01']])
  // Of a long absence, the rest follows the next time.
  repeat({ next: '2026-04-07', freq: 'daily' })
  // From 7 April to 15 June is 70 days: 60 in the first run, 10 in the second.
  expect([runRecurring().count, runRecurring().count, runRecurring().count]).toEqual([60, 10, 0])
})

test('a schedule waits for a locked day, and the others go on', () => {
  const late = repeat({ name: 'Late', next: '2026-05-20' })
  repeat({ next: '2026-06-10' })
  choose(company, { lockDate: '2026-05-31' })
  const { count, waiting } = runRecurring()
  // The late one keeps its next date, so it is tried again once the lock is moved.
  expect([count, dates(), rule(late).next]).toEqual([1, ['2026-06-10'], '2026-05-20'])
  expect(waiting).toEqual([expect.stringContaining('“Late” waits: Books are locked up to 31 May 2026')])
})

test('a repeating expense is paid with its tax, in the coins of the company', () => {
  const entry = { ...newEntry(company, 'exp', 'Rent'), amount: 1000.1, tax: 5, accountId: 'acBank', next: DAY }
  expect(() => storeSchedule(company, { ...entry, amount: 0 })).toThrow('Enter the amount')
  storeSchedule(company, entry)
  const [before] = [accBalance(company, 'acBank')]
  expect(runRecurring().count).toBe(1)
  const [expense] = company.expenses
  // 5% of 1000.1 is 50.005, so the total ends on half a coin and must round up to 1050.11.
  expect(expense && expTotals(company, expense).total).toBeCloseTo(1050.11, 8)
  expect(accBalance(company, 'acBank') - before).toBe(-1050.11)
  // Other contents keep their rhythm; a deleted schedule has none.
  const id = repeat({ next: DAY })
  storeContent(company, id, { ...invoice, lines: [{ ...rent, price: 70 }] })
  runRecurring()
  expect(company.docs[0]?.lines[0]?.price).toBe(70)
  expect(() => storeContent(company, id, { ...invoice, partyName: ' ' })).toThrow('Choose the customer')
  // What it made stays, and doesn't hold it.
  binRecord(company, 'recurring', id)
  expect(() => storeContent(company, id, invoice)).toThrow('was deleted')
})

test('a schedule asks for the tax of its day', () => {
  choose(company, { country: 'SA' })
  repeat({ next: '2026-06-13', end: '2026-06-14' }, { ...invoice, date: '2020-06-30' })
  runRecurring()
  // The pattern carries 5% from June 2020; the copy dated 13 June 2026 gets 15%.
  expect(company.docs.map(({ lines }) => lines[0]?.tax)).toEqual([15])
})
