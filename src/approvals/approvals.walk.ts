/*
 * Adds an approval rule to a company, stores a 90,000 sale while that rule stands, then raises the
 * minimum of the first rule.
 */
import type { Company } from '../core/company'
import { choose } from '../core/records/records'
import type { Party } from '../core/trade/parties'
import { makeDocument } from '../documents/making'
import { partySnap } from '../documents/parties'
import { storeDocument } from '../documents/storing'
import { addRule, blankRule } from './rules'

export default (company: Company) => {
  addRule(company, { ...blankRule(), name: 'Big sales', steps: [{ who: ['admin'], mode: 'any' }] })
  const { date } = makeDocument(company, 'TI')
  const lines = [{ desc: 'Crane', qty: 1, price: 90_000 }]
  // Documents are judged when they are stored, so the rule has to be there before this call.
  storeDocument(company, makeDocument(company, 'TI', { ...partySnap(date, company.customers[0] as Party), lines }))
  const [rule] = company.settings.apprRules
  // Nothing that others enter has to wait.
  if (rule) choose(company, { apprRules: [{ ...rule, min: 1e9 }] })
}
