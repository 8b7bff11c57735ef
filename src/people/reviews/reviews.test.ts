/*
 * Checks how a review is scored, which weights are accepted, and its way from draft to submitted
 * to acknowledged, including what is refused at each stage.
 */
import { expect, test } from 'vitest'
import { binRecord } from '../../core/kinds/recordbin'
import { firm } from '../../payroll/sheet/testing'
import { newReview, revAck, revSave, revScore, revWord } from './reviews'

type Goals = [weight: number, score: number][]
const goalsOf = (goals: Goals) => goals.map(([w, score]) => ({ t: 'Sales', w, score, note: '' }))

// The first case is (60 × 4 + 40 × 3) / 100 = 3.6. A goal scored 0 or weighted below zero is left
// out altogether, so 50 at 4 beside 50 at 0 gives 4 and not 2.
test.each<[Goals, number | undefined, string]>([
  [
    [
      [60, 4],
      [40, 3],
    ],
    3.6,
    'Exceeds expectations',
  ],
  [
    [
      [50, 5],
      [50, 4],
    ],
    4.5,
    'Outstanding',
  ],
  [
    [
      [50, 4],
      [50, 0],
    ],
    4,
    'Exceeds expectations',
  ],
  [
    [
      [110, 2],
      [-10, 5],
    ],
    2,
    'Needs improvement',
  ],
  [[[100, 0]], undefined, ''],
])('%j comes to %s: %s', (goals, overall, word) => {
  expect([revScore({ goals: goalsOf(goals) }), revWord(overall)]).toEqual([overall, word])
})

// A total may be off by 0.01: 100.005 passes and 100.02 doesn't.
test.each<[Goals, string | undefined]>([
  [
    [
      [33.33, 1],
      [33.33, 1],
      [33.34, 1],
    ],
    undefined,
  ],
  [
    [
      [50, 1],
      [50.005, 1],
    ],
    undefined,
  ],
  [
    [
      [50, 1],
      [50.02, 1],
    ],
    'now 100.02%',
  ],
  [
    [
      [50, 1],
      [40, 1],
    ],
    'now 90%',
  ],
])('weights of %j: %s', (goals, refused) => {
  const company = firm({ ali: {} })
  const save = () => revSave(company, { ...newReview(), empId: 'ali', goals: goalsOf(goals) })
  if (refused) expect(save).toThrow(refused)
  else save()
  // A refused save must leave nothing stored.
  expect(company.reviews).toHaveLength(refused ? 0 : 1)
})

test('a review is kept, scored, submitted and read, and stays from then on', () => {
  const company = firm({ ali: {} })
  // A score of 0 is fine for a draft, but not for submitting.
  const review = { ...newReview(), empId: 'ali', goals: goalsOf([[100, 0]]) }
  expect(() => revSave(company, review, true)).toThrow('Score every goal')
  expect(company.reviews).toEqual([])
  revSave(company, review)
  expect(() => revAck(company, review.id, '')).toThrow('Submit the review first')
  revSave(company, { ...review, goals: goalsOf([[100, 3]]) }, true)
  // The object passed still says draft; what counts is the status of the stored review.
  expect(() => revSave(company, review)).toThrow('A submitted review cannot be changed')
  expect(() => binRecord(company, 'reviews', review.id)).toThrow('This review was submitted')
  revAck(company, review.id, ' Thanks ')
  expect(company.reviews).toMatchObject([{ status: 'acknowledged', overall: 3, ack: { comment: 'Thanks' } }])
})
