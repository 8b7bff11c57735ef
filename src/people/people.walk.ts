/*
 * Fills a company with sample claims, applicants, a training record and reviews, using the same
 * functions that the screens rely on, so that records in several states exist.
 */
import type { Company } from '../core/company'
import { addDays, today } from '../core/values/dates'
import { claimDecide, claimSave, newClaim, newClaimLine } from './claims/claims'
import { appHire, appMove, appSave, hrJobSave, newApplicant, newOpening } from './hiring/hiring'
import { newReview, revSave } from './reviews/reviews'
import { newTraining, trSave } from './training/training'

export default (company: Company) => {
  // A company without employees yields an empty id instead of failing here.
  const [{ id: empId } = { id: '' }] = company.employees
  const lines = [{ ...newClaimLine(company), desc: 'Taxi to the airport', amount: 105, vat: 5 }]
  // Three claims are saved but only two ids are taken, so the third stays undecided.
  const [approved, rejected] = [1, 2, 3].map(() => claimSave(company, { ...newClaim(company), empId, lines }, true).id)
  claimDecide(company, approved ?? '', true)
  claimDecide(company, rejected ?? '', false, 'No receipt')
  const opening = { ...newOpening(), title: 'Driver', slots: 2 }
  hrJobSave(company, opening)
  const [hired, out] = ['Omar Said', 'Huda Karim', 'Zaid Noor'].map(
    name => appSave(company, { ...newApplicant(company, opening.id), name, score: 4 }).id,
  )
  appHire(company, hired ?? '', { joinDate: '', basic: 2000 })
  appMove(company, out ?? '', 'Rejected', 'No licence')
  // Five days ahead is within the 30 days that `trDue` looks at by default.
  const expires = addDays(today(), 5)
  trSave(company, { ...newTraining(), empId, course: 'Forklift', date: addDays(today(), -300), expires })
  const goals = [{ t: 'Orders picked without a fault', w: 100, score: 4, note: '' }]
  // One draft and one submitted review; a single goal of weight 100 with a score meets the rules
  // for both.
  for (const isDone of [false, true]) revSave(company, { ...newReview(), empId, goals }, isDone)
}
