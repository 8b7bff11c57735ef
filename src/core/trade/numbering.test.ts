/*
 * Checks how record numbers are formatted, proposed and counted on. Each test builds a small
 * company in memory with one stored series, `TI`; other types fall back to `newSeries`. Proposing
 * only reads the series, while bumping moves it on, so the order of calls matters within a test.
 */
import { expect, test } from 'vitest'
import { newCompany } from '../company'
import { put, remove } from '../records/records'
import { bumpNumber, fmtNum, type NumberingSeries, newSeries, nextNumber } from './numbering'

/**
 * Each number also serves as the document's id, so the numbers passed in have to differ.
 */
const numbered = (series: Partial<NumberingSeries> = {}, ...numbers: string[]) =>
  newCompany({
    settings: { numbering: { TI: { ...newSeries('TI'), ...series } } },
    docs: numbers.map(number => ({ id: number, type: 'TI', number, date: '2026-01-01', lines: [] })),
  })

// The second case shows that a suffix is taken literally, and that a pad of 0 leaves 7 as it is.
test.each<[Partial<NumberingSeries>, string, string]>([
  [{ prefix: 'INV/{YY}{MM}/', pad: 3 }, '2026-03-09', 'INV/2603/007'],
  [{ prefix: 'INV/{DD}/', pad: 0, suffix: '/{YY}' }, '2026-03-09', 'INV/09/7/{YY}'],
  [{ prefix: '{YYYY}-{YYYY-NEXT}/{YYYY-LAST}/', pad: 1 }, '2025-03-09', '2025-2026/2024/7'],
])('%j on %s', (series, date, number) => expect(fmtNum({ ...newSeries('TI'), ...series }, 7, date)).toBe(number))

// With 12 up next, the result is the higher of 12 and the count read from the typed number, plus
// 1. In the last case the prefix for February is `TI2602`, yet `TI2601` is cut off too, because
// digits are masked when comparing; otherwise 26010012 would be the count.
test.each<[string, Partial<NumberingSeries>, string | undefined, number]>([
  ['the proposed one', {}, undefined, 13],
  ['a higher one', {}, 'TI-2026-0099/A', 100],
  ['a lower one', {}, 'TI-2026-0005', 13],
  ['one without a count', {}, 'TI-2026-X', 13],
  ["somebody's reference", {}, '4500012345678901', 13],
  ['digits in the suffix', { suffix: '/500' }, 'TI-2026-0014/500', 15],
  ['digits in a prefix for another month', { prefix: 'TI{YY}{MM}' }, 'TI26010012', 13],
])('the series goes on after %s', (_, series, used, next) => {
  const company = numbered({ next: 12, ...series })
  bumpNumber(company, 'TI', '2026-02-01', used)
  expect(company.settings.numbering.TI?.next).toBe(next)
})

test('counting begins again each year, and an earlier year leaves the count alone', () => {
  const company = numbered({ reset: 'yearly', period: '2025', next: 40 })
  expect(nextNumber(company, 'TI', '2026-01-02')).toBe('TI-2026-0001')
  bumpNumber(company, 'TI', '2026-01-02')
  expect(company.settings.numbering.TI).toMatchObject({ next: 2, period: '2026' })
  // 2025 is before the stored period 2026, so this changes nothing.
  bumpNumber(company, 'TI', '2025-12-30')
  expect(nextNumber(company, 'TI', '2026-01-03')).toBe('TI-2026-0002')
})

test('no number is proposed twice', () => {
  const company = numbered({}, 'TI-2026-0001', 'TI-2026-0002')
  expect([nextNumber(company, 'TI', '2026-01-02'), nextNumber(company, 'DN', '2026-01-02')]).toEqual([
    'TI-2026-0003',
    'DN-2026-0001',
  ])
  // An expense has no `type` and is looked up as `EXP`.
  put(company, 'expenses', { id: 'ex', number: 'EXP-2026-0001', date: '2026-01-01', category: 'Rent', lines: [] })
  expect(nextNumber(company, 'EXP', '2026-01-02')).toBe('EXP-2026-0002')

  const voucher = { id: 'v', type: 'JV', number: 'JV-2026-0001', date: '2026-01-01' }
  const entry = { id: 'rb', tb: 'vouchers' as const, rec: voucher, deletedAt: '2026-01-02', label: voucher.number }
  put(company, 'binRec', entry)
  expect(nextNumber(company, 'JV', '2026-01-02')).toBe('JV-2026-0002')
  // Nothing bumped the series, so its count is still 1 and the number is free again.
  remove(company, 'binRec', 'rb')
  expect(nextNumber(company, 'JV', '2026-01-02')).toBe('JV-2026-0001')
})
