/*
 * Opens one dialog for whatever happens to a vehicle, from fuel to fines to a bare odometer
 * reading. The kind chosen in the draft decides which fields appear and which tax rate is
 * suggested. Saving passes the entry to the vehicle log, which also books what was paid as an
 * expense.
 */
import { Refusal } from '../core/access/access'
import { writing } from '../core/kinds/collections'
import { defaultTaxRate } from '../core/money/region'
import { byId } from '../core/records/records'
import { action, onClick } from '../core/ui/actions'
import { closeModal, mainButton, openModal, toast } from '../core/ui/dialogs'
import { form } from '../core/ui/forms/form'
import { CO } from '../core/ui/state'
import { today } from '../core/values/dates'
import { html } from '../core/values/html'
import { accountOptions } from '../finance/payments/payment.view'
import { offeredRates } from '../tax/rates.view'
import { type VehicleEntry, VL_KIND, vehLog } from './log'

export const COLOR = '#0e7490'

/**
 * A bare odometer reading costs nothing, so amount, tax and account are hidden for it.
 */
const isPaid = ({ kind }: VehicleEntry) => kind !== 'odo'
/**
 * Goes from the entry to its vehicle and on to the employee who drives it; undefined if none is
 * found.
 */
const driverOf = ({ vehId }: VehicleEntry) => byId(CO().employees, byId(CO().vehicles, vehId)?.driver)

const entry = form<VehicleEntry>('vl', [
  { key: 'vehId', label: 'Vehicle', of: ['vehicles'], only: ({ status }) => status !== 'sold', width: 'wide' },
  {
    key: 'kind',
    label: 'What',
    options: () => Object.entries(VL_KIND).map(([key, { label }]) => [key, label]),
    // The authorities take no tax on a fine that anybody could claim back.
    changed(draft) {
      // Changing the kind replaces a rate typed before. Going from a fine back to fuel brings the
      // default rate for the draft's date.
      draft.tax = draft.kind === 'fine' ? 0 : defaultTaxRate(CO(), draft.date)
    },
  },
  { key: 'date', label: 'Date', kind: 'date' },
  { key: 'odo', label: 'Odometer (km)', kind: 'number' },
  { key: 'litres', label: 'Litres (fuel)', kind: 'number', when: ({ kind }) => kind === 'fuel' },
  { key: 'amount', label: 'Amount paid (incl. tax)', kind: 'money', when: isPaid },
  { key: 'tax', label: 'Tax %', kind: 'number', suggested: offeredRates, when: isPaid },
  { key: 'accountId', label: 'Paid from', options: accountOptions, when: isPaid },
  { key: 'note', label: 'Note', width: 'full' },
  {
    key: 'recover',
    label: 'Fine: recover from the driver’s salary',
    kind: 'checkbox',
    width: 'full',
    access: { edit: 'payroll' },
    // Recovery needs somebody to recover from, so the box stays hidden for a vehicle without a
    // known driver.
    when: draft => draft.kind === 'fine' && driverOf(draft) !== undefined,
  },
])

const save = action('vlSave', writing('vehLogs'), () => {
  // Gives a text if the entry is held, which is then shown instead of "Saved".
  const held = vehLog(CO(), entry.read())
  closeModal(true)
  toast(held ?? 'Saved', 'ok')
})

export const vlNew = action('vlNew', writing('vehLogs'), (vehId = '') => {
  const [first, ...others] = CO().vehicles.filter(({ status }) => status !== 'sold')
  if (!first) throw new Refusal('Add a vehicle first')
  // A vehicle passed in wins. Otherwise a single unsold one is filled in, while with several the
  // field stays empty so that the user has to pick.
  entry.start({
    ...{
      vehId: vehId || (others.length ? '' : first.id),
      kind: 'fuel',
      date: today(),
      odo: '',
      litres: '',
      amount: '',
    },
    ...{ tax: defaultTaxRate(CO(), today()), accountId: CO().accounts[0]?.id ?? '', note: '', recover: false },
  })
  const body = () => html`
    ${entry.draw()}
    <p class="muted">Amounts are saved as expenses (Expenses screen) linked to the vehicle.</p>`
  openModal('Fuel, service or fine', body, { color: COLOR, footer: mainButton('Save', onClick(save)) })
})
