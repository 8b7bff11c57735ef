import { Refusal } from '../../core/access/access'
import { demandOpen } from '../../core/access/lock'
import type { Company } from '../../core/company'
import { collection } from '../../core/kinds/collections'
import { curDec, moneyRound } from '../../core/money/money'
import { rateOn } from '../../core/money/region'
import { byId, put, whole } from '../../core/records/records'
import type { Doc, DocLine } from '../../core/trade/documents'
import { addDays, addMonths, daysIn, fdate, today } from '../../core/values/dates'
import { type Figure, gid, num } from '../../core/values/values'
import { retax } from '../../documents/lines'
import { makeDocument } from '../../documents/making'
import { partySnap } from '../../documents/parties'
import { priceDec } from '../../documents/prices'
import { storeMade } from '../../documents/storing'
import { cpText, SUB_PER, type SubscriptionCoupon, type SubscriptionPlan } from './plans'
import { paidPart } from './worth'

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
  ...{ one: 'Subscription', many: 'Subscriptions', modules: 'sales', binds: true, apart: true },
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
    const stored = byId(company.subs, id)
    if (!stored) throw new Refusal('This subscription is no longer there')
    const sub = structuredClone(stored)
    const result = change(sub)
    put(company, 'subs', sub)
    return result
  })
}

/** A line for some days of a plan. */
export const subLine = (
  company: Company,
  plan: SubscriptionPlan,
  line: Partial<DocLine>,
  from: string,
  to: string,
): DocLine => ({
  ...{ itemId: plan.itemId || '', unit: '', disc: 0, tax: plan.tax, qty: 1 },
  ...line,
  desc: `${line.desc || plan.name} · ${fdate(company, from)} – ${fdate(company, to)}`,
  price: moneyRound(num(line.price), priceDec(company)),
})

/** Makes an invoice or a credit note for a subscription, once for each key: also when other computers make it, too. */
export function subDoc(
  company: Company,
  sub: Subscription,
  type: 'TI' | 'CN',
  date: string,
  lines: DocLine[],
  key: string,
): Doc | undefined {
  const id = `sub_${sub.id}_${key}`
  if (byId(company.docs, id) || byId(company.bin, id)) return
  const customer = byId(company.customers, sub.customerId)
  if (!customer) throw new Refusal('Its customer is no longer there')
  const doc: Doc = {
    ...makeDocument(company, type, { ...partySnap(date, customer), date, lines, taxInc: false }),
    ...{ id, subId: sub.id, subKey: key, notes: `Subscription · ${planOf(company, sub).name}` },
  }
  // What is credited was taxed already.
  if (type === 'TI') for (const line of doc.lines) line.tax = rateOn(company, line.tax, date)
  // Customers abroad pay no tax, whatever the plan says.
  retax(company, doc, { ...doc, partyId: '' })
  const stored = storeMade(company, doc)
  sub.docs.push(id)
  return stored
}

/** The lines of an invoice, with what the coupon takes off. */
export function cpLines(company: Company, sub: Subscription, lines: DocLine[]): DocLine[] {
  const coupon = cpOn(sub)
  if (!coupon) return lines
  const { code, pct, amt } = coupon
  if (num(pct)) return lines.map(line => ({ ...line, disc: num(pct) }))
  const most = lines.reduce((sum, { qty, price }) => sum + num(qty) * num(price), 0)
  const off = moneyRound(Math.min(num(amt), most), priceDec(company))
  const [{ itemId, tax } = {} as DocLine] = lines
  return off ? [...lines, { itemId, tax, desc: `Coupon ${code}`, unit: '', disc: 0, qty: 1, price: -off }] : lines
}

export function cpApply(company: Company, sub: Subscription, typed: string, date = today()) {
  const code = typed.trim().toUpperCase()
  if (!code) throw new Refusal('Type the coupon code')
  const coupon = company.subCoupons.find(coupon => coupon.code === code && !coupon.off)
  if (!coupon) throw new Refusal('No such coupon')
  const { id, until, plans, max, pct, amt, periods } = coupon
  if (until && date > until) throw new Refusal(`This coupon expired on ${fdate(company, until)}`)
  if (plans.length && !plans.includes(sub.planId))
    throw new Refusal(`This coupon is not for the ${planOf(company, sub).name} plan`)
  const users = company.subs.filter(other => other.id !== sub.id && other.coupon?.id === id)
  if (num(max) && users.length >= num(max))
    throw new Refusal(`This coupon has been used the most times allowed (${num(max)})`)
  if (sub.coupon?.id === id) throw new Refusal('This coupon is already on the subscription')
  sub.coupon = { id, code, pct, amt, periods, left: num(periods), from: date }
  note(company, sub, date, `Coupon ${code} (${cpText(company, coupon)})`, 'anew')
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
  if (!plan) throw new Refusal('Choose a plan')
  if (!byId(company.customers, customerId)) throw new Refusal('Choose a customer')
  const from = start || today()
  const days = Math.max(0, Math.floor(num(trial === undefined || trial === '' ? plan.trialDays : trial)))
  const next = addDays(from, days)
  // Nothing would ever be invoiced: each period waits for the one before.
  demandOpen(company, next)
  const sub: Subscription = {
    ...{ id: `sb${gid()}`, customerId, planId, qty: num(qty) || 1, start: from, hist: [], mh: [], docs: [] },
    ...(price !== undefined && price !== '' && { price }),
    status: days ? 'trial' : 'active',
    next,
    trialEnd: days ? addDays(from, days - 1) : '',
  }
  note(company, sub, from, days ? `Trial started (${days} days)` : 'Started', 'anew')
  if (coupon?.trim()) cpApply(company, sub, coupon, from)
  put(company, 'subs', sub)
  return sub
}

/** Changes plan or quantity. The difference for the days left is invoiced or credited at once. */
export function subChange(company: Company, sub: Subscription, planId = '', qty: Figure = '', date = today()) {
  if (sub.status === 'cancelled') throw new Refusal('This subscription has ended')
  if (date < subPeriodStart(sub)) throw new Refusal(`Choose a day from ${fdate(company, subPeriodStart(sub))} on`)
  demandOpen(company, date)
  const [old, plan] = [planOf(company, sub), planOf(company, { planId: planId || sub.planId })]
  const isOther = plan.id !== old.id
  const [before, after] = [subQty(sub), num(qty) || subQty(sub)]
  const amount = subPrice(company, sub) * before
  const next = (isOther ? num(plan.price) : subPrice(company, sub)) * after
  const { billedTo = '' } = sub
  let made: Doc | undefined
  if (sub.status !== 'trial' && date <= billedTo) {
    if (plan.period !== old.period)
      throw new Refusal('Change between plans with the same billing period, or at renewal')
    const [total, left] = [daysIn(subPeriodStart(sub), billedTo), daysIn(date, billedTo)]
    const more = ((next - amount) * left) / total
    // A coupon, or a cancelled invoice, leaves less to give back.
    const less = Math.min(-more, paidPart(company, sub, left) * (1 - next / amount))
    const price = moneyRound(more > 0 ? more : less, curDec(company))
    const what = isOther ? `${old.name} → ${plan.name}` : `Quantity ${before} → ${after}`
    const line = { desc: `${what} (for ${left} of ${total} days)`, price }
    const type = more > 0 ? 'TI' : 'CN'
    if (price > 0)
      made = subDoc(
        company,
        sub,
        type,
        date,
        [subLine(company, plan, line, date, billedTo)],
        `chg${date}_${gid().slice(0, 4)}`,
      )
  }
  const moved = isOther && `${next > amount ? 'Upgraded' : 'Downgraded'} ${old.name} → ${plan.name}`
  const counted = after !== before && `quantity ${before} → ${after}`
  if (isOther) delete sub.price
  Object.assign(sub, { planId: plan.id, qty: after })
  note(company, sub, date, [moved, counted].filter(Boolean).join(' '), 'anew')
  return made
}

/** Ends a subscription with its paid period, or at once. Then the days left can be credited. */
export function subCancel(company: Company, sub: Subscription, when: 'end' | 'now', date = today(), credit = false) {
  if (sub.status === 'cancelled') return
  const { billedTo = '' } = sub
  if (when === 'end') {
    const isTrial = sub.status === 'trial'
    sub.cancelAt = isTrial ? addDays(sub.next, -1) : billedTo || addDays(sub.next, -1)
    sub.status = isTrial ? 'cancelled' : 'cancelling'
    if (isTrial) sub.ended = date
    return note(company, sub, date, `Cancellation asked – ends ${fdate(company, sub.cancelAt)}`)
  }
  let made: Doc | undefined
  if (credit && date <= billedTo) {
    const [total, left] = [daysIn(subPeriodStart(sub), billedTo), daysIn(date, billedTo) - 1]
    const listed = (subPrice(company, sub) * subQty(sub) * left) / total
    // Never more than was invoiced for these days: a coupon or a cancelled invoice leaves less to give back.
    const price = moneyRound(Math.min(listed, paidPart(company, sub, left)), curDec(company))
    const line = { desc: `Unused days refunded (${left} of ${total})`, price }
    if (left > 0 && price > 0)
      made = subDoc(
        company,
        sub,
        'CN',
        date,
        [subLine(company, planOf(company, sub), line, addDays(date, 1), billedTo)],
        `cxl${date}`,
      )
  }
  Object.assign(sub, { status: 'cancelled', ended: date, cancelAt: date })
  note(company, sub, date, `Cancelled now${made ? ' with credit note' : ''}`)
  return made
}

/** Stops it from the end of the paid period on, until a day or until somebody starts it again. */
export function subPause(company: Company, sub: Subscription, resumeOn = '', date = today()) {
  if (sub.status !== 'active' && sub.status !== 'trial') throw new Refusal('Only a running subscription can be paused')
  const from = sub.next
  if (resumeOn && resumeOn <= from)
    throw new Refusal(
      `The restart date must be after ${fdate(company, addDays(from, -1))} (the end of the paid period)`,
    )
  const to = resumeOn && addDays(resumeOn, -1)
  Object.assign(sub, { status: 'pausing', pauseAt: from, resumeOn, pauses: [...(sub.pauses ?? []), { from, to }] })
  note(company, sub, date, `Pause asked – from ${fdate(company, from)}${to && ` to ${fdate(company, to)}`}`)
}

/** Takes a pause back, or ends it. Then a period begins that is to be invoiced. */
export function subResume(company: Company, sub: Subscription, date = today()) {
  const { status, pauseAt = '', pauses = [] } = sub
  if (status !== 'pausing' && status !== 'paused') throw new Refusal('This subscription is not paused')
  Object.assign(sub, { pauseAt: '', resumeOn: '' })
  if (status === 'pausing') {
    sub.pauses = pauses.slice(0, -1)
    sub.status = sub.trialEnd && sub.next <= addDays(sub.trialEnd, 1) ? 'trial' : 'active'
    return note(company, sub, date, 'Pause withdrawn')
  }
  const [from = date] = [date, pauseAt].sort().reverse()
  sub.pauses = pauses.map((pause, at) => (at === pauses.length - 1 ? { ...pause, to: addDays(from, -1) } : pause))
  Object.assign(sub, { status: 'active', next: from })
  note(company, sub, from, 'Restarted', 'anew')
}

export function subReactivate(company: Company, sub: Subscription) {
  if (sub.status !== 'cancelling') throw new Refusal('Only a subscription that ends at period end can be kept')
  Object.assign(sub, { status: sub.pauseAt ? 'pausing' : 'active', cancelAt: '' })
  note(company, sub, today(), 'Kept (cancellation withdrawn)')
}
