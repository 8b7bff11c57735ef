/*
 * Checks barcode labels from the single bar up to the full sheet. The first test measures the
 * drawn bars, the second scans each printed code back to its item, and the third counts the labels
 * on each page. Bars and labels are read out of the generated markup, so a change to how they are
 * drawn can break these tests too.
 */
import { expect, test } from 'vitest'
import { newCompany } from '../../core/company'
import { findByCode } from '../../core/stock/codes'
import { barcodeSVG } from '../../printing/code128'
import { labelPages, scannedCode } from './itemlabels'

test('a barcode says its text, with its start, its check and its end', () => {
  const { text } = barcodeSVG('A١1', 38)
  expect(text).toContain('viewBox="0 0 77 38"')
  const bars = [...text.matchAll(/x="(\d+)" y="0" width="(\d)"/g)].map(([, x, width]) => [Number(x), Number(width)])
  // Lists each bar's width followed by the gap to the next bar. The last bar has no next one, so
  // its gap comes out as 0, which is the extra digit at the end below.
  const widths = bars.flatMap(([x = 0, width = 0], at) => [width, (bars[at + 1]?.[0] ?? x + width) - x - width])
  // The Arabic digit gets no pattern, so A is followed directly by 1. Four patterns of 11 and an
  // end of 13 make 57, which leaves 20 of the 77 in the view box blank.
  expect(widths.join('')).toBe(`${['211214', '111323', '123221', '141221', '2331112'].join('')}0`)
})

test('whoever scans a label finds its item, whatever its code is', () => {
  const company = newCompany({
    items: [
      { id: 'pen', name: 'Pen', sku: '6291' },
      { id: 'ink', name: 'Ink', sku: '6291', code: 'I-1' },
      { id: 'arabic1', name: 'قلم', code: 'ق-1' },
      { id: 'arabic2', name: 'ورق', code: 'و-1' },
      { id: 'bare', name: 'Bare' },
    ],
  })
  // Ink shares its SKU with the pen, which is found first, so it falls back to its own code. Codes
  // in Arabic letters cannot be printed as bars, so those items get their id, as does the one with
  // no code at all.
  const codes = company.items.map(item => scannedCode(company, item))
  expect(codes).toEqual(['6291', 'I-1', 'arabic1', 'arabic2', 'bare'])
  expect(codes.map(code => findByCode(company, code)?.item)).toEqual(company.items)
})

test('labels fill the pages, with at most 500 of one item', () => {
  const company = newCompany({ items: ['pen', 'ink'].map(id => ({ id, name: id, price: 5 })) })
  // Each label holds one barcode, so counting the svg tags counts the labels on a page.
  const pages = (counts: Record<string, number>, columns: number) =>
    labelPages(company, new Map(Object.entries(counts)), { columns, showPrice: true, showCompany: false }).map(
      ({ text }) => text.split('<svg').length - 1,
    )
  // Three columns have 8 rows, so a page takes 24 and the 25th label starts a second one.
  expect(pages({ pen: 20, ink: 5 }, 3)).toEqual([24, 1])
  // 700 is cut to 500 and -1 counts as none. Five columns of 11 rows take 55, so nine full pages
  // hold 495 and the last one 5.
  expect(pages({ pen: 700, ink: -1 }, 5)).toEqual([...Array(9).fill(55), 5])
  // The lower labels of four columns fit 9 rows, making 36, against 8 rows and 16 labels for two.
  // Asking for nothing gives no page at all.
  expect([pages({ pen: 99 }, 2)[0], pages({ pen: 99 }, 4)[0], pages({}, 3)]).toEqual([16, 36, []])
})
