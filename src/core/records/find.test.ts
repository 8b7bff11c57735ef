/*
 * Checks that rows sort by the value read from each, and that a text is found when it holds every
 * typed word, in any order, once both are brought to plain letters.
 */
import { expect, test } from 'vitest'
import { dialled, plainLetters, seeker, sortedBy } from './find'

test('texts sort as people read them, numbers by size, and what is missing comes last', () => {
  const rows = ['P-10', undefined, 'P-9', 'a', 10, 9.5, 'B']
  const sorted = (down: boolean) => sortedBy(rows, row => row, down)
  expect(sorted(false)).toEqual([9.5, 10, 'a', 'B', 'P-9', 'P-10', undefined])
  expect(sorted(true)).toEqual(['P-10', 'P-9', 'B', 'a', 10, 9.5, undefined])
})

test('equal rows run the same way as the others', () => {
  // Both x rows have the key "x". Downwards, `sortedBy` turns the rows round before its stable
  // sort, so x2 comes out above x1.
  const rows = ['x1', 'x2', 'y']
  expect(sortedBy(rows, ([letter]) => letter, false)).toEqual(rows)
  expect(sortedBy(rows, ([letter]) => letter, true)).toEqual(['y', 'x2', 'x1'])
})

test.each([
  ['أحمد القُرشي', 'احمد القرشى'],
  ['فاطمة', 'فاطمه'],
  ['بدل الإيجار', 'ايجار'],
  ['إيجار', 'الإيجار'],
  ['Café Zoë', 'cafe zoe'],
  ['+971 50 123 4567', '+971501234567'],
  ['+971 50 123 4567', '0501234567'],
  ['+971 50 123 4567', '050 123 45'],
  ['(04) 000-0101', '040000101'],
  ['TI-2026-0038', '٠٠٣٨'],
])('“%s” is found for “%s”', (text, typed) => {
  expect(seeker(typed)(plainLetters(dialled(text)))).toBe(true)
})

test.each([
  ['', true],
  ['GULF llc', true],
  ['llc gulf', true],
  ['gulf doha', false],
  ['مؤسسة', true],
])('what is found for “%s”', (typed, isFound) => {
  expect(seeker(typed)(plainLetters('Gulf Crest LLC\nمؤسسة الفجر'))).toBe(isFound)
})
