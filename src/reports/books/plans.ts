/*
 * Compares plans and projects with the books: budget against actual per ledger, and profit per
 * cost centre. In both reports the figures for the range come ready from the books; the code here
 * works out differences, labels and links, and feeds the same figures to a chart.
 */
import { UNTAGGED } from '../../books/balances'
import { budgetLines } from '../../books/budgets'
import { centreProfits } from '../../books/costcentres'
import type { Company } from '../../core/company'
import { moneyRound } from '../../core/money/money'
import { NOT_TAGGED, type ReportFilter } from '../filter'
import { amounts, ledgerNames, numbers, type Report, type ReportRow, texts, toLedger, totals } from '../report'
import { report } from '../reports'

function budget(company: Company, { from, to }: ReportFilter): Report {
  // A ledger with neither budget nor movement is left out; one of the two is enough to keep it.
  const lines = budgetLines(company, from, to).filter(({ budget, actual }) => budget || actual)
  // The chart takes the first ten lines in the order they come, while the table shows them all.
  const shown = lines.slice(0, 10)
  // The set drops a repeated year: a range within 2026 is titled '2026', one from 2025 into 2026
  // '2025–2026'.
  return {
    title: `Budget vs Actual ${[...new Set([from, to].map(day => day.slice(0, 4)))].join('–')}`,
    cols: [...ledgerNames(company, 'Account'), ...amounts('Budget', 'Actual', 'Difference'), ...numbers('Diff %')],
    rows: lines.map(({ id, name, budget, actual }) => {
      const difference = actual - budget
      // With a budget of 200 and 250 spent, the difference is 50 and the percentage 25. Without a
      // budget there is nothing to divide by, and the cell stays empty.
      const percent = budget ? moneyRound((difference / budget) * 100, 1) : undefined
      return { cells: [name, budget, actual, difference, percent], link: toLedger(id) }
    }),
    chart: {
      labels: shown.map(({ name }) => name),
      series: [
        { n: 'Budget', v: shown.map(({ budget }) => budget), c: '#a16207' },
        { n: 'Actual', v: shown.map(({ actual }) => actual), c: '#0f766e' },
      ],
    },
  }
}

function byCostCentre(company: Company, { from, to }: ReportFilter): Report {
  const centres = centreProfits(company, from, to)
  // An empty name stands for bookings without a cost centre. The row shows a label for it, but its
  // link carries the separate marker UNTAGGED, since an empty centre in the filter would not
  // narrow the profit and loss at all.
  const rows = centres.map(
    ({ name, income, costs }): ReportRow => ({
      cells: [name || NOT_TAGGED, income, costs, income - costs],
      words: name ? undefined : true,
      link: { rep: 'pl_acc', cc: name || UNTAGGED },
    }),
  )
  return {
    title: 'Profit by Cost Centre / Project',
    cols: [...texts('Cost centre'), ...amounts('Income', 'Costs & expenses', 'Profit')],
    rows,
    foot: totals(rows, [1, 2, 3]),
    chart: {
      labels: centres.map(({ name }) => name || NOT_TAGGED),
      series: [
        { n: 'Income', v: centres.map(({ income }) => income), c: '#15803d' },
        { n: 'Costs', v: centres.map(({ costs }) => costs), c: '#e11d48' },
      ],
      named: true,
    },
  }
}

export function install() {
  report({
    key: 'budget',
    group: 'Accounts',
    title: 'Budget vs actual',
    description: 'What was planned and what came of it',
    feature: 'budget',
    build: budget,
  })
  report({
    key: 'ccpl',
    group: 'Accounts',
    title: 'Profit by cost centre',
    description: 'Income, costs and profit of each project',
    feature: 'cc',
    right: 'cost',
    build: byCostCentre,
  })
}
