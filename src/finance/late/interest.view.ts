/*
 * Shows what customers owe for paying late and lets a user charge it. The dialog puts the yearly
 * rate and the days of grace above a table that is worked out from the open documents whenever it
 * is drawn. Charging builds a debit note for one customer and hands it to the editor as a draft,
 * so storing it is left to the user. Looking needs the right to view sales, while changing the
 * terms and charging need the right to edit them.
 */
import { SYS } from '../../books/ledgers'
import { demand } from '../../core/access/access'
import { xset } from '../../core/settings/extras'
import { action, onClick } from '../../core/ui/actions'
import { openModal, toast } from '../../core/ui/dialogs'
import { storedForm } from '../../core/ui/forms/form'
import { CO, counted, F, money, SET } from '../../core/ui/state'
import { html, typed } from '../../core/values/html'
import { openDraft } from '../../documents/editor/draft.view'
import { bandActs } from '../../shell/window.view'
import { interestByCustomer, interestNote } from './interest'

const CHARGING = { edit: 'sales' }

const terms = storedForm(
  'late',
  [
    { key: 'intRate', label: 'Interest % per year', kind: 'number', open: CHARGING },
    { key: 'intGrace', label: 'Grace days after due date', kind: 'number', open: CHARGING },
  ],
  () => SET().extras,
  changes => {
    // The fields are tied to the same right, but it is demanded again here, before the settings
    // are written.
    demand(CHARGING)
    xset(CO(), changes)
  },
)

const interestCharge = action('interestCharge', CHARGING, async (customer: string) => {
  // The note is built inside the callback because interestNote works from the figures of that
  // moment, and refuses if no interest is left.
  if (await openDraft(() => interestNote(CO(), customer))) toast('Check the debit note and press Save', 'ok')
})

/**
 * An invoice whose interest is charged already keeps its line and adds 0 to the sum. The button
 * needs a sum above 0, as interestNote would refuse otherwise. For example, 1,000 open for 30 days
 * at 12% gives 1,000 × 12 × 30 / 36,500 = 9.86.
 */
function drawCustomers() {
  const customers = [...interestByCustomer(CO())]
  if (!customers.length) return html`<p class="empty">No overdue invoices – nothing to charge.</p>`
  return html`
    <div class="tbl">
      <table>
        <thead>
          <tr><th>Customer</th><th>Overdue invoices</th><th class="n">Interest</th><th><span class="said">Actions</span></th></tr>
        </thead>
        <tbody>
          ${customers.map(([customer, rows]) => {
            const interest = rows.reduce((sum, { int }) => sum + int, 0)
            return html`
              <tr>
                <td dir="auto"><b>${typed(rows[0]?.d.partyName)}</b></td>
                <td>${rows.map(({ d, bal, days }) => html`<div>${d.number}: ${money(bal)} × ${counted(days, 'day')}</div>`)}</td>
                <td class="n"><b>${money(interest)}</b></td>
                <td class="rowacts">
                  ${interest > 0 && html`<button class="btn low" ${onClick(interestCharge, customer)}>Charge (debit note)</button>`}
                </td>
              </tr>`
          })}
        </tbody>
      </table>
    </div>`
}

const interestModal = action('interestModal', { view: 'sales' }, () =>
  openModal(
    'Late-payment interest',
    () => html`
      <div class="stack">
        ${terms()}
        ${drawCustomers()}
        <p class="muted">
          Simple interest from the due date, without what is on account or charged already. Charging makes a Debit Note you
          can check before saving.
        </p>
      </div>`,
    { wide: true, nofocus: true },
  ),
)

export function install() {
  SYS.LATE_INT = { name: 'Late-payment interest charged', group: 'indinc' }
  bandActs.push({
    view: 'cust',
    // The feature is looked up on each call, so the entry follows the setting without a new
    // install.
    act: () => F('interest') && { label: 'Late fees', rare: true, on: onClick(interestModal) },
  })
}
