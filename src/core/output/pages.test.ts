/*
 * These tests describe papers by their heights and possible cuts, and check which strips land on
 * which page.
 */
import { expect, test } from 'vitest'
import { partPaper } from './pages'

/** A paper with 40 px of blank space around a heading of 60, and a table with a head of 20 and rows of 30. */
const list = (rows: number) => ({
  height: 40 + 60 + 20 + rows * 30 + 40,
  above: 40,
  below: 40,
  ends: [100, ...Array.from({ length: rows }, (_, row) => 150 + row * 30)],
  heads: [{ from: 100, to: 120, end: 120 + rows * 30 }],
})

test('a long table goes on below its head, and no row is cut', () => {
  expect(partPaper(list(8), 400)).toEqual([[[0, 400]]])
  const head = [
    [0, 40],
    [100, 120],
  ]
  // The first page ends at 360, which is 400 less the 40 below. The next spends 60 on the repeated
  // strips, so 300 remain and it ends at 660.
  expect(partPaper(list(20), 400)).toEqual([[[0, 360]], [...head, [360, 660]], [...head, [660, 720]]])
})

test('only what is higher than the lower part of a page is cut', () => {
  const blocks = { height: 2000, above: 0, below: 0, heads: [] }
  expect(partPaper({ ...blocks, ends: [390, 1000, 1900] }, 1000)).toEqual([[[0, 1000]], [[1000, 2000]]])
  // The end at 390 comes before 40% of the page, so the cut falls at 1000.
  expect(partPaper({ ...blocks, ends: [390] }, 1000)).toEqual([[[0, 1000]], [[1000, 2000]]])
  expect(partPaper({ ...blocks, height: 1001, ends: [] }, 1000)).toHaveLength(1)
  const head = { from: 0, to: 1100, end: 2000 }
  expect(partPaper({ ...blocks, ends: [], heads: [head] }, 1000)).toHaveLength(2)
})
