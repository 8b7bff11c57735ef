/*
 * Books a company's appointments without overlaps and settles each one once, invoicing the agreed
 * price when it is done. `apSave` tidies the draft, looks for a clash and writes the appointment,
 * its reminder task and the audit line together. Settling goes through `booked`, which refuses
 * whatever already has another status. An invoice is not noted on the appointment: it is found by
 * a key made from the appointment's id.
 */
import { newTask } from '../../calendar/tasks'
import { demand, Refusal } from '../../core/access/access'
import { audit } from '../../core/audit'
import type { Company } from '../../core/company'
import { collection, stays, writing } from '../../core/kinds/collections'
import { stored } from '../../core/kinds/references'
import { allBy, byId, put, whole } from '../../core/records/records'
import { F } from '../../core/settings/features'
import type { Doc } from '../../core/trade/documents'
import { fdate, minsOf, today, toHM } from '../../core/values/dates'
import { type Figure, gid, num } from '../../core/values/values'
import { billedOn } from '../../documents/billing'
import { opsDoc } from '../../documents/once'

export const AP_ST = { booked: 'Booked', done: 'Done', noshow: 'No-show', cancelled: 'Cancelled' } as const

/** A customer comes, or somebody goes to him. */
export interface Appointment {
  id: string
  customerId: string
  service: string
  date: string
  /** "14:30" */
  start: string
  /** How long it takes, in minutes. */
  mins: Figure
  /** The person or room that it is booked with. */
  resource: string
  /** What is invoiced for it. */
  price: Figure
  /**
   * Starts as booked. Once it is anything else, neither `apSave` nor the settling functions accept
   * the appointment again.
   */
  status: keyof typeof AP_ST
}

declare module '../../core/company' {
  interface Collections {
    appts: Appointment
  }
}
declare module '../../calendar/tasks' {
  interface Task {
    /** The appointment that it reminds of. */
    appt?: string
  }
}

collection('appts', {
  one: 'Appointment',
  many: 'Appointments',
  modules: 'sales',
  unbooked: true,
  binds: true,
  // It may be over in a closed month before somebody says so.
  dates: [],
  fixed: ['status'],
})

/**
 * `apDone` bills under this same key. If the two differed, the invoice would not be found, and the
 * rule below would no longer hold an invoiced appointment back.
 */
export const apInvoice = (company: Company, { id }: Appointment): Doc | undefined => billedOn(company, `ap${id}`)

// A text refuses the removal and is shown as the reason; undefined lets the appointment go.
stays('appts', (company, appointment) => {
  const doc = apInvoice(company, appointment)
  return doc && `This appointment is invoiced on ${doc.number}. Cancel that first.`
})

/**
 * The id is given at once, before anything is stored, so `apSave` tells a new booking by not
 * finding it. An empty price means that nothing is invoiced.
 */
export const newAppointment = (date = today()): Appointment => ({
  ...{ id: `ap${gid()}`, customerId: '', service: '', date, start: '10:00', mins: 30 },
  ...{ resource: '', price: '', status: 'booked' },
})

/**
 * In minutes of the day: 10:00 for 30 minutes ends at 600 + 30 = 630, which is 10:30. Both
 * compared ends are strict in `apClash`, so another may start at 630.
 */
const endOf = ({ start, mins }: Appointment) => minsOf(start) + num(mins)

/** "10:00–10:30" */
export const apTimes = (appointment: Appointment) => `${appointment.start}–${toHM(endOf(appointment))}`

/** Another appointment with the same person or in the same room at the same time. */
export const apClash = ({ appts }: Company, appointment: Appointment): Appointment | undefined =>
  allBy(appts, 'date', appointment.date).find(
    other =>
      other.id !== appointment.id &&
      other.status === 'booked' &&
      other.resource !== '' &&
      other.resource === appointment.resource &&
      minsOf(other.start) < endOf(appointment) &&
      minsOf(appointment.start) < endOf(other),
  )

/**
 * A customer who can't be found shows as "?", so messages and audit lines still get written.
 */
const customerOf = ({ customers }: Company, { customerId }: Appointment) => byId(customers, customerId)?.name ?? '?'

/** Books an appointment, or stores a booked one as somebody changed it. */
export function apSave(company: Company, draft: Appointment): Appointment {
  demand(writing('appts'))
  const { customerId, date, start } = draft
  if (!byId(company.customers, customerId)) throw new Refusal('Choose a customer', { field: 'customerId' })
  if (!date || !start) throw new Refusal('Give a date and time', { field: date ? 'start' : 'date' })
  const before = byId(company.appts, draft.id)
  // Looks at the stored status, not the draft's, so an old draft can't reopen what was settled
  // meanwhile.
  if (before && before.status !== 'booked') throw new Refusal(`This appointment is settled: ${AP_ST[before.status]}`)
  // A copy, so the caller's draft stays as typed. An empty, zero or negative length becomes 30
  // minutes.
  const appointment: Appointment = {
    ...draft,
    start: toHM(minsOf(start)),
    mins: num(draft.mins) > 0 ? num(draft.mins) : 30,
    service: draft.service.trim(),
    resource: draft.resource.trim(),
  }
  // Has to use the tidied copy: "Room 1 " with a space would otherwise pass as a different room,
  // and an unset length would hide an overlap.
  const clash = apClash(company, appointment)
  if (clash)
    throw new Refusal(`${appointment.resource} is already booked ${apTimes(clash)} (${customerOf(company, clash)})`, {
      field: 'start',
    })
  const who = customerOf(company, appointment)
  whole(company, () => {
    put(company, 'appts', appointment)
    // Only a first booking adds a reminder; saving a change must not add a second one.
    if (F(company, 'tasks') && !before) {
      const title = [`Appointment: ${who} ${appointment.start}`, appointment.resource].filter(Boolean).join(' · ')
      put(company, 'tasks', { ...newTask(title, date), appt: appointment.id })
    }
    audit(company, 'Appointment booked', `${who} ${fdate(company, date)} ${appointment.start}`)
  })
  return appointment
}

const booked = (company: Company, id: string) => {
  const appointment = stored(company, 'appts', id)
  if (appointment.status !== 'booked') throw new Refusal(`This appointment is settled: ${AP_ST[appointment.status]}`)
  return appointment
}

/** Notes that somebody came, and invoices what was agreed. Answers the invoice. */
export function apDone(company: Company, id: string): Doc | undefined {
  demand(writing('appts'))
  const appointment = booked(company, id)
  const { customerId, service, date, start, price } = appointment
  return whole(company, () => {
    // The status and the invoice belong to one `whole`, whose callback's result becomes the answer
    // of `apDone`.
    put(company, 'appts', { ...appointment, status: 'done' })
    audit(company, 'Appointment done', customerOf(company, appointment))
    // Comes after the status and the audit line, so an appointment without a price is still marked
    // done and just answers undefined.
    if (num(price) <= 0) return
    const desc = `${service || 'Appointment'} · ${fdate(company, date)} ${start}`
    return opsDoc(company, 'TI', `ap${id}`, { partyId: customerId, date, lines: [{ desc, qty: 1, price }] })
  })
}

export function apSet(company: Company, id: string, status: 'noshow' | 'cancelled') {
  demand(writing('appts'))
  // `booked` throws before anything is put, so a settled appointment keeps its status.
  put(company, 'appts', { ...booked(company, id), status })
}
