import { Refusal } from '../../core/access/access'
import type { Company } from '../../core/company'
import { collection } from '../../core/kinds/collections'
import { storeRecord } from '../../core/kinds/storing'
import { plain } from '../../core/money/money'
import { defaultTaxRate } from '../../core/money/region'
import { allBy, byId } from '../../core/records/records'
import { today } from '../../core/values/dates'
import { type Figure, gid, num } from '../../core/values/values'

/** What is sold again and again, and for how much. */
export interface SubscriptionPlan {
  id: string
  name: string
  /** For one period, before tax. */
  price: Figure
  period: PlanPeriod
  /** Percent. */
  tax: Figure
  /** Free days at the beginning. */
  trialDays: Figure
  /** The service that reports show. */
  itemId: string
  usage?: PlanUsage
  /** The same while it is filled in. */
  usageUnit?: string
  usageIncluded?: Figure
  usagePrice?: Figure
}

/** What a period includes of something that is counted, and what each unit beyond that costs. */
interface PlanUsage {
  unit: string
  included: Figure
  price: Figure
}

/** Less to pay, for whoever has its code. */
export interface SubscriptionCoupon {
  id: string
  code: string
  /** Percent, or else an amount off each invoice. */
  pct: Figure
  amt: Figure
  /** Invoices that it counts for; 0 is all of them. */
  periods: Figure
  /** The last day on which somebody can use it. */
  until: string
  /** Subscriptions that may have it; 0 is any number. */
  max: Figure
  /** Of these plans; none is all. */
  plans: string[]
  off: boolean
  /** While it is filled in: whether `value` is a percentage or an amount. */
  kind?: 'pct' | 'amt'
  value?: Figure
}

declare module '../../core/company' {
  interface Collections {
    subPlans: SubscriptionPlan
    subCoupons: SubscriptionCoupon
  }
}

collection('subPlans', {
  one: 'Plan',
  many: 'Plans',
  modules: 'sales',
  unbooked: true,
  saved: 'Plan saved',
  refs: ['planId'],
  binds: true,
  fixed: ['period'],
})
collection('subCoupons', {
  one: 'Coupon',
  many: 'Coupons',
  modules: 'sales',
  unbooked: true,
  saved: 'Coupon saved',
  lacking: { code: '', plans: [] },
  loose: true,
  dates: [],
})

export const SUB_PER = {
  month: { label: 'Monthly', months: 1 },
  quarter: { label: 'Quarterly', months: 3 },
  year: { label: 'Yearly', months: 12 },
} as const

export type PlanPeriod = keyof typeof SUB_PER

export const newPlan = (company: Company): SubscriptionPlan => ({
  id: `pn${gid()}`,
  name: '',
  price: '',
  period: 'month',
  trialDays: 0,
  itemId: '',
  tax: defaultTaxRate(company, today()),
})

/** The subscriptions to a plan that haven't ended. */
export const subscribers = ({ subs }: Company, planId: string) =>
  allBy(subs, 'planId', planId).filter(({ status }) => status !== 'cancelled')

const count = (figure: Figure | undefined) => Math.max(0, Math.floor(num(figure)))

export const storePlan = (company: Company, draft: SubscriptionPlan, changes: Partial<SubscriptionPlan>) =>
  storeRecord(company, 'subPlans', draft, changes, plan => {
    if (!plan.name || !(num(plan.price) > 0))
      throw new Refusal('Enter a name and a price', { field: plan.name ? 'price' : 'name' })
    const before = byId(company.subPlans, plan.id)
    if (before && before.period !== plan.period && subscribers(company, plan.id).length)
      throw new Refusal('This plan has subscribers – make a new plan for another billing period')
    plan.trialDays = count(plan.trialDays)
    const { usageUnit = '', usageIncluded, usagePrice } = { ...planEntry(plan), ...plan }
    const [unit, included, price] = [usageUnit.trim(), Math.max(0, num(usageIncluded)), num(usagePrice)]
    plan.usage = unit && price > 0 ? { unit, included, price } : undefined
    delete plan.usageUnit
    delete plan.usageIncluded
    delete plan.usagePrice
  })

/** A plan as somebody fills it in. */
export const planEntry = ({ usage, ...plan }: SubscriptionPlan): SubscriptionPlan => ({
  ...plan,
  usageUnit: usage?.unit ?? '',
  usageIncluded: usage?.included ?? '',
  usagePrice: usage?.price ?? '',
})

export const newCoupon = (): SubscriptionCoupon => ({
  id: `cp${gid()}`,
  code: '',
  pct: '',
  amt: 0,
  periods: 1,
  until: '',
  max: 0,
  plans: [],
  off: false,
})

export const storeCoupon = (company: Company, draft: SubscriptionCoupon, changes: Partial<SubscriptionCoupon>) =>
  storeRecord(company, 'subCoupons', draft, changes, coupon => {
    coupon.code = coupon.code.toUpperCase()
    const { id, code, pct, amt, kind = num(amt) ? 'amt' : 'pct', value = kind === 'amt' ? amt : pct } = coupon
    const isPercent = kind === 'pct'
    if (!/^[A-Z0-9_-]{2,30}$/.test(code)) throw new Refusal('Code: 2–30 letters or digits', { field: 'code' })
    if (!(num(value) > 0) || (isPercent && num(value) > 100))
      throw new Refusal(isPercent ? 'Percent must be 1–100' : 'Enter the amount', { field: 'value' })
    if (allBy(company.subCoupons, 'code', code).some(other => other.id !== id))
      throw new Refusal('This code is already used', { field: 'code' })
    Object.assign(coupon, { pct: isPercent ? num(value) : 0, amt: isPercent ? 0 : num(value) })
    Object.assign(coupon, { periods: count(coupon.periods), max: count(coupon.max) })
    delete coupon.kind
    delete coupon.value
  })

/** A coupon as somebody fills it in. */
export const couponEntry = (coupon: SubscriptionCoupon): SubscriptionCoupon => ({
  ...coupon,
  kind: num(coupon.amt) ? 'amt' : 'pct',
  value: num(coupon.amt) || coupon.pct,
})

/** "20% off for 2 invoices" */
export function cpText(company: Company, { pct, amt, periods }: Pick<SubscriptionCoupon, 'pct' | 'amt' | 'periods'>) {
  const off = num(pct) ? `${num(pct)}% off` : `${plain(company, amt)} off`
  const times = num(periods)
  return times ? `${off} for ${times} invoice${times > 1 ? 's' : ''}` : `${off} every invoice`
}
