/*
 * Shows spending by category and month without tax, and as a register with one row for each
 * expense. Both take their entries from `spendingIn`, but the first keeps only those in the months
 * that `monthsOf` gives a column.
 */
import type { Company } from '../../core/company'
import { byId } from '../../core/records/records'
import { expStatus } from '../../core/trade/expenses'
import { spendingIn } from '../../core/trade/turnover'
import { groupBy, inOrder } from '../../core/values/values'
import { CAT_COLORS } from '../../printing/charts'
import type { ReportFilter } from '../filter'
import { monthsOf, shortMonth } from '../periods'
import { amounts, codes, dates, type Report, type ReportRow, states, texts, toLedger, totals } from '../report'
import { report } from '../reports'

function byCategory(company: Company, filter: ReportFilter): Report {
  const expenses = spendingIn(company, filter.from, filter.to)
  const { months, note } = monthsOf(filter, expenses)
  // Without this, spending outside the shown months would still bring in its category, with a row
  // of zeros.
  const shown = expenses.filter(({ date }) => months.includes(date.slice(0, 7)))
  const categories = groupBy(shown, ({ category }) => category || 'Other')
  const rows = [...categories]
    .map(([category, expenses]) => {
      // One sum for each month, in the order of the columns. If the months are 2026-01 to 2026-03,
      // an expense of 2026-02-14 is added at index 1.
      const sums = months.map(() => 0)
      for (const { date, net } of expenses) {
        const at = months.indexOf(date.slice(0, 7))
        sums[at] = (sums[at] ?? 0) + net
      }
      return {
        cells: [category, ...sums, sums.reduce((total, sum) => total + sum, 0)],
        link: toLedger(`X:${category}`),
      }
    })
    .sort((a, b) => Number(b.cells.at(-1)) - Number(a.cells.at(-1)))
  // The empty string added to the months makes room for the total: three months give a foot over
  // columns 1 to 4. The donut takes the same total from the last cell, and its colours start again
  // when there are more categories than colours.
  return {
    title: 'Expenses by Category (excl. tax)',
    cols: [...texts('Category'), ...amounts(...months.map(shortMonth), 'Total')],
    rows,
    foot: totals(
      rows,
      [...months, ''].map((_, at) => at + 1),
    ),
    donut: rows.map(({ cells }, at) => ({
      n: String(cells[0]),
      v: Number(cells.at(-1)),
      c: CAT_COLORS[at % CAT_COLORS.length] as string,
    })),
    note,
  }
}

function register(company: Company, { from, to }: ReportFilter): Report {
  const rows = spendingIn(company, from, to)
    .sort((a, b) => inOrder(a.date, b.date))
    .map(({ of, id, date, number, payee, category, lines, net, tax, total }): ReportRow => {
      const expense = byId(company.expenses, id)
      // `spendingIn` can return entries that aren't in `company.expenses`. They have no state to
      // look up and count as approved.
      const status = expense ? expStatus(company, expense) : 'approved'
      // `flatMap` drops the empty array, so a line without a description leaves no stray comma:
      // "Paper", "" and "Ink" become "Paper, Ink".
      const bought = lines.flatMap(({ desc }) => desc || []).join(', ')
      return { cells: [date, number, payee, category, bought, net, tax, total, status], link: { of, id } }
    })
  return {
    title: 'Expense Register',
    cols: [
      ...dates('Date'),
      ...codes('No.'),
      ...texts('Paid to', 'Category', 'What was bought'),
      ...amounts('Net', 'Tax', 'Total'),
      ...states('Status'),
    ],
    rows,
    foot: totals(rows, [5, 6, 7], 4),
  }
}

export function install() {
  report({
    key: 'expcat',
    group: 'Expenses',
    title: 'Expenses by category',
    description: 'What the money was spent on, month by month',
    build: byCategory,
  })
  report({
    key: 'explist',
    group: 'Expenses',
    title: 'Expense register',
    description: 'Every expense with its tax and state',
    build: register,
  })
}
