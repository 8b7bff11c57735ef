/*
 * Builds a report of the maintenance logged on the company's plans and registers it when install
 * runs. The build flattens the plans' logs, keeps the entries whose date lies in the filter's
 * period, both ends included, and links each row to its plan.
 */
import type { Company } from '../../core/company'
import { byId } from '../../core/records/records'
import { fdate } from '../../core/values/dates'
import type { ReportFilter } from '../../reports/filter'
import { amounts, codes, dates, type Report, states, texts, totals } from '../../reports/report'
import { report } from '../../reports/reports'
import { mpDue, mpFor } from './plans'

function servicesDone(company: Company, { from, to }: ReportFilter): Report {
  const rows = company.mPlans.flatMap(plan =>
    plan.log
      .filter(({ date }) => from <= date && date <= to)
      .map(({ date, by, checks, cost, expId }) => ({
        cells: [
          ...[date, plan.title, mpFor(company, plan), by],
          ...[`${checks.filter(({ done }) => done).length} / ${checks.length}`, cost],
          byId(company.expenses, expId) && 'Expense',
        ],
        link: { of: 'mPlans' as const, id: plan.id },
      })),
  )
  // Cells and columns are matched by position, so both lists change together. The 5 is the Cost
  // cell, counted from 0. The overdue count isn't bound to the period, as mpDue gets neither end
  // of it.
  return {
    title: `Maintenance done · ${fdate(company, from)} – ${fdate(company, to)}`,
    cols: [
      ...[...dates('Date'), ...texts('Plan'), ...states('For'), ...texts('By'), ...codes('Checklist')],
      ...[...amounts('Cost'), ...states('Booked as')],
    ],
    rows,
    foot: totals(rows, [5]),
    note: `${mpDue(company, 0).length} plan(s) overdue today.`,
  }
}

export function install() {
  report({
    key: 'maintrep',
    group: 'Expenses',
    title: 'Maintenance done',
    description: 'Maintenance logged against plans, with cost',
    feature: 'ops2',
    build: servicesDone,
  })
}
