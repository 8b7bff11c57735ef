/*
 * Adds a card to the "look" tab of the settings, with one checkbox that stands for the setting
 * bilingualFull.
 */
import { html } from '../../core/values/html'
import { SET_CARDS, settingsForm } from '../../shell/settings.view'

const languages = settingsForm('bil', [
  {
    key: 'bilingualFull',
    label: 'Print every label on invoices, quotations and notes in English with Arabic under it',
    kind: 'checkbox',
    width: 'full',
  },
])

const draw = () => html`<section class="topic"><h2>Documents in Arabic and English</h2>${languages()}</section>`

export function install() {
  SET_CARDS.push({ tab: 'look', draw })
}
