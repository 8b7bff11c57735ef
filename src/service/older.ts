/*
 * Brings stored jobs into the present shape while a company is loaded: the link to the invoice
 * goes to nameBilled, and the job itself keeps only "done".
 */
import type { Company } from '../core/company'
import { loadSteps } from '../core/normalize'
import { byId, put } from '../core/records/records'
import { nameBilled } from '../documents/billing'
import type { JobPart, ServiceJob } from './jobs'

interface OlderJob extends Omit<ServiceJob, 'status'> {
  status: ServiceJob['status'] | 'invoiced'
  docId?: string
}

/** Older versions noted the invoice with its job, and no names of parts. */
function renewJobs(company: Company) {
  // A renewed job has no docId, isn't "invoiced" and has names for its parts, so it isn't picked
  // again.
  const old = (company.svcJobs as readonly OlderJob[]).filter(
    ({ status, docId, parts }) => status === 'invoiced' || docId || parts.some(({ name }) => !name),
  )
  nameBilled(
    company,
    old.flatMap(({ id, docId }) => (docId ? { id, doc: docId } : [])),
  )
  // A deleted item can't give its name any more, hence the "?".
  const named = (part: JobPart) => ({ ...part, name: part.name || (byId(company.items, part.itemId)?.name ?? '?') })
  put(
    company,
    'svcJobs',
    old.map(({ docId, status, ...job }) => ({
      ...job,
      status: status === 'invoiced' ? 'done' : status,
      parts: job.parts.map(named),
    })),
  )
}
loadSteps.push(renewJobs)
