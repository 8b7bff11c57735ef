/*
 * Adds a button to the work order dialog that opens a form for handing the order to a supplier.
 * Saving passes the supplier and price to `woSub`, which makes the purchase order and notes the
 * agreement on the work order. The form begins with the agreement that `subOf` still finds valid,
 * so one whose purchase order no longer counts leaves it blank.
 */
import { Refusal } from '../../core/access/access'
import { stored } from '../../core/kinds/references'
import { allBy } from '../../core/records/records'
import { heldAs } from '../../core/trade/documents'
import { action, onClick } from '../../core/ui/actions'
import { closeModal, dialogButtons, mainButton, openModal, toast } from '../../core/ui/dialogs'
import { form } from '../../core/ui/forms/form'
import { CO } from '../../core/ui/state'
import { html } from '../../core/values/html'
import type { Figure } from '../../core/values/values'
import { BUYING } from '../../purchasing/buying'
import { shownOrder } from '../orders/order.view'
import { isOpen } from '../orders/orders'
import { subOf, woSub } from './subcontracting'

const agreed = form<{ supplierId: string; price: Figure }>('woSub', [
  { key: 'supplierId', label: 'Subcontractor (supplier)', of: ['suppliers'], next: 'price' },
  { key: 'price', label: 'Service price per unit', kind: 'money' },
])

const save = action('woSubSave', BUYING, (id: string) => {
  const { supplierId, price } = agreed.read()
  // `woSub` throws when the supplier or price is missing, so the dialog closes only after the
  // order was made.
  const order = woSub(CO(), id, supplierId, price)
  closeModal(true)
  const waits = heldAs(order) === 'pending' ? ' – it waits for approval' : ''
  toast(`Purchase order ${order.number} made for ${order.partyName}${waits}`, 'ok')
})

const woSubModal = action('woSubModal', BUYING, (id: string) => {
  const order = stored(CO(), 'workOrders', id)
  const { number } = order
  const sub = subOf(CO(), order)
  if (!CO().suppliers.length) throw new Refusal('First add the subcontractor to your suppliers')
  // Looks at the documents themselves, because the work order remembers only its latest purchase
  // order. Only cancelled ones are left out.
  const made = allBy(CO().docs, 'woId', id)
    .filter(({ status }) => status !== 'cancelled')
    .map(({ number }) => number)
  agreed.start({ supplierId: sub?.supplierId ?? '', price: sub?.price ?? '' })
  const body = () => html`
    <p>
      The supplier makes it with your materials (issue them to this work order as usual). A purchase order for the
      service is made; its price per unit is added to the product’s cost when you complete the work order.
    </p>
    ${agreed.draw()}
    ${made.length > 0 && html`<p class="muted">Made for it already: ${made.join(', ')}. Saving makes another purchase order.</p>`}`
  openModal(`Made by a subcontractor · ${number}`, body, {
    footer: mainButton('Save and make purchase order', onClick(save, id)),
  })
})

export function install() {
  dialogButtons.push({
    dialog: 'wo',
    // Without an order, or once it is closed, there is no button: `woSub` accepts open orders
    // only. The tick follows `subOf`, so it goes when the purchase order stops counting.
    draw() {
      const order = shownOrder()
      if (!order || !isOpen(order)) return false
      return html`<button class="btn" ${onClick(woSubModal, order.id)}>${subOf(CO(), order) ? 'Subcontractor ✓' : 'Subcontract'}</button>`
    },
  })
}
