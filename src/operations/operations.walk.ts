/*
 * Puts operations records into a company by calling the modules' own saving functions one after
 * another. It needs a customer and a supplier and does nothing without them. The order matters:
 * assets are stored before they are rented, and a contract before it is claimed on, because later
 * steps use the ids of earlier ones.
 */
import type { Company } from '../core/company'
import { today } from '../core/values/dates'
import { apDone, apSave, newAppointment } from './appointments/appointments'
import { newContract, pbClaim, pbSave } from './contracts/progress'
import { newSubcontract, storeSubcontract, subconClaim } from './contracts/subcontracts'
import { dlAdd, newPaper } from './library/library'
import { inspPending, inspSave, ipSave, newPlan } from './quality/inspection'
import { newRentalAsset, rentReturn, rentStart, storeRentalAsset } from './rental/rental'

export default function addOperations(company: Company) {
  const [customer] = company.customers
  const [supplier] = company.suppliers
  if (!customer || !supplier) return
  const date = today()
  const customerId = customer.id
  const book = (start: string) =>
    apSave(company, { ...newAppointment(), customerId, start, service: 'Visit', resource: 'Room 1', price: 50 })
  // Only the first appointment is marked done; the one at 10:00 stays as booked.
  apDone(company, book('09:00').id)
  book('10:00')
  const [mixer, drill] = ['Mixer', 'Drill'].map(name => ({ ...newRentalAsset(), name, rate: 100 }))
  if (!mixer || !drill) return
  for (const asset of [mixer, drill]) storeRentalAsset(company, asset, asset)
  rentStart(company, { assetId: mixer.id, customerId, from: date, to: date })
  const { id } = rentStart(company, { assetId: drill.id, customerId, from: date, to: date })
  // Only the drill comes back, so the mixer's rental is left running.
  rentReturn(company, id, { date, charge: 10, note: '' })
  const subcontract = { ...newSubcontract(), title: 'Electrical', supplierId: supplier.id, value: 10_000 }
  storeSubcontract(company, subcontract, subcontract)
  subconClaim(company, subcontract.id, { amount: 1000, date, note: '' })
  const lines = [{ id: 'pl1', desc: 'Walls', value: 10_000 }]
  const contract = pbSave(company, { ...newContract(company), title: 'Villa', customerId, lines })
  // The key is the id given to the contract's line above, pl1.
  pbClaim(company, contract.id, { pct: { pl1: 50 }, date, note: '' })
  dlAdd(company, { ...newPaper(), title: 'Trade licence', expiry: date, data: 'data:text/plain;base64,SGk=' })
  dlAdd(company, { ...newPaper(), title: 'Lease', link: 's', linkId: supplier.id, url: 'https://papers.example/1' })
  const itemIds = company.items.filter(({ track }) => track).map(({ id }) => id)
  // An empty start date leaves no bill out, since any date compares as later than ''. ipSave
  // refuses a plan without items, so the company needs a tracked one.
  const plan = { ...newPlan(), name: 'Goods', from: '', checks: ['Packaging intact'], itemIds }
  ipSave(company, plan, plan)
  const [first] = inspPending(company)
  // With no results given the one check counts as failed, and 1 rejected makes the status
  // 'rejected', which raises a non-conformance.
  if (first) inspSave(company, first.doc.id, first.at, { results: [], rejected: 1, date, note: '', accept: false })
}
