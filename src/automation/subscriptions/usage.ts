import { Refusal } from '../../core/access/access'
import type { Company } from '../../core/company'
import { qfmt } from '../../core/money/money'
import type { DocLine } from '../../core/trade/documents'
import { fdate, today } from '../../core/values/dates'
import { type Figure, gid, num } from '../../core/values/values'
import { planOf, type Subscription, subQty } from './subscriptions'

/** Units that a customer used on a day. */
export interface UsageEntry {
  id: string
  date: string
  qty: Figure
  note: string
}

/** A paid period that is over, and what of its usage was invoiced. */
interface UsedPeriod {
  from: string
  to: string
  unit: string
  price: Figure
  /** Units that were in its price. */
  included: number
  /** Units beyond them that stand on invoices. */
  billed: number
}

declare module './subscriptions' {
  interface Subscription {
    usage?: UsageEntry[]
    usageBilled?: UsedPeriod[]
  }
}
declare module '../../core/trade/documents' {
  interface DocLine {
    /** The first day of the period whose usage it charges. */
    usedFrom?: string
  }
}

export function usageAdd(company: Company, sub: Subscription, { date, qty, note }: Omit<UsageEntry, 'id'>) {
  if (!planOf(company, sub).usage) throw new Refusal('This plan doesn’t count what is used')
  if (!(num(qty) > 0)) throw new Refusal('Enter the quantity used', { field: 'used' })
  sub.usage = [...(sub.usage ?? []), { id: `us${gid()}`, date: date || today(), qty: num(qty), note: note.trim() }]
}

export const usageIn = ({ usage = [] }: Subscription, from: string, to = '9999-12-31') =>
  usage.reduce((sum, { date, qty }) => sum + (from <= date && date <= to ? num(qty) : 0), 0)

/** Units that a period includes. */
export const unitsIncluded = (company: Company, sub: Subscription) =>
  num(planOf(company, sub).usage?.included) * subQty(sub)

/** Notes by which terms the usage of the paid period counts: later, the plan may be another one. */
export function keepTerms(company: Company, sub: Subscription) {
  const { usage } = planOf(company, sub)
  const { billedFrom: from, billedTo: to, usageBilled = [] } = sub
  if (!usage || !from || !to || usageBilled.some(period => period.from === from)) return
  const { unit, price } = usage
  sub.usageBilled = [...usageBilled, { from, to, unit, price, included: unitsIncluded(company, sub), billed: 0 }]
}

/**
 * What was used beyond the plan in periods that are over, and isn't on an invoice yet: also what was noted only after the
 * next one had begun. Counts it as invoiced.
 */
export function usageLines(company: Company, sub: Subscription): DocLine[] {
  keepTerms(company, sub)
  const { tax, itemId } = planOf(company, sub)
  return (sub.usageBilled ?? []).flatMap(period => {
    const { from, to, unit, price, included, billed } = period
    const used = usageIn(sub, from, to)
    const qty = num(Math.max(0, used - included) - billed)
    if (qty <= 0) return []
    period.billed += qty
    const told = `${qfmt(company, used)} ${unit} used, ${qfmt(company, included)} included`
    const desc = `Usage over plan ${fdate(company, from)} – ${fdate(company, to)}: ${told}`
    return { ...{ itemId, desc, unit, qty, price, tax }, disc: 0, usedFrom: from }
  })
}
