/*
 * Puts a card of utilities on the data tab of the settings and shows the results of the data check
 * in a dialog. `install` registers the card, whose first button runs `dataCheck`.
 */
import { taxName } from '../../core/money/region'
import { action, mayClick, onClick } from '../../core/ui/actions'
import { openModal } from '../../core/ui/dialogs'
import { CO } from '../../core/ui/state'
import { html } from '../../core/values/html'
import { bulkPriceModal } from '../../inventory/items/bulkprices.view'
import { SET_CARDS } from '../../shell/settings.view'
import { yearEndModal } from './closing.view'
import { dataChecks } from './datacheck'

const dataCheck = action('dataCheck', { view: 'books' }, async () => {
  // Awaited before the dialog opens. Its content is drawn from these kept results, so drawing it
  // again checks nothing anew; only another run does.
  const results = await dataChecks(CO())
  openModal(
    'Data check',
    () => html`
      <ul class="rows">
        ${results.map(
          ({ isFine, text }) => html`
            <li>
              <span class="mark" style="--c: ${isFine ? '#15803d' : '#e11d48'}">
                <span class="said">${isFine ? 'Fine' : 'To be mended'}</span><b aria-hidden="true">${isFine ? '✓' : '!'}</b>
              </span>
              <span>${text}</span>
            </li>`,
        )}
      </ul>
      <p class="muted">Run this any time – before ${taxName(CO())} returns, year-end or after big imports.</p>`,
    {
      color: '#0f766e',
      nofocus: true,
      footer: () => html`<button class="btn" ${onClick(yearEndModal)}>Year-end close…</button>`,
    },
  )
})

/**
 * Either of these two actions is enough to show the card. Where neither may be clicked, the answer
 * is false instead of markup.
 */
const drawUtilities = () =>
  [onClick(dataCheck), onClick(bulkPriceModal)].some(mayClick) &&
  html`
    <section class="topic" id="utilities">
      <h2>Utilities</h2>
      <div class="row">
        <button class="btn" ${onClick(dataCheck)}>Run data check</button>
        <button class="btn" ${onClick(yearEndModal)}>Year-end close</button>
        <button class="btn" ${onClick(bulkPriceModal)}>Bulk price update</button>
      </div>
    </section>`

export function install() {
  // Each call adds another card, so this is to run once.
  SET_CARDS.push({ tab: 'data', draw: drawUtilities })
}
