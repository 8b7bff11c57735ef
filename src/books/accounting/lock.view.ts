/*
 * Adds the tab that sets or removes the day up to which the books are locked, and shows two
 * balances that tell whether the opening figures are complete. This code only stores `lockDate` in
 * the settings; it doesn't check entries against it.
 */
import { changeSettings } from '../../core/settings/changesettings'
import { action, onClick } from '../../core/ui/actions'
import { CO, money, SET } from '../../core/ui/state'
import { type Html, html } from '../../core/values/html'
import { settingsForm } from '../../shell/settings.view'
import { ledgerBal } from '../balances'
import { BOOK_TABS, inCard } from './books.view'

const lockDate = settingsForm('lock', [{ key: 'lockDate', label: 'Locked up to', kind: 'date' }])

/**
 * The empty string stands for unlocked. The Unlock button is drawn only while `lockDate` differs
 * from it, so it disappears after this.
 */
const unlock = action('unlock', { edit: 'set' }, () => changeSettings(CO(), { lockDate: '' }))

/**
 * `ledgerBal` counts credits as negative. Opening equity is therefore negated, so that a credit of
 * 500 is shown as 500, while suspense keeps its sign.
 */
const drawLock = (tabs: Html) =>
  inCard(
    tabs,
    html`
      <section class="topic">
        <div>
          <h2>Lock books</h2>
          <p class="muted">No one can add, change or delete anything dated on or before this date</p>
        </div>
        ${lockDate()}
        ${SET().lockDate !== '' && html`<button class="btn" ${onClick(unlock)}>Unlock</button>`}
      </section>
      <section class="topic">
        <div>
          <h2>Opening balances</h2>
          <p class="muted">
            Cash & bank: in Cash & Bank. Customers / suppliers / employees: “Opening balance” on each record. Stock: opening
            quantity on each item. Other ledgers: Chart of accounts.
          </p>
        </div>
        <dl class="totals">
          <dt>Opening balance equity</dt><dd>${money(-ledgerBal(CO(), 'OPEN_EQ'))}</dd>
          <dt>Suspense (should be zero)</dt><dd>${money(ledgerBal(CO(), 'SUSP'))}</dd>
        </dl>
      </section>`,
  )

export function install() {
  BOOK_TABS.push({ key: 'lock', title: 'Lock & opening', draw: drawLock })
}
