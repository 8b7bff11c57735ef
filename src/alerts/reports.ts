/*
 * Builds three reports from alerts, customer risk and demand, and registers them under their keys.
 * Each builder turns the rows of one calculation into cells, which must stand in the same order as
 * the columns above them. The alerts and the forecast are worked out for the end date of the
 * filter, while the risk report knows only today. Notes below the tables repeat limits that are
 * set where the figures are calculated, so a change there has to be made in the note too.
 */
import type { Company } from '../core/company'
import { fdate, nameOfMonth, today } from '../core/values/dates'
import { r2 } from '../core/values/values'
import type { ReportFilter } from '../reports/filter'
import { amounts, numbers, type Report, states, texts, words } from '../reports/report'
import { report } from '../reports/reports'
import { intelAll } from './alerts'
import { demandForecast, demandMonths } from './demand'
import { custRisk } from './risk'

/**
 * The keys are the severities that alerts carry, and the values are what the Level column shows.
 */
export const LEVELS = { high: 'High', medium: 'Medium', low: 'Low' } as const

/**
 * An alert brings its own link and view, which are handed on with the row, since one table mixes
 * documents, vouchers, accounts and customers.
 */
const alerts = (company: Company, { to }: ReportFilter): Report => ({
  title: `Alerts – things to check · to ${fdate(company, to)}`,
  cols: [...states('Level'), ...words('Kind'), ...texts('What'), ...amounts('Amount'), ...words('Why')],
  rows: intelAll(company, to).map(({ sev, kind, what, amt, why, link, view }) => ({
    cells: [LEVELS[sev], kind, what, amt, why],
    link,
    view,
  })),
  note:
    'Rules: duplicate payments and bills, expense jumps (vs 6-month average), very large bills (> 4× the usual), ' +
    'entries made long after their date, large round manual vouchers, cash below zero, risky customers, stock running ' +
    'out (forecast). An alert is a reason to look, not proof of an error.',
})

/**
 * Takes no filter, as custRisk judges today. Half of the balance overdue gives 20 points, 12 days
 * late 12 and one bounced cheque 15: together 47, which is Medium. A limit of 0 means none, so its
 * cell is left empty.
 */
const risks = (company: Company): Report => ({
  title: `Customer payment risk · ${fdate(company, today())}`,
  cols: [
    ...texts('Customer'),
    ...amounts('Balance', 'Overdue'),
    ...numbers('Avg days late', 'Bounced'),
    ...amounts('Credit limit'),
    ...numbers('Score'),
    ...words('Risk'),
  ],
  rows: custRisk(company).map(({ id, name, bal, over, late, bounced, lim, score, level }) => ({
    cells: [name, bal, over, late, bounced, lim || undefined, score, level],
    link: { rep: 'stmt', party: id },
  })),
  note:
    'Score 0–100: overdue share (up to 40), average days paid late (up to 30), 15 per bounced cheque, 15 if over the ' +
    'credit limit. A guide, not a credit rating.',
})

/**
 * The month columns come from demandMonths and the cells from hist, so both need the same months
 * in the same order. A trend of 0.25 is shown as 25%, and an item that needs no order gets an
 * empty cell.
 */
const demand = (company: Company, { to }: ReportFilter): Report => ({
  title: `Demand forecast (FORECAST – not actual) · from ${fdate(company, to)}`,
  cols: [
    ...texts('Item'),
    ...numbers(...demandMonths(to).map(nameOfMonth), 'Forecast / month'),
    ...words('Trend'),
    ...numbers('In stock', 'Days of cover', 'Suggested order'),
  ],
  rows: demandForecast(company, to).map(({ id, name, hist, fc, trend, st, cover, need }) => ({
    cells: [name, ...hist.map(r2), r2(fc), `${Math.round(trend * 100)}%`, st, cover, need || undefined],
    link: { of: 'items', id },
  })),
  note:
    'Forecast = average monthly sales of the last 6 months, adjusted by the trend (first 3 vs last 3 months, capped at ' +
    '±50%). Suggested order keeps about 6 weeks of stock. Items with stock but no sales in 6 months are slow-moving.',
})

/**
 * The answers to questions name the keys "alerts" and "demand" as their reports, so renaming one
 * here means renaming it there.
 */
export function install() {
  report({
    key: 'alerts',
    group: 'Accounts',
    title: 'Alerts – things to check',
    description: 'Duplicates, unusual entries and expense jumps',
    feature: 'acct',
    asOf: true,
    // Each row is only for those who may see its record.
    view: [],
    build: alerts,
  })
  // Marked as now instead of asOf, because its builder reads no date from the filter.
  report({
    key: 'custrisk',
    group: 'Sales',
    title: 'Customer payment risk',
    description: 'Who pays late and how risky',
    now: true,
    view: 'cust',
    build: risks,
  })
  report({
    key: 'demand',
    group: 'Stock',
    title: 'Demand forecast & reorder',
    description: 'What will sell and what to reorder',
    asOf: true,
    build: demand,
  })
}
