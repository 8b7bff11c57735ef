/*
 * Fills a company with a small example fleet: a van, a sold vehicle, two log entries and two
 * maintenance plans. It goes through the ordinary saving functions, so their checks apply, and the
 * van has to be saved before anything is logged for it.
 */
import type { Company } from '../core/company'
import { addDays, today } from '../core/values/dates'
import { mpLog, mpSave, newPlan } from '../operations/maintenance/plans'
import { type VehicleEntry, vehLog } from './log'
import { newVehicle, vehSave } from './vehicles'

export default (company: Company) => {
  // A company without employees gets a van without a known driver, and the fine below is then
  // charged to nobody.
  const [{ id: driver } = { id: '' }] = company.employees
  const van = { ...newVehicle(), plate: 'D 48213', name: 'Toyota Hiace', driver, odo0: 50_000, regExp: '2020-01-01' }
  vehSave(company, van)
  vehSave(company, { ...newVehicle(), plate: 'A 1', status: 'sold' })
  const date = addDays(today(), -9)
  const log = (kind: VehicleEntry['kind'], amount: number, more: Partial<VehicleEntry> = {}) =>
    vehLog(company, {
      ...{ vehId: van.id, kind, date, amount, tax: 0, odo: '', litres: '', note: '', accountId: '' },
      ...{ recover: false, ...more },
    })
  // The reading must not be below the 50,000 km that the van started with. These 600 km on 50
  // litres make 12 km / L.
  log('fuel', 105, { litres: 50, odo: 50_600 })
  log('fine', 300, { recover: true, note: 'Speeding' })
  const plan = { ...newPlan(), title: 'Oil change', targetId: van.id, checks: ['Oil', 'Filter'], start: '2020-01-01' }
  mpSave(company, { ...plan, id: 'mpLate' })
  mpSave(company, { ...plan, id: 'mpDone' })
  const service = { date, by: 'Garage', cost: 250, supplierId: '', note: '', done: ['Oil'], partial: true }
  mpLog(company, 'mpDone', { ...service, expense: false })
}
