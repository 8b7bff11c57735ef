/*
 * Checks where `code39SVG` puts its bars, and how it sizes and labels the picture.
 */
import { expect, test } from 'vitest'
import { code39SVG } from './barcode'

test('a barcode has the bars of its characters', () => {
  const { text } = code39SVG('a"', 40)
  const bars = [...text.matchAll(/<rect x="([\d.]+)" y="0" width="([\d.]+)"/g)].map(([, x, width]) => [
    Number(x),
    Number(width),
  ])
  // The start sign, then A.
  expect(bars.slice(0, 7)).toEqual([
    [0, 1.3],
    [4.5, 1.3],
    [7.1, 3.2],
    [11.6, 3.2],
    [16.1, 1.3],
    [18.7, 3.2],
    [23.2, 1.3],
  ])
  // Star, A, a dash for the quote, star: four characters of 18.7 make 74.8.
  expect(text).toContain('<svg width="75" height="40" viewBox="0 0 74.8 40"')
  expect(text).toContain('aria-label="barcode a&quot;"')
})
