import { Refusal } from '../core/access/access'
import type { Company } from '../core/company'
import { stored } from '../core/kinds/references'
import { allBy, byId } from '../core/records/records'
import { type Doc, type DocLine, lineCalc } from '../core/trade/documents'
import { today } from '../core/values/dates'
import { num } from '../core/values/values'
import { billedOn, isBilling } from '../documents/billing'
import { lineTax } from '../documents/lines'
import { makeDocument } from '../documents/making'
import { partySnap } from '../documents/parties'
import { jobNote, partLines } from './completing'
import type { ServiceJob } from './jobs'

/** An invoice for what a customer pays of a job: parts at his prices, hours, and the way. */
function invoiceFor(company: Company, job: ServiceJob): Doc {
  const { id, number, customerId, assetId, fix, hours, callout } = job
  const customer = byId(company.customers, customerId)
  if (!customer) throw new Refusal('Choose the customer')
  const doc = makeDocument(company, 'TI', partySnap(today(), customer))
  const asset = byId(company.svcAssets, assetId)
  const about = [`Service job ${number}`, asset && `${asset.name} ${asset.serial}`.trim()].filter(Boolean).join(' · ')
  doc.notes = [about, doc.notes].filter(Boolean).join('\n')
  const work = (desc: string, qty: number, price: number, unit = ''): DocLine[] =>
    qty ? [{ desc, qty, unit, mode: 'qty', price, disc: 0, ...lineTax(company, doc) }] : []
  const labour = [`Service labour – ${number}`, fix].filter(Boolean).join(' · ')
  doc.lines = [
    ...partLines(company, doc, job),
    ...work(labour, num(hours), num(company.settings.svcRate), 'hrs'),
    ...work('Call-out charge', num(callout) ? 1 : 0, num(callout)),
  ].map(line => ({ ...line, bills: [id] }))
  return doc
}

/** The invoice that somebody made of a job's delivery note: its parts are paid there. */
export const partsInvoice = (company: Company, job: ServiceJob): Doc | undefined =>
  allBy(company.docs, 'from', jobNote(company, job)?.id ?? '?').find(
    doc => isBilling(doc) && doc !== billedOn(company, job.id),
  )

/** The invoice for a job that is done, to be checked and saved. */
export function jobInvoice(company: Company, id: string): Doc {
  const job = stored(company, 'svcJobs', id)
  if (job.status !== 'done') throw new Refusal('Complete the job first')
  if (job.free) throw new Refusal('This job is under warranty / free – nothing to bill')
  if (billedOn(company, id)) throw new Refusal('Already invoiced')
  const doc = invoiceFor(company, job)
  if (partsInvoice(company, job)) doc.lines = doc.lines.filter(({ itemId }) => !itemId)
  if (!doc.lines.length) throw new Refusal('No parts or hours to bill')
  if (doc.lines.some(({ price }) => !(num(price) > 0)))
    throw new Refusal('Set the service hourly rate (Service jobs → Settings) and part prices')
  return { ...doc, from: jobNote(company, job)?.id }
}

/** What a customer pays for each part of a job, or paid, after his discount and without tax. */
export function partPrices(company: Company, job: ServiceJob): number[] {
  const parts = job.parts.filter(({ itemId }) => byId(company.items, itemId))
  const { lines, taxInc } =
    partsInvoice(company, job) ?? billedOn(company, job.id) ?? invoiceFor(company, { ...job, parts })
  // What came out of two godowns stands on two lines.
  return job.parts.map(({ itemId }) =>
    lines.reduce((sum, line) => (line.itemId === itemId ? sum + lineCalc(line, taxInc).net : sum), 0),
  )
}
