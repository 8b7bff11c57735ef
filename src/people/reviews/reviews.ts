/*
 * Keeps performance reviews and the rules for changing them. `revSave` tidies the goals, checks
 * their weights, works out the overall score and stores the review as a draft or as submitted;
 * `revAck` then adds the employee's answer. From submission on, a review can neither be edited nor
 * deleted.
 */
import { demand, myName, Refusal } from '../../core/access/access'
import { audit } from '../../core/audit'
import type { Company } from '../../core/company'
import { collection, stays } from '../../core/kinds/collections'
import { stored } from '../../core/kinds/references'
import { filledIn } from '../../core/kinds/storing'
import { moneyRound } from '../../core/money/money'
import { byId, put, whole } from '../../core/records/records'
import { today } from '../../core/values/dates'
import { type Figure, gid, num } from '../../core/values/values'
import { keepWith } from '../../payroll/employees'

/** How well somebody did in a period, goal by goal. */
export interface PerformanceReview {
  id: string
  empId: string
  /** As people call it: "2026". */
  period: string
  goals: ReviewGoal[]
  strengths: string
  improve: string
  /** None while nothing is scored. */
  overall?: number
  /**
   * Moves one way only: `revSave` takes a draft to submitted, and `revAck` takes it on to
   * acknowledged.
   */
  status: 'draft' | 'submitted' | 'acknowledged'
  created: string
  by: string
  submitted?: string
  ack?: { d: string; by: string; comment: string }
}

export interface ReviewGoal {
  t: string
  /** Percent of the whole. */
  w: Figure
  /** 1 to 5; 0 while nobody scored it. */
  score: Figure
  note: string
}

/**
 * Adds `reviews` to the company's typed collections, which is what lets `company.reviews` and
 * `put` know its records.
 */
declare module '../../core/company' {
  interface Collections {
    reviews: PerformanceReview
  }
}

collection('reviews', {
  one: 'Performance review',
  many: 'Performance reviews',
  modules: 'hr',
  unbooked: true,
  apart: true,
  binds: true,
  dates: [],
  lacking: { goals: [], period: '' },
})

keepWith('reviews')
stays('reviews', (_, { status }) =>
  status === 'draft' ? undefined : 'This review was submitted: it stays as the employee knows it.',
)

export const newGoal = (w = 0): ReviewGoal => ({ t: '', w, score: 0, note: '' })

/**
 * Starts with one goal that carries the full 100%, so the weights add up from the beginning.
 */
export const newReview = (): PerformanceReview => ({
  id: `rv${gid()}`,
  empId: '',
  period: today().slice(0, 4),
  goals: [newGoal(100)],
  strengths: '',
  improve: '',
  status: 'draft',
  created: today(),
  by: myName(),
})

/** The score of all goals together, by their weight. What nobody scored yet doesn't count. */
export function revScore({ goals }: Pick<PerformanceReview, 'goals'>): number | undefined {
  // A goal left out here is missing from the sum and from the weight, so it doesn't pull the
  // average down: 50 at 4 and 50 unscored is 200 / 50 = 4.
  const counted = goals.filter(({ w, score }) => num(w) > 0 && num(score) > 0)
  const weight = counted.reduce((sum, { w }) => sum + num(w), 0)
  // With nothing counted the weight is 0, and undefined is returned instead of dividing by it.
  return weight ? moneyRound(counted.reduce((sum, { w, score }) => sum + num(w) * num(score), 0) / weight) : undefined
}

/**
 * Must stay sorted from high to low, because the first limit that is reached wins: 3.6 misses 4.5
 * and stops at 3.5.
 */
const WORDS = [
  [4.5, 'Outstanding'],
  [3.5, 'Exceeds expectations'],
  [2.5, 'Meets expectations'],
  [1.5, 'Needs improvement'],
  [0, 'Unsatisfactory'],
] as const

/** What a score means. */
export const revWord = (overall?: number) =>
  overall === undefined ? '' : (WORDS.find(([least]) => overall >= least)?.[1] ?? '')

/** Stores a draft, and shows it to the employee if it `isDone`. */
export function revSave(
  company: Company,
  draft: PerformanceReview,
  isDone = false,
  changes: Partial<PerformanceReview> = draft,
) {
  demand({ edit: 'hr' })
  const review = filledIn(company, 'reviews', draft, changes)
  const { empId, period } = review
  const employee = byId(company.employees, empId)
  if (!employee) throw new Refusal('Choose the employee', { field: 'empId' })
  if (!period) throw new Refusal('Give the review period', { field: 'period' })
  // The stored status goes before the draft's own, so a dialog opened before the submission can't
  // overwrite it. A new review has only its own.
  if ((byId(company.reviews, draft.id) ?? review).status !== 'draft')
    throw new Refusal('A submitted review cannot be changed')
  const goals = review.goals
    .map(({ t, w, score }) => {
      // Whole stars from 0 to 5: 4.6 becomes 5, 7 becomes 5 and -1 becomes 0.
      const stars = Math.min(Math.max(Math.round(num(score)), 0), 5)
      return { t: t.trim(), w: num(w), score: stars, note: '' }
    })
    .filter(({ t }) => t)
  if (!goals.length) throw new Refusal('Add at least one goal', { field: 't' })
  // Rounding takes off the noise of adding fractions, which would otherwise show in the message.
  // Goals without a text are gone by now, so their weight is missing from the total.
  const weight = Number(goals.reduce((sum, { w }) => sum + w, 0).toFixed(6))
  if (Math.abs(weight - 100) > 0.01) throw new Refusal(`Goal weights must add up to 100% (now ${weight}%)`)
  if (isDone && goals.some(({ score }) => !score)) throw new Refusal('Score every goal (1–5) before submitting')
  whole(company, () => {
    // False for a draft, and spreading false adds nothing, so the status stays as it was.
    const done = isDone && { status: 'submitted' as const, submitted: today() }
    put(company, 'reviews', { ...review, goals, overall: revScore({ goals }), ...done })
    audit(company, `Review ${isDone ? 'submitted' : 'saved'}`, `${employee.name} · ${period}`)
  })
}

/** Writes down that the employee has read his review. */
export function revAck(company: Company, id: string, comment: string) {
  demand({ edit: 'hr' })
  const review = stored(company, 'reviews', id)
  // Refuses an acknowledged review as well, so the first answer can't be replaced.
  if (review.status !== 'submitted') throw new Refusal('Submit the review first')
  const ack = { d: today(), by: myName(), comment: comment.trim() }
  whole(company, () => {
    put(company, 'reviews', { ...review, status: 'acknowledged', ack })
    audit(company, 'Review acknowledged', byId(company.employees, review.empId)?.name)
  })
}
