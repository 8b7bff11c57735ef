/*
 * Tests booking and settling appointments on a fresh company with one customer: first which
 * bookings clash, then what a finished appointment leaves in invoices, balance and tasks.
 */
import { beforeEach, expect, test } from 'vitest'
import { type Company, newCompany } from '../../core/company'
import { binRecord } from '../../core/kinds/recordbin'
import { choose } from '../../core/records/records'
import { openStore, storeWith } from '../../core/store'
import { custBalance } from '../../core/trade/parties'
import { type Appointment, apDone, apInvoice, apSave, apSet, newAppointment } from './appointments'

let company: Company
beforeEach(() => {
  // The rate is set by hand, so the sums below rest on 5% and not on a country's rules.
  company = newCompany({
    customers: [{ id: 'amal', name: 'Amal' }],
    settings: { taxRate: 5, taxRateManual: true },
  })
  openStore(storeWith(company))
})

const book = (start: string, more: Partial<Appointment> = {}) =>
  apSave(company, { ...newAppointment('2026-01-10'), customerId: 'amal', start, resource: 'Room 1', ...more })

test('a person or a room is booked once at a time', () => {
  const first = book('10:00')
  expect(() => book('10:15')).toThrow('Room 1 is already booked 10:00–10:30 (Amal)')
  // None of these clashes with the first booking: resources are compared with their capitals, an
  // empty one is never taken, and another day is free.
  for (const other of [{ resource: 'room 1' }, { resource: '' }, { date: '2026-01-11' }]) book('10:15', other)
  // Starts the minute the first one ends, which is allowed.
  book('10:30')
  apSet(company, first.id, 'noshow')
  // Runs 9:45–10:30, across the first booking. That one no longer counts as a no-show, and the one
  // at 10:30 is only touched.
  book('9:45', { mins: 45 })
  expect(() => apDone(company, first.id)).toThrow('settled: No-show')
  expect(company.tasks[0]).toMatchObject({
    title: 'Appointment: Amal 10:00 · Room 1',
    due: '2026-01-10',
    appt: first.id,
  })
})

test('what was agreed is invoiced once it is done', () => {
  choose(company, { features: { tasks: false } })
  const paid = book('10:00', { service: 'Haircut', price: 80 })
  expect(apDone(company, paid.id)?.lines).toMatchObject([{ desc: 'Haircut · 10 Jan 2026 10:00', price: 80, tax: 5 }])
  expect(apDone(company, book('10:00').id)).toBeUndefined()
  // 80 plus 5% tax is 84; the appointment without a price adds nothing.
  expect([custBalance(company, 'amal'), company.tasks.length]).toEqual([84, 0])
  expect(() => binRecord(company, 'appts', paid.id)).toThrow(`invoiced on ${apInvoice(company, paid)?.number}`)
})
