import { demand, Refusal } from '../../core/access/access'
import { audit } from '../../core/audit'
import type { Company } from '../../core/company'
import { collection, stays, writing } from '../../core/kinds/collections'
import { stored } from '../../core/kinds/references'
import { storeRecord } from '../../core/kinds/storing'
import { allBy, byId, put, whole } from '../../core/records/records'
import { type Doc, live, rate } from '../../core/trade/documents'
import { totalsOf } from '../../core/trade/figures'
import { addDays, daysIn, fdate, today } from '../../core/values/dates'
import type { Period } from '../../core/values/periods'
import { type Figure, gid, num } from '../../core/values/values'
import { billedOn } from '../../documents/billing'
import { opsDoc } from '../../documents/once'

/** For how long a rate is paid, and how many days that are. */
export const RN_PER = {
  day: { label: 'per day', days: 1 },
  week: { label: 'per week', days: 7 },
  month: { label: 'per month', days: 30 },
} as const

/** Equipment that is rented out. */
export interface RentalAsset {
  id: string
  name: string
  serial: string
  rate: Figure
  per: keyof typeof RN_PER
  /** Only noted. */
  deposit: Figure
}

/** Equipment at a customer's, on the terms of the day on which it went out. */
export interface Rental extends Pick<RentalAsset, 'rate' | 'per' | 'deposit'> {
  id: string
  assetId: string
  customerId: string
  from: string
  to: string
  status: 'out' | 'returned' | 'cancelled'
  /** When it came back. */
  returned?: string
}

declare module '../../core/company' {
  interface Collections {
    rentAssets: RentalAsset
    rentals: Rental
  }
}

collection('rentAssets', {
  one: 'Rental equipment',
  many: 'Rental equipment',
  modules: 'sales',
  unbooked: true,
  dates: [],
  refs: ['assetId'],
  tell: ['serial'],
  lacking: { per: 'day' },
})

collection('rentals', {
  one: 'Rental',
  many: 'Rentals',
  modules: 'sales',
  unbooked: true,
  apart: true,
  binds: true,
  // What went out in a closed month comes back later.
  dates: [],
})

const EVENTS = ['1', 'late', 'dmg'] as const
const keyOf = ({ id }: Pick<Rental, 'id'>, event: (typeof EVENTS)[number]) => `rn${id}_${event}`

/** The invoices of a rental that count: when it went out, for days that it was late, and for damage. */
export const rentDocs = (company: Company, rental: Rental): Doc[] =>
  EVENTS.flatMap(event => billedOn(company, keyOf(rental, event)) ?? [])

stays('rentals', (company, rental) => {
  const [doc] = rentDocs(company, rental)
  return doc && `This rental is invoiced on ${doc.number}. Cancel that first.`
})

export const newRentalAsset = (): RentalAsset => ({
  ...{ id: `ra${gid()}`, name: '', serial: '', rate: '', per: 'day', deposit: '' },
})

export const storeRentalAsset = (company: Company, draft: RentalAsset, changes: Partial<RentalAsset>) =>
  storeRecord(company, 'rentAssets', draft, changes, ({ rate }) => {
    if (num(rate) <= 0) throw new Refusal('Name and rate', { field: 'rate' })
  })

/** The rental that keeps equipment from going out in some days. */
export const rentBusy = ({ rentals }: Company, assetId: string, from: string, to: string): Rental | undefined =>
  allBy(rentals, 'assetId', assetId).find(
    rental => rental.status === 'out' && rental.from <= to && (!rental.to || from <= rental.to),
  )

/** How often a rate is due for some days. A week that has begun counts as one. */
const unitsIn = ({ per }: Pick<Rental, 'per'>, from: string, to: string) =>
  Math.max(0, Math.ceil(daysIn(from, to) / RN_PER[per].days))

const nameOf = ({ rentAssets }: Company, { assetId }: Pick<Rental, 'assetId'>) => byId(rentAssets, assetId)?.name ?? '?'

/** Invoices some days: "Mixer rental · 01 Jan 2026 – 07 Jan 2026 (7 days)". */
function billDays(company: Company, rental: Rental, event: '1' | 'late', date: string, from: string, to: string) {
  const qty = unitsIn(rental, from, to)
  const what = event === 'late' ? ' – late return ' : ' rental · '
  const days = `${fdate(company, from)} – ${fdate(company, to)} (${qty} ${rental.per}${qty > 1 ? 's' : ''})`
  const desc = nameOf(company, rental) + what + days
  return opsDoc(company, 'TI', keyOf(rental, event), {
    ...{ partyId: rental.customerId, date },
    lines: [{ desc, qty, price: rental.rate }],
  })
}

export type RentalStart = Pick<Rental, 'assetId' | 'customerId' | 'from' | 'to'>

/** Rents equipment out, and invoices all of the booked days. */
export function rentStart(company: Company, { assetId, customerId, from, to }: RentalStart): Rental {
  demand(writing('rentals'))
  const asset = byId(company.rentAssets, assetId)
  if (!asset) throw new Refusal('Choose the equipment', { field: 'assetId' })
  if (!byId(company.customers, customerId)) throw new Refusal('Choose a customer', { field: 'customerId' })
  if (!from || !to || to < from) throw new Refusal('Give the rental dates', { field: from ? 'to' : 'from' })
  const other = rentBusy(company, assetId, from, to)
  if (other) {
    const days = `${fdate(company, other.from)} – ${fdate(company, other.to)}`
    const who = byId(company.customers, other.customerId)?.name ?? '?'
    throw new Refusal(`${asset.name} is already rented ${days} to ${who}`, { field: 'from' })
  }
  const { rate, per, deposit } = asset
  const rental: Rental = { id: `rn${gid()}`, status: 'out', rate, per, deposit, assetId, customerId, from, to }
  whole(company, () => {
    put(company, 'rentals', rental)
    billDays(company, rental, '1', from, from, to)
    audit(company, 'Equipment rented out', asset.name)
  })
  return rental
}

export interface RentalReturn {
  date: string
  /** For damage. */
  charge: Figure
  note: string
}

/** Takes equipment back, and invoices days that it was late, and damage. Answers these invoices. */
export function rentReturn(company: Company, id: string, { date: given, charge, note }: RentalReturn): Doc[] {
  demand(writing('rentals'))
  const rental = stored(company, 'rentals', id)
  if (rental.status !== 'out') throw new Refusal('Not out on rent')
  if (num(charge) < 0) throw new Refusal('The damage charge can’t be below zero', { field: 'charge' })
  const date = given || today()
  // What is booked for later may be given up before. Else it is a slip, and days that it was late would never be paid.
  if (date < rental.from && rental.from <= today())
    throw new Refusal(`It went out on ${fdate(company, rental.from)}`, { field: 'date' })
  const name = nameOf(company, rental)
  return whole(company, () => {
    put(company, 'rentals', { ...rental, status: 'returned', returned: date })
    const late = date > rental.to && billDays(company, rental, 'late', date, addDays(rental.to, 1), date)
    const desc = [`${name} – damage`, note.trim()].filter(Boolean).join(': ')
    const damage =
      num(charge) > 0 &&
      opsDoc(company, 'TI', keyOf(rental, 'dmg'), {
        ...{ partyId: rental.customerId, date },
        lines: [{ desc, qty: 1, price: num(charge) }],
      })
    const docs = [late, damage].filter(doc => doc !== undefined && doc !== false)
    audit(company, 'Equipment returned', `${name} · ${docs.length} extra invoice(s)`)
    return docs
  })
}

export interface Utilisation {
  asset: RentalAsset
  /** How many days it was out, and how much of the period that is, in percent. */
  days: number
  share: number
  /** What was invoiced for it, before tax. */
  income: number
}

/** How much of a period each piece of equipment was out, and what it brought. */
export const rentUtil = (company: Company, { from, to }: Period): Utilisation[] =>
  company.rentAssets.map(asset => {
    let [days, income] = [0, 0]
    for (const rental of allBy(company.rentals, 'assetId', asset.id)) {
      if (rental.status === 'cancelled') continue
      const end = rental.returned || rental.to
      days += Math.max(0, daysIn(rental.from > from ? rental.from : from, end < to ? end : to))
      for (const doc of rentDocs(company, rental))
        if (live(doc) && doc.date >= from && doc.date <= to) income += totalsOf(company, doc).net * rate(company, doc)
    }
    return { asset, days, share: (days / Math.max(1, daysIn(from, to))) * 100, income }
  })

/** Whether equipment should be back by now. */
export const isOverdue = ({ status, to }: Rental) => status === 'out' && to < today()
