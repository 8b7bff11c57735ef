/*
 * Shows the fleet screen and feeds other screens from the same vehicles. One tab lists the
 * vehicles with their costs and what is due, the other the entries logged for them; both read the
 * company through CO() when their rows are asked for. The flag in S decides whether sold vehicles
 * are listed. Nothing appears until install() has run, which adds the menu entry, the view, a
 * dashboard alert and a calendar source. These are tied together by the key 'fleet', so it has to
 * be the same in each place.
 */
import { calendarSources } from '../calendar/events.view'
import { derivedFor } from '../core/records/derived'
import { byId } from '../core/records/records'
import { action, CHECKED, onChange, onClick, ROW } from '../core/ui/actions'
import { list } from '../core/ui/list/list'
import { drawListTabs, type ListTab, toAddTo } from '../core/ui/list/tabs'
import { CO, S } from '../core/ui/state'
import { today } from '../core/values/dates'
import { html, typed } from '../core/values/html'
import { num } from '../core/values/values'
import { dashAlerts } from '../shell/dashboard.view'
import { go, NAV, VIEWS } from '../shell/menu/menu.view'
import { rxView } from '../shell/records.view'
import { COLOR, vlNew } from './entry.view'
import { expenseOf, fleetCost, paidFor, type VehicleLog, VL_KIND } from './log'
import { vehicleDialog } from './vehicle.view'
import { type Vehicle, vehDue, vehName, vehOdo } from './vehicles'

/**
 * Adds to the type of the screen state only. At run time flAll is undefined until somebody ticks
 * the box, which is why the filter below wraps it in Boolean().
 */
declare module '../core/ui/state' {
  interface ScreenState {
    /** Whether vehicles are listed that were sold. */
    flAll?: boolean
  }
}

const isActive = ({ status }: Vehicle) => status !== 'sold'

const showAll = action('flAll', {}, (all: boolean) => {
  S.flAll = all
})

/**
 * Costs the whole fleet for one period at a time, as a map from vehicle id to figures. The columns
 * for cost, cost per km and km / L take theirs from it.
 */
const costs = derivedFor((company, from: string, to: string) => {
  // Without "as const" this would be typed as an array of mixed values, not as the pair that Map
  // needs.
  const cost = (vehicle: Vehicle) => [vehicle.id, fleetCost(company, vehicle, { from, to })] as const
  return new Map(company.vehicles.map(cost))
})
/**
 * From 1 January up to and including today: on 2026-03-14 that is 2026-01-01 to 2026-03-14. The
 * result may be undefined, so callers use "?.".
 */
const thisYear = ({ id }: Vehicle) => costs(CO(), `${today().slice(0, 4)}-01-01`, today()).get(id)

const toLog = () => ({ label: '+ Fuel / service / fine', on: onClick(vlNew) })
const toAddVehicle = () => ({ label: '+ Vehicle', on: onClick(vehicleDialog.open) })

const vehicles = list<Vehicle>({
  key: 'vehicles',
  title: 'Vehicles',
  of: 'vehicles',
  rows: () => CO().vehicles,
  columns: [
    { key: 'plate', label: 'Vehicle', value: ({ plate }) => plate, draw: text => html`<b>${text}</b>` },
    { key: 'name', label: 'Make & model', value: ({ name }) => name, behind: 'plate' },
    { key: 'driver', label: 'Driver', value: ({ driver }) => byId(CO().employees, driver)?.name, extra: true },
    { key: 'odo', label: 'Odometer', kind: 'number', value: vehicle => vehOdo(CO(), vehicle) },
    {
      key: 'due',
      label: 'Attention',
      // The plain text of the cell, for example "Registration expires … · Service due …".
      value: vehicle =>
        vehDue(CO(), vehicle)
          .map(({ text }) => text)
          .join(' · '),
      words: true,
      // Asks vehDue again instead of using the joined text, because each line needs its own late
      // flag to be marked.
      draw: (_, vehicle) =>
        html`${vehDue(CO(), vehicle).map(({ text, late }) => html`<div class="${late && 'bad'}">${text}</div>`)}`,
      room: 2,
    },
    { key: 'cost', label: 'Cost this year', kind: 'money', value: vehicle => thisYear(vehicle)?.total, total: true },
    { key: 'perKm', label: 'Per km', kind: 'money', value: vehicle => thisYear(vehicle)?.perKm },
    {
      key: 'kmL',
      label: 'km / L',
      kind: 'number',
      value: vehicle => thisYear(vehicle)?.kmL,
      // kmL is missing when no km or no litres are known for the year, and the cell is then empty.
      // 600 km on 50 litres shows as "12.0".
      text: vehicle => thisYear(vehicle)?.kmL?.toFixed(1) ?? '',
      extra: true,
    },
  ],
  filters: [{ key: 'active', label: 'Active', keeps: () => vehicle => Boolean(S.flAll) || isActive(vehicle) }],
  tools: [
    () => CO().vehicles.length > 0 && html`<button class="btn" ${toLog().on}>${toLog().label}</button>`,
    () =>
      !CO().vehicles.every(isActive) &&
      html`
        <label class="tick">
          <input type="checkbox" id="fl-all" ${S.flAll && 'checked'} ${onChange(showAll, CHECKED)}> Show sold / inactive
        </label>`,
  ],
  actions: [{ key: 'log', label: 'Fuel / service / fine', icon: 'plus', on: onClick(vlNew, ROW), when: isActive }],
  buttons: ['log', 'edit'],
  open: 'edit',
  add: toAddVehicle,
  empty: 'No vehicles yet',
})

/** What became of the expense of an entry. */
const booked = (log: VehicleLog) =>
  byId(CO().expenses, log.expId)?.number ?? (log.expId && 'waiting for approval / removed')

const log = list<VehicleLog>({
  key: 'vehLogs',
  title: 'Fuel, service & fines',
  of: 'vehLogs',
  rows: () => CO().vehLogs,
  order: () => ({ by: 'date', down: true }),
  columns: [
    { key: 'date', label: 'Date', kind: 'date', value: ({ date }) => date },
    { key: 'vehicle', label: 'Vehicle', value: ({ vehId }) => vehName(CO(), vehId), room: 2 },
    {
      key: 'kind',
      label: 'What',
      // expenseOf also finds an expense that still waits for approval, so a recovered fine is
      // marked as such before it is in the books.
      value: log => VL_KIND[log.kind].label + (expenseOf(CO(), log)?.chargedTo ? ' · recovered from driver' : ''),
      words: true,
      room: 2,
    },
    { key: 'note', label: 'Note', value: ({ note }) => note, behind: 'kind' },
    { key: 'odo', label: 'Odometer', kind: 'number', value: ({ odo }) => num(odo) || false, extra: true },
    { key: 'litres', label: 'Litres', kind: 'number', value: ({ litres }) => num(litres) || false, extra: true },
    { key: 'amount', label: 'Amount', kind: 'money', value: log => paidFor(CO(), log) || false },
    {
      key: 'expense',
      label: 'Expense',
      kind: 'code',
      value: booked,
      words: true,
      // Only an expense that is in the books becomes a link. One that waits or was removed can't
      // be found there, so its text is just muted.
      draw: (text, { expId = '' }) =>
        byId(CO().expenses, expId)
          ? html`<button class="link" ${onClick(rxView, 'expenses', expId)}>${text}</button>`
          : html`<span class="muted">${text}</span>`,
    },
  ],
  // An entry needs a vehicle, and vehLog refuses one without it. An empty fleet is therefore
  // offered a new vehicle first.
  add: () => (CO().vehicles.length ? toLog() : toAddVehicle()),
  empty: 'Nothing recorded',
})

/**
 * The menu, the add button and the drawing share this one array, so that they agree on the tabs.
 */
const TABS: ListTab[] = [
  { key: 'veh', title: 'Vehicles', list: vehicles },
  { key: 'log', title: 'Fuel, service & fines', list: log },
]

const MOST_TOLD = 4

/** What the dashboard tells: a service by km only once it is late. */
function drawDue() {
  // With a service due at 60,000 km, the list of vehicles tells of it from 59,500 km, but the
  // dashboard only from 60,000. Papers and services by date are told as soon as vehDue gives them.
  // Sold vehicles are left out.
  const due = CO()
    .vehicles.filter(isActive)
    .flatMap(vehicle =>
      vehDue(CO(), vehicle).flatMap(({ k, late, text }) =>
        late || k !== 'svckm' ? html`${typed(vehicle.plate)}: ${text}` : [],
      ),
    )
  // Answers false when nothing is due. Of six messages the first four are shown, followed by " …".
  return (
    due.length > 0 &&
    html`${due.slice(0, MOST_TOLD).map((one, at) => html`${at > 0 && ' · '}${one}`)}${due.length > MOST_TOLD && ' …'}`
  )
}

export function install() {
  NAV.push({
    k: 'fleet',
    n: 'Fleet',
    ic: '⛟',
    c: COLOR,
    f: 'fleet',
    perm: 'exp',
    sub: 'Vehicles, fuel, service, repairs, fines, expiry dates and cost per km',
    lists: () => TABS,
  })
  VIEWS.fleet = () => ({ fill: true, acts: [toAddTo('fleet', TABS)], html: drawListTabs('fleet', TABS) })
  dashAlerts.push({ text: drawDue, place: 'fleet', priority: 30, color: COLOR })
  calendarSources.push({
    kind: 'Vehicle',
    color: COLOR,
    of: 'fleet',
    // Dates are compared as text, which works because year, month and day stand in that order.
    // Both ends of the range count, and a vehicle without a date gives no event.
    events: (from, to) =>
      CO()
        .vehicles.filter(isActive)
        .flatMap(({ plate, regExp, insExp }) =>
          [
            { date: regExp, what: 'Registration' },
            { date: insExp, what: 'Insurance' },
          ].flatMap(({ date, what }) =>
            date && date >= from && date <= to
              ? { date, title: `${what} expires`, about: plate, on: onClick(go, 'fleet') }
              : [],
          ),
        ),
  })
}
