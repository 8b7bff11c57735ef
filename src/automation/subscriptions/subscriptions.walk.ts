/*
 * Stores a plan for hosting, starts it for the first customer and bills it; the plan comes first
 * because subStart names its id.
 */
import type { Company } from '../../core/company'
import { subBill } from './billing'
import { subStart } from './changes'
import { newPlan, storePlan } from './plans'

export default function addSubscription(company: Company) {
  storePlan(
    company,
    { ...newPlan(company), id: 'pn0', name: 'Hosting', price: 100, usageUnit: 'GB', usagePrice: 2 },
    {},
  )
  subStart(company, company.customers[0]?.id ?? '', 'pn0', '')
  subBill(company)
}
