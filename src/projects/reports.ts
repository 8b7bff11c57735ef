/*
 * Builds two reports, the profit of each project and the hours logged on projects, and registers
 * them in install. Each builder turns records into rows of cells that belong to the columns by
 * position alone. A new column therefore needs its cell at the same place, and the numbers given
 * to `totals` must move with it.
 */
import type { Company } from '../core/company'
import { byId } from '../core/records/records'
import { datedIn } from '../core/trade/turnover'
import { fdate } from '../core/values/dates'
import { inOrder, num } from '../core/values/values'
import { billedOn } from '../documents/billing'
import type { ReportFilter } from '../reports/filter'
import { amounts, costs, dates, numbers, type Report, states, texts, totals } from '../reports/report'
import { report } from '../reports/reports'
import { projFigures } from './figures'
import { projRate } from './time'

/** Its days can be chosen so that one person alone worked: what his hours cost tells what he earns. */
const LABOUR = { kind: 'money', right: 'cost', view: 'payroll' } as const

/**
 * Dates limit the figures but not the budget, so a single month's profit stands beside the plan
 * for the whole project. Margin is left empty without revenue, as there is nothing to take a
 * percentage of. Counting from 0, the totals skip column 8, the margin, because percentages don't
 * add up.
 */
function profits(company: Company, { from, to }: ReportFilter): Report {
  const rows = company.projects.map(project => {
    const { hours, rev, labour, mat, exp, profit, margin, unbilledVal } = projFigures(company, project, from, to)
    const { budget } = project
    // A plan of 9000 revenue, 10 labour and nothing else gives 8990.
    const planned = num(budget.rev) - num(budget.labour) - num(budget.mat) - num(budget.exp)
    return {
      cells: [
        ...[project.name, byId(company.customers, project.customerId)?.name, hours, rev, labour, mat, exp, profit],
        ...[rev ? `${margin.toFixed(2)}%` : undefined, planned, unbilledVal],
      ],
    }
  })
  return {
    title: `Project profitability · ${fdate(company, from)} – ${fdate(company, to)}`,
    cols: [
      ...[...texts('Project', 'Client'), ...numbers('Hours')],
      ...[...costs('Revenue'), { ...LABOUR, label: 'Labour' }, ...costs('Materials', 'Other costs')],
      ...[
        { ...LABOUR, label: 'Profit' },
        { ...LABOUR, label: 'Margin', kind: 'code' as const },
      ],
      ...[...costs('Budget profit'), ...amounts('Unbilled time')],
    ],
    rows,
    foot: totals(rows, [2, 3, 4, 5, 6, 7, 9, 10]),
    note:
      'Revenue and costs = everything in the books tagged with the project. Labour = hours in the time log × each ' +
      "person's hourly cost (monthly pay ÷ 208 unless set). Payroll tagged to projects is not counted again.",
  }
}

function timeSpent(company: Company, { from, to }: ReportFilter): Report {
  const rows = datedIn(company.projTime, from, to)
    .sort((a, b) => inOrder(a.date, b.date))
    .map(({ id, projId, empId, date, task, hours, cost, billable }) => {
      // May find nothing, in which case the entry still appears, without a project name and with a
      // bill value of 0.
      const project = byId(company.projects, projId)
      // Three billable hours at a rate of 150 give 450. Invoiced hours keep their value too, so
      // the total covers billed and unbilled work together.
      const value = billable && project ? num(hours) * projRate(company, project, empId) : 0
      // The invoice is asked about first: an entry on an invoice reads Invoiced even if it isn't
      // marked billable.
      const billing = billedOn(company, id) ? 'Invoiced' : billable ? 'Unbilled' : 'Not billable'
      return {
        cells: [
          ...[date, project?.name, byId(company.employees, empId)?.name ?? '?'],
          ...[project?.tasks.find(({ id }) => id === task)?.name, num(hours), cost, value, billing],
        ],
      }
    })
  return {
    title: `Project time · ${fdate(company, from)} – ${fdate(company, to)}`,
    cols: [
      ...[...dates('Date'), ...texts('Project', 'Person', 'Task'), ...numbers('Hours')],
      { ...LABOUR, label: 'Cost' },
      ...[...amounts('Bill value'), ...states('Billing')],
    ],
    rows,
    foot: totals(rows, [4, 5, 6]),
  }
}

export function install() {
  // Shared by both reports, so that they stay in one group and under the same feature and rights.
  const projects = { group: 'Sales', feature: 'proj', view: ['sales', 'books'] } as const
  report({
    ...projects,
    key: 'projpl',
    title: 'Project profitability',
    description: 'Revenue, labour, materials and profit per project',
    build: profits,
  })
  report({
    ...projects,
    key: 'projtime',
    title: 'Project time',
    description: 'Hours per project, person and task, billed or not',
    build: timeSpent,
  })
}
