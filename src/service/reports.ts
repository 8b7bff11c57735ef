/*
 * Builds two reports for a span of days: the jobs with their hours and what was invoiced, and the
 * parts given away with their cost. Each picks its records, turns them into rows and adds up a
 * foot. Cells, columns and totals are tied together by position alone, so a column that is put in
 * or taken out has to be changed in all three.
 */
import type { Company } from '../core/company'
import { allBy, byId } from '../core/records/records'
import { adjustedValue } from '../core/stock/costing'
import { live, rate } from '../core/trade/documents'
import { totalsOf } from '../core/trade/figures'
import { fdate } from '../core/values/dates'
import { num, r2 } from '../core/values/values'
import { billedOn } from '../documents/billing'
import type { ReportFilter } from '../reports/filter'
import { amounts, costs, dates, numbers, type Report, states, texts, totals } from '../reports/report'
import { report } from '../reports/reports'
import { partsInvoice } from './billing'
import { jobStatus, type ServiceJob, SJ_ST, SJ_TYPE, techName } from './jobs'

/**
 * Date.parse counts in milliseconds: a difference of 5,400,000 divided by this is 1.5 hours.
 */
const HOUR = 3_600_000

/** What was invoiced of a job, as the books have it, without tax. */
const invoicedFor = (company: Company, job: ServiceJob): number =>
  [billedOn(company, job.id), partsInvoice(company, job)].reduce(
    (sum, doc) => (doc && live(doc) ? sum + totalsOf(company, doc).net * rate(company, doc) : sum),
    0,
  )

function serviceJobs(company: Company, { from, to }: ReportFilter): Report {
  const found = company.svcJobs.filter(({ date, created, status }) => {
    // A job without an appointment counts on the day it was created. Both ends of the span belong
    // to it.
    const day = date || created
    return status !== 'cancelled' && from <= day && day <= to
  })
  const rows = found.map(job => {
    const { id, number, customerId, type, tech, date, created, hours, opened, closedAt, free } = job
    // Counted from when the job was opened, not from the technician's arrival. Opened at 8:00 and
    // closed at 17:30 the next day gives 33.5. A job that isn't closed has no figure.
    const took = closedAt && r2((Date.parse(closedAt) - Date.parse(opened)) / HOUR)
    return {
      cells: [
        ...[number, byId(company.customers, customerId)?.name, SJ_TYPE[type], tech && techName(company, tech)],
        ...[date || created, SJ_ST[jobStatus(company, job)].label, num(hours), took],
        ...[free ? 'Free' : 'Chargeable', invoicedFor(company, job)],
      ],
      link: { of: 'svcJobs' as const, id },
    }
  })
  // Positions count from 0: 6 is the hours worked, 9 the amount invoiced. The time from open to
  // done isn't added up.
  const foot = totals(rows, [6, 9])
  foot[1] = `${rows.length} jobs`
  return {
    title: `Service jobs · ${fdate(company, from)} – ${fdate(company, to)}`,
    cols: [
      ...[
        { label: 'Job', kind: 'code' as const, whole: 'Service job' },
        ...texts('Customer'),
        ...states('Type'),
        ...texts('Technician'),
        ...dates('Date'),
        ...states('Status'),
      ],
      ...[...numbers('Hours', 'Hours open → done'), ...states('Charge'), ...amounts('Invoiced (net)')],
    ],
    rows,
    foot,
  }
}

/** What was given away, at the cost with which it left the stock in the books. */
function freeParts(company: Company, { from, to }: ReportFilter): Report {
  // The day of the stock entry decides, not that of the job, so a job may lie outside the span and
  // its parts within.
  const given = allBy(company.stockAdj, 'kind', 'svc').filter(({ date }) => from <= date && date <= to)
  const rows = given.map(entry => {
    const { date, ref, jobId, itemId, qty } = entry
    // The job may be gone. The row stays, because its cost is still in the books, but without
    // customer, equipment and link.
    const job = byId(company.svcJobs, jobId)
    const asset = byId(company.svcAssets, job?.assetId)
    // Entries that take from the stock are negative, so the signs are turned: -2 pieces are shown
    // as 2.
    return {
      cells: [
        ...[date, ref, byId(company.customers, job?.customerId)?.name, asset && `${asset.name} ${asset.serial}`.trim()],
        ...[byId(company.items, itemId)?.name, -num(qty), -adjustedValue(company, entry)],
      ],
      ...(job && { link: { of: 'svcJobs' as const, id: job.id } }),
    }
  })
  // Only the cost, at position 6, gets a total; the quantities belong to different items.
  return {
    title: `Warranty & free service cost · ${fdate(company, from)} – ${fdate(company, to)}`,
    cols: [
      ...[
        ...dates('Date'),
        { label: 'Job', kind: 'code' as const, whole: 'Service job' },
        ...texts('Customer', 'Equipment'),
        { label: 'Part', whole: 'Spare part' },
      ],
      ...[...numbers('Qty'), ...costs('Cost')],
    ],
    rows,
    foot: totals(rows, [6]),
  }
}

export function install() {
  report({
    key: 'svcrep',
    group: 'Sales',
    title: 'Service jobs',
    description: 'Jobs by technician, time to close, billed',
    feature: 'svc',
    build: serviceJobs,
  })
  report({
    key: 'warrep',
    group: 'Sales',
    title: 'Warranty & free service cost',
    description: 'Parts given free under warranty',
    feature: 'svc',
    build: freeParts,
  })
}
