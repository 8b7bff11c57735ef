/*
 * Draws a dialog that lists the godowns with their units and lets them be renamed, given an
 * address or added. Each change is put straight into the company's records, so there is no save
 * button. Only the name being typed for a new godown waits, in `S.newGodown`, from `typeWh` until
 * `addWh` uses it.
 */
import { type Html, html } from '../core/html'
import { qfmt } from '../core/money/money'
import { byId, put } from '../core/records'
import { stockQty, type Warehouse } from '../core/stock/stock'
import { action, onChange, onClick, onInput, ROW, VALUE } from '../core/ui/actions'
import { cancelButton, openModal } from '../core/ui/dialogs'
import { CO, S } from '../core/ui/state'
import { gid } from '../core/values'

declare module '../core/ui/state' {
  interface ScreenState {
    /** The name of a godown that is being added. */
    newGodown?: string
  }
}

const setWh = action('setWh', { edit: 'stock' }, (id: string, field: 'name' | 'address', text: string) => {
  // An address may be emptied, a name may not: a blank name is dropped and the old one stays. Both
  // are stored without spaces around them.
  const godown = byId(CO().warehouses, id)
  // Without a name, nobody could choose it.
  if (godown && (text.trim() || field === 'address')) put(CO(), 'warehouses', { ...godown, [field]: text.trim() })
})

const typeWh = action('typeWh', {}, (name: string) => {
  S.newGodown = name
})

const addWh = action('addWh', { edit: 'stock' }, () => {
  const name = S.newGodown?.trim()
  // Nothing typed, or only spaces, adds nothing.
  if (!name) return
  put(CO(), 'warehouses', { id: `wh${gid()}`, name, address: '' })
  S.newGodown = ''
})

function drawGodown({ id, name, address }: Warehouse): Html {
  // Adds up the units of all tracked items, whatever their unit: 3 of one and 4 of another count
  // as 7.
  const units = CO().items.reduce((sum, item) => (item.track ? sum + stockQty(CO(), item.id, undefined, id) : sum), 0)
  return html`
    <tr id="wh-${id}" data-rid="${id}">
      <td><input id="wh-${id}-name" aria-label="Name" value="${name}" ${onChange(setWh, ROW, 'name', VALUE)}></td>
      <td><input id="wh-${id}-address" aria-label="Address" placeholder="Address" value="${address}" ${onChange(setWh, ROW, 'address', VALUE)}></td>
      <td class="n">${qfmt(CO(), units)} units</td>
    </tr>`
}

export const whModal = action('whModal', { view: 'stock' }, () => {
  // Forgets a name that was typed but not added last time.
  S.newGodown = ''
  openModal(
    'Godowns / warehouses',
    () => html`
      <div class="tbl"><table class="lines"><tbody>${CO().warehouses.map(drawGodown)}</tbody></table></div>
      <div class="row">
        <input id="newGodown" placeholder="New godown name" aria-label="New godown name" value="${S.newGodown}" ${onInput(typeWh, VALUE)}>
        <button class="btn" ${onClick(addWh)}>+ Add</button>
      </div>`,
    { footer: () => cancelButton('Done') },
  )
})
