/*
 * Checks the report with the key `fifo` against figures worked out by hand and against the stock
 * account of the books. `install` registers the report once, before either test runs. Each test
 * then makes its own company, opens a store with it and compares cells or sums of the built
 * report.
 */
import { expect, test } from 'vitest'
import { ledgerBal } from '../../books/balances'
import { newCompany } from '../../core/company'
import { choose } from '../../core/records/records'
import { chance } from '../../core/sample/chance'
import { openStore, storeWith } from '../../core/store'
import type { Doc } from '../../core/trade/documents'
import { buildReport } from '../reports'
import { install } from './fifo'

install()

/**
 * The day goes into the date as it is, so it needs two digits: 9 would give `2026-01-9`, which
 * sorts after `2026-01-10` as text.
 */
const doc = (id: string, type: string, day: number, itemId: string, qty: number, price: number): Doc => ({
  ...{ id, type, number: id, date: `2026-01-${day}` },
  lines: [{ itemId, qty, price }],
})
const item = (id: string) => ({ id, code: id, name: id, track: true })

test('what came first goes first: 12 of 10 at 5 and 10 at 7 leave 8 at 7, where the average leaves them at 6', () => {
  // Of the 12 sold, 10 cost 5 and 2 cost 7, so 8 × 7 = 56 stay. The average is 120 / 20 = 6, so
  // the books hold 48. The cap never moves and gets no row.
  const docs = [doc('a', 'PB', 10, 'pen', 10, 5), doc('b', 'PB', 11, 'pen', 10, 7), doc('c', 'TI', 12, 'pen', 12, 9)]
  const company = newCompany({ items: [item('pen'), item('cap')], docs })
  openStore(storeWith(company))
  const rows = (to: string) => buildReport(company, 'fifo', { to }).rows.map(({ cells }) => cells)
  expect(rows('2026-01-31')).toEqual([['pen', 'pen', 8, 7, 56, 48, 8]])
  expect(rows('2026-01-10')).toEqual([['pen', 'pen', 10, 5, 50, 50, 0]])
  expect(rows('2026-01-09')).toEqual([])
})

test('on every day, the books’ column is their stock, and the other one what it would be if they used FIFO', () => {
  const draw = chance()
  const docs = Array.from({ length: 80 }, (_, at) =>
    doc(
      `d${at}`,
      ['PB', 'PB', 'TI', 'CN', 'PR'][draw(0, 4)] as string,
      draw(10, 28),
      `i${draw(0, 2)}`,
      draw(1, 9),
      draw(2, 40),
    ),
  )
  const company = newCompany({ items: ['i0', 'i1', 'i2'].map(item), docs })
  openStore(storeWith(company))
  const sums = (to: string) => {
    const { rows, foot } = buildReport(company, 'fifo', { to })
    return { rows, fifo: Number(foot?.[4]), books: Number(foot?.[5]) }
  }
  for (const to of ['2026-01-12', '2026-01-18', '2026-01-31']) {
    choose(company, { costMethod: 'avg' })
    const average = sums(to)
    expect(average.books).toBeCloseTo(ledgerBal(company, 'STOCK', to), 6)
    choose(company, { costMethod: 'fifo' })
    const { fifo, books, rows } = sums(to)
    expect(books).toBeCloseTo(ledgerBal(company, 'STOCK', to), 6)
    // Exact on purpose: the FIFO column may not depend on the method that the books use.
    expect([fifo, average.fifo]).toEqual([books, books])
    expect(rows.map(({ cells }) => cells[6])).toEqual(rows.map(() => 0))
  }
})
