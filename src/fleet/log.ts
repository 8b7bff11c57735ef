import { Refusal } from '../core/access/access'
import { audit } from '../core/audit'
import type { Company } from '../core/company'
import { collection, stays } from '../core/kinds/collections'
import { waitingRecord } from '../core/kinds/newrecords'
import { inCoins } from '../core/money/money'
import { allBy, byId, put, whole } from '../core/records/records'
import { type Expense, expNet, expTotals } from '../core/trade/expenses'
import { addDays } from '../core/values/dates'
import { given } from '../core/values/given'
import type { Period } from '../core/values/periods'
import { type Figure, gid, num } from '../core/values/values'
import { addCategory, storeExpense } from '../finance/expenses/expenses'
import { type Vehicle, vehName, vehOdo } from './vehicles'

/** What is logged of a vehicle, the category of its expense, and the figure that it counts in. */
export const VL_KIND = {
  fuel: { label: 'Fuel', category: given('Fuel & mileage'), group: 'fuel' },
  service: { label: 'Service', category: given('Vehicle repairs & service'), group: 'svc' },
  repair: { label: 'Repair', category: given('Vehicle repairs & service'), group: 'svc' },
  toll: { label: 'Toll / parking', category: given('Traffic fines & tolls'), group: 'fines' },
  fine: { label: 'Traffic fine', category: given('Traffic fines & tolls'), group: 'fines' },
  ins: { label: 'Insurance / registration', category: given('Vehicle insurance & registration'), group: 'other' },
  odo: { label: 'Odometer reading', category: '', group: 'other' },
} as const

export interface VehicleLog {
  id: string
  vehId: string
  kind: keyof typeof VL_KIND
  date: string
  /** What the odometer said, in km; 0 where nobody looked. */
  odo: Figure
  litres: Figure
  /** What was paid, with tax. */
  amount: Figure
  /** Percent that is in it. */
  tax: Figure
  accountId: string
  note: string
  /** The expense that it is booked as. */
  expId?: string
}

declare module '../core/company' {
  interface Collections {
    vehLogs: VehicleLog
  }
}

collection('vehLogs', {
  one: 'Vehicle entry',
  many: 'Vehicle entries',
  modules: 'exp acc hr',
  unbooked: true,
  labels: { vehId: 'Vehicle', kind: 'What', odo: 'Odometer (km)', tax: 'Tax %', expId: 'Expense' },
  binds: ({ vehId }) => vehId,
  dates: ['date'],
  fixed: ['vehId', 'kind', 'date', 'odo', 'litres', 'amount', 'tax', 'accountId', 'expId'],
  lacking: { kind: 'odo', date: '', odo: 0, litres: 0, amount: 0, note: '' },
})

/** The expense of an entry, also while it waits for an approval. */
export const expenseOf = (company: Company, { expId }: VehicleLog): Expense | undefined =>
  byId(company.expenses, expId) ?? waitingRecord(company, 'expenses', expId)

/** What was paid, with tax: the expense may have been corrected. */
export function paidFor(company: Company, log: VehicleLog): number {
  const expense = expenseOf(company, log)
  return expense ? expTotals(company, expense).total : num(log.amount)
}

stays('vehLogs', (company, log) => {
  const expense = expenseOf(company, log)
  return expense && `This is booked as expense ${expense.number}. Delete or withdraw that first.`
})

/** What somebody enters for a vehicle. */
export interface VehicleEntry extends Omit<VehicleLog, 'id' | 'expId'> {
  /** Whether the driver pays a fine back. */
  recover: boolean
}

/** An odometer only goes up. Readings of one day may have come in any order. */
function demandReading(company: Company, vehicle: Vehicle, { date, odo }: VehicleEntry) {
  const reading = num(odo)
  if (!reading) return
  const before = vehOdo(company, vehicle, addDays(date, -1))
  if (reading < before)
    throw new Refusal(`Odometer ${reading} is lower than an earlier reading (${before})`, { field: 'odo' })
  const later = allBy(company.vehLogs, 'vehId', vehicle.id).flatMap(log => (log.date > date && num(log.odo)) || [])
  const after = Math.min(...later)
  if (reading > after)
    throw new Refusal(`Odometer ${reading} is higher than a later reading (${after})`, { field: 'odo' })
}

/** What was paid for a vehicle, as an expense that comes to exactly that. */
function expenseFor(company: Company, vehicle: Vehicle, entry: VehicleEntry): Expense {
  const { kind, date, odo, litres, amount, tax, note, accountId, recover } = entry
  const { label, category } = VL_KIND[kind]
  const told = [label, vehicle.plate, num(litres) && `${num(litres)} L`, num(odo) && `${num(odo)} km`, note]
  const lines = [
    { desc: told.filter(Boolean).join(' · '), qty: 1, price: num(amount) / (1 + num(tax) / 100), tax: num(tax) },
  ]
  const off = inCoins(company, num(amount) - expTotals(company, { lines }).total)
  if (off) lines.push({ desc: 'Rounding', qty: 1, price: off, tax: 0 })
  return {
    ...{ id: `ex${gid()}`, number: '', date, due: date, payee: label, lines, vehId: vehicle.id, cc: vehicle.cc },
    category: addCategory(company, category),
    accountId: accountId || company.accounts[0]?.id,
    ...(kind === 'fine' && recover && byId(company.employees, vehicle.driver) && { chargedTo: vehicle.driver }),
  }
}

/** Logs something of a vehicle, and books what was paid for it. Answers what the user is told when that has to wait. */
export function vehLog(company: Company, entry: VehicleEntry): string | undefined {
  const { vehId, kind, date, odo, litres, amount } = entry
  const vehicle = byId(company.vehicles, vehId)
  if (!vehicle) throw new Refusal('Pick a vehicle', { field: 'vehId' })
  if (!Object.hasOwn(VL_KIND, kind)) throw new Refusal('Pick what it is', { field: 'kind' })
  if (!date) throw new Refusal('Pick a date', { field: 'date' })
  demandReading(company, vehicle, entry)
  const isReading = kind === 'odo'
  if (isReading && num(odo) <= 0) throw new Refusal('Enter the odometer reading', { field: 'odo' })
  if (kind === 'fuel' && num(litres) <= 0) throw new Refusal('Enter the litres', { field: 'litres' })
  if (!isReading && num(amount) <= 0) throw new Refusal('Enter the amount', { field: 'amount' })
  const { recover, ...log } = { ...entry, note: entry.note.trim(), ...(isReading && { amount: 0 }) }
  return whole(company, () => {
    const expense = isReading ? undefined : expenseFor(company, vehicle, { ...log, recover })
    const held = expense && storeExpense(company, expense, true)
    put(company, 'vehLogs', { ...log, id: `vl${gid()}`, ...(expense && { expId: expense.id }) })
    audit(company, `Vehicle ${VL_KIND[kind].label}`, vehName(company, vehId))
    return held
  })
}

/** What a vehicle cost in a period, before tax, and how far it went. */
export interface FleetCost {
  fuel: number
  /** Service and repairs. */
  svc: number
  /** Fines and tolls. */
  fines: number
  /** Insurance and registration. */
  other: number
  total: number
  km: number
  litres: number
  perKm?: number
  kmL?: number
}

/** The costs are those of the books: what waits for an approval or was deleted is none. */
export function fleetCost(company: Company, vehicle: Vehicle, { from, to }: Period): FleetCost {
  const isIn = ({ date }: { date: string }) => from <= date && date <= to
  const costs = { fuel: 0, svc: 0, fines: 0, other: 0 }
  for (const expense of allBy(company.expenses, 'vehId', vehicle.id).filter(isIn)) {
    // What wasn't logged comes from a maintenance plan.
    const [{ kind } = { kind: 'service' as const }] = allBy(company.vehLogs, 'expId', expense.id)
    costs[VL_KIND[kind].group] += expNet(company, expense)
  }
  const total = costs.fuel + costs.svc + costs.fines + costs.other
  const km = vehOdo(company, vehicle, to) - vehOdo(company, vehicle, addDays(from, -1))
  const litres = allBy(company.vehLogs, 'vehId', vehicle.id)
    .filter(isIn)
    .reduce((sum, log) => sum + (log.kind === 'fuel' ? num(log.litres) : 0), 0)
  return {
    ...{ ...costs, total, km, litres },
    ...(km && { perKm: total / km, ...(litres && { kmL: km / litres }) }),
  }
}
