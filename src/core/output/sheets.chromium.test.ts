import { expect, test } from 'vitest'
import { readSheets, xlsxBlob } from './sheets'

test('sheets are written and read apart from the page', async () => {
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
