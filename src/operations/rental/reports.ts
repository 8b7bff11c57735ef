/*
 * Offers a report on how many days each asset was rented in a chosen period and what that brought
 * in. Installing it registers the entry; the rows come from rentUtil when the report is built.
 */
import type { Company } from '../../core/company'
import { fdate } from '../../core/values/dates'
import type { ReportFilter } from '../../reports/filter'
import { amounts, codes, numbers, type Report, texts, totals } from '../../reports/report'
import { report } from '../../reports/reports'
import { rentUtil } from './rental'

function utilisation(company: Company, { from, to }: ReportFilter): Report {
  const rows = rentUtil(company, { from, to }).map(({ asset, days, share, income }) => ({
    cells: [asset.name, days, `${Math.round(share)}%`, income],
  }))
  // Counted from 0, columns 1 and 3 are days and income. The share is already text such as "45%",
  // so it stays out of the totals.
  return {
    title: `Equipment utilisation · ${fdate(company, from)} – ${fdate(company, to)}`,
    cols: [...texts('Equipment'), ...numbers('Days rented'), ...codes('Use %'), ...amounts('Rental income (net)')],
    rows,
    foot: totals(rows, [1, 3]),
  }
}

export function install() {
  report({
    key: 'rentutil',
    group: 'Sales',
    title: 'Equipment utilisation',
    description: 'How many days equipment was rented, and what it brought',
    feature: 'ops2',
    view: 'sales',
    build: utilisation,
  })
}
