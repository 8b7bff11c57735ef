/*
 * Shows subscriptions, plans, coupons and key figures in four tabs, and starts new subscriptions.
 * Invoices come from billNow, which runs when a subscription is started, on the button, when a
 * company is opened and at regular intervals. The list works out its columns from the stored
 * subscriptions and their documents as it is drawn. The day chosen for the key figures is kept in
 * the screen state, and the report opens with the same dates.
 */
import { can, Refusal } from '../../core/access/access'
import { JOBS, making } from '../../core/jobs'
import { said, shortFor } from '../../core/language/language'
import { isOwed, plain } from '../../core/money/money'
import { taxName } from '../../core/money/region'
import { byId, whole } from '../../core/records/records'
import { live } from '../../core/trade/documents'
import { balanceOf } from '../../core/trade/figures'
import { action, onClick, ROW } from '../../core/ui/actions'
import { closeModal, mainButton, openModal, toast } from '../../core/ui/dialogs'
import { drawFigures } from '../../core/ui/figures'
import { form } from '../../core/ui/forms/form'
import { dayTool } from '../../core/ui/list/days'
import { list } from '../../core/ui/list/list'
import { drawListTabs, showList, toAddTo } from '../../core/ui/list/tabs'
import { CO, companyOpened, F, fdate, money, S } from '../../core/ui/state'
import { monthStart, today } from '../../core/values/dates'
import { type Html, html, typed } from '../../core/values/html'
import { num } from '../../core/values/values'
import { NAV, VIEWS } from '../../shell/menu/menu.view'
import { openRep } from '../../shell/reportlinks.view'
import { type BillRun, billNow, isDue } from './billing'
import { type StartOptions, subStart } from './changes'
import { describe, subMetrics } from './metrics'
import { SUB_PER } from './plans'
import { addPlan, coupons, plans } from './plans.view'
import { subOpen } from './subdialog.view'
import { cpOn, planOf, SUB_ST, type Subscription, subMonthly, subPrice } from './subscriptions'

declare module '../../core/ui/state' {
  interface ScreenState {
    /** The day that "MRR & churn" is about. */
    subTo?: string
  }
}

const EDIT = { edit: 'sales' }

interface NewSub extends StartOptions {
  customerId: string
  planId: string
  start: string
}

/**
 * The fields besides customer, plan and start are the StartOptions, passed on as they are. The
 * coupon is asked for only while at least one is not switched off.
 */
const fresh = form<NewSub>('subNew', [
  { key: 'customerId', label: 'Customer', of: ['customers'], width: 'full' },
  {
    key: 'planId',
    label: 'Plan',
    width: 'full',
    options: () =>
      CO().subPlans.map(({ id, name, price, period }) => [
        id,
        typed(`${name} · ${plain(CO(), price)} ${said(SUB_PER[period]?.label).toLowerCase()}`),
      ]),
  },
  { key: 'qty', label: 'Quantity (users / seats)', kind: 'number' },
  { key: 'start', label: 'Start', kind: 'date' },
  { key: 'price', label: 'Special price (optional)', kind: 'money', open: { right: 'price' } },
  { key: 'trial', label: 'Free trial days (empty = plan)', kind: 'number' },
  { key: 'coupon', label: 'Coupon (optional)', when: () => CO().subCoupons.some(({ off }) => !off) },
])

const subSave = action('subSave', EDIT, () => {
  const company = CO()
  const { customerId, planId, start, ...options } = fresh.read()
  // One whole spans both steps, so the subscription and its first invoice are stored together. The
  // new one has to exist before billNow can find it due.
  const [sub, run] = whole(company, () => {
    const begun = subStart(company, customerId, planId, start, options)
    return [begun, billNow(company)] as const
  })
  closeModal(true)
  // billNow may already have ended the trial if the start lies in the past: 14 days from 10 April
  // are over on the 30th. The object from subStart would still say trial, so the stored one is
  // asked as well.
  const trial = sub.status === 'trial' && byId(company.subs, sub.id)?.status === 'trial'
  toast(
    `${run.made.length ? 'Started – first invoice made' : 'Started'}${trial ? ` – trial until ${fdate(sub.trialEnd)}` : ''}`,
    'ok',
  )
})

const subNew = action('subNew', EDIT, () => {
  const [plan] = CO().subPlans
  // The tab is switched before the throw, because nothing after it runs. The user then sees the
  // message where a plan can be made.
  if (!plan) {
    showList('subs', 'plans')
    throw new Refusal('Make a plan first')
  }
  // The first plan is chosen beforehand. An empty price or trial leaves the plan's own value in
  // force.
  fresh.start({ customerId: '', planId: plan.id, qty: 1, start: today(), price: '', trial: '', coupon: '' })
  openModal('New subscription', fresh.draw, { footer: mainButton('Start', onClick(subSave)) })
})

/**
 * Gives the text and the kind of message, in the order in which toast takes them. Two made and one
 * skipped reads "2 subscription invoices made · 1 waiting for a closed period", and is not marked
 * ok, since something is left to do.
 */
function told({ made, skipped }: BillRun) {
  const count = made.length
  const waiting = skipped.length ? ` · ${skipped.length} waiting for a closed period` : ''
  const news = count ? `${count} subscription invoice${count > 1 ? 's' : ''} made` : 'Nothing due'
  return [news + waiting, count && !waiting ? 'ok' : ''] as const
}

const subRun = action('subRun', EDIT, () => toast(...told(billNow(CO()))))

/**
 * Adds up what is still open on this subscription's own invoices, not all that the customer owes.
 */
const overdue = ({ docs }: Subscription): number =>
  docs.reduce((sum, id) => {
    const doc = byId(CO().docs, id)
    // Passes over credit notes, cancelled or missing documents and those without a due date. An
    // invoice due today is not late yet.
    if (doc?.type !== 'TI' || !live(doc) || !doc.due || doc.due >= today()) return sum
    const left = balanceOf(CO(), doc)
    return isOwed(CO(), left) ? sum + left : sum
  }, 0)

/** When it is invoiced next, if ever. */
function nextDay({ status, next, cancelAt, resumeOn }: Subscription): string | undefined {
  // A paused one has no invoice coming before it goes on, so the day it resumes is shown, or none
  // if no day was set.
  if (status === 'paused') return resumeOn
  // Once an end is set, a next period beginning after it is never invoiced. With service until 30
  // April and the next period from 1 May, the column stays empty; an earlier period that is still
  // due keeps its day.
  return status === 'cancelled' || (cancelAt && next > cancelAt) ? undefined : next
}

const dueNow = () => CO().subs.filter(sub => isDue(sub, today())).length

const subs = list<Subscription>({
  key: 'subs',
  title: 'Subscriptions',
  view: 'sales',
  rows: () => CO().subs,
  // Whatever is to be invoiced soonest stands at the top.
  order: () => ({ by: 'next', down: false }),
  columns: [
    { key: 'customer', label: 'Customer', value: sub => describe(CO(), sub).customer ?? '?' },
    { key: 'plan', label: 'Plan', value: sub => planOf(CO(), sub).name },
    {
      key: 'period',
      label: 'Billing',
      value: sub => SUB_PER[planOf(CO(), sub).period]?.label,
      behind: 'plan',
      words: true,
    },
    { key: 'qty', label: 'Qty', kind: 'number', value: ({ qty }) => num(qty) || 1 },
    { key: 'price', label: 'Price', kind: 'money', value: sub => subPrice(CO(), sub) },
    {
      key: 'status',
      label: 'Status',
      kind: 'code',
      // The text comes from describe, but the colour is looked up by the stored status, which draw
      // gets with the record.
      value: sub => describe(CO(), sub).status,
      words: true,
      draw: (text, { status }) =>
        html`<span class="pill" style="--c: ${SUB_ST[status]?.color ?? '#9ca3af'}">${text}</span>`,
    },
    { key: 'next', label: 'Next invoice', kind: 'date', value: nextDay },
    {
      key: 'monthly',
      label: 'Monthly value',
      kind: 'money',
      // A pause counts nothing, as in the MRR. A trial does show its worth here, although the MRR
      // leaves it out, so this column need not add up to that figure.
      value: sub => (sub.status === 'paused' ? 0 : subMonthly(CO(), sub)),
    },
    { key: 'coupon', label: 'Coupon', kind: 'code', value: sub => cpOn(sub)?.code, extra: true },
    {
      key: 'overdue',
      label: 'Overdue',
      kind: 'money',
      // Turns a sum of 0 into false, so that the list gets no amount in place of a zero.
      value: sub => overdue(sub) || false,
      draw: text => html`<span class="bad">${text}</span>`,
      total: true,
    },
  ],
  tools: [
    () => {
      // Counted at each drawing, so the number on the button follows every run and change.
      const due = dueNow()
      return html`<button class="btn" ${onClick(subRun)}>Make due invoices${due > 0 && ` (${due})`}</button>`
    },
  ],
  actions: [{ key: 'open', label: 'Open', icon: 'square-pen', on: onClick(subOpen, ROW) }],
  open: 'open',
  foot: 'Invoices are made in advance, one per period, when you open Quarlo or press “Make due invoices”. They are normal tax invoices – customers pay them like any other.',
  // Without a plan there is nothing to subscribe to, so the button for making a plan takes this
  // place.
  add: () => (CO().subPlans.length ? { label: '+ Subscription', on: onClick(subNew) } : addPlan()),
  empty: 'No subscriptions yet. Make a plan first, then “+ Subscription”.',
})

const subTo = action('subTo', {}, (day: string) => {
  S.subTo = day
})

function drawMetrics(head: Html): Html {
  // Today applies until a day is chosen, and again if the choice is emptied.
  const day = S.subTo || today()
  // The figures run from the first of the month to the chosen day: for 15 April, from 1 April. New
  // and churned are counted within these days, and the button hands the same two dates to the
  // report so that both agree.
  const from = monthStart(day)
  const found = subMetrics(CO(), from, day)
  return html`
    <section class="card">
      ${head}
      <div class="in stack">
        <div class="row">
          ${dayTool(shortFor('On', 'As of'), 'subTo', day, subTo)}
          <button class="btn push" ${onClick(openRep, 'subsrep', { from, to: day })}>Subscriptions report</button>
        </div>
        ${drawFigures([
          { label: 'MRR', value: money(found.mrr), note: `start of month ${money(found.mrrStart)}` },
          { label: 'ARR', value: money(found.arr) },
          { label: 'Paying subscribers', value: String(found.active), note: `${found.trials} in trial` },
          { label: 'New this month', value: String(found.newN), note: `+${money(found.newMrr)} MRR` },
          {
            label: 'Churn this month',
            value: `${found.churnN} · ${found.churnPct.toFixed(1)}%`,
            note: `${money(-found.churnMrr)} MRR`,
          },
        ])}
        <p class="muted">MRR = monthly value of paying subscriptions without ${taxName(CO())} (yearly ÷ 12, quarterly ÷ 3). Trials are not counted. Churn = subscriptions that ended this month ÷ paying subscribers at the start of the month.</p>
      </div>
    </section>`
}

/**
 * The first three draw a list; the last has only a draw function, which gets the tab heading as
 * head and places it itself.
 */
const SUB_TABS = [
  { key: 'subs', title: 'Subscriptions', list: subs },
  { key: 'plans', title: 'Plans', list: plans },
  { key: 'coupons', title: 'Coupons', list: coupons },
  { key: 'metrics', title: 'MRR & churn', list: { draw: drawMetrics } },
]

/** The open company's customers are invoiced without anybody thinking of it. */
const billOpen = making('sales', () => F('subs') && can('sales', 'edit') && billNow(CO(), 'made automatically'))

/** Four hours, in seconds. */
const OFTEN = 14_400

export function install() {
  // billOpen is hooked in twice: here for a company that stays open for long, and below for the
  // moment one is opened. Either way it does nothing unless the feature is on and the user may
  // edit sales.
  JOBS.push({ key: 'subscriptions', every: OFTEN, run: billOpen })
  companyOpened.push(billOpen)
  NAV.push({
    k: 'subs',
    n: 'Subscriptions',
    ic: '↻',
    c: '#7c3aed',
    f: 'subs',
    perm: 'sales',
    sub: 'Plans, trials, automatic invoices, upgrades and MRR',
    // A function, so the tabs are fetched when the menu asks for them.
    lists: () => SUB_TABS,
  })
  VIEWS.subs = () => ({
    acts: [toAddTo('subs', SUB_TABS)],
    fill: true,
    html: drawListTabs('subs', SUB_TABS),
  })
}
