/*
 * Defines the dialog in which a vehicle is added or changed, with its latest log entries below the
 * fields. Saving goes through vehSave, which checks the plate and stores the record.
 */
import { plain, qfmt } from '../core/money/money'
import { allBy, byId } from '../core/records/records'
import { offeredCentres } from '../core/trade/projects'
import { onClick } from '../core/ui/actions'
import { typedNames } from '../core/ui/forms/options'
import { recordDialog } from '../core/ui/forms/records'
import { CO, F, fdate } from '../core/ui/state'
import { type Html, html, typed } from '../core/values/html'
import { num } from '../core/values/values'
import { COLOR, vlNew } from './entry.view'
import { paidFor, type VehicleLog, VL_KIND } from './log'
import { newVehicle, type Vehicle, vehSave } from './vehicles'

const SHOWN = 8

function tell(log: VehicleLog): string {
  const { date, kind, odo } = log
  const paid = paidFor(CO(), log)
  // Figures that are 0 drop out, so a reading without a payment shows no amount, and an entry
  // without a reading no km.
  return [fdate(date), VL_KIND[kind].label, num(odo) && `${qfmt(CO(), odo)} km`, paid && plain(CO(), paid)]
    .filter(Boolean)
    .join(' · ')
}

function drawLast({ id }: Vehicle): Html | false {
  // A new vehicle isn't stored yet, so there is nothing to list and nothing that an entry could
  // belong to.
  if (!byId(CO().vehicles, id)) return false
  // Takes the end of the list as it is kept, without sorting by date: of ten entries, the tenth
  // down to the third. slice makes a copy, so reverse doesn't turn round the array that allBy
  // gave.
  const last = allBy(CO().vehLogs, 'vehId', id).slice(-SHOWN).reverse()
  return html`
    <section class="stack">
      <h3>Last entries</h3>
      ${last.length ? html`<ul class="rows low">${last.map(log => html`<li><span>${tell(log)}</span></li>`)}</ul>` : html`<p class="muted">None</p>`}
      <div><button class="btn" ${onClick(vlNew, id)}>+ Entry</button></div>
    </section>`
}

export const vehicleDialog = recordDialog('vehicles', {
  key: 'veh',
  color: COLOR,
  blank: newVehicle,
  title: ({ plate }) => (plate ? html`Vehicle ${typed(plate)}` : 'New vehicle'),
  store(company, draft, changes) {
    // For a stored vehicle, vehSave lays only the changes over the record as it is now, so fields
    // that weren't touched here keep their present values.
    vehSave(company, draft, changes)
    return undefined
  },
  fields: [
    { key: 'plate', label: 'Plate number' },
    { key: 'name', label: 'Make & model', hint: 'e.g. Toyota Hiace' },
    { key: 'year', label: 'Year' },
    { key: 'driver', label: 'Driver', of: ['employees'], only: ({ status }) => status !== 'left' },
    { key: 'odo0', label: 'Odometer when added (km)', kind: 'number' },
    { key: 'regExp', label: 'Registration expires', kind: 'date' },
    { key: 'insExp', label: 'Insurance expires', kind: 'date' },
    { key: 'svcKm', label: 'Service every (km)', kind: 'number' },
    { key: 'svcM', label: 'Service every (months)', kind: 'number' },
    {
      key: 'cc',
      label: 'Cost centre',
      options: () => [['', '—'], ...typedNames(offeredCentres(CO()))],
      when: () => F('cc'),
    },
    {
      key: 'status',
      label: 'Status',
      options: () => [
        ['active', 'Active'],
        ['sold', 'Sold / inactive'],
      ],
    },
  ],
  draw: form => html`<div class="stack">${form.draw()}${drawLast(form.draft())}</div>`,
})
