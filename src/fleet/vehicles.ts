import { Refusal } from '../core/access/access'
import { audit } from '../core/audit'
import type { Company } from '../core/company'
import { collection } from '../core/kinds/collections'
import { allBy, byId, put, whole } from '../core/records/records'
import { feature } from '../core/settings/features'
import { addDays, addMonths, fdate, today } from '../core/values/dates'
import { type Figure, gid, num } from '../core/values/values'
import type { VehicleLog } from './log'

feature('fleet', { group: 'Buying & spending', label: 'Fleet & vehicle maintenance' })

/** A car, van or truck of the company. */
export interface Vehicle {
  id: string
  plate: string
  /** Make and model. */
  name: string
  year: Figure
  /** The employee who usually drives it. */
  driver: string
  /** What the odometer said when it was added, in km. */
  odo0: Figure
  /** When its registration and its insurance run out. */
  regExp: string
  insExp: string
  /** Km and months from one service to the next; 0 for none. */
  svcKm: Figure
  svcM: Figure
  cc: string
  status: 'active' | 'sold'
  created: string
  /** The last service before those that are logged. */
  lastSvcKm?: Figure
  lastSvcDate?: string
}

declare module '../core/company' {
  interface Collections {
    vehicles: Vehicle
  }
}

collection('vehicles', {
  one: 'Vehicle',
  many: 'Vehicles',
  modules: 'exp acc',
  unbooked: true,
  dates: [],
  refs: ['vehId'],
  tell: ['name'],
  fixed: ['status', 'lastSvcKm', 'lastSvcDate'],
  lacking: {
    ...{ name: '', year: '', driver: '', odo0: 0, regExp: '', insExp: '', svcKm: 0, svcM: 0, cc: '', created: '' },
    status: 'active',
  },
})

export const newVehicle = (): Vehicle => ({
  ...{ id: `vh${gid()}`, plate: '', name: '', year: '', driver: '', odo0: '', regExp: '', insExp: '' },
  ...{ svcKm: 10_000, svcM: 12, cc: '', status: 'active', created: today() },
})

/** Stores a new vehicle, or what was changed of one. */
export function vehSave(company: Company, draft: Vehicle, changes: Partial<Vehicle> = draft) {
  const stored = byId(company.vehicles, draft.id)
  const given = stored ? { ...stored, ...changes } : draft
  const vehicle = { ...given, plate: given.plate.trim().toUpperCase(), name: given.name.trim() }
  const { id, plate } = vehicle
  if (!plate) throw new Refusal('Enter the plate number', { field: 'plate' })
  if (company.vehicles.some(other => other.plate === plate && other.id !== id))
    throw new Refusal(`Plate ${plate} is already in the list`, { field: 'plate' })
  whole(company, () => {
    put(company, 'vehicles', vehicle)
    audit(company, 'Vehicle saved', plate)
  })
}

/** "D 48213 · Toyota Hiace" */
export function vehName({ vehicles }: Company, id: string): string {
  const { plate = '?', name } = byId(vehicles, id) ?? {}
  return [plate, name].filter(Boolean).join(' · ')
}

/** The highest that the odometer said by the end of a day, or ever. */
export const vehOdo = ({ vehLogs }: Company, { id, odo0 }: Vehicle, upto = '9999-12-31'): number =>
  allBy(vehLogs, 'vehId', id).reduce(
    (most, { date, odo }) => (date <= upto ? Math.max(most, num(odo)) : most),
    num(odo0),
  )

/** When a vehicle was serviced last, and at how many km. A repair is no service. */
function lastService(company: Company, vehicle: Vehicle): { date: string; km: number } {
  const { id, odo0, created, lastSvcKm = odo0, lastSvcDate = created } = vehicle
  const last = allBy(company.vehLogs, 'vehId', id).reduce<VehicleLog | undefined>(
    (last, log) => (log.kind === 'service' && log.date >= (last?.date ?? '') ? log : last),
    undefined,
  )
  if (!last) return { date: lastSvcDate, km: num(lastSvcKm) }
  return { date: last.date, km: num(last.odo) || vehOdo(company, vehicle, last.date) }
}

/** Something that a vehicle needs soon, or needed already. */
export interface VehicleDue {
  k: 'reg' | 'ins' | 'svckm' | 'svcm'
  text: string
  late: boolean
}

/** Papers and services are told of so many days ahead, and so many km. */
const DAYS_AHEAD = 30
const KM_AHEAD = 500

export function vehDue(company: Company, vehicle: Vehicle, asof = today()): VehicleDue[] {
  const { regExp, insExp, svcKm, svcM } = vehicle
  const soon = addDays(asof, DAYS_AHEAD)
  const paper = (k: 'reg' | 'ins', name: string, date: string): VehicleDue[] => {
    const late = date < asof
    return date && date <= soon
      ? [{ k, late, text: `${name} ${late ? 'expired' : 'expires'} ${fdate(company, date)}` }]
      : []
  }
  const due = [...paper('reg', 'Registration', regExp), ...paper('ins', 'Insurance', insExp)]
  const last = lastService(company, vehicle)
  const [odo, at] = [vehOdo(company, vehicle), last.km + num(svcKm)]
  if (num(svcKm) > 0 && odo >= at - KM_AHEAD)
    due.push({ k: 'svckm', late: odo >= at, text: `Service due at ${at} km (now ${odo})` })
  const day = num(svcM) > 0 && last.date ? addMonths(last.date, num(svcM)) : ''
  if (day && day <= soon) due.push({ k: 'svcm', late: day < asof, text: `Service due ${fdate(company, day)}` })
  return due
}
