/*
 * Builds a report on non-conformances and one on incoming inspections, and adds two columns to the
 * supplier report. Importing registers nothing; that is left to install. Both reports take the
 * records dated within the filter and link each row to its non-conformance or bill. The column
 * functions work in two steps: they group the period's records by supplier once, then answer a
 * function that looks up one supplier's figure by id.
 */
import type { Company } from '../../core/company'
import { qfmt } from '../../core/money/money'
import { byId } from '../../core/records/records'
import { datedIn } from '../../core/trade/turnover'
import { daysBetween, today } from '../../core/values/dates'
import type { Period } from '../../core/values/periods'
import { groupBy } from '../../core/values/values'
import type { ReportFilter } from '../../reports/filter'
import { supplierColumns } from '../../reports/insights/suppliers'
import { during } from '../../reports/periods'
import { codes, dates, numbers, percent, type Report, states, texts, totals } from '../../reports/report'
import { report } from '../../reports/reports'
import { IS_ST, inspPending, itemOn } from './inspection'
import { NCR_SRC, NCR_ST } from './ncrs'

/**
 * The cells follow the order of cols by position alone, eight of each, so a new column needs its
 * cell at the same place. Days open runs to the day of closing, or to today while that is empty,
 * so the figure of an open one grows from day to day even for a past period.
 */
const ncrs = (company: Company, filter: ReportFilter): Report => ({
  title: `Non-conformances · ${during(company, filter)}`,
  cols: [
    ...[...codes('No.'), ...dates('Date'), ...states('From'), ...texts('Supplier', 'Problem')],
    ...[...states('Severity', 'Status'), ...numbers('Days open')],
  ],
  rows: datedIn(company.ncrs, filter.from, filter.to).map(
    ({ id, number, date, src, supplierId, desc, sev, status, closed }) => ({
      cells: [
        ...[number, date, NCR_SRC[src], byId(company.suppliers, supplierId)?.name, desc, sev, NCR_ST[status]],
        daysBetween(date, closed || today()),
      ],
      link: { of: 'ncrs', id },
    }),
  ),
})

/**
 * Failed checks are found by flatMap: a passed one gives an empty array and vanishes, a failed one
 * gives its text. Intact passed and Certificate failed thus reads "Certificate".
 */
function inspections(company: Company, filter: ReportFilter): Report {
  const rows = datedIn(company.inspections, filter.from, filter.to).map(
    ({ date, docId, docNo, supplierId, itemId, qty, accepted, rejected, status, results }) => ({
      cells: [
        ...[date, docNo, byId(company.suppliers, supplierId)?.name, itemOn(company, { itemId })],
        ...[qty, accepted, rejected, IS_ST[status]],
        results.flatMap(({ t, pass }) => (pass ? [] : t)).join(', '),
      ],
      link: { of: 'docs' as const, id: docId },
    }),
  )
  // The foot adds up cells 4, 5 and 6, counted from 0: Received, Accepted and Rejected. A column
  // put before them moves these numbers. The note counts all lines that wait now, whatever days
  // the filter names.
  return {
    title: `Incoming inspections · ${during(company, filter)}`,
    cols: [
      ...[...dates('Date'), ...codes('Bill'), ...texts('Supplier', 'Item')],
      ...[...numbers('Received', 'Accepted', 'Rejected'), ...states('Result'), ...texts('Failed checks')],
    ],
    rows,
    foot: totals(rows, [4, 5, 6]),
    note: `${qfmt(company, inspPending(company).length)} delivery line(s) still waiting for inspection.`,
  }
}

/** What was wrong with what each supplier delivered. */
function problems(company: Company, { from, to }: Period) {
  const found = groupBy(datedIn(company.ncrs, from, to), ({ supplierId }) => supplierId)
  // Asks whether the company has any at all, not just in this period. If it has, a supplier
  // without one gets 0; if not, there is no function to ask.
  return company.ncrs.length ? (id: string) => found.get(id)?.length ?? 0 : undefined
}

/** How much of what was looked at was sent back, of a hundred. */
function rejections(company: Company, { from, to }: Period) {
  const found = groupBy(datedIn(company.inspections, from, to), ({ supplierId }) => supplierId)
  return company.inspections.length
    ? (id: string) => {
        const looked = found.get(id) ?? []
        const received = looked.reduce((sum, { qty }) => sum + qty, 0)
        const rejected = looked.reduce((sum, { rejected }) => sum + rejected, 0)
        // With nothing received there is no share, which differs from a share of 0 and avoids
        // dividing by zero. Quantities are added up before dividing, so large deliveries weigh
        // more than small ones.
        return percent(received ? (100 * rejected) / received : undefined)
      }
    : undefined
}

/**
 * Pushes onto a list shared with the supplier report, so a second call would add both columns
 * again. The order here is the order in which they appear.
 */
export function install() {
  const OF = { feature: 'ops2', view: ['stock', 'purch'] }
  const { view } = OF
  supplierColumns.push(
    { column: { label: 'Non-conformances', kind: 'number', view }, of: problems },
    { column: { label: 'Rejected', kind: 'percent', view }, of: rejections },
  )
  report({
    ...OF,
    key: 'ncrrep',
    group: 'Stock',
    title: 'Non-conformances (quality)',
    description: 'What wasn’t as it should be, and how long it took to mend',
    build: ncrs,
  })
  report({
    ...OF,
    key: 'insprep',
    group: 'Purchases & payables',
    title: 'Incoming inspections',
    description: 'Accepted and rejected deliveries with failed checks',
    build: inspections,
  })
}
