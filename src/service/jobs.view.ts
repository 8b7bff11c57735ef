/*
 * Lists the service jobs, with a bar above them that offers to create jobs for maintenance that is
 * due. The rows are the stored jobs, but status, warranty and names are worked out from invoices,
 * equipment, customers and employees while drawing. For that reason the list also gets
 * touchedJobs, which names the jobs that look different after one of those records changed.
 * Opening and editing lead to the windows of a single job.
 */
import { shortFor } from '../core/language/language'
import { byId } from '../core/records/records'
import { action, onClick, ROW } from '../core/ui/actions'
import { toast } from '../core/ui/dialogs'
import { list } from '../core/ui/list/list'
import { stateOf } from '../core/ui/list/state'
import { CO, counted, fdate } from '../core/ui/state'
import { today } from '../core/values/dates'
import { type Html, html, typed } from '../core/values/html'
import { underWarranty } from './equipment'
import { customerName, EDIT, sjEdit, sjOpen, sjPill } from './job.view'
import { isOpen, type JobStatus, jobStatus, type ServiceJob, SJ_ST, SJ_TYPE, techName, touchedJobs } from './jobs'
import { pmCreate, pmDue } from './maintenance'

const pmMake = action('pmMake', EDIT, () => {
  // With nothing made and nothing left over, all that is due has a job already. Equipment without
  // a customer makes the message a bad one even when other jobs were created, so that its names
  // are noticed.
  const { made, left } = pmCreate(CO())
  const told = made ? `${counted(made, 'maintenance job')} created` : 'Already planned'
  if (left.length) toast(`${made ? told : 'Nothing created'}. Without a customer: ${left.join(', ')}`, 'bad')
  else toast(told, 'ok')
})

function drawDue(): Html | false {
  const due = pmDue(CO())
  // The bar goes away once each due maintenance has its job. The 14 days in its text are the
  // default of pmDue, which pmCreate uses too, so they have to change together.
  return (
    due.some(({ isPlanned }) => !isPlanned) &&
    html`
      <p class="note row">
        <span><b>${due.length}</b> equipment due for maintenance in the next 14 days</span>
        <button class="btn low" ${onClick(pmMake)}>Create jobs</button>
      </p>`
  )
}

const statusOf = (job: ServiceJob) => jobStatus(CO(), job)
const assetOf = ({ assetId }: ServiceJob) => byId(CO().svcAssets, assetId)

/**
 * This is about the equipment alone: a job that is set to be billed always still carries the mark.
 */
const isCovered = (job: ServiceJob) => underWarranty(assetOf(job), job.date || undefined)

/**
 * Days are ISO texts, so comparing them as texts gives their order. An empty one would count as
 * earlier than today and is ruled out first. A job for today isn't late, nor one where the
 * technician has arrived.
 */
const isLate = ({ date, status }: ServiceJob) =>
  (status === 'new' || status === 'sched') && date !== '' && date < today()

export const jobs = list<ServiceJob>({
  key: 'svcJobs',
  title: 'Service jobs',
  of: 'svcJobs',
  rows: () => CO().svcJobs,
  touches: touchedJobs,
  order: () => ({ by: 'when', down: false }),
  columns: [
    {
      key: 'number',
      label: () => shortFor('Job', 'Service job'),
      kind: 'code',
      value: ({ number }) => number,
      draw: number => html`<b>${number}</b>`,
      badged: true,
    },
    { key: 'customer', label: 'Customer', value: customerName },
    {
      key: 'equipment',
      label: 'Equipment',
      value: job => assetOf(job)?.name,
      // Without the filter, equipment out of warranty would read "Boiler false".
      text: job => [assetOf(job)?.name, isCovered(job) && 'warranty'].filter(Boolean).join(' '),
      words: isCovered,
      draw: (text, job) =>
        isCovered(job)
          ? html`${typed(assetOf(job)?.name)} <span class="pill" style="--c: #15803d">warranty</span>`
          : html`${text}`,
      extra: true,
    },
    { key: 'serial', label: 'Serial', value: job => assetOf(job)?.serial, behind: 'equipment' },
    { key: 'type', label: 'Type', kind: 'code', value: ({ type }) => SJ_TYPE[type], words: true, extra: true },
    {
      key: 'when',
      label: 'When',
      // What has no day yet stands at the end.
      kind: 'code',
      value: ({ date }) => date,
      text: ({ date, time }) => (date ? `${fdate(date)} ${time}` : 'not set'),
      words: true,
      draw: (text, job) => html`<span class="${isLate(job) ? 'bad' : !job.date && 'muted'}">${text}</span>`,
    },
    { key: 'tech', label: 'Technician', value: ({ tech }) => tech && techName(CO(), tech) },
    {
      key: 'status',
      label: 'Status',
      kind: 'code',
      value: job => SJ_ST[statusOf(job)].label,
      words: true,
      draw: (_, job) => sjPill(statusOf(job)),
    },
  ],
  filters: [
    {
      key: 'status',
      label: 'Show',
      options: () => [
        ['', 'Open'],
        ['all', 'All'],
        ...(Object.keys(SJ_ST) as JobStatus[]).map(key => [key, SJ_ST[key].label] as const),
      ],
      // Goes by the worked out status, so "Done" leaves out the jobs that are invoiced already.
      keeps: chosen => job => chosen === 'all' || statusOf(job) === chosen,
    },
    {
      key: 'open',
      label: '',
      apart: true,
      // "Open" stands for three statuses and can't be matched as one key. This filter keeps the
      // open jobs while no status is chosen, and lets everything through once one is.
      keeps: () => job => Boolean(stateOf('svcJobs').chosen.status) || isOpen(job),
    },
  ],
  badges: [({ priority }) => priority === 'urgent' && html`<span class="pill" style="--c: #e11d48">Urgent</span>`],
  bars: [drawDue],
  actions: [
    { key: 'view', label: 'Open', icon: 'eye', on: onClick(sjOpen, ROW) },
    { key: 'edit', label: 'Edit', icon: 'pencil', on: onClick(sjEdit, ROW), when: isOpen },
  ],
  buttons: ['view', 'edit'],
  open: 'view',
  add: () => ({ label: '+ Job', on: onClick(sjEdit) }),
  empty: 'No jobs',
})
