/*
 * Works out from the dates kept on each subscription who pays on a given day and what that is
 * worth in a month. The figures for a span compare two days, its last one and the one before it
 * begins, and add who came and who went in between. Nothing here changes a subscription.
 */
import type { Company } from '../../core/company'
import { byId } from '../../core/records/records'
import { addDays } from '../../core/values/dates'
import { planOf, SUB_ST, type Subscription, subMonthly, subQty } from './subscriptions'

// What subscriptions are worth in a month, before tax: how many came, and how many went.

const subPausedOn = ({ pauses = [] }: Subscription, day: string) =>
  pauses.some(({ from, to }) => from <= day && (!to || to >= day))

/** Whether somebody pays for a day. */
export function subActiveOn(sub: Subscription, day: string): boolean {
  const { start, trialEnd, ended, status } = sub
  if (start > day || subPausedOn(sub, day) || (trialEnd && day <= trialEnd)) return false
  // The day of the end still counts as paid. Without an end date the present status decides,
  // whatever day is asked for.
  return ended ? ended >= day : status !== 'cancelled'
}

/**
 * Entries of `mh` have to be in order of date, because the last one that fits wins. Where none is
 * that early, the present worth stands in.
 */
export const subMonthlyOn = (company: Company, sub: Subscription, day: string): number =>
  sub.mh.findLast(({ date }) => date <= day)?.m ?? subMonthly(company, sub)

/**
 * `trialEnd` is itself still free: 14 free days from 1 March end on the 14th, so the first paid
 * day is the 15th.
 */
const firstPaid = ({ trialEnd, start }: Subscription) => (trialEnd ? addDays(trialEnd, 1) : start)

export function subMetrics(company: Company, from: string, to: string) {
  const { subs } = company
  const worth = (found: readonly Subscription[], dayOf: (sub: Subscription) => string) =>
    found.reduce((sum, sub) => sum + subMonthlyOn(company, sub, dayOf(sub)), 0)
  const before = addDays(from, -1)
  const [paying, early] = [to, before].map(day => subs.filter(sub => subActiveOn(sub, day))) as [
    Subscription[],
    Subscription[],
  ]
  const fresh = subs.filter(sub => firstPaid(sub) >= from && firstPaid(sub) <= to)
  // One that begins and ends within the span is left out: it wasn't there at the start, which
  // `churnPct` divides by.
  const churned = subs.filter(({ ended, start }) => ended && ended >= from && ended <= to && start < from)
  const mrr = worth(paying, () => to)
  return {
    mrr,
    arr: mrr * 12,
    mrrStart: worth(early, () => before),
    active: paying.length,
    trials: subs.filter(
      ({ trialEnd, start, status }) => trialEnd && start <= to && trialEnd >= to && status !== 'cancelled',
    ).length,
    startN: early.length,
    newN: fresh.length,
    newMrr: worth(fresh, () => to),
    churnN: churned.length,
    churnMrr: worth(churned, ({ ended }) => ended ?? to),
    churnPct: early.length ? (churned.length / early.length) * 100 : 0,
  }
}

/** A subscription as lists and reports tell it. */
export const describe = (company: Company, sub: Subscription) => ({
  customer: byId(company.customers, sub.customerId)?.name,
  plan: planOf(company, sub).name,
  qty: subQty(sub),
  status: SUB_ST[sub.status]?.label ?? sub.status,
})
