import type { Company } from '../../core/company'
import { collection } from '../../core/kinds/collections'
import { stored } from '../../core/kinds/references'
import { moneyRound } from '../../core/money/money'
import { byId, grouped, put, whole } from '../../core/records/records'
import { feature } from '../../core/settings/features'
import { addDays, addMonths } from '../../core/values/dates'
import { type Figure, num } from '../../core/values/values'
import { SUB_PER, type SubscriptionCoupon, type SubscriptionPlan } from './plans'

feature('subs', { group: 'Selling', label: 'Subscriptions (plans, automatic invoices, MRR)' })

/** What a customer is invoiced for, period after period, until he or we end it. */
export interface Subscription {
  id: string
  customerId: string
  planId: string
  /** Users or seats. */
  qty: Figure
  /** What was agreed in place of the plan's price. */
  price?: Figure
  start: string
  status: SubStatus
  /** The first day of the next period to invoice. */
  next: string
  /** The last free day. */
  trialEnd: string
  /** The last period that was invoiced. */
  billedFrom?: string
  billedTo?: string
  coupon?: AppliedCoupon
  /** The last day of service, once somebody ended it. */
  cancelAt?: string
  ended?: string
  /** The first day without service, and the day on which it goes on by itself. */
  pauseAt?: string
  resumeOn?: string
  pauses?: { from: string; to: string }[]
  hist: { date: string; ev: string }[]
  /** What it was worth in a month, from each day on. */
  mh: { date: string; m: number }[]
  docs: string[]
}

/** A coupon as it was when it was used. */
interface AppliedCoupon extends Pick<SubscriptionCoupon, 'id' | 'code' | 'pct' | 'amt' | 'periods'> {
  /** Invoices that it still counts for. */
  left: number
  from: string
}

declare module '../../core/company' {
  interface Collections {
    subs: Subscription
  }
}
declare module '../../core/trade/documents' {
  interface Doc {
    /** The subscription that it invoices or credits, and what for. */
    subId?: string
    subKey?: string
  }
}

collection('subs', {
  one: 'Subscription',
  many: 'Subscriptions',
  modules: 'sales',
  unbooked: true,
  binds: true,
  apart: true,
  dates: [],
  lacking: { hist: [], mh: [], docs: [] },
})

export const SUB_ST = {
  trial: { label: 'Trial', color: '#0369a1' },
  active: { label: 'Active', color: '#15803d' },
  cancelling: { label: 'Ends at period end', color: '#b45309' },
  pausing: { label: 'Pauses at period end', color: '#a16207' },
  paused: { label: 'Paused', color: '#64748b' },
  cancelled: { label: 'Cancelled', color: '#9ca3af' },
} as const

export type SubStatus = keyof typeof SUB_ST

const NO_PLAN: SubscriptionPlan = { id: '', name: '?', price: 0, period: 'month', tax: 0, trialDays: 0, itemId: '' }

export const planOf = ({ subPlans }: Company, { planId }: Pick<Subscription, 'planId'>): SubscriptionPlan =>
  byId(subPlans, planId) ?? NO_PLAN

export const subQty = ({ qty }: Pick<Subscription, 'qty'>) => num(qty) || 1

export const subPrice = (company: Company, sub: Subscription): number =>
  num(sub.price === undefined || sub.price === '' ? planOf(company, sub).price : sub.price)

export const subPeriodEnd = (from: string, period: SubscriptionPlan['period']) =>
  addDays(addMonths(from, SUB_PER[period]?.months ?? 1), -1)

export const subPeriodStart = ({ billedFrom, start }: Subscription) => billedFrom || start

/** The subscriptions that have a coupon, by its id. */
export const withCoupon = grouped(({ coupon }: Subscription) => [coupon?.id])

/** The coupon, as long as it counts for the next invoice. */
export const cpOn = ({ coupon }: Subscription): AppliedCoupon | undefined =>
  coupon && (!num(coupon.periods) || coupon.left > 0) ? coupon : undefined

/** What it is worth in a month, before tax. */
export function subMonthly(company: Company, sub: Subscription): number {
  const price = subPrice(company, sub) * subQty(sub)
  const { pct, amt } = cpOn(sub) ?? {}
  const off = num(pct) ? (price * num(pct)) / 100 : num(amt)
  return moneyRound(Math.max(0, price - off) / (SUB_PER[planOf(company, sub).period]?.months ?? 1), 4)
}

/** Writes down what happened, and what it is worth from then on if that changes. */
export function note(company: Company, sub: Subscription, date: string, ev: string, m?: number | 'anew') {
  if (ev) sub.hist.push({ date, ev })
  if (m !== undefined) sub.mh.push({ date, m: m === 'anew' ? subMonthly(company, sub) : m })
}

/** Changes a copy of a subscription, and stores it together with all that the change brings. */
export function changeSub<Result>(company: Company, id: string, change: (sub: Subscription) => Result): Result {
  return whole(company, () => {
    const sub = structuredClone(stored(company, 'subs', id))
    const result = change(sub)
    put(company, 'subs', sub)
    return result
  })
}
