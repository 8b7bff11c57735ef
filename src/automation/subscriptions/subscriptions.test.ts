/*
 * Runs subscriptions from start to end against a fresh company and a fixed date, and checks the
 * documents that come out. Most tests start one, bill it with subBill, change it through changeSub
 * and compare the dates and net amounts of what was made. Moving the clock with now and billing
 * again stands for time going by. Since changes are stored as new copies, the helpers take an id
 * and look the record up each time.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { signInAs } from '../../core/access/access'
import { newUser } from '../../core/access/users'
import { type Company, newCompany } from '../../core/company'
import { byId, choose, put, remove } from '../../core/records/records'
import { chooseMeta, openStore, storeWith } from '../../core/store'
import { docTotals } from '../../core/trade/documents'
import { custBalance } from '../../core/trade/parties'
import { subBill } from './billing'
import {
  cpApply,
  type StartOptions,
  subCancel,
  subChange,
  subPause,
  subReactivate,
  subResume,
  subStart,
} from './changes'
import { subMetrics } from './metrics'
import { newCoupon, newPlan, storeCoupon, storePlan } from './plans'
import { changeSub } from './subscriptions'
import { usageAdd } from './usage'

let company: Company
/**
 * Only Date is faked, so timers run as usual. Noon without a time zone is local time, which keeps
 * the local day the one given.
 */
const now = (day: string) => vi.useFakeTimers({ now: new Date(`${day}T12:00`), toFake: ['Date'] })

beforeEach(() => {
  // Tests that set no date of their own run on this day, so whatever starts earlier has several
  // periods due at once.
  now('2026-04-30')
  company = newCompany({
    customers: [
      { id: 'ali', name: 'Ali' },
      { id: 'far', name: 'Far', vatTreat: 'export' },
    ],
  })
  openStore(storeWith(company))
  // All plans carry 5% tax. Season costs 300 a quarter, which makes 100 a month.
  const plan = (id: string, price: number, period: 'month' | 'quarter' = 'month') =>
    storePlan(company, { ...newPlan(company), id, name: id, price, period, tax: 5 }, {})
  plan('Basic', 100)
  plan('Pro', 160)
  plan('Season', 300, 'quarter')
})

/**
 * Returns the id and not the subscription, which would be out of date after the next change.
 */
const start = (planId: string, day: string, options?: StartOptions, who = 'ali') =>
  subStart(company, who, planId, day, options).id
const sub = (id: string) => byId(company.subs, id) as (typeof company.subs)[number]
/** Dates and amounts before tax of all that was made. */
const made = () => company.docs.map(doc => [doc.date, (doc.type === 'CN' ? -1 : 1) * docTotals(company, doc).net])
const history = (id: string) => sub(id).hist.map(({ ev }) => ev)

test('every period is invoiced once, in advance and with its own days', () => {
  // Each period is counted from the one before: 31 January leads to 28 February, and from there to
  // 28 March, not back to the 31st. That makes 4 invoices by 30 April, and Season adds 15 January
  // and 15 April.
  const id = start('Basic', '2026-01-31')
  start('Season', '2026-01-15', {}, 'far')
  expect(subBill(company).made).toHaveLength(6)
  expect(
    made()
      .slice(0, 4)
      .map(([date]) => date),
  ).toEqual(['2026-01-31', '2026-02-28', '2026-03-28', '2026-04-28'])
  expect(company.docs[0]?.lines[0]?.desc).toBe('Basic · 31 Jan 2026 – 27 Feb 2026')
  // Abroad, there is no tax to pay.
  expect([custBalance(company, 'ali'), custBalance(company, 'far')]).toEqual([420, 600])
  // Another computer had it from the same data.
  put(company, 'subs', { ...sub(id), next: '2026-03-28' })
  expect([subBill(company).made.length, sub(id).next]).toEqual([0, '2026-05-28'])
})

test('only who may set prices sells a subscription for another one, and nobody sells less than nothing', () => {
  chooseMeta({ login: true, users: [{ ...newUser('Sales'), id: 'u' }] })
  signInAs('u')
  expect(() => start('Basic', '2026-04-30', { price: 1 })).toThrow('Your user cannot change prices')
  // A price equal to the plan's is no change of price, so this user may give it.
  const id = start('Basic', '2026-04-30', { price: 100 })
  signInAs('')
  expect(() => start('Basic', '2026-04-01', { qty: -1 })).toThrow('The quantity cannot be below zero')
  expect(() => changeSub(company, id, sub => subChange(company, sub, '', -2))).toThrow('cannot be below zero')
})

test('a trial is free, a closed period waits, and so does whatever has no plan', () => {
  // 14 free days from 10 April end on the 23rd, and the first invoice is due on the 24th.
  const id = start('Basic', '2026-04-10', { trial: 14 })
  expect([sub(id).status, sub(id).trialEnd, sub(id).next]).toEqual(['trial', '2026-04-23', '2026-04-24'])
  // The lock reaches past 24 April, so the invoice is reported as skipped and not lost. The lock
  // date itself is closed too, as the refused start on the 25th shows.
  choose(company, { lockDate: '2026-04-25' })
  expect(subBill(company)).toEqual({ made: [], skipped: [id] })
  expect(() => start('Basic', '2026-04-25')).toThrow('locked up to 25 Apr 2026')
  choose(company, { lockDate: '' })
  const plan = byId(company.subPlans, 'Basic')
  remove(company, 'subPlans', 'Basic')
  expect(subBill(company).made).toEqual([])
  if (plan) put(company, 'subPlans', plan)
  // With the lock gone and the plan back, the waiting invoice is made with its original date.
  expect([subBill(company).made.length, made(), history(id).at(-1)]).toEqual([1, [['2026-04-24', 100]], 'Trial ended'])
})

test('a change within a paid period is worth the days that are left', () => {
  now('2026-04-11')
  const id = start('Basic', '2026-04-01')
  subBill(company)
  // Returns a function, so that a refusal is thrown inside expect; the changes that should succeed
  // are called at once. An empty plan or quantity keeps what there was.
  const change =
    (...to: [string, number | '', string]) =>
    () =>
      changeSub(company, id, sub => subChange(company, sub, ...to))
  expect(change('Season', '', '2026-04-11')).toThrow('same billing period')
  expect(change('Pro', '', '2026-03-31')).toThrow('Choose a day from 01 Apr 2026 on')
  change('Pro', '', '2026-04-11')()
  change('', 2, '2026-04-21')()
  change('Basic', 1, '2026-04-21')()
  // The paid period has 30 days. From the 11th, 20 are left: (160 − 100) × 20/30 = 40. From the
  // 21st, 10 are left: a second Pro costs 160 × 10/30 = 53.33, and going from 320 to 100 gives
  // back 220 × 10/30 = 73.33.
  expect(made()).toEqual([
    ['2026-04-01', 100],
    ['2026-04-11', 40],
    ['2026-04-21', 53.33],
    ['2026-04-21', -73.33],
  ])
  expect(history(id).at(-1)).toBe('Downgraded Pro → Basic quantity 2 → 1')
})

test.each([
  ['as it was invoiced', '', 50],
  ['not more than a coupon left to pay', 'HALF', 25],
])('whoever ends it at once gets the unused days back: %s', (_, code, back) => {
  storeCoupon(company, { ...newCoupon(), code: 'half', pct: 50 }, {})
  now('2026-04-15')
  const id = start('Basic', '2026-04-01', { coupon: code })
  subBill(company)
  changeSub(company, id, sub => subCancel(company, sub, 'now', '2026-04-15', true))
  // The day of ending still counts as used, so 15 of 30 days are left: half of the 100 paid, or
  // half of the 50 paid with the coupon.
  expect([made().at(-1), sub(id).status]).toEqual([['2026-04-15', -back], 'cancelled'])
  // Months later, nothing more may fall due.
  now('2026-08-01')
  expect(subBill(company).made).toEqual([])
})

test('a smaller plan gives back its share of what was paid', () => {
  storeCoupon(company, { ...newCoupon(), code: 'half', pct: 50 }, {})
  now('2026-04-15')
  const id = start('Pro', '2026-04-01', { coupon: 'HALF' })
  subBill(company)
  // The day of a change already counts for the new plan, leaving 15 of 30 days. With the coupon
  // the plans cost 80 and 50, so 30 × 15/30 = 15 goes back.
  changeSub(company, id, sub => subChange(company, sub, 'Basic', '', '2026-04-16'))
  expect(made()).toEqual([
    ['2026-04-01', 80],
    ['2026-04-16', -15],
  ])
})

test('a cancelled invoice is no reason to give money back', () => {
  now('2026-04-15')
  const id = start('Basic', '2026-04-01')
  const [doc] = subBill(company).made
  // Cancels the invoice itself, so nothing is left that a credit note could be for.
  if (doc) put(company, 'docs', { ...doc, status: 'cancelled' })
  expect(changeSub(company, id, sub => subCancel(company, sub, 'now', '2026-04-15', true))).toBeUndefined()
})

test('nothing is invoiced for a pause, and it ends by itself', () => {
  now('2026-01-10')
  const id = start('Basic', '2026-01-01')
  subBill(company)
  // January is paid, so the pause begins on 1 February and is to end on 10 March.
  changeSub(company, id, sub => subPause(company, sub, '2026-03-10'))
  now('2026-02-20')
  subBill(company)
  expect([sub(id).status, subMetrics(company, '2026-02-01', '2026-02-20').mrr]).toEqual(['paused', 0])
  now('2026-03-31')
  subBill(company)
  // The gap is not invoiced, and periods run from the new start: 10 March to 9 April. That is why
  // the cancellation below ends on 9 April.
  expect(made().map(([date]) => date)).toEqual(['2026-01-01', '2026-03-10'])
  expect(() => changeSub(company, id, sub => subResume(company, sub))).toThrow('not paused')
  changeSub(company, id, sub => subCancel(company, sub, 'end'))
  now('2026-05-01')
  subBill(company)
  expect([sub(id).status, sub(id).ended]).toEqual(['cancelled', '2026-04-09'])
})

test('whoever keeps a subscription that was to pause finds the pause as it was', () => {
  now('2026-01-10')
  const id = start('Basic', '2026-01-01')
  subBill(company)
  // All three steps work on the same copy, so the cancellation has to remember the pause for it to
  // come back.
  changeSub(company, id, sub => {
    subPause(company, sub)
    subCancel(company, sub, 'end')
    subReactivate(company, sub)
  })
  expect(sub(id).status).toBe('pausing')
})

test('a coupon counts for its invoices, and monthly values follow', () => {
  storeCoupon(company, { ...newCoupon(), code: 'two', pct: 20, periods: 2, max: 1 }, {})
  storeCoupon(company, { ...newCoupon(), code: 'much', kind: 'amt', value: 500, periods: 0 }, {})
  const id = start('Basic', '2026-01-01', { coupon: 'two ' })
  start('Season', '2026-04-01', { coupon: 'MUCH' })
  subBill(company)
  // Two invoices at 80 use up the first coupon, then the full price returns. The second takes 500
  // off 300, which stops at 0, and that invoice is still made.
  expect(made().map(([, net]) => net)).toEqual([80, 80, 100, 100, 0])
  expect(history(id)).toContain('Coupon TWO used up')
  const other = start('Basic', '2026-04-30')
  expect(() => changeSub(company, other, sub => cpApply(company, sub, 'two'))).toThrow('most times allowed (1)')
  const mrr = (day: string) => subMetrics(company, `${day.slice(0, 8)}01`, day).mrr
  // Season starts in April, so these months hold the first subscription alone.
  expect([mrr('2026-02-15'), mrr('2026-03-15')]).toEqual([80, 100])
})

test('what is used beyond the plan stands on the next invoice, also where it is noted late, and is never paid back', () => {
  const usage = { usageUnit: 'GB', usageIncluded: 10, usagePrice: 2 }
  storePlan(company, { ...newPlan(company), id: 'Data', name: 'Data', price: 100, tax: 5, ...usage }, {})
  now('2026-04-01')
  const id = start('Data', '2026-04-01', { qty: 2 })
  const used = (date: string, qty: number) =>
    changeSub(company, id, sub => usageAdd(company, sub, { date, qty, note: '' }))
  const last = () => company.docs.at(-1)?.lines.map(({ qty, price }) => [qty, price])
  expect(() => used('2026-04-02', 0)).toThrow('Enter the quantity used')
  subBill(company)
  // Noted after the first invoice was made, so that one stays as it was and the extra waits for
  // the next.
  used('2026-04-02', 27)
  expect(last()).toEqual([[2, 100]])
  now('2026-05-01')
  subBill(company)
  // Two seats include 2 × 10 units, so 27 used leaves 7 to pay at 2 each.
  expect(last()).toEqual([
    [2, 100],
    [7, 2],
  ])
  expect(company.docs.at(-1)?.lines[1]?.desc).toBe('Usage over plan 01 Apr 2026 – 30 Apr 2026: 27 GB used, 20 included')
  // One more for April, whose allowance is already exceeded, so it is charged in full. The 25 in
  // May exceed the 20 included by 5. Neither is due before the next invoice.
  used('2026-04-30', 1)
  used('2026-05-02', 25)
  expect(subBill(company).made).toEqual([])
  // Half of the month is paid back, and nothing of what was used.
  now('2026-05-16')
  const credit = changeSub(company, id, sub => subCancel(company, sub, 'now', '2026-05-16', true))
  // 15 of May's 31 days are unused: 200 × 15/31 = 96.77.
  expect(credit && docTotals(company, credit).net).toBe(96.77)
  // The ended subscription still gets one last invoice for both extras, and after that none.
  expect(subBill(company).made).toHaveLength(1)
  expect(last()).toEqual([
    [1, 2],
    [5, 2],
  ])
  expect(subBill(company).made).toEqual([])
})

test('what was used beyond a plan is invoiced, also when the next plan counts nothing', () => {
  const usage = { usageUnit: 'GB', usageIncluded: 10, usagePrice: 2 }
  storePlan(company, { ...newPlan(company), id: 'Data', name: 'Data', price: 100, ...usage }, {})
  now('2026-04-01')
  const id = start('Data', '2026-04-01')
  subBill(company)
  changeSub(company, id, sub => usageAdd(company, sub, { date: '2026-04-02', qty: 13, note: '' }))
  // Both plans cost 100, so the change itself makes no document. The 3 units over, at 2 each, have
  // to outlive the plan that counted them and raise the May invoice to 106.
  changeSub(company, id, sub => subChange(company, sub, 'Basic', '', '2026-04-10'))
  now('2026-06-01')
  subBill(company)
  expect(made()).toEqual([
    ['2026-04-01', 100],
    ['2026-05-01', 106],
    ['2026-06-01', 100],
  ])
})
