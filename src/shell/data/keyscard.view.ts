/*
 * Lists the keyboard shortcuts on a settings card, taken from the same `SHORTCUTS` table as the
 * menu code exports; entries without a description are left out.
 */
import { html, typed } from '../../core/values/html'
import { SHORTCUTS } from '../menu/keys.view'
import { SET_CARDS } from '../settings.view'

const drawKeys = () => html`
  <section class="topic" id="keys">
    <div>
      <h2>Keyboard shortcuts</h2>
      <p class="row">${SHORTCUTS.map(({ keys, says }) => says && html`<span><kbd>${typed(keys)}</kbd> ${says}</span>`)}</p>
    </div>
  </section>`

export function install() {
  SET_CARDS.push({ tab: 'data', draw: drawKeys })
}
