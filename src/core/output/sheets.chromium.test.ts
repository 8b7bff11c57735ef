/*
 * Checks in a real browser that sheets survive being written and read again, in both formats, with
 * their formulas, and that a file of another kind is refused.
 */
import { expect, test } from 'vitest'
import { readFormulas, readSheets, xlsBlob, xlsxBlob } from './sheets'

test('sheets are written and read apart from the page', async () => {
  // These 1,203 rows are more than two pieces of 500, so their order across pieces counts as well.
  const rows = [['Code'], ['007'], [new Date('2026-01-31')], ...Array.from({ length: 1200 }, (_, i) => [`P-${i}`])]
  expect(
    await readSheets(
      await xlsxBlob([
        ['Stock', rows],
        ['Empty', []],
        ['Old', [['Code']]],
      ]),
    ),
  ).toEqual([
    ['Stock', rows],
    ['Empty', []],
    ['Old', [['Code']]],
  ])
  await expect(readSheets(new Blob(['\0']))).rejects.toThrow('This file is no spreadsheet')
})

test('sheets with formulas, and those in the older format', async () => {
  // Keys are row and column from 0, so "0,1" is B1: 3 * 2 = 6. Values show the result, formulas
  // show null for plain cells.
  const cells = new Map([['0,1', { formula: 'A1*2', formulaResult: 6 }]])
  const book = await xlsxBlob([['Notes', [['x']]]], { name: 'June', rows: [[3]], cells, freezePane: { rows: 1 } })
  expect(await readSheets(book)).toEqual([
    ['June', [[3, 6]]],
    ['Notes', [['x']]],
  ])
  expect(await readFormulas(book)).toEqual([
    ['June', [[null, 'A1*2']]],
    ['Notes', [[null]]],
  ])
  const old = await xlsBlob([{ name: 'Sheet1', rows: [['007', '12.50', 'علي']], widths: [12] }])
  expect(await readSheets(old)).toEqual([['Sheet1', [['007', '12.50', 'علي']]]])
})
