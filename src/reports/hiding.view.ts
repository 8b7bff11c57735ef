/*
 * Adds a card to the settings where reports are ticked by group. A tick runs `repShow`, which
 * stores the hidden keys rather than the shown ones, so a report nobody has touched starts out
 * ticked.
 */
import { changeSettings } from '../core/settings/changesettings'
import { action, CHECKED, onChange } from '../core/ui/actions'
import { icon } from '../core/ui/icons'
import { CO, SET } from '../core/ui/state'
import { html } from '../core/values/html'
import { lockable, SET_CARDS } from '../shell/settings.view'
import { reportsOf } from './reports'

const repShow = action('repShow', { edit: 'set' }, (key: string, isShown: boolean) => {
  // Taking the key out first keeps it from being listed twice: hiding 'vat' in ['vat', 'cf'] gives
  // ['cf', 'vat'].
  const others = SET().repHide.filter(hidden => hidden !== key)
  changeSettings(CO(), { repHide: isShown ? others : [...others, key] })
})

const drawReports = () => html`
  <section class="topic">
    <details>
      <summary>${icon('chevron-down')}<h2>Reports to show</h2></summary>
      <p class="muted">Untick reports you never use – they disappear from the Reports menu.</p>
    ${lockable(html`
      <div class="halves">
        ${reportsOf(CO()).map(
          ({ title, color, reports }) => html`
            <section>
              <h3 class="kind" style="--c: ${color}">${title}</h3>
              <div class="ticks">
                ${reports.map(
                  ({ key, title }) => html`
                    <label class="tick">
                      <input type="checkbox" id="report-${key}" ${!SET().repHide.includes(key) && 'checked'} ${onChange(repShow, key, CHECKED)}> ${title}
                    </label>`,
                )}
              </div>
            </section>`,
        )}
      </div>`)}
    </details>
  </section>`

export function install() {
  // Each call adds another card, so this should run once.
  SET_CARDS.push({ tab: 'features', draw: drawReports })
}
