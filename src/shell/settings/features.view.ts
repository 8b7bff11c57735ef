import { FEATURES } from '../../core/settings/features'
import { CHECKED, onChange } from '../../core/ui/actions'
import { F } from '../../core/ui/state'
import { html } from '../../core/values/html'
import { lockable, SET_CARDS } from '../settings.view'
import { setFeature } from '../users/users.view'

const drawFeatures = () => html`
  <p class="muted">Turn whole parts of Quarlo ERP on or off. Switched-off parts disappear from the menu, documents and reports; their data is kept.</p>
  ${lockable(html`
    <div class="halves">
      ${FEATURES.map(
        ({ title, features }) => html`
          <section>
            <h3>${title}</h3>
            <div class="ticks">
            ${features.map(
              ({ key, label }) => html`
                <label class="tick">
                  <input type="checkbox" id="feature-${key}" ${F(key) && 'checked'} ${onChange(setFeature, key, CHECKED)}> ${label}
                </label>`,
            )}
            </div>
          </section>`,
      )}
    </div>`)}`

export function install() {
  SET_CARDS.push({ tab: 'features', draw: drawFeatures })
}
