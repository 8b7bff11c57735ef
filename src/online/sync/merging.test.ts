/*
 * Pins down the text and hash of values, then what `mergedSetting` makes of an old value and two
 * changed ones.
 */
import { expect, test } from 'vitest'
import { canon, h53 } from '../../core/values/canon'
import { mergedSetting } from './merging'

test('a value has one text and one hash, however its fields stand', () => {
  expect(canon({ b: 1, gone: undefined, a: [true, null, undefined] })).toBe('{"a":[true,null,null],"b":1}')
  expect(h53('abc')).toBe('1dtlchkfkb1.3')
})

const series = (next: number, period?: string, prefix = 'TI-') => ({ TI: { prefix, next, ...(period && { period }) } })

// Each row is name, old value, mine, theirs and the result. With `next` at 5, 9 here beats 7 there
// without a clash, because series take the higher number. A later period goes first: 2 in 2027
// beats 90 in 2026. A prefix that changed on one side only is kept beside the higher number of the
// other.
test.each([
  ['notes', 'old', 'mine', 'old', 'mine'],
  ['notes', 'old', 'old', 'theirs', 'theirs'],
  ['numbering', series(5), series(9), series(7), series(9)],
  ['numbering', series(5, '2026'), series(2, '2027'), series(90, '2026'), series(2, '2027')],
  ['numbering', series(5), series(6, '', 'A-'), series(9), series(9, '', 'A-')],
  ['lastNumbers', {}, { SJ: 'SJ-2026-0010' }, { SJ: 'SJ-2026-0009', RN: 'RN-1' }, { SJ: 'SJ-2026-0010', RN: 'RN-1' }],
  ['expCats', ['Rent', 'Tea'], ['Rent', 'Tea', 'Ink'], ['Tea', 'Fuel'], ['Tea', 'Fuel', 'Ink']],
  [
    'priceLists',
    [{ id: 'a', pct: 1 }],
    [{ id: 'a', pct: 2 }],
    [{ id: 'a', pct: 1 }, { id: 'b' }],
    [{ id: 'a', pct: 2 }, { id: 'b' }],
  ],
  ['features', { a: true }, { a: true, b: true }, { a: false }, { a: false, b: true }],
])('of %s, each side keeps what it changed (%#)', (name, was, mine, theirs, value) =>
  expect(mergedSetting(name, was, mine, theirs)).toEqual({ value, clash: false }),
)

// Only `paper` was changed on both sides, so theirs stands and the clash is reported; `type` is
// new in theirs and comes along.
test('where both chose something else, somebody has to decide', () =>
  expect(mergedSetting('pos', { paper: '80' }, { paper: '58' }, { paper: 'A4', type: 'TI' })).toEqual({
    value: { paper: 'A4', type: 'TI' },
    clash: true,
  }))
