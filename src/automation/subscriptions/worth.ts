import type { Company } from '../../core/company'
import { byId } from '../../core/records/records'
import { live } from '../../core/trade/documents'
import { totalsOf } from '../../core/trade/figures'
import { daysIn } from '../../core/values/dates'
import type { Subscription } from './subscriptions'

/** What was invoiced for the last days of the paid period, before tax: each document counts for the days that it covers. */
export const paidPart = (
  company: Company,
  { docs, billedFrom = '', billedTo = '' }: Subscription,
  left: number,
): number =>
  docs.reduce((sum, id) => {
    const doc = byId(company.docs, id)
    if (!doc || !live(doc) || doc.date < billedFrom || doc.date > billedTo) return sum
    const share = left / daysIn(doc.date, billedTo)
    return sum + (doc.type === 'CN' ? -1 : 1) * totalsOf(company, doc).net * Math.min(share, 1)
  }, 0)
