/*
 * Tests how bank entries are marked as cleared, how the two balances of a day are formed, and how
 * statement lines find their entries. All cases use transfers from `acBank` to `other`, so one
 * record appears in two accounts with opposite signs.
 */
import { expect, test } from 'vitest'
import { newCompany } from '../../core/company'
import { put } from '../../core/records/records'
import { openStore, storeWith } from '../../core/store'
import { bankLines } from '../balances'
import { clearedOn, setCleared } from './clearing'
import { matchStatement, reconciled, toReconcile } from './reconciliation'

const transfer = (id: string, date: string, amount: number, more = {}) => ({
  id,
  date,
  from: 'acBank',
  to: 'other',
  amount,
  note: '',
  ...more,
})

function open(...transfers: ReturnType<typeof transfer>[]) {
  const company = newCompany({
    accounts: ['acBank', 'other'].map(id => ({ id, name: id, type: 'bank', number: '', opening: 0 })),
    transfers,
  })
  openStore(storeWith(company))
  return company
}

test('each bank clears a transfer on its own day; an older mark counts for both', () => {
  const company = open(transfer('t', '2026-03-10', 250, { cleared: '2026-03-12' }))
  const days = () =>
    ['acBank', 'other'].map(account =>
      bankLines(company, account, '', '2026-12-31').map(line => clearedOn(company, account, line)),
    )
  // The single `cleared` date on the record answers for both accounts as long as neither has a
  // mark of its own.
  expect(days()).toEqual([['2026-03-12'], ['2026-03-12']])
  const [line] = bankLines(company, 'other', '', '2026-12-31')
  // An empty day removes the tick for `other` alone. It has to win over the older shared mark,
  // which still holds for `acBank`.
  if (line) setCleared(company, 'other', [[line, '']])
  expect(days()).toEqual([['2026-03-12'], ['']])
  // Both sides stay in the books, +250 and -250, but only `acBank` still counts the amount as
  // moved by the bank.
  expect(reconciled(company, 'other', '2026-12-31')).toEqual({ books: 250, cleared: 0 })
  expect(reconciled(company, 'acBank', '2026-12-31')).toEqual({ books: -250, cleared: -250 })
})

test('a past day is told as the bank saw it then, with all that explains the difference', () => {
  // Each amount fills its own decimal places, so a sum shows which transfers went into it.
  const company = open(
    transfer('old', '2026-01-10', 1, { cleared: '2026-01-11' }),
    transfer('forgotten', '2026-01-12', 20),
    transfer('march', '2026-03-05', 300, { cleared: '2026-03-06' }),
    transfer('late', '2026-03-30', 4000, { cleared: '2026-04-02' }),
    transfer('early', '2026-04-01', 50_000, { cleared: '2026-03-31' }),
    transfer('april', '2026-04-02', 600_000),
  )
  const [from, day] = ['2026-03-01', '2026-03-31']
  const { books, cleared } = reconciled(company, 'other', day)
  // Books take what is dated up to 31 March: 1 + 20 + 300 + 4000 = 4321. The bank takes what it
  // had moved by then, whatever the booking day: 1 + 300 + 50,000 = 50,301.
  expect([books, cleared]).toEqual([4321, 50_301])
  const lines = toReconcile(company, 'other', from, day)
  // `old` is left out as cleared before the period, and `april` as neither booked nor moved by the
  // day. `late` is listed as not cleared, since the bank moved it only on 2 April.
  expect(lines.map(({ src, isCleared }) => [src?.id, isCleared])).toEqual([
    ['forgotten', false],
    ['march', true],
    ['late', false],
    ['early', true],
  ])
})

test('a line of a statement ticks one entry within a week', () => {
  const company = open(...['01', '02'].map(day => transfer(day, `2026-03-${day}`, 250)))
  const match = (...days: string[]) =>
    matchStatement(
      company,
      'other',
      '2026-12-31',
      days.map(day => ({ date: `2026-03-${day}`, desc: '', amount: 250 })),
    )
  // The 10th lies nine and eight days after the two transfers, beyond the seven allowed.
  expect(match('10')).toBe(0)
  // Now both are near enough, seven and six days, yet one statement line ticks just the first of
  // them.
  expect(match('08')).toBe(1)
  expect(company.transfers.map(({ clearedIn }) => clearedIn)).toEqual([{ other: '2026-03-08' }, undefined])
  // The sign counts too: the first transfer is already ticked and the second now takes 250 out of
  // `other`, so a line of +250 finds nothing.
  put(company, 'transfers', transfer('02', '2026-03-02', -250))
  expect(match('08')).toBe(0)
})
