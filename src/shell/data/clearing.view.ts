/*
 * Removes the records of the open company after a confirmation and offers this as a card in the
 * settings. The question says what would go, or, when there are no records, that only numbers and
 * account balances begin anew.
 */
import { clearCompany, clearedRecords } from '../../core/companies'
import { ST } from '../../core/store'
import { action, mayClick, onClick } from '../../core/ui/actions'
import { askConfirm, toast } from '../../core/ui/dialogs'
import { CO, openCompany } from '../../core/ui/state'
import { html } from '../../core/values/html'
import { SET_CARDS } from '../settings.view'

const clearCo = action('clearCo', { edit: 'set', right: 'del' }, async () => {
  // Kept in a variable so that the company named in the question is the one cleared, even if
  // another is opened before the answer.
  const company = CO()
  const { name } = company.settings
  const records = clearedRecords(company)
  const question = records
    ? `Remove everything from ${name}: ${records}? Cash and bank accounts begin at 0 again. Settings and the audit log stay.`
    : `${name} holds no records. Begin its numbers and its cash and bank accounts anew?`
  if (!(await askConfirm(question, 'Clear everything'))) return
  clearCompany(company)
  // Opened afresh only if it is still the one on screen; otherwise the user would be taken away
  // from where he went.
  if (company === CO()) openCompany(ST.meta.current)
  toast('Company data cleared', 'ok')
})

/**
 * No button without the right to use it, and then no card either.
 */
const drawClear = () =>
  mayClick(onClick(clearCo)) &&
  html`
  <section class="topic" id="clear">
    <div>
      <h2>Clear this company</h2>
      <p class="muted">Remove all documents, expenses, stock and records of ${CO().settings.name}. Settings stay.</p>
    </div>
    <button class="btn" ${onClick(clearCo)}>Clear data</button>
  </section>`

export function install() {
  SET_CARDS.push({ tab: 'data', draw: drawClear })
}
