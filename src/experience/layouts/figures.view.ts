/*
 * Makes the figures that the home pages show, each with its label, value and where a click leads.
 * A maker gives false where the user may not see what lies behind it, and seen() asks that before
 * anything is counted or added up. Everything is read from the current company at the call.
 * Documents that wait for something all go through count(), with their title, right and list taken
 * from WAITING.
 */
import { qfmt } from '../../core/money/money'
import { taxName } from '../../core/money/region'
import { derivedFrom } from '../../core/records/derived'
import { payable, receivable } from '../../core/trade/parties'
import { action, onClick } from '../../core/ui/actions'
import type { Figures } from '../../core/ui/figures'
import { showList } from '../../core/ui/list/tabs'
import { CO, money } from '../../core/ui/state'
import { today } from '../../core/values/dates'
import { periodOf } from '../../core/values/periods'
import { firstBy } from '../../core/values/values'
import { moduleOf } from '../../documents/access.view'
import { cashFigure } from '../../finance/accounts.view'
import { toOrder } from '../../inventory/dashboard.view'
import { runOf, runState } from '../../payroll/pay/runs'
import { go, mayView } from '../../shell/menu/menu.view'
import { onReport } from '../../shell/reportlinks.view'
import { taxOwed } from '../../tax/gst'
import { WAITING, type WaitingKey } from './waiting'
import { openWaiting } from './waiting.view'

// What the home pages tell. It is the same as on the dashboard's tiles.

export const RED = '#e11d48'
export const AMBER = '#b45309'
export const BLUE = '#2563eb'
export const VIOLET = '#7c3aed'

/**
 * A function and not a constant, since the company and the day can change while the program is
 * open.
 */
export const month = () => periodOf(CO(), 'month')
export const waiting = (key: WaitingKey) => WAITING[key].docs(CO())

/**
 * The screen is opened first, and then the list within it is chosen.
 */
export const toReorder = action('toReorder', { view: 'stock' }, () => {
  go('stock')
  showList('stock', 'reorder')
})

/** How far this month's salaries are; nothing where nobody has begun with them. */
export function salaries() {
  // A run is sought by its month: on 2027-02-05 that is 2027-02.
  const run = runOf(CO(), today().slice(0, 7))
  return run && runState(CO(), run)
}

/** A figure for whoever may see what it is made of. */
export const seen = (of: string, make: () => Figures): Figures | false => mayView(of) && make()

export const customersOwe = () =>
  seen('cust', () => ({ label: 'Customers owe', value: money(receivable(CO())), on: onClick(go, 'cust') }))
export const weOwe = (label = 'You owe') =>
  seen('supp', () => ({ label, value: money(payable(CO())), color: VIOLET, on: onClick(go, 'supp') }))
export const cash = () =>
  seen('acc', () => ({ label: 'Cash & bank', value: cashFigure().value, color: '#4d7c0f', on: onClick(go, 'acc') }))
export function tax(): Figures | false {
  // Needs no seen(): where the report can't be offered, `on` is false, and so is the whole figure.
  const on = onReport('vat')
  return on && { label: `${taxName(CO())} payable`, value: money(taxOwed(CO(), today())), color: '#64748b', on }
}

/** How many documents wait for something. */
export const count = (key: WaitingKey, color?: string) =>
  seen(WAITING[key].of, () => {
    // The colour is a warning, so it is given only from one document on; a zero stays plain.
    const { length } = waiting(key)
    return {
      label: WAITING[key].title,
      value: qfmt(CO(), length),
      color: length ? color : undefined,
      on: onClick(openWaiting, key),
    }
  })

export const low = (label: string) =>
  seen('stock', () => {
    const { length } = toOrder()
    return { label, value: qfmt(CO(), length), color: length ? AMBER : undefined, on: onClick(toReorder) }
  })

/** What was added last of what the user may see. */
const newest = derivedFrom(
  ({ docs }) => [docs],
  ({ docs }, modules: string) =>
    firstBy(
      docs.toReversed().filter(({ type }) => modules.includes(moduleOf(type))),
      4,
      (a, b) => (b.created ?? 0) - (a.created ?? 0),
    ),
)

/**
 * The modules go in as one text, such as "sales purch", which compares as equal from call to call
 * where a new array would not. At most four documents come back, the latest first; one without a
 * time of creation counts as 0 and so comes after those that have one.
 */
export const newestDocs = () => newest(CO(), ['sales', 'purch'].filter(mayView).join(' '))
