import { journalSources } from '../books/journal'
import { SYS } from '../books/ledgers'
import { goodsUsed } from '../books/stock'
import { Refusal } from '../core/access/access'
import { demandOpen } from '../core/access/lock'
import { audit } from '../core/audit'
import type { Company } from '../core/company'
import { stays } from '../core/kinds/collections'
import { addRecords, waitingOf } from '../core/kinds/newrecords'
import { stored } from '../core/kinds/references'
import { allBy, byId, put, whole } from '../core/records/records'
import { ADJUSTMENTS, type StockAdjustment } from '../core/stock/stock'
import { type Doc, type DocLine, heldAs } from '../core/trade/documents'
import { today } from '../core/values/dates'
import { type Figure, num } from '../core/values/values'
import { billedOn } from '../documents/billing'
import { blankLine, itemToLine } from '../documents/lines'
import { makeDocument } from '../documents/making'
import { opsDoc, opsId } from '../documents/once'
import { takeOut } from '../inventory/entries'
import { needsOf, stockedParts } from '../production/bom/bom'
import { isOpen, jobWarranty, type ServiceJob } from './jobs'

declare module '../core/stock/stock' {
  interface StockAdjustment {
    /** The service job that it was given away at. */
    jobId?: string
  }
}

ADJUSTMENTS.svc = { name: 'Free service', value: 'own' }

/** What is said when a job is completed. */
export interface Completion {
  date?: string
  fix?: string
  hours?: Figure
  signedBy?: string
}

/** The items of a job's parts. Refuses what is no longer there, by its name. */
export const partItems = ({ items }: Company, { parts }: ServiceJob) =>
  parts.map(part => {
    const item = byId(items, part.itemId)
    if (!item) throw new Refusal(`Unknown part: ${part.name}`)
    return { item, part }
  })

/** The parts of a job on a document, as its customer pays them. */
export const partLines = (company: Company, doc: Doc, job: ServiceJob): DocLine[] =>
  partItems(company, job).map(({ item, part: { qty } }) => {
    const line = { ...blankLine(company, doc), qty }
    itemToLine(company, doc, line, item)
    return line
  })

/** What leaves the stock for a job, of kits their parts, in the godowns where it lies. */
function takeParts(company: Company, job: ServiceJob, date: string): StockAdjustment[] {
  const { id: jobId, number: ref } = job
  const parts = partItems(company, job).flatMap(({ part }) => stockedParts(company, part))
  const entry = { date, kind: 'svc', jobId, ref, reason: `Warranty / free service ${ref}` }
  return [...needsOf(parts, 1)].flatMap(([itemId, qty]) =>
    byId(company.items, itemId)?.track ? takeOut(company, qty, { ...entry, itemId }) : [],
  )
}

const noteKey = ({ id }: ServiceJob) => `sj${id}`

/** The delivery note with which the parts of a job left, where stock moves on those. */
export const jobNote = (company: Company, job: ServiceJob) => byId(company.docs, opsId(noteKey(job)))

/**
 * Closes a job. Parts that the customer doesn't pay leave the stock now, all others with their invoice, or now on a
 * delivery note. Answers what the user is told where stock entries have to be approved first.
 */
export function jobComplete(company: Company, id: string, said: Completion): string | undefined {
  const before = stored(company, 'svcJobs', id)
  if (!isOpen(before)) throw new Refusal('Already closed')
  const date = said.date || today()
  demandOpen(company, date)
  const job: ServiceJob = {
    ...before,
    status: 'done',
    done: date,
    closedAt: new Date().toISOString(),
    fix: said.fix?.trim() || before.fix,
    hours: num(said.hours ?? before.hours),
    signedBy: said.signedBy?.trim() || before.signedBy,
    free: jobWarranty(company, before),
  }
  if (!job.fix) throw new Refusal('Write what was done', { field: 'fix' })
  const taken = takeParts(company, job, date)
  return whole(company, () => {
    put(company, 'svcJobs', job)
    audit(company, 'Service job completed', job.number)
    if (!taken.length) return
    if (job.free) return addRecords(company, { stockAdj: taken })
    if (company.settings.stockOn === 'delivery') deliver(company, job, date)
  })
}

function deliver(company: Company, job: ServiceJob, date: string) {
  const { customerId: partyId, number } = job
  // Somebody may make an invoice of it, so it knows the prices.
  const note = makeDocument(company, 'DN', { partyId, date })
  // Each godown gives what it has.
  const lines = partLines(company, note, job).flatMap(line => {
    const { itemId = '', qty } = line
    if (!byId(company.items, itemId)?.track) return line
    return takeOut(company, num(qty), { date, itemId }).map(({ wh, qty }) => ({ ...line, wh, qty: -num(qty) }))
  })
  opsDoc(company, 'DN', noteKey(job), { partyId, date, taxInc: note.taxInc, lines, notes: `Service job ${number}` })
}

stays('svcJobs', (company, job) => {
  const { id, number } = job
  const doc = billedOn(company, id) ?? jobNote(company, job)
  if (doc && heldAs(doc) !== 'cancelled') return `${number} is on ${doc.number}: cancel or delete that first`
  const isOf = (entry: StockAdjustment) => entry.jobId === id
  return allBy(company.stockAdj, 'jobId', id).length || waitingOf(company, 'stockAdj').some(isOf)
    ? `Parts of ${number} have left the stock, and the books need it`
    : undefined
})

export function install() {
  SYS.WARR_EXP = { name: 'Warranty & free service cost', group: 'direxp' }
  // Parts that customers got for nothing.
  journalSources.push(goodsUsed('WARR_EXP', 'SVC', ({ kind }) => kind === 'svc'))
}
