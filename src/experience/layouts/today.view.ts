/*
 * Draws a home page of today's work, the money and the newest documents. `tasks` collects rows
 * from sales, purchases, stock, payroll and staff, leaving out areas that the user may not view.
 * `lHomeQL` then drops those whose button he may not click and draws the rest above the ways to
 * begin something. Nothing is stored here: a task disappears at the next drawing after its cause
 * is gone.
 */
import { shortFor } from '../../core/language/language'
import { qfmt } from '../../core/money/money'
import { typeName } from '../../core/trade/doctypes'
import type { Doc } from '../../core/trade/documents'
import { openAmount, sumOf } from '../../core/trade/figures'
import { mayClick, onClick } from '../../core/ui/actions'
import { type Figures, linked } from '../../core/ui/figures'
import { CO, counted, money } from '../../core/ui/state'
import { today } from '../../core/values/dates'
import { type Html, html, typed } from '../../core/values/html'
import { editDoc, newDoc } from '../../documents/editor/draft.view'
import { toOrder } from '../../inventory/dashboard.view'
import { activeEmps } from '../../payroll/employees'
import { hrAlerts } from '../../payroll/papers'
import { goToStaff } from '../../payroll/screens/staff.view'
import { toDecide } from '../../people/claims/claims'
import { mayView } from '../../shell/menu/menu.view'
import { AMBER, BLUE, cash, customersOwe, newestDocs, RED, salaries, tax, VIOLET, waiting, weOwe } from './figures.view'
import { WAITING, type WaitingKey } from './waiting'
import { openWaiting } from './waiting.view'
import { drawWays, toScreen, toWrite } from './ways.view'

// The home page that begins with what has to be done.

const drawRow = ({ label, value, on }: Figures) =>
  html`<li><span>${label}</span><b class="n">${on ? linked(value, on) : value}</b></li>`

/**
 * One row of the list. `on` holds the button's click attributes, and `lHomeQL` also asks
 * `mayClick` about it to decide whether the row is shown at all.
 */
interface Task {
  color: string
  text: string | Html
  act: string
  on: Html
}

/** What somebody should do today. */
function tasks(): Task[] {
  // Gives one row for a whole group of documents, or none. A closed screen counts as an empty
  // group, so `tell` is only called with at least one document.
  const docs = (key: WaitingKey, color: string, act: string, tell: (docs: readonly Doc[]) => string): Task[] => {
    const found = mayView(WAITING[key].of) ? waiting(key) : []
    return found.length ? [{ color, act, text: tell(found), on: onClick(openWaiting, key) }] : []
  }
  const worth = (found: readonly Doc[]) => money(sumOf(CO(), found, openAmount))
  const some = (length: number, one: string, rest: string) => `${counted(length, one)} ${rest}`
  // Takes a finished count instead of documents. Zero gives no row, and neither does an area that
  // the user may not view.
  const staff = (of: string, length: number, one: string, rest: string, act: string, tab: string): Task[] =>
    mayView(of) && length ? [{ color: VIOLET, text: some(length, one, rest), act, on: onClick(goToStaff, tab) }] : []
  // No state means that there is no sheet yet. 'paid' would also end up with the last text, but
  // the list below leaves the row out in that case.
  const state = salaries()
  const salary = !state
    ? "This month's salary sheet is not started"
    : state === 'draft'
      ? 'Salary sheet ready to approve'
      : 'Salaries approved – ready to pay'
  // The order here is the order on the page, with overdue invoices first. Stock gives one row per
  // item, so it is cut to three: with ten items to order, seven are not shown. The other groups
  // give one row at most, whatever their count.
  return [
    ...docs('overdue', RED, 'Open', found => some(found.length, 'invoice', `overdue – ${worth(found)}`)),
    ...docs('bills', AMBER, 'Pay', found => some(found.length, 'supplier bill', `due this week – ${worth(found)}`)),
    ...(mayView('stock') ? toOrder().slice(0, 3) : []).map(
      ({ it, qty, low }): Task => ({
        color: AMBER,
        text: html`<bdi>${typed(it.name)}</bdi> ${low ? 'below re-order level' : 'out of stock'} (${qfmt(CO(), qty)} left)`,
        act: 'Make PO',
        on: onClick(newDoc, 'PO', it.supplierId),
      }),
    ),
    ...docs('orders', BLUE, 'Deliver', ({ length }) => some(length, 'sales order', 'waiting for delivery')),
    ...docs('quotes', BLUE, 'Follow up', ({ length }) => some(length, 'open quotation', 'to follow up')),
    ...(mayView('payroll') && state !== 'paid' && activeEmps(CO()).length
      ? [{ color: VIOLET, text: salary, act: 'Open', on: onClick(goToStaff, 'sheet') }]
      : []),
    ...staff('hr', hrAlerts(CO(), today()).length, 'employee document', 'expiring soon', 'Check', 'docs'),
    ...staff('hr', toDecide(CO()).length, 'expense claim', 'waiting', 'Review', 'claim'),
  ]
}

/**
 * The colour reaches the stylesheet as the variable `--c`. `dir="auto"` lets each text run in the
 * direction of its own script.
 */
const drawTask = ({ color, text, act, on }: Task) => html`
  <li><i class="dot" style="--c: ${color}"></i><span dir="auto">${text}</span><button class="btn low" ${on}>${act}</button></li>`

function drawRecent() {
  const docs = newestDocs()
  if (!docs.length) return html`<p>—</p>`
  // An empty number or name is filtered out before joining, so no separator is left hanging: a
  // draft without a number shows the name alone.
  return html`
    <ul class="rows low">${docs.map(
      ({ id, type, number, partyName }) =>
        html`<li><span dir="auto" title="${typeName(CO(), type)}">${linked([number, partyName].filter(Boolean).join(' · '), onClick(editDoc, id))}</span></li>`,
    )}</ul>`
}

export function lHomeQL() {
  // Filtered before the length is looked at: a user who may click none of the tasks gets the
  // message that nothing is waiting, not an empty list.
  const found = tasks().filter(({ on }) => mayClick(on))
  // A figure that is `false` is dropped, and with none left the whole card is. Within this
  // function the name `money` hides the imported formatter.
  const money = [cash(), customersOwe(), weOwe(), tax()].filter(row => row !== false)
  return html`
    <div class="beside">
      <section class="card">
        <header><h2>Today's work</h2></header>
        <div class="in stack">
          ${found.length ? html`<ul class="rows">${found.map(drawTask)}</ul>` : html`<p class="empty">Nothing waiting – all done for today ✓</p>`}
          ${drawWays(
            [
              toWrite('QT', '📝', 'Quote'),
              toWrite('SO', '📋', shortFor('Order', 'Sales Order')),
              toWrite('DN', '🚚', 'Deliver'),
              toWrite('TI', '🧾', 'Invoice'),
              toScreen('pay', '💵', 'Receive'),
              toScreen('acc', '🏦', 'Bank'),
            ],
            'steps',
          )}
        </div>
      </section>
      <div class="stack">
        ${money.length > 0 && html`<section class="card"><header><h2>Money now</h2></header><div class="in"><ul class="rows low">${money.map(drawRow)}</ul></div></section>`}
        <section class="card"><header><h2>Recent</h2></header><div class="in">${drawRecent()}</div></section>
      </div>
    </div>`
}
