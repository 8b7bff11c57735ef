/*
 * Shows the appointments of one day as a list, where they can be booked, edited, invoiced or
 * settled otherwise. The day lives in the shared screen state, so the rows, the arrows, the day
 * field and the blank appointment of the dialog read the same one. Records are changed by the
 * functions of `./appointments`; the actions here pass on the row's id and tell the result.
 */
import { writing } from '../../core/kinds/collections'
import { plain } from '../../core/money/money'
import { allBy, byId } from '../../core/records/records'
import { action, onClick, ROW } from '../../core/ui/actions'
import { toast } from '../../core/ui/dialogs'
import { dayField } from '../../core/ui/forms/day'
import { textsIn } from '../../core/ui/forms/options'
import { recordDialog } from '../../core/ui/forms/records'
import { list } from '../../core/ui/list/list'
import { CO, S } from '../../core/ui/state'
import { addDays, today } from '../../core/values/dates'
import { html, typed } from '../../core/values/html'
import { num } from '../../core/values/values'
import { AP_ST, type Appointment, apDone, apInvoice, apSave, apSet, apTimes, newAppointment } from './appointments'

declare module '../../core/ui/state' {
  interface ScreenState {
    /** The day whose appointments are shown. */
    apDay?: string
  }
}

/**
 * Worked out at each call, so nothing has to set a day first: an unset or empty one means today.
 */
const shownDay = () => S.apDay || today()

/**
 * Looking at another day asks only for the view of sales, while the actions below that change a
 * record ask for writing.
 */
const showDay = action('apDay', { view: 'sales' }, (day: string) => {
  S.apDay = day
})

const dialog = recordDialog('appts', {
  key: 'ap',
  // A new appointment starts on the day that is shown, which needn't be today.
  blank: () => newAppointment(shownDay()),
  save: 'Book',
  told: () => 'Appointment booked',
  store(company, draft, changes) {
    // The order matters: the stored record goes over the draft, and the changes over both, so what
    // was stored meanwhile stays unless it was edited here. A new id finds no record, and the
    // draft stands. The list then moves to the saved date, where the appointment can be seen.
    S.apDay = apSave(company, { ...draft, ...byId(company.appts, draft.id), ...changes }).date
    return undefined
  },
  fields: [
    { key: 'customerId', label: 'Customer', of: ['customers'], width: 'full' },
    { key: 'service', label: 'Service', width: 'full' },
    { key: 'date', label: 'Date', kind: 'date' },
    {
      key: 'start',
      label: 'Start',
      // An empty start is allowed. Otherwise 9:05 and 23:59 pass, while 24:00 and 9:5 get the
      // message.
      missing: ({ start }) =>
        /^$|^([01]?\d|2[0-3]):[0-5]\d$/.test(start.trim()) ? undefined : 'Write the time as 14:30',
    },
    { key: 'mins', label: 'Minutes', kind: 'number' },
    { key: 'resource', label: 'With (person or room)', suggested: () => resources().map(name => [name, '']) },
    { key: 'price', label: 'Price (for the invoice)', kind: 'money' },
  ],
})

const resources = () => textsIn(CO().appts, 'resource')

/**
 * Serves both “Done” buttons. Whether there is an invoice to tell of depends on what `apDone`
 * returns.
 */
const done = action('apDone', writing('appts'), (id: string) => {
  const doc = apDone(CO(), id)
  toast(doc ? `Done – invoice ${doc.number}` : 'Done', 'ok')
})

const settle = action('apSettle', writing('appts'), (id: string, status: 'noshow' | 'cancelled') =>
  apSet(CO(), id, status),
)

const isBooked = ({ status }: Appointment) => status === 'booked'

export const appointments = list<Appointment>({
  key: 'appts',
  title: 'Appointments',
  of: 'appts',
  rows: () => allBy(CO().appts, 'date', shownDay()),
  order: () => ({ by: 'time', down: false }),
  columns: [
    { key: 'time', label: 'Time', kind: 'code', value: apTimes },
    { key: 'customer', label: 'Customer', value: ({ customerId }) => byId(CO().customers, customerId)?.name ?? '?' },
    {
      key: 'service',
      label: 'Service',
      // A price of zero gives 0, which the filter drops, so that only the service is shown,
      // without a separator.
      value: ({ service, price }) => [service, num(price) && plain(CO(), price)].filter(Boolean).join(' · '),
    },
    { key: 'with', label: 'With', value: ({ resource }) => resource },
    {
      key: 'status',
      label: 'Status',
      kind: 'code',
      value: appointment => `${AP_ST[appointment.status]}${apInvoice(CO(), appointment) ? ' · invoiced' : ''}`,
      words: true,
    },
  ],
  tools: [
    () => html`
      <button class="btn icon" aria-label="Day before" ${onClick(showDay, addDays(shownDay(), -1))}>◀</button>
      ${dayField(showDay, [], html`aria-label="Day"`)('apDay', shownDay())}
      <button class="btn icon" aria-label="Next day" ${onClick(showDay, addDays(shownDay(), 1))}>▶</button>`,
  ],
  actions: [
    { key: 'edit', label: 'Edit', icon: 'pencil', on: onClick(dialog.open, ROW), when: isBooked },
    {
      key: 'doneBill',
      label: 'Done & invoice',
      icon: 'check',
      on: onClick(done, ROW),
      when: appointment => isBooked(appointment) && num(appointment.price) > 0,
    },
    {
      key: 'done',
      label: 'Done',
      icon: 'check',
      on: onClick(done, ROW),
      // The counterpart of the condition above: a booked row with a price of 50 offers the
      // invoice, one with 0 only “Done”.
      when: appointment => isBooked(appointment) && num(appointment.price) <= 0,
    },
    { key: 'noshow', label: 'No-show', icon: 'user-round', on: onClick(settle, ROW, 'noshow'), when: isBooked },
    { key: 'cancel', label: 'Cancel', icon: 'ban', on: onClick(settle, ROW, 'cancelled'), when: isBooked },
  ],
  buttons: ['doneBill', 'done'],
  bars: [
    () =>
      resources().length > 0 &&
      html`<p class="listline"><span class="muted">People / rooms: ${typed(resources().join(', '))} – double bookings are refused.</span></p>`,
  ],
  add: () => ({ label: '+ Appointment', on: onClick(dialog.open) }),
  empty: 'Nothing booked this day',
})
