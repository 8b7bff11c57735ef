/*
 * Draws the settings for document names and for the default deposit, and gives new drafts that
 * deposit. Changes in the table of types go straight to the renaming and offering functions, while
 * the deposit has a form that turns its input into a percentage. Installing it adds both cards and
 * a step that runs on drafts.
 */
import { changeSettings } from '../../core/settings/changesettings'
import { firstSettings } from '../../core/settings/settings'
import { T } from '../../core/trade/doctypes'
import { action, CHECKED, onChange, ROW, VALUE } from '../../core/ui/actions'
import { CO, SET } from '../../core/ui/state'
import { html } from '../../core/values/html'
import { type Figure, inPercent, num } from '../../core/values/values'
import { lockable, SET_CARDS, settingsForm } from '../../shell/settings.view'
import { draftDefaults } from '../editor/draft.view'
import { isOffered, offerType, renameType } from './typenames'

declare module '../../core/settings/settings' {
  interface Settings {
    /** Percent that new offers and invoices ask for in advance. */
    depositRate: Figure
  }
}
firstSettings({ depositRate: 0 })

const EDIT = { edit: 'set' }
/**
 * Both actions get the type from the table row, which carries it in data-rid, and the new value
 * from the input.
 */
const setName = action('typeName', EDIT, (type: string, name: string) => renameType(CO(), type, name))
const setOffered = action('typeOff', EDIT, (type: string, on: boolean) => offerType(CO(), type, on))

/**
 * The input holds only a name of the company's own, and the usual one stands behind it as
 * placeholder. Emptying it therefore brings the usual name back. The limit of 40 characters is the
 * one that renaming cuts to.
 */
const drawType = (type: string, usual = T[type]?.n) => html`
  <tr id="type-${type}" data-rid="${type}">
    <td><span class="kind" style="--c: ${T[type]?.c}">${usual}</span></td>
    <td><input id="type-${type}-name" dir="auto" aria-label="Name" maxlength="40" placeholder="${usual}" value="${SET().typeNames[type]}" ${onChange(setName, ROW, VALUE)}></td>
    <td><input type="checkbox" aria-label="In New menu" ${isOffered(CO(), type) && 'checked'} ${onChange(setOffered, ROW, CHECKED)}></td>
  </tr>`

const drawNames = () => html`
  <section class="topic">
    <h2>Document names</h2>
    <p class="muted">
      Change the name shown on screen and printed on the document. Untick a type to hide it from the “New document” menu (old documents stay).
    </p>
    ${lockable(html`
      <div class="tbl"><table class="typed">
        <thead><tr><th>Type</th><th>Name</th><th>In New menu</th></tr></thead>
        <tbody>${Object.keys(T).map(type => drawType(type))}</tbody>
      </table></div>`)}
  </section>`

const deposit = settingsForm(
  'deposit',
  [
    {
      key: 'depositRate',
      label: 'Default deposit % on new proforma, invoice and tax invoice',
      kind: 'number',
      hint: '0 = none',
      width: 'wide',
      // A rate of zero leaves the input empty, so that the hint can explain what 0 means.
      shown: rate => (num(rate) ? rate : ''),
    },
  ],
  ({ depositRate }) => changeSettings(CO(), { depositRate: inPercent(depositRate) }),
)

const drawDeposit = () => html`
  <section class="topic">
    <h2>Deposit</h2>
    ${deposit()}
    <p class="muted">
      You can still change it on each document. The deposit line prints when “Deposit required” is on in the options above.
    </p>
  </section>`

export function install() {
  SET_CARDS.push(...[drawNames, drawDeposit].map(draw => ({ tab: 'docopt', draw })))
  // The rate is read when a draft is made, so a change in the settings counts from the next draft
  // on. A deposit that the draft already has is kept, and a rate of zero adds nothing.
  draftDefaults.push(doc => {
    const { depositRate } = SET()
    if (num(depositRate) && ['PI', 'INV', 'TI'].includes(doc.type)) doc.deposit ||= depositRate
  })
}
