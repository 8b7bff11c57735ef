import { Refusal } from '../../core/access/access'
import { demandOpen } from '../../core/access/lock'
import { audit } from '../../core/audit'
import type { Company } from '../../core/company'
import { inCoins } from '../../core/money/money'
import { byId, put } from '../../core/records/records'
import type { Doc } from '../../core/trade/documents'
import { addDays, daysIn, fdate, today } from '../../core/values/dates'
import { type Figure, gid, num } from '../../core/values/values'
import { demandPrice } from '../../documents/prices'
import { paidPart, subDoc, subLine } from './invoices'
import { cpText, type SubscriptionPlan } from './plans'
import { note, planOf, type Subscription, subPeriodStart, subPrice, subQty, withCoupon } from './subscriptions'
import { keepTerms } from './usage'

// What a user does with a subscription: begins it, changes it, pauses it and ends it. All but the first take a draft of
// it, from `changeSub`.

/** Gives a subscription the coupon with a code. Refuses one that it can't have. */
function useCoupon(company: Company, sub: Subscription, typed: string, date: string) {
  const code = typed.trim().toUpperCase()
  if (!code) throw new Refusal('Type the coupon code', { field: 'code' })
  const coupon = company.subCoupons.find(coupon => coupon.code === code && !coupon.off)
  if (!coupon) throw new Refusal('No such coupon')
  const { id, until, plans, max, pct, amt, periods } = coupon
  if (until && date > until) throw new Refusal(`This coupon expired on ${fdate(company, until)}`)
  if (plans.length && !plans.includes(sub.planId))
    throw new Refusal(`This coupon is not for the ${planOf(company, sub).name} plan`)
  const users = withCoupon(company.subs, id).filter(other => other.id !== sub.id)
  if (num(max) && users.length >= num(max))
    throw new Refusal(`This coupon has been used the most times allowed (${num(max)})`)
  if (sub.coupon?.id === id) throw new Refusal('This coupon is already on the subscription')
  sub.coupon = { id, code, pct, amt, periods, left: num(periods), from: date }
  note(company, sub, date, `Coupon ${code} (${cpText(company, coupon)})`, 'anew')
}

export function cpApply(company: Company, sub: Subscription, typed: string) {
  useCoupon(company, sub, typed, today())
  audit(company, 'Coupon applied', sub.coupon?.code)
}

function quantityOf(given: Figure, usual: number): number {
  const qty = num(given) || usual
  if (qty < 0) throw new Refusal('The quantity cannot be below zero', { field: 'qty' })
  return qty
}

export interface StartOptions {
  qty?: Figure
  price?: Figure
  /** Free days; the plan's when empty. */
  trial?: Figure
  coupon?: string
}

/** Begins a subscription. Whoever does it makes the first invoice next. */
export function subStart(
  company: Company,
  customerId: string,
  planId: string,
  start: string,
  { qty, price, trial, coupon }: StartOptions = {},
): Subscription {
  const plan = byId(company.subPlans, planId)
  if (!plan) throw new Refusal('Choose a plan', { field: 'planId' })
  const customer = byId(company.customers, customerId)
  if (!customer) throw new Refusal('Choose a customer', { field: 'customerId' })
  const isSpecial = price !== undefined && price !== ''
  if (isSpecial && num(price) !== num(plan.price)) demandPrice({ type: 'TI' })
  const from = start || today()
  const days = Math.max(0, Math.floor(num(trial === undefined || trial === '' ? plan.trialDays : trial)))
  const next = addDays(from, days)
  // Nothing would ever be invoiced: each period waits for the one before.
  demandOpen(company, next)
  const sub: Subscription = {
    id: `sb${gid()}`,
    customerId,
    planId,
    qty: quantityOf(qty ?? '', 1),
    start: from,
    hist: [],
    mh: [],
    docs: [],
    ...(isSpecial && { price }),
    status: days ? 'trial' : 'active',
    next,
    trialEnd: days ? addDays(from, days - 1) : '',
  }
  note(company, sub, from, days ? `Trial started (${days} days)` : 'Started', 'anew')
  if (coupon?.trim()) useCoupon(company, sub, coupon, from)
  put(company, 'subs', sub)
  audit(company, 'Subscription started', `${customer.name} · ${plan.name}`)
  return sub
}

/** Changes plan or quantity. The difference for the days left is invoiced or credited at once. */
export function subChange(company: Company, sub: Subscription, planId = '', qty: Figure = '', date = today()) {
  if (sub.status === 'cancelled') throw new Refusal('This subscription has ended')
  if (date < subPeriodStart(sub)) throw new Refusal(`Choose a day from ${fdate(company, subPeriodStart(sub))} on`)
  // Its worth changes on that day, also where nothing is left to invoice.
  demandOpen(company, date)
  const [old, plan] = [planOf(company, sub), planOf(company, { planId: planId || sub.planId })]
  const isOther = plan.id !== old.id
  const [before, after] = [subQty(sub), quantityOf(qty, subQty(sub))]
  const was = subPrice(company, sub) * before
  const now = (isOther ? num(plan.price) : subPrice(company, sub)) * after
  const named = isOther ? `${old.name} → ${plan.name}` : `Quantity ${before} → ${after}`
  const made = settleDifference(company, sub, plan, named, was, now, date)

  const moved = isOther && `${now > was ? 'Upgraded' : 'Downgraded'} ${old.name} → ${plan.name}`
  const counted = after !== before && `quantity ${before} → ${after}`
  if (isOther) delete sub.price
  if (!plan.usage) keepTerms(company, sub)
  Object.assign(sub, { planId: plan.id, qty: after })
  note(company, sub, date, [moved, counted].filter(Boolean).join(' '), 'anew')
  audit(company, 'Subscription changed', `${plan.name} × ${after}`)
  return made
}

/** Invoices what the days left of the paid period cost more than they `was`, or credits what they cost less. */
function settleDifference(
  company: Company,
  sub: Subscription,
  plan: SubscriptionPlan,
  named: string,
  was: number,
  now: number,
  date: string,
): Doc | undefined {
  const { billedTo = '' } = sub
  if (sub.status === 'trial' || date > billedTo) return
  if (plan.period !== planOf(company, sub).period)
    throw new Refusal('Change between plans with the same billing period, or at renewal')
  const [total, left] = [daysIn(subPeriodStart(sub), billedTo), daysIn(date, billedTo)]
  const more = ((now - was) * left) / total
  // A coupon, or a cancelled invoice, leaves less to give back.
  const less = Math.min(-more, paidPart(company, sub, left) * (1 - now / was))
  const price = inCoins(company, more > 0 ? more : less)
  if (price <= 0) return
  const line = { desc: `${named} (for ${left} of ${total} days)`, price }
  const lines = [subLine(company, plan, line, date, billedTo)]
  return subDoc(company, sub, more > 0 ? 'TI' : 'CN', date, lines, `chg${date}_${gid().slice(0, 4)}`)
}

/** Ends a subscription with its paid period, or at once. Then the days left can be credited. */
export function subCancel(company: Company, sub: Subscription, when: 'end' | 'now', date = today(), credit = false) {
  if (sub.status === 'cancelled') return
  audit(company, 'Subscription cancelled', `${planOf(company, sub).name} (${when === 'now' ? 'now' : 'period end'})`)
  if (when === 'end') return cancelAtEnd(company, sub, date)
  const made = credit ? creditRest(company, sub, date) : undefined
  Object.assign(sub, { status: 'cancelled', ended: date, cancelAt: date })
  note(company, sub, date, `Cancelled now${made ? ' with credit note' : ''}`)
  return made
}

function cancelAtEnd(company: Company, sub: Subscription, date: string): undefined {
  const isTrial = sub.status === 'trial'
  sub.cancelAt = (!isTrial && sub.billedTo) || addDays(sub.next, -1)
  sub.status = isTrial ? 'cancelled' : 'cancelling'
  if (isTrial) sub.ended = date
  note(company, sub, date, `Cancellation asked – ends ${fdate(company, sub.cancelAt)}`)
}

/** Credits the days of the paid period that are left behind a day. */
function creditRest(company: Company, sub: Subscription, date: string): Doc | undefined {
  const { billedTo = '' } = sub
  if (date >= billedTo) return
  const [total, left] = [daysIn(subPeriodStart(sub), billedTo), daysIn(date, billedTo) - 1]
  const listed = (subPrice(company, sub) * subQty(sub) * left) / total
  // Never more than was invoiced for these days: a coupon or a cancelled invoice leaves less to give back.
  const price = inCoins(company, Math.min(listed, paidPart(company, sub, left)))
  if (price <= 0) return
  const line = { desc: `Unused days refunded (${left} of ${total})`, price }
  const lines = [subLine(company, planOf(company, sub), line, addDays(date, 1), billedTo)]
  return subDoc(company, sub, 'CN', date, lines, `cxl${date}`)
}

/** Stops it from the end of the paid period on, until a day or until somebody starts it again. */
export function subPause(company: Company, sub: Subscription, resumeOn = '') {
  if (sub.status !== 'active' && sub.status !== 'trial') throw new Refusal('Only a running subscription can be paused')
  const from = sub.next
  if (resumeOn && resumeOn <= from)
    throw new Refusal(
      `The restart date must be after ${fdate(company, addDays(from, -1))} (the end of the paid period)`,
    )
  const to = resumeOn && addDays(resumeOn, -1)
  Object.assign(sub, { status: 'pausing', pauseAt: from, resumeOn, pauses: [...(sub.pauses ?? []), { from, to }] })
  note(company, sub, today(), `Pause asked – from ${fdate(company, from)}${to && ` to ${fdate(company, to)}`}`)
  audit(company, 'Subscription paused', `${planOf(company, sub).name} from ${from}`)
}

/** Ends a pause. A period begins that is to be invoiced. */
export function restart(company: Company, sub: Subscription, date: string) {
  const { pauseAt = '', pauses = [] } = sub
  const from = date > pauseAt ? date : pauseAt
  sub.pauses = pauses.map((pause, at) => (at === pauses.length - 1 ? { ...pause, to: addDays(from, -1) } : pause))
  Object.assign(sub, { status: 'active', next: from, pauseAt: '', resumeOn: '' })
  note(company, sub, from, 'Restarted', 'anew')
}

/** Starts it again today, or takes a pause back that hasn't begun. */
export function subResume(company: Company, sub: Subscription) {
  const { status, pauses = [], trialEnd, next } = sub
  if (status !== 'pausing' && status !== 'paused') throw new Refusal('This subscription is not paused')
  if (status === 'paused') restart(company, sub, today())
  else {
    const isTrial = trialEnd && next <= addDays(trialEnd, 1)
    const running = { status: isTrial ? 'trial' : 'active', pauseAt: '', resumeOn: '' } as const
    Object.assign(sub, { ...running, pauses: pauses.slice(0, -1) })
    note(company, sub, today(), 'Pause withdrawn')
  }
  audit(company, 'Subscription restarted', planOf(company, sub).name)
}

export function subReactivate(company: Company, sub: Subscription) {
  if (sub.status !== 'cancelling') throw new Refusal('Only a subscription that ends at period end can be kept')
  Object.assign(sub, { status: sub.pauseAt ? 'pausing' : 'active', cancelAt: '' })
  note(company, sub, today(), 'Kept (cancellation withdrawn)')
}
