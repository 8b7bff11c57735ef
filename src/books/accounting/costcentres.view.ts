/*
 * Adds a tab to the books where the list of cost centres is edited and from which the report of
 * profit by centre opens. The form is filled from the settings but saved through `setCostCentres`,
 * which demands the right to edit the books; the fieldset is disabled by that same right.
 */
import { refusal } from '../../core/access/access'
import type { Settings } from '../../core/settings/settings'
import { toast } from '../../core/ui/dialogs'
import { storedForm } from '../../core/ui/forms/form'
import { CO, SET } from '../../core/ui/state'
import { type Html, html } from '../../core/values/html'
import { setCostCentres } from '../costcentres'
import { BOOK_TABS, drawToReport, inCard } from './books.view'

const centres = storedForm<Settings>(
  'cc',
  [{ key: 'costCentres', label: 'Cost centres', kind: 'list', width: 'full', headed: true, hint: 'One per line' }],
  SET,
  ({ costCentres }) => {
    // Without a list nothing is stored and no toast appears. An emptied list still gets through,
    // because an empty array is truthy.
    if (!costCentres) return
    setCostCentres(CO(), costCentres)
    toast('Saved', 'ok')
  },
)

const drawCentres = (tabs: Html) =>
  inCard(
    tabs,
    html`
      <p class="muted">
        Tag documents, expenses, vouchers and employees with a cost centre or project to see profit for each one.
      </p>
      <fieldset ${refusal({ edit: 'books' }) && 'disabled'}>${centres()}</fieldset>
      <div>${drawToReport('Profit by cost centre report', 'ccpl')}</div>`,
  )

export function install() {
  BOOK_TABS.push({ key: 'cc', title: 'Cost centres', feature: 'cc', draw: drawCentres })
}
