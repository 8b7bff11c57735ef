import { demand, Refusal } from '../core/access/access'
import { audit } from '../core/audit'
import type { Company } from '../core/company'
import { collection } from '../core/kinds/collections'
import { stored } from '../core/kinds/references'
import { differences } from '../core/records/lists'
import { allBy, byId, choose, put, whole } from '../core/records/records'
import { firstSettings, type Settings } from '../core/settings/settings'
import type { Employee } from '../core/staff'
import { yearlyNumber } from '../core/trade/numbering'
import { fdate, minsOf, today } from '../core/values/dates'
import { type Figure, gid, inOrder, num } from '../core/values/values'
import { billedOn } from '../documents/billing'
import { keepWith } from '../payroll/employees'
import { underWarranty } from './equipment'

declare module '../core/settings/settings' {
  interface Settings {
    /** What an hour of service costs, and what new jobs charge for the way. */
    svcRate: Figure
    svcCallout: Figure
  }
}
firstSettings({ svcRate: 0, svcCallout: 0 })

export const SJ_ST = {
  new: { label: 'New', color: '#64748b' },
  sched: { label: 'Scheduled', color: '#2563eb' },
  onsite: { label: 'On site', color: '#b45309' },
  done: { label: 'Done', color: '#15803d' },
  invoiced: { label: 'Invoiced', color: '#0f766e' },
  cancelled: { label: 'Cancelled', color: '#9ca3af' },
} as const

export type JobStatus = keyof typeof SJ_ST

export const SJ_TYPE = {
  repair: 'Repair',
  install: 'Installation',
  maint: 'Maintenance',
  inspect: 'Inspection',
} as const

/** What is to be ticked off at each job. */
export const SVC_LIST = ['Check and clean', 'Test after repair', 'Customer shown the work'] as const

export interface JobPart {
  itemId: string
  qty: Figure
  /** What it was called then: the item may be deleted. */
  name: string
}

/** Work at a customer's: a repair, an installation, a visit. */
export interface ServiceJob {
  id: string
  number: string
  /** Whether a job that is done was invoiced, the invoice tells. */
  status: Exclude<JobStatus, 'invoiced'>
  created: string
  /** ISO time. */
  opened: string
  customerId: string
  /** The customer's equipment that it is about. */
  assetId: string
  type: keyof typeof SJ_TYPE
  priority: 'normal' | 'urgent'
  problem: string
  /** The appointment: a day, "HH:MM", and minutes. */
  date: string
  time: string
  dur: Figure
  /** The employee who goes there. */
  tech: string
  /** Free under warranty, always billed, or free. */
  charge: 'auto' | 'bill' | 'free'
  callout: Figure
  addr: string
  /** Each item once. */
  parts: readonly JobPart[]
  hours: Figure
  checklist: readonly { t: string; done: boolean }[]
  /** ISO time. */
  arrived?: string
  /** The day on which it was completed, and the ISO time of that. */
  done?: string
  closedAt?: string
  /** What was done. */
  fix: string
  signedBy: string
  /** Whether the customer pays nothing. That is settled when it is completed. */
  free?: boolean
  /** The day on which the maintenance was due that it was planned for. */
  pmDue?: string
}

declare module '../core/company' {
  interface Collections {
    svcJobs: ServiceJob
  }
}

collection('svcJobs', {
  one: 'Service job',
  many: 'Service jobs',
  modules: 'sales stock',
  binds: true,
  // Its invoice and its stock entries are booked.
  unbooked: true,
  dates: [],
  fixed: ['number', 'status', 'opened', 'arrived', 'done', 'closedAt', 'free', 'pmDue'],
  lacking: {
    ...{ number: '', status: 'new', created: '', opened: '', customerId: '' },
    ...{ assetId: '', type: 'repair', priority: 'normal', problem: '', date: '', time: '', dur: 60, tech: '' },
    ...{ charge: 'auto', callout: 0, addr: '', parts: [], hours: 0, checklist: [], fix: '', signedBy: '' },
  },
})
keepWith('svcJobs', 'tech')

export const newJob = ({ settings }: Company): ServiceJob => ({
  id: `sj${gid()}`,
  number: '',
  status: 'new',
  created: today(),
  opened: new Date().toISOString(),
  customerId: '',
  assetId: '',
  type: 'repair',
  priority: 'normal',
  problem: '',
  date: '',
  time: '',
  dur: 60,
  tech: '',
  charge: 'auto',
  callout: settings.svcCallout,
  addr: '',
  parts: [],
  hours: 0,
  checklist: SVC_LIST.map(t => ({ t, done: false })),
  fix: '',
  signedBy: '',
})

export const isOpen = ({ status }: Pick<ServiceJob, 'status'>) => status !== 'done' && status !== 'cancelled'

/** How a job stands. While its invoice waits for an approval, it isn't invoiced again. */
export const jobStatus = (company: Company, { id, status }: ServiceJob): JobStatus =>
  status === 'done' && billedOn(company, id) ? 'invoiced' : status

/** What a status is called, and its colour. Another program may have written one that isn't known here. */
export const statusLook = (status: JobStatus) => SJ_ST[status] ?? { ...SJ_ST.new, label: status }

/** Whether the customer pays nothing for a job, as things stand. */
export function jobWarranty({ svcAssets }: Company, { status, free, charge, assetId, date }: ServiceJob): boolean {
  if (status === 'done') return free === true
  if (charge !== 'auto') return charge === 'free'
  return underWarranty(byId(svcAssets, assetId), date || undefined)
}

export const technicians = ({ employees }: Company): readonly Employee[] =>
  employees.filter(({ status }) => status !== 'left')

export const techName = ({ employees }: Company, id: string) => byId(employees, id)?.name ?? '?'

export const minutesOf = ({ dur }: Pick<ServiceJob, 'dur'>) => (num(dur) > 0 ? num(dur) : 60)

/** Another job of the same technician at the same time. */
export function jobClash({ svcJobs }: Company, job: ServiceJob): ServiceJob | undefined {
  const { id, date, tech, time } = job
  if (!date || !tech || !time) return
  const start = minsOf(time)
  return allBy(svcJobs, 'date', date).find(other => {
    if (other.id === id || other.tech !== tech || !other.time || other.status === 'cancelled') return false
    const from = minsOf(other.time)
    return from < start + minutesOf(job) && from + minutesOf(other) > start
  })
}

/** Stores a new job, or what is given of one. Whoever makes jobs of something else comes here, too. */
export function jobSave(company: Company, given: Partial<ServiceJob>): ServiceJob {
  const before = byId(company.svcJobs, given.id)
  if (before && !isOpen(before)) throw new Refusal('This job is closed')
  const job = { ...(before ?? newJob(company)), ...given }
  const { customerId, assetId, date, tech, status } = job
  if (!byId(company.customers, customerId)) throw new Refusal('Choose the customer', { field: 'customerId' })
  const asset = byId(company.svcAssets, assetId)
  if (asset && asset.customerId !== customerId)
    throw new Refusal('This equipment belongs to another customer', { field: 'assetId' })
  const clash = jobClash(company, job)
  if (clash) {
    const at = `at ${clash.time} on ${fdate(company, date)}`
    throw new Refusal(`${techName(company, tech)} already has ${clash.number} ${at}`, { field: 'time' })
  }
  job.dur = minutesOf(job)
  if (status === 'new' && date && tech) job.status = 'sched'
  return whole(company, () => {
    job.number ||= yearlyNumber(company, 'SJ', company.svcJobs)
    put(company, 'svcJobs', job)
    audit(company, before ? 'Service job changed' : 'Service job created', job.number)
    return job
  })
}

/** Writes down what changed of an open job. */
function changeJob(company: Company, id: string, change: (job: ServiceJob) => Partial<ServiceJob>) {
  const job = stored(company, 'svcJobs', id)
  if (!isOpen(job)) throw new Refusal('This job is closed')
  put(company, 'svcJobs', { ...job, ...change(job) })
}

export const jobCancel = (company: Company, id: string) =>
  whole(company, () => {
    changeJob(company, id, ({ status }) => {
      if (status === 'onsite') throw new Refusal('Work on this job has begun')
      return { status: 'cancelled' }
    })
    audit(company, 'Service job cancelled', byId(company.svcJobs, id)?.number)
  })

export const jobOnsite = (company: Company, id: string) =>
  changeJob(company, id, () => ({ status: 'onsite', arrived: new Date().toISOString() }))

export const jobTick = (company: Company, id: string, at: number, done: boolean) =>
  changeJob(company, id, ({ checklist }) => ({
    checklist: checklist.map((entry, place) => (place === at ? { ...entry, done } : entry)),
  }))

/** Adds a part that the job needs, or more of it. */
export function partAdd(company: Company, id: string, itemId: string, given: Figure) {
  const item = byId(company.items, itemId)
  const qty = num(given)
  if (!item) throw new Refusal('Choose an item', { field: 'itemId' })
  if (!(qty > 0)) throw new Refusal('Enter a quantity', { field: 'qty' })
  changeJob(company, id, ({ parts }) => {
    const known = parts.find(part => part.itemId === itemId)
    if (!known) return { parts: [...parts, { itemId, qty, name: item.name }] }
    return { parts: parts.map(part => (part === known ? { ...part, qty: num(part.qty) + qty } : part)) }
  })
}

export const partDel = (company: Company, id: string, itemId: string) =>
  changeJob(company, id, ({ parts }) => ({ parts: parts.filter(part => part.itemId !== itemId) }))

/** The jobs that look different after a change, though they are the same records. */
export function* touchedJobs(company: Company, before: Company): Iterable<ServiceJob | undefined> {
  const { svcJobs } = company
  for (const { lines } of differences(before.docs, company.docs))
    for (const { bills = [] } of lines) for (const id of bills) yield byId(svcJobs, id)
  for (const { id } of differences(before.customers, company.customers)) yield* allBy(svcJobs, 'customerId', id)
  for (const { id } of differences(before.svcAssets, company.svcAssets)) yield* allBy(svcJobs, 'assetId', id)
  for (const { id } of differences(before.employees, company.employees)) yield* allBy(svcJobs, 'tech', id)
}

/** The jobs of a day in the order of their times, first those without. */
export const jobsOn = ({ svcJobs }: Company, day: string) =>
  allBy(svcJobs, 'date', day)
    .filter(({ status }) => status !== 'cancelled')
    .sort((a, b) => inOrder(a.time, b.time))

/** Changes what an hour costs, and the way. */
export function svcSettings(company: Company, changes: Partial<Settings>) {
  demand({ edit: 'sales' })
  choose(company, changes)
}
