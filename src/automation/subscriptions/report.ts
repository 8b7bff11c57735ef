/*
 * Builds the subscription report for a period and registers it under its key. Each subscription
 * gives one row, worked out from its state and worth on the last day, while the note takes its
 * figures from subMetrics over the same dates.
 */
import type { Company } from '../../core/company'
import { plain } from '../../core/money/money'
import { taxName } from '../../core/money/region'
import { fdate } from '../../core/values/dates'
import type { ReportFilter } from '../../reports/filter'
import { amounts, dates, numbers, type Report, states, texts, totals } from '../../reports/report'
import { report } from '../../reports/reports'
import { invoiced } from './invoices'
import { describe, subActiveOn, subMetrics, subMonthlyOn } from './metrics'

function subscriptions(company: Company, { from, to }: ReportFilter): Report {
  const rows = company.subs.map(sub => {
    const { customer, plan, qty, status } = describe(company, sub)
    // Its worth on the last day of the period, not today. One that is not active on that day gets
    // 0 and so adds nothing to the total.
    const mrr = subActiveOn(sub, to) ? subMonthlyOn(company, sub, to) : 0
    // The order must match cols below. The foot adds up cells 6 and 7, counted from 0, which are
    // the MRR and the invoiced amount; a cell put in before them shifts both.
    return { cells: [customer, plan, qty, status, sub.start, sub.ended, mrr, invoiced(company, sub, from, to)] }
  })
  const found = subMetrics(company, from, to)
  const amount = (value: number) => plain(company, value)
  return {
    title: `Subscriptions · ${fdate(company, from)} – ${fdate(company, to)}`,
    cols: [
      ...texts('Customer', 'Plan'),
      ...numbers('Qty'),
      ...states('Status'),
      ...dates('Started', 'Ended'),
      ...amounts(`MRR on ${fdate(company, to)}`, 'Invoiced in period (net)'),
    ],
    rows,
    foot: totals(rows, [6, 7]),
    note:
      `MRR ${amount(found.mrr)} · ARR ${amount(found.arr)} · ${found.active} paying, ${found.trials} in trial · ` +
      `new ${found.newN} (+${amount(found.newMrr)}) · churned ${found.churnN} (${found.churnPct.toFixed(1)}%, ` +
      `${amount(-found.churnMrr)}). Without ${taxName(company)}.`,
  }
}

export function install() {
  report({
    key: 'subsrep',
    group: 'Sales',
    title: 'Subscriptions, MRR & churn',
    description: 'Subscribers, monthly recurring revenue and churn',
    feature: 'subs',
    build: subscriptions,
  })
}
