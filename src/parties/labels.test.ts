/*
 * Checks where labels land on their sheets by reading the positions back out of the drawn pages,
 * and checks that the measures of each sheet add up to its paper.
 */
import { expect, test } from 'vitest'
import { LBL_SHEETS, lblPages } from './labels'

const parties = (count: number) => Array.from({ length: count }, (_, at) => ({ id: `c${at}`, name: `Party ${at}` }))

/** Where each label begins, by page, in mm. */
function places(id: string, count: number, start: unknown) {
  const sheet = LBL_SHEETS.find(sheet => sheet.id === id) ?? LBL_SHEETS[0]
  return lblPages(parties(count), sheet, start, false).map(({ text }) =>
    [...text.matchAll(/left: ([\d.]+)mm; top: ([\d.]+)mm/g)].map(([, left, top]) => `${left} ${top}`),
  )
}

// Label 5 of a4-21 is cell 4, so column 1 of row 1: 7.25 + 66 = 73.25 and 15.15 + 38.1 = 53.25.
// Number 30 is held to the last label, 24, and an empty start means 1.
test.each([
  // Labels 5, 6 and 7 of three columns.
  ['a4-21', 3, 5, [['73.25 53.25', '139.25 53.25', '7.25 91.35']]],
  ['a4-24', 1, 30, [['139.25 250.20']]],
  ['a4-8', 1, '', [['4.65 13.00']]],
  ['lt-10', 3, 9, [['3.97 215.90', '110.33 215.90'], ['3.97 12.70']]],
] as const)('%s: %d labels from no. %s', (id, count, start, expected) => {
  expect(places(id, count, start)).toEqual(expected)
})

test('no sheet is smaller than its labels, and none is printed for nobody', () => {
  for (const { paper, cols, rows, width, height, top, left, gap } of LBL_SHEETS) {
    // Precision 0 lets the sums differ by less than half a millimetre, which the rounded inch
    // sizes need.
    const [wide, high] = paper === 'A4' ? [210, 297] : [215.9, 279.4]
    // What is left on both sides is the same.
    expect(cols * width + (cols - 1) * gap + 2 * left).toBeCloseTo(wide, 0)
    expect(rows * height + 2 * top).toBeCloseTo(high, 0)
  }
  expect(places('a4-24', 25, 1).map(({ length }) => length)).toEqual([24, 1])
  expect(places('a4-24', 0, 1)).toEqual([])
})
