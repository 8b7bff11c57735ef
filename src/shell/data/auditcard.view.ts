/*
 * Adds a card to the data tab of the settings that checks the open company's audit log anew
 * whenever it is drawn, and tells how many entries are kept, chained and damaged.
 */
import { auditVerify } from '../../core/audit'
import { CO } from '../../core/ui/state'
import { html } from '../../core/values/html'
import { SET_CARDS } from '../settings.view'

function drawAudit() {
  // An empty bad chooses the good sentence; otherwise its length is the number in the warning.
  const { total, checked, bad } = auditVerify(CO())
  return html`
    <section class="topic" id="auditCard">
      <div>
        <h2>Audit log integrity</h2>
        <p>
          ${total} entries kept (newest 5,000) · ${checked} protected by a hash chain ·
          ${
            bad.length
              ? html`<b class="warn">${bad.length} entries were changed or removed outside the program – look at Reports → Audit log and your backups</b>`
              : html`<b class="good">no entry has been changed or removed</b>`
          }
        </p>
      </div>
    </section>`
}

export function install() {
  SET_CARDS.push({ tab: 'data', draw: drawAudit })
}
