/*
 * Asks for a bulk price change and applies it. Opening the dialog starts a fresh draft in the
 * shared form, and the dialog body draws the fields together with a note on what the change does
 * to the opening stock. That note comes from the same repriced function that the update stores, so
 * both follow the same rounding and finishing. The button reads the form, makes the change, and
 * only then closes the dialog.
 */
import { refusal } from '../../core/access/access'
import { openingValue } from '../../core/stock/items'
import { action, onClick } from '../../core/ui/actions'
import { closeModal, mainButton, openModal, toast } from '../../core/ui/dialogs'
import { form } from '../../core/ui/forms/form'
import { typedNames } from '../../core/ui/forms/options'
import { CO, counted, money } from '../../core/ui/state'
import { html } from '../../core/values/html'
import { num } from '../../core/values/values'
import { changePrices, ofCategory, type PriceChange, repriced } from './bulkprices'
import { itemCategories } from './items'

const priceForm = form<PriceChange>('bp', [
  { key: 'category', label: 'Category', options: () => [['', 'All items'], ...typedNames(itemCategories(CO()))] },
  {
    key: 'field',
    label: 'Change',
    // Cost price is offered only to those who hold the right to it. changePrices demands that
    // right again, so the two have to agree.
    options: () => [
      ['price', 'Selling price'],
      ...(refusal({ right: 'cost' }) ? [] : [['cost', 'Cost price'] as const]),
    ],
  },
  { key: 'by', label: 'By %  (e.g. 5 or −10)', kind: 'number' },
  {
    key: 'step',
    label: 'Round to',
    // Keep each step above zero, because changedPrice divides by it.
    options: () => [
      ['0.01', '0.01'],
      ['0.5', '0.50'],
      ['1', '1'],
      ['5', '5'],
    ],
  },
])

/** The cost price of an item is what its opening stock is worth. */
function drawStock() {
  // Reads the draft as typed so far, so the percentage may still be empty; then there is no note.
  const change = priceForm.draft()
  if (change.field !== 'cost' || !num(change.by)) return false
  const sum = (items: readonly Parameters<typeof openingValue>[0][]) =>
    items.reduce((sum, item) => sum + openingValue(item), 0)
  const before = sum(ofCategory(CO(), change.category))
  // Holds only the items whose cost really changes, as copies, so this preview stores nothing. The
  // others are missing here, which is why the sum below falls back to the item itself.
  const changed = new Map(repriced(CO(), change).map(item => [item.id, item]))
  // For an opening stock of 3 at cost 100, a change of -10 % in steps of 1 gives 270 after 300,
  // unless a finisher keeps the old value.
  const now = sum(ofCategory(CO(), change.category).map(item => changed.get(item.id) ?? item))
  return (
    before !== now &&
    html`<p class="note warn">Opening stock in the books changes from <b>${money(before)}</b> to <b>${money(now)}</b></p>`
  )
}

const bulkPriceDo = action('bulkPriceDo', { edit: 'items' }, () => {
  // Throws when the change is refused, so the dialog is not closed and no success is told. The
  // count covers the whole chosen category, items whose price stayed the same included.
  const count = changePrices(CO(), priceForm.read())
  closeModal(true)
  toast(`${counted(count, 'item')} updated`, 'ok')
})

export const bulkPriceModal = action('bulkPriceModal', { edit: 'items' }, () => {
  priceForm.start({ category: '', field: 'price', by: '', step: '0.01' })
  // The body is a function, so each drawing reads the draft as it is then, and the note can follow
  // what is typed.
  openModal('Bulk price update', () => html`${priceForm.draw()}${drawStock()}`, {
    color: '#0369a1',
    start: 'bp-by',
    footer: mainButton('Update', onClick(bulkPriceDo)),
  })
})
