/*
 * Puts the procurement screen together and hooks it into the menu, the views and the dashboard.
 * Each tab draws a list from its own module, except the settings, which draw a form whose changes
 * go through procSet. The number of pending requisitions feeds both the menu badge and the
 * dashboard alert, and both show it to admins alone. Nothing appears in the menu until install has
 * run.
 */
import { isAdmin } from '../core/access/access'
import { derived } from '../core/records/derived'
import { allBy } from '../core/records/records'
import type { Settings } from '../core/settings/settings'
import { action, onClick } from '../core/ui/actions'
import { storedForm } from '../core/ui/forms/form'
import { drawListTabs, type ListTab, showList, toAddTo } from '../core/ui/list/tabs'
import { CO, SET } from '../core/ui/state'
import { type Html, html } from '../core/values/html'
import { dashAlerts } from '../shell/dashboard.view'
import { go, NAV, VIEWS } from '../shell/menu/menu.view'
import { landed } from './landing.view'
import { CHOOSING, procSet } from './matching'
import { matching } from './matching.view'
import { quotations } from './quotations.view'
import { receipts } from './receipts.view'
import { requisitions } from './requisitions.view'

const choices = storedForm<Settings>(
  'procSet',
  [
    {
      key: 'threeWay',
      label: 'Warn when a bill made from a purchase order does not match the order and the goods received',
      kind: 'checkbox',
      width: 'full',
    },
    { key: 'matchTol', label: 'Price tolerance % (bill above order)', kind: 'number' },
    {
      key: 'reserveWarn',
      label: 'Warn when an invoice or delivery uses stock that is reserved for open sales orders',
      kind: 'checkbox',
      width: 'full',
    },
  ],
  SET,
  changes => procSet(CO(), changes),
)

/**
 * Disabling the fieldset spares others a useless attempt; the rule itself is kept by procSet,
 * which demands an admin under the same CHOOSING text as the note here.
 */
const drawSettings = (head: Html) => html`
  <section class="card">
    ${head}
    <div class="in stack">
      ${!isAdmin() && html`<p class="note">${CHOOSING.admin}</p>`}
      <fieldset ${!isAdmin() && 'disabled'}>${choices()}</fieldset>
      <p class="muted">Both warnings can be overridden by the user; the override is written to the audit log.</p>
    </div>
  </section>`

/** The lists of the screen. */
export const PROC_TABS: ListTab[] = [
  { key: 'reqs', title: 'Requisitions', list: requisitions },
  { key: 'rfqs', title: 'Supplier quotations', list: quotations },
  { key: 'grns', title: 'Goods received', list: receipts },
  { key: 'match', title: 'Three-way matching', list: matching },
  { key: 'land', title: 'Landed cost', list: landed },
  { key: 'set', title: 'Settings', list: { draw: drawSettings } },
]

const toDecide = derived(({ purchReqs }) => allBy(purchReqs, 'status', 'pending').length)

/**
 * The tab is chosen before the screen opens, so that it opens on the requisitions and not on
 * another list.
 */
const showWaiting = action('reqWaiting', { view: 'purch' }, () => {
  showList('proc', 'reqs')
  go('proc')
})

/**
 * Adds to shared arrays, so a second call would show the menu entry and the alert twice.
 */
export function install() {
  NAV.push({
    k: 'proc',
    n: 'Procurement',
    ic: '⇄',
    c: '#0f766e',
    f: 'proc',
    perm: 'purch',
    sub: 'Requisitions, supplier quotations, goods received, three-way matching and landed cost',
    // Approving is up to admins, so for others the count is 0, whatever is waiting.
    count: () => (isAdmin() ? toDecide(CO()) : 0),
    counted: 'purchase requisitions waiting for approval',
    lists: () => PROC_TABS,
  })
  VIEWS.proc = () => ({ fill: true, acts: [toAddTo('proc', PROC_TABS)], html: drawListTabs('proc', PROC_TABS) })
  dashAlerts.push({
    when: isAdmin,
    // With nothing waiting this gives false instead of a text. The ending follows the count: 1
    // requisition, 2 requisitions.
    text() {
      const count = toDecide(CO())
      return count > 0 && html`<b>${count}</b> purchase requisition${count > 1 && 's'} waiting for approval`
    },
    place: 'proc',
    on: () => onClick(showWaiting),
    priority: 10,
    color: '#0f766e',
  })
}
