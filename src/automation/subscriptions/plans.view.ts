/*
 * Shows plans and coupons as lists and lets a user fill them in. Each dialog works on a flatter
 * shape than the stored record: `planEntry` and `couponEntry` spread it out when the dialog
 * begins, and `storePlan` and `storeCoupon` check it, fold it back and delete the extra fields. A
 * field that is added to one side therefore needs its counterpart on the other. How many use a
 * plan or coupon isn't kept on it but counted from the subscriptions.
 */
import { taxName } from '../../core/money/region'
import { byId } from '../../core/records/records'
import { onClick } from '../../core/ui/actions'
import { choicesOf } from '../../core/ui/forms/options'
import { recordDialog } from '../../core/ui/forms/records'
import { list } from '../../core/ui/list/list'
import { CO } from '../../core/ui/state'
import { html } from '../../core/values/html'
import { num } from '../../core/values/values'
import { offeredRates } from '../../tax/rates.view'
import {
  couponEntry,
  cpText,
  newCoupon,
  newPlan,
  planEntry,
  SUB_PER,
  type SubscriptionCoupon,
  type SubscriptionPlan,
  storeCoupon,
  storePlan,
  subscribers,
} from './plans'
import { withCoupon } from './subscriptions'

/**
 * The key is what a plan stores as its `period`, the label is only for reading.
 */
const PERIODS = Object.entries(SUB_PER).map(([key, { label }]) => [key, label] as const)

/** Services: goods that are counted aren't delivered by subscription. */
const services = () => choicesOf(CO().items.filter(({ track }) => !track))

/**
 * The three usage fields become `usage` only with a unit and a price above zero. With "GB", 10
 * included and no price, `storePlan` leaves the plan without usage and the 10 is lost. It also
 * refuses another billing period while the plan has subscribers that haven't ended.
 */
export const planDialog = recordDialog('subPlans', {
  key: 'plan',
  blank: newPlan,
  begin: planEntry,
  fields: [
    { key: 'name', label: 'Name', width: 'full' },
    { key: 'price', label: 'Price per period', kind: 'money' },
    { key: 'period', label: 'Billing', options: () => PERIODS },
    { key: 'tax', label: () => `${taxName(CO())} %`, kind: 'number', suggested: offeredRates },
    { key: 'trialDays', label: 'Free trial (days)', kind: 'number' },
    {
      key: 'itemId',
      label: 'Service item (optional, for sales reports)',
      // The empty choice comes first so that a plan can do without an item; `subLine` then leaves
      // the item of its line empty too.
      options: () => [['', '–'], ...services()],
      width: 'full',
    },
    { key: 'usageUnit', label: 'Usage unit (optional)', hint: 'e.g. GB, SMS, hours' },
    { key: 'usageIncluded', label: 'Included per period', kind: 'number' },
    { key: 'usagePrice', label: 'Price per extra unit', kind: 'money' },
  ],
  store: storePlan,
})

export const addPlan = () => ({ label: '+ Plan', on: onClick(planDialog.open) })

export const plans = list<SubscriptionPlan>({
  key: 'plans',
  title: 'Plans',
  of: 'subPlans',
  rows: () => CO().subPlans,
  columns: [
    { key: 'name', label: 'Plan', value: ({ name }) => name },
    { key: 'period', label: 'Billing', kind: 'code', value: ({ period }) => SUB_PER[period]?.label, words: true },
    { key: 'price', label: 'Price', kind: 'money', value: ({ price }) => num(price) },
    { key: 'tax', label: () => `${taxName(CO())} %`, kind: 'number', value: ({ tax }) => num(tax) },
    {
      key: 'trial',
      label: 'Free trial',
      kind: 'code',
      // Gives false rather than "0 days" for a plan without a trial.
      value: ({ trialDays }) => num(trialDays) > 0 && `${num(trialDays)} days`,
      words: true,
    },
    {
      key: 'users',
      label: 'Subscribers',
      kind: 'number',
      // Counts those on trial, paused or about to end as well; only cancelled ones drop out.
      value: ({ id }) => subscribers(CO(), id).length,
    },
  ],
  add: addPlan,
  buttons: ['edit', 'del'],
  empty: 'No plans yet',
})

/**
 * `kind` and `value` stand in for `pct` and `amt` here. On saving, `value` goes to the one that
 * `kind` names and the other becomes 0: 'pct' with 20 gives `pct` 20 and `amt` 0. The two never
 * both hold a figure afterwards, which `couponEntry` relies on to tell the kind again.
 */
const couponDialog = recordDialog('subCoupons', {
  key: 'coupon',
  blank: newCoupon,
  begin: couponEntry,
  fields: [
    {
      key: 'code',
      label: 'Code',
      // `useCoupon` turns what a customer's code was typed as into capitals and looks for an exact
      // match, so the code has to be in capitals too. `storeCoupon` does the same again on saving.
      changed: draft => {
        draft.code = draft.code.toUpperCase()
      },
    },
    {
      key: 'kind',
      label: 'Kind',
      options: () => [
        ['pct', 'Percent off'],
        ['amt', 'Amount off'],
      ],
    },
    { key: 'value', label: 'Value', kind: 'number' },
    { key: 'periods', label: 'Number of invoices (0 = always)', kind: 'number' },
    { key: 'until', label: 'Valid until (optional)', kind: 'date' },
    { key: 'max', label: 'Most uses (0 = no limit)', kind: 'number' },
    {
      key: 'plans',
      label: 'Plans (none ticked = all)',
      kind: 'ticks',
      options: () => choicesOf(CO().subPlans),
      // Without plans there is nothing to tick, and an empty choice already means that the coupon
      // fits every plan.
      when: () => CO().subPlans.length > 0,
    },
    {
      key: 'off',
      label: 'Switched off (no new uses)',
      kind: 'checkbox',
      width: 'full',
      // Offered only once the coupon is stored; a new one starts switched on.
      when: ({ id }) => byId(CO().subCoupons, id) !== undefined,
    },
  ],
  store: storeCoupon,
})

/**
 * A plan that can't be found any more shows as "?", so the coupon doesn't look as if it were for
 * all plans.
 */
const planNames = ({ plans }: SubscriptionCoupon) =>
  plans.length ? plans.map(id => byId(CO().subPlans, id)?.name ?? '?').join(', ') : 'All'

export const coupons = list<SubscriptionCoupon>({
  key: 'coupons',
  title: 'Coupons',
  of: 'subCoupons',
  rows: () => CO().subCoupons,
  columns: [
    {
      key: 'code',
      label: 'Code',
      kind: 'code',
      value: ({ code }) => code,
      draw: code => html`<b>${code}</b>`,
      badged: true,
    },
    { key: 'off', label: 'Discount', value: coupon => cpText(CO(), coupon), words: true },
    { key: 'plans', label: 'Plans', value: planNames, words: ({ plans }) => !plans.length },
    { key: 'until', label: 'Valid until', kind: 'date', value: ({ until }) => until },
    {
      key: 'used',
      label: 'Used',
      kind: 'code',
      // Counts with `withCoupon`, as `useCoupon` does when it holds the users against `max`. Three
      // users of at most ten read "3 / 10"; with a `max` of 0 there is no limit and the count
      // stands alone.
      value({ id, max }) {
        const users = withCoupon(CO().subs, id).length
        return num(max) ? `${users} / ${num(max)}` : String(users)
      },
    },
  ],
  badges: [({ off }) => off && html`<span class="muted">(switched off)</span>`],
  add: () => ({ label: '+ Coupon', on: onClick(couponDialog.open) }),
  buttons: ['edit', 'del'],
  foot: 'A percentage coupon is a line discount on each invoice; a fixed coupon is a separate minus line. Tax is worked out after the discount. Proration on upgrades uses the list price.',
  empty: 'No coupons yet',
})
