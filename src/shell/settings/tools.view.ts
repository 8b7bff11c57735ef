/*
 * Offers the rates for mileage and late-payment interest on the features tab, each field only
 * while the check for its feature holds.
 */
import '../../core/settings/extras'
import { F } from '../../core/ui/state'
import { html } from '../../core/values/html'
import { SET_CARDS, settingsGroup } from '../settings.view'

const fields = settingsGroup('extras', [
  { key: 'mileRate', label: 'Mileage rate per km', kind: 'number', when: () => F('mileage') },
  { key: 'intRate', label: 'Late-payment interest % per year', kind: 'number', when: () => F('interest') },
  { key: 'intGrace', label: 'Interest grace days', kind: 'number', when: () => F('interest') },
])

/**
 * Makes the same two checks as the fields do, so the heading does not stand there without a field
 * under it.
 */
const drawTools = () =>
  (F('mileage') || F('interest')) && html`<section class="topic"><h2>Tool settings</h2>${fields()}</section>`

export function install() {
  SET_CARDS.push({ tab: 'features', draw: drawTools })
}
