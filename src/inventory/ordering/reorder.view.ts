/*
 * Turns low stock into purchase orders by way of a dialog. autoPO lists what toOrder finds, one
 * row per supplier, and the button of a row hands its supplier's id to make, which opens the order
 * as a draft for the user to change and save.
 */
import { byId } from '../../core/records/records'
import { action, onClick } from '../../core/ui/actions'
import { cancelButton, openModal, toast } from '../../core/ui/dialogs'
import { CO } from '../../core/ui/state'
import { html, typed } from '../../core/values/html'
import { draftDefaults, openDraft } from '../../documents/editor/draft.view'
import { lowToday, makeOrder, toOrder } from './reorder'

const make = action('autoPOMake', { edit: 'purch' }, (supplierId: string) =>
  openDraft(() => {
    // makeOrder goes through toOrder again, so the order holds what is low when the draft is made,
    // not what was low when the dialog was drawn.
    const order = makeOrder(CO(), supplierId)
    for (const fill of draftDefaults) fill(order)
    return order
  }),
)

export const autoPO = action('autoPO', { edit: 'purch' }, () => {
  if (!toOrder(CO()).size) {
    // With nothing left to order but something low, open orders cover all the low items, hence the
    // two messages.
    const low = lowToday(CO()).length > 0
    return toast(low ? 'Low items already have open purchase orders' : 'Nothing is below its re-order level', 'ok')
  }
  const body = () => html`
    <div class="stack">
      <p>One purchase order per supplier, quantity = up to 2× the re-order level. You can change everything before saving.</p>
      <ul class="rows">
        ${[...toOrder(CO())].map(
          ([supplierId, items]) => html`
            <li id="order-${supplierId}">
              <span>
                <b dir="auto">${supplierId ? typed(byId(CO().suppliers, supplierId)?.name) : 'No supplier set'}</b><br>
                <bdi class="muted small">${typed(items.map(({ name }) => name).join(', '))}</bdi>
              </span>
              <button class="btn" ${onClick(make, supplierId)}>Make PO</button>
            </li>`,
        )}
      </ul>
    </div>`
  openModal('Purchase orders for low stock', body, { footer: () => cancelButton('Close') })
})
