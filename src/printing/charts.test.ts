/*
 * Checks how axes are rounded and what markup `barChart` and `donut` give for awkward values: zero
 * alone, negatives and too many columns. `texts` reads the words back out of the SVG.
 */
import { expect, test } from 'vitest'
import { newCompany } from '../core/company'
import { barChart, donut, niceStep, short } from './charts'

const company = newCompany({})

test('steps and figures of an axis are round', () => {
  const steps = [
    [0, 1],
    [0.25, 0.5],
    [150, 200],
    [200.00000000000003, 200],
    [0.1 + 0.2, 0.5],
    [1000, 1000],
    [5001, 10_000],
  ] as const
  expect(steps.map(([least]) => niceStep(least))).toEqual(steps.map(([, step]) => step))
  const figures = [1500, 15_000, 2e6, 2.5e6, -800, -0.2, 999.7, 9960, 999_700]
  expect(figures.map(short)).toEqual(['1.5k', '15k', '2M', '2.5M', '−800', '0', '1.0k', '10k', '1M'])
})

const texts = (markup: string) => [...markup.matchAll(/<text[^>]*>([^<]*)/g)].map(([, text]) => text)

test('a chart holds all values, whatever they are', () => {
  const chart = (v: number[]) =>
    barChart(
      company,
      v.map((_, i) => `<${i}>`),
      [{ n: 'Net', v, c: 'red' }],
    ).text
  // From −120 to 480 is 600; a quarter of it, 150, rounds up to steps of 200.
  expect(texts(chart([-120, 480])).slice(0, 5)).toEqual(['−200', '0', '200', '400', '600'])
  expect(texts(chart([0]))).toEqual(['0', '0.5', '1', '&lt;0&gt;'])
  expect(texts(chart(Array(20).fill(1))).filter(text => text?.startsWith('&lt;'))).toHaveLength(10)
  // With 200 columns, the room for a bar comes out negative, and the least width of 1 must step
  // in.
  expect(chart(Array(200).fill(-5))).not.toMatch(/(width|height)="-|NaN/)
  expect(chart([1234.5])).toContain('<title>&lt;0&gt; · Net: 1,234.50</title>')
})

test('a ring shows every share, and names seven', () => {
  const ring = donut(
    company,
    [5, -1, 4, 3, 2, 2, 2, 1, 1].map(v => ({ n: 'Rent', v, c: 'red' })),
  ).text
  // The negative part gets no circle, but still takes a place in the list and lowers the total
  // from 20 to 19.
  expect([ring.match(/<circle/g)?.length, ring.match(/<li>/g)?.length, texts(ring)[1]]).toEqual([8, 7, '19'])
  expect(donut(company, [{ n: 'Rent', v: 0, c: 'red' }]).text).toContain('Nothing to show for this period')
})
