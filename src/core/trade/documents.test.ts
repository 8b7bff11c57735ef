/*
 * Checks the amounts of lines and documents against totals worked out by hand, then which
 * documents count in sales. Two helpers build the input: one fills in a line, the other puts lines
 * into a tax invoice of a new company and runs `docTotals`. The cases share no company, but they
 * do share the module's list of further taxes, which has to be empty again after each test.
 */
import { afterEach, expect, test } from 'vitest'
import { newCompany } from '../company'
import type { Settings } from '../settings/settings'
import { type DocContent, type DocLine, docTotals, extraTaxes, lineCalc, live } from './documents'
import { salesNet } from './turnover'

const line = (price: number, more: Partial<DocLine> = {}): DocLine => ({ qty: 1, price, tax: 5, ...more })
const totals = (lines: DocLine[], more: Partial<DocContent> = {}, settings: Partial<Settings> = {}) =>
  docTotals(newCompany({ settings }), { type: 'TI', date: '2026-01-01', lines, ...more })

test('a price may be for a piece, its size or its weight, and include the tax', () => {
  const sizes = { l: 8, w: 4, h: '', weight: 2.5 }
  const net = (mode: DocLine['mode']) => lineCalc(line(9, { ...sizes, qty: '300', mode })).net
  // The empty height counts as 1 in the product, 300 × 8 × 4 × 1 × 9 = 86400, but as 0 in the sum,
  // 300 × (8 + 4 + 0) × 9 = 32400.
  expect([net('qty'), net('dim'), net('dimsum'), net('weight')]).toEqual([2700, 86400, 32400, 6750])
  expect(lineCalc(line(105), true)).toEqual({ base: 100, disc: 0, net: 100, tax: 5, gross: 105 })
})

test.each<[string, DocLine[], Partial<DocContent>, Partial<Settings>, object]>([
  [
    'discounts of lines',
    [line(100, { disc: 10 }), line(50)],
    {},
    {},
    { sub: 150, ldisc: 10, net: 140, tax: 7, total: 147 },
  ],
  ['a discount lowers the tax', [line(100), line(100, { tax: 0 })], { discount: 50 }, {}, { net: 150, tax: 3.75 }],
  ['no discount beyond the net', [line(100)], { discount: 500, shipping: 20 }, {}, { dd: 100, tax: 0, total: 20 }],
  [
    'reverse charge',
    [line(100, { taxCat: 'AE' })],
    {},
    {},
    { tax: 0, rc: 5, total: 100, byRate: { 'AE|5': { net: 100, tax: 0 } } },
  ],
  ['prices with tax', [line(10), line(20.05)], { taxInc: true }, {}, { net: 28.62, tax: 1.43, total: 30.05 }],
  [
    'prices without tax',
    [line(1.114), line(1.114)],
    {},
    {},
    { net: 2.23, tax: 0.11, byRate: { 'S|5': { net: 2.228, tax: 0.1114 } } },
  ],
  ['rounded up', [line(99.5, { tax: 0 })], { round: true }, {}, { round: 0.5, total: 100 }],
  ['tax rounded for the document', Array(3).fill(line(6.66)), {}, {}, { tax: 1 }],
  ['tax rounded for each line', Array(3).fill(line(6.66)), {}, { taxRound: 'line' }, { tax: 0.99 }],
  ['three decimals', [line(1.111)], { cur: 'KWD' }, {}, { net: 1.111, tax: 0.056 }],
  ['no decimals', [line(1111)], { cur: 'JPY' }, {}, { net: 1111, tax: 56 }],
])('totals: %s', (_, lines, more, settings, expected) => {
  // Sums of fractions leave tiny remainders in floating point, which an exact match would reject.
  // The copy rounds numbers at any depth, `byRate` included, to nine decimals, far finer than the
  // cents under test.
  const rounded = JSON.parse(JSON.stringify(totals(lines, more, settings)), (_, value) =>
    typeof value === 'number' ? Number(value.toFixed(9)) : value,
  )
  expect(rounded).toMatchObject(expected)
})

afterEach(() => {
  // Emptied in place, because `docTotals` loops over this same array.
  extraTaxes.length = 0
})

test('further taxes come on top, each in its own row', () => {
  extraTaxes.push((_, __, { net }) => ({ key: 'T2', name: 'Municipality fee', rate: 1.5, amount: net * 0.015 }))
  // The fee is 1.5% of the net of 100, on top of the usual 5. Its row has net 0, so that adding up
  // the rows doesn't count the 100 twice.
  expect(totals([line(100)])).toMatchObject({ tax: 6.5, total: 106.5, byRate: { 'T2|1.5': { net: 0, tax: 1.5 } } })
})

test('what counts, and at which rate', () => {
  const company = newCompany({ settings: { currency: 'KWD', decimals: 3 } })
  const doc = { id: 'd', number: '1', type: 'TI', date: '2026-01-01', lines: [line(100)], cur: 'AED', rate: 0.084 }
  expect(salesNet(company, doc)).toBeCloseTo(8.4, 9)
  // Without a currency of its own the note is in the company's, so the rate of 9 is ignored.
  expect(salesNet(company, { ...doc, type: 'CN', cur: '', rate: 9 })).toBe(-100)
  const held = [{ draftOnly: true }, { status: 'cancelled' }, { appr: 'pending' }, { appr: 'rejected' }] as const
  for (const state of held)
    expect([live({ ...doc, ...state }), salesNet(company, { ...doc, ...state })]).toEqual([false, 0])
  // Opening documents still count in balances, but their sale belongs to earlier books.
  expect([live({ ...doc, opening: true }), salesNet(company, { ...doc, opening: true })]).toEqual([true, 0])
})
