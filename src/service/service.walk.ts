/*
 * Fills a company with sample service data: rates, one piece of equipment, two open jobs and three
 * completed ones. At most one of these is invoiced, so that done and billed jobs stand side by
 * side.
 */
import type { Company } from '../core/company'
import { byId } from '../core/records/records'
import { today } from '../core/values/dates'
import { storeDocument } from '../documents/storing'
import { jobInvoice } from './billing'
import { jobComplete } from './completing'
import { assetSave, newEquipment } from './equipment'
import { jobSave, partAdd, type ServiceJob, svcSettings } from './jobs'

export default (company: Company) => {
  // A company without customers or employees gives empty ids here instead of an error.
  const [{ id: customerId } = { id: '' }] = company.customers
  const [{ id: tech } = { id: '' }] = company.employees
  const part = company.items.find(({ track }) => track)
  // Rates come first, as hours can’t be billed without one.
  svcSettings(company, { svcRate: 100, svcCallout: 50 })
  const asset = { ...newEquipment(), customerId, name: 'Chiller', serial: 'CH-1', warrantyTo: '2099-12-31', every: 6 }
  assetSave(company, { ...asset, installed: '2020-01-01' })
  const add = (more: Partial<ServiceJob> = {}) => {
    const job = jobSave(company, { customerId, date: today(), problem: 'No cooling', priority: 'urgent', ...more })
    if (part) partAdd(company, job.id, part.id, 1)
    return job.id
  }
  add()
  add({ tech, time: '09:00', assetId: asset.id })
  for (const more of [{ assetId: asset.id }, {}, { tech, time: '11:00' }]) {
    const id = add(more)
    jobComplete(company, id, { fix: 'New fan', hours: 2 })
    // The first job is under warranty and free, the second gets the invoice, and that keeps the
    // third from being billed.
    if (!byId(company.svcJobs, id)?.free && !company.docs.some(({ lines }) => lines.some(({ bills }) => bills?.length)))
      storeDocument(company, jobInvoice(company, id))
  }
}
