/*
 * Follows one trip from its odometer readings to the stored expense, and checks what the next trip
 * is offered. Refused trips come last, as they are compared with what the first one left behind.
 */
import { expect, test } from 'vitest'
import { newCompany } from '../../core/company'
import { choose } from '../../core/records/records'
import { openStore, storeWith } from '../../core/store'
import { expBalance, expTotals } from '../../core/trade/expenses'
import { measure, newTrip, storeTrip } from './mileage'

test('a trip is an expense by the kilometre, and its rate is proposed for the next one', () => {
  const company = newCompany({ settings: { taxRate: 5 } })
  openStore(storeWith(company))
  const trip = { ...newTrip(company), date: '2026-03-07', purpose: 'Delivery', start: 12_400, end: 12_530 }
  // Fills in the distance: 12,530 − 12,400 = 130 km.
  measure(trip)
  storeTrip(company, { ...trip, rate: 0.62, paid: false })
  const [expense] = company.expenses
  if (!expense) throw new Error('nothing stored')
  expect(expense).toMatchObject({
    ...{ category: 'Fuel & mileage', payee: 'Mileage', due: '2026-03-07', desc: 'Mileage · Delivery' },
    lines: [{ desc: 'Mileage Delivery (odo 12400–12530)', qty: 130, price: 0.62, tax: 0 }],
  })
  // 130 km × 0.62 = 80.60 without tax. The trip wasn't paid, so all of it is still open.
  expect([expTotals(company, expense).total, expBalance(company, expense)]).toEqual([80.6, 80.6])
  expect(newTrip(company).rate).toBe(0.62)

  const { settings } = company
  expect(() => storeTrip(company, { ...trip, km: '' })).toThrow('Enter distance and rate')
  choose(company, { lockDate: '2026-03-31' })
  expect(() => storeTrip(company, { ...trip, rate: 9 })).toThrow('locked')
  // The rate of 9 is set before the expense is refused, and `whole` takes it back along with the
  // rest.
  expect([company.expenses.length, company.settings.extras]).toEqual([1, settings.extras])
})
