import { Refusal } from '../../core/access/access'
import type { Company } from '../../core/company'
import { whole } from '../../core/records/records'
import { xset } from '../../core/settings/extras'
import { feature } from '../../core/settings/features'
import { today } from '../../core/values/dates'
import { given } from '../../core/values/given'
import { type Figure, num } from '../../core/values/values'
import { addCategory, newExpense, storeExpense } from './expenses'

feature('mileage', { group: 'More tools', label: 'Mileage / vehicle expenses' })

declare module '../../core/trade/expenses' {
  interface Expense {
    /** A trip that is paid by the kilometre. */
    mileage?: {
      km: number
      rate: number
      /** Vehicle or driver. */
      vehicle: string
      /** What the odometer said, or 0. */
      start: number
      end: number
    }
  }
}

/** What somebody says of a trip. */
export interface Trip {
  date: string
  vehicle: string
  purpose: string
  start: Figure
  end: Figure
  km: Figure
  rate: Figure
  accountId: string
  paid: boolean
}

export const newTrip = ({ accounts, settings }: Company): Trip => ({
  ...{ date: today(), vehicle: '', purpose: '', start: '', end: '', km: '' },
  rate: settings.extras.mileRate,
  accountId: accounts[0]?.id ?? '',
  paid: true,
})

/** The way between two readings of the odometer, where both are there. */
export function measure(trip: Trip) {
  if (num(trip.start) && num(trip.end) > num(trip.start)) trip.km = Number((num(trip.end) - num(trip.start)).toFixed(3))
}

const CATEGORY = given('Fuel & mileage')

/** Stores a trip as an expense. Its rate is proposed for the next one. Answers what the user is told when it has to wait. */
export function storeTrip(company: Company, trip: Trip): string | undefined {
  const [km, rate, start, end] = [trip.km, trip.rate, trip.start, trip.end].map(num) as [number, number, number, number]
  if (km <= 0 || rate <= 0) throw new Refusal('Enter distance and rate', { field: km > 0 ? 'rate' : 'km' })
  const [vehicle, purpose] = [trip.vehicle.trim(), trip.purpose.trim()]
  const date = trip.date || today()
  const readings = start && end ? ` (odo ${start}–${end})` : ''
  return whole(company, () => {
    xset(company, { mileRate: rate })
    const expense = {
      ...newExpense(company),
      ...{ date, due: date, category: addCategory(company, CATEGORY), accountId: trip.accountId },
      payee: vehicle || 'Mileage',
      desc: ['Mileage', purpose].filter(Boolean).join(' · '),
      lines: [{ desc: `Mileage ${purpose}${readings}`, qty: km, price: rate, tax: 0 }],
      mileage: { km, rate, vehicle, start, end },
    }
    return storeExpense(company, expense, trip.paid)
  })
}
