/*
 * Checks, on a handful of transfers between three accounts, which ledgers count as changed, in
 * what order, and which entries explain it.
 */
import { expect, test } from 'vitest'
import { newCompany } from '../../core/company'
import { fluxRows, fluxWhy } from './changes'

test('accounts that moved otherwise than before come with their largest entries', () => {
  const account = { name: 'Bank', type: 'bank' as const, number: '', opening: 0 }
  const moved = (id: string, date: string, amount: number, to = 'till') => ({
    ...{ id, date, from: 'bank', to, amount, note: id },
  })
  const company = newCompany({
    accounts: ['bank', 'till', 'safe'].map(id => ({ ...account, id, name: id })),
    transfers: [
      moved('a', '2026-01-10', 1000),
      moved('b', '2026-02-10', 500),
      moved('c', '2026-02-11', 1000),
      moved('d', '2026-02-28', 99.99, 'safe'),
    ],
  })
  const [january, february] = [
    { from: '2026-01-01', to: '2026-01-31' },
    { from: '2026-02-01', to: '2026-02-28' },
  ]
  const rows = fluxRows(company, january, february)
  // The bank went from -1000 to -1599.99. The share is taken of 1000 without its sign, so a larger
  // outflow gives -59.999. The safe didn't move in January and has no percentage.
  expect(rows.map(({ name, p, c, ch, pct }) => [name, p, c, ch, pct])).toEqual([
    ['bank', -1000, -1599.99, -599.99, -59.999],
    ['till', 1000, 1500, 500, 50],
    ['safe', 0, 99.99, 99.99, undefined],
  ])
  // The safe changed by 99.99, just under the limit, and drops out.
  expect(fluxRows(company, january, february, 100)).toHaveLength(2)
  // Size decides, not date: the 1000 came a day after the 500.
  expect(fluxWhy(company, 'A:till', february).map(({ amount }) => amount)).toEqual([1000, 500])
})
