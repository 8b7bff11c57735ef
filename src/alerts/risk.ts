import type { Company } from '../core/company'
import { isOwed, plain } from '../core/money/money'
import { derived, derivedById } from '../core/records/derived'
import { thisDay } from '../core/records/noticed'
import { allBy } from '../core/records/records'
import { T } from '../core/trade/doctypes'
import { type Doc, live, rate } from '../core/trade/documents'
import { duesIn, overdueSales } from '../core/trade/figures'
import { heldOn } from '../core/trade/held'
import { custBalance, touchedParties } from '../core/trade/parties'
import { hasBounced, type Payment, payBase } from '../core/trade/payments'
import { daysBetween } from '../core/values/dates'
import { num, sumsBy } from '../core/values/values'
import type { IntelAlert } from './alert'

/** How likely it is that a customer pays late, or not at all. */
export interface CustomerRisk {
  id: string
  name: string
  /** What he owes, and how much of it is late. */
  bal: number
  over: number
  /** How many days late he pays, on average. */
  late: number
  bounced: number
  /** His credit limit; 0 for none. */
  lim: number
  /** Up to 100. */
  score: number
  level: 'High' | 'Medium' | 'Low'
}

/** How late money came for an invoice. What was held back of it isn't late before it was released. */
function daysLate(company: Company, doc: Doc, { date }: Payment): number {
  const released = heldOn(company, doc).filter(held => held.amount < 0 && held.date <= date)
  const since = [doc.due || doc.date, ...released.map(({ date }) => date)]
  return Math.max(0, Math.min(...since.map(day => daysBetween(day, date))))
}

/** How a customer has paid so far; nothing where he never had to. */
const habits = derivedById(touchedParties, (company, id) => {
  const invoices = allBy(company.docs, 'partyId', id).filter(doc => T[doc.type]?.sale === 1 && live(doc))
  if (!invoices.length) return null
  let [paid, waited] = [0, 0]
  const bounced = new Set<string>()
  for (const doc of invoices)
    for (const payment of allBy(company.payments, 'docId', doc.id)) {
      // A credit note is no money, and what was paid back is none of his.
      if (payment.cnApp || num(payment.amount) <= 0) continue
      // One cheque may have paid several invoices.
      if (hasBounced(company, payment)) bounced.add(payment.chqNo || payment.id)
      else {
        paid += payBase(company, payment)
        waited += payBase(company, payment) * daysLate(company, doc, payment)
      }
    }
  return { bounced: bounced.size, late: paid && waited / paid }
})

const lateAmount = (company: Company, day: string) => (doc: Doc) =>
  duesIn(company, doc).reduce((sum, { due, amount }) => (due && due < day ? sum + amount * rate(company, doc) : sum), 0)

const isOverLimit = (company: Company, { bal, lim }: Pick<CustomerRisk, 'bal' | 'lim'>) =>
  lim > 0 && isOwed(company, bal - lim)

/** All customers who were ever billed, the riskiest first, as things stand today. */
export const custRisk = derived((company: Company): readonly CustomerRisk[] => {
  const day = thisDay()
  const overdue = new Map(sumsBy(overdueSales(company, day), ({ partyId = '' }) => partyId, lateAmount(company, day)))
  return company.customers
    .flatMap(({ id, name, creditLimit }) => {
      const habit = habits(company, id)
      if (!habit) return []
      const { bounced, late } = habit
      const [bal, over, lim] = [custBalance(company, id), overdue.get(id) ?? 0, num(creditLimit)]
      const part = isOwed(company, bal) ? Math.min((over / bal) * 40, 40) : 0
      const points = part + Math.min(late, 30) + 15 * bounced + (isOverLimit(company, { bal, lim }) ? 15 : 0)
      const score = Math.round(Math.min(points, 100))
      const level = score >= 60 ? 'High' : score >= 30 ? 'Medium' : 'Low'
      return { id, name, bal, over, late: Math.round(late), bounced, lim, score, level } as const
    })
    .sort((one, other) => other.score - one.score)
})

/** Alerts of an earlier day say nothing of it: how customers pay is only known of today. */
export const riskAlerts = (company: Company, day: string): IntelAlert[] =>
  (day < thisDay() ? [] : custRisk(company))
    .filter(({ level }) => level === 'High')
    .map(risk => {
      const { id, name, bal, over, late, bounced } = risk
      const cheques = bounced ? `, ${bounced} bounced cheque(s)` : ''
      const limit = isOverLimit(company, risk) ? ', over the credit limit' : ''
      return {
        kind: 'Customer payment risk',
        sev: 'medium',
        what: name,
        amt: over,
        why: `Overdue ${plain(company, over)} of ${plain(company, bal)}, pays ${late} days late on average${cheques}${limit}`,
        link: { rep: 'stmt', party: id },
        view: 'cust',
      }
    })
