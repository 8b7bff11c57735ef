/*
 * Lets the user name up to two attributes of an item in a dialog and has its variants made of
 * them. Opening the dialog fills the form afresh, and its main button hands the same item id on to
 * the making, which reads the form and answers with a toast.
 */
import { said } from '../../core/language/language'
import { byId } from '../../core/records/records'
import { action, onClick } from '../../core/ui/actions'
import { closeModal, mainButton, openModal, toast } from '../../core/ui/dialogs'
import { form } from '../../core/ui/forms/form'
import { CO } from '../../core/ui/state'
import { html } from '../../core/values/html'
import { varMake } from './variants'

interface Attributes {
  one: string
  values: string
  other: string
  others: string
}

const attributes = form<Attributes>('var', [
  { key: 'one', label: 'Attribute 1' },
  { key: 'values', label: 'Values (comma between)', hint: 'S, M, L', width: 'wide' },
  { key: 'other', label: 'Attribute 2 (optional)' },
  { key: 'others', label: 'Values', hint: 'Red, Blue', width: 'wide' },
])

const make = action('varMake', { edit: 'items' }, (itemId: string) => {
  const { one, values, other, others } = attributes.read()
  const made = varMake(CO(), itemId, { name: one, values }, { name: other, values: others })
  // A Refusal from varMake ends the action before this, so the dialog isn't closed here and the
  // user can correct what he typed.
  closeModal(true)
  // A string is the message that the items have to wait, so there is no list to count.
  if (typeof made === 'string') return toast(made, 'ok')
  toast(`${made.length} variant${made.length === 1 ? '' : 's'} made`, 'ok')
})

export const varModal = action('varModal', { edit: 'items' }, (itemId: string) => {
  const item = byId(CO().items, itemId)
  if (!item) return
  // These names are only a start: an emptied one becomes Option or Option 2 in varMake, and the
  // second attribute counts for nothing while its values are empty.
  attributes.start({ one: said('Size'), values: '', other: said('Colour'), others: '' })
  const body = () => html`
    <p>Each combination becomes its own item (own stock, price and barcode). Example: Size = S, M, L and Colour = Red, Blue → 6 items.</p>
    ${attributes.draw()}`
  openModal(`Make variants of ${item.name}`, body, {
    start: attributes.idOf('values'),
    footer: mainButton('Make variants', onClick(make, itemId)),
  })
})
