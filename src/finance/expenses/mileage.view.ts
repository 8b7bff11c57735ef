/*
 * Offers a dialog for a trip on the expenses screen and stores what was entered as an expense.
 * Opening it fills the form with a new trip, the form works out the distance as readings are
 * typed, and saving hands the trip to `storeTrip`.
 */
import { action, onClick } from '../../core/ui/actions'
import { closeModal, mainButton, openModal, toast } from '../../core/ui/dialogs'
import { form } from '../../core/ui/forms/form'
import { CO, F, money } from '../../core/ui/state'
import { html } from '../../core/values/html'
import { num } from '../../core/values/values'
import { bandActs } from '../../shell/window.view'
import { accountOptions } from '../payments/payment.view'
import { measure, newTrip, storeTrip, type Trip } from './mileage'

/**
 * Both odometer fields run `measure`, which fills in the distance once the end is above the start.
 * Otherwise the distance stays as typed.
 */
const tripForm = form<Trip>('ml', [
  { key: 'date', label: 'Date', kind: 'date' },
  { key: 'vehicle', label: 'Vehicle / driver', hint: 'e.g. Van D 48213' },
  { key: 'purpose', label: 'Trip / purpose', width: 'full', hint: 'e.g. Store to the port, delivery to a customer' },
  { key: 'start', label: 'Odometer start (optional)', kind: 'number', changed: measure },
  { key: 'end', label: 'Odometer end (optional)', kind: 'number', changed: measure },
  { key: 'km', label: 'Distance (km)', kind: 'number' },
  { key: 'rate', label: 'Rate per km', kind: 'number' },
  { key: 'accountId', label: 'Paid from', options: accountOptions },
  { key: 'paid', label: 'Already paid', kind: 'checkbox' },
])

const mileageSave = action('mileageSave', { edit: 'exp' }, () => {
  const held = storeTrip(CO(), tripForm.read())
  // Not reached when `storeTrip` refuses, so the dialog stays open with what was entered.
  closeModal(true)
  toast(held ?? 'Expense saved', 'ok')
})

const mileageModal = action('mileageModal', { edit: 'exp' }, () => {
  // Has to come before the dialog opens, because its content is drawn from this draft.
  tripForm.start(newTrip(CO()))
  openModal(
    'Mileage / vehicle trip',
    () => {
      // Read at each drawing, so the amount follows the fields: 130 km at 0.62 shows 80.60.
      const { km, rate } = tripForm.draft()
      return html`${tripForm.draw()}<p class="note">Amount: <b>${money(num(km) * num(rate))}</b></p>`
    },
    { footer: mainButton('Save mileage expense', onClick(mileageSave)) },
  )
})

export function install() {
  // Asked through a function, so the button depends on whether the feature is on at that moment.
  bandActs.push({ view: 'exp', act: () => F('mileage') && { label: 'Mileage', on: onClick(mileageModal) } })
}
