/*
 * Builds the expenses screen: figures on top, then tabs with the list and the charts, and an
 * export to a spreadsheet. The drawing functions read the current company, period and settings
 * when they are called and keep no state of their own. `install` hooks the screen into the menu,
 * the views and the shortcuts. Opening, paying and deleting an expense is left to the dialogs that
 * the row actions call.
 */
import { qfmt } from '../../core/money/money'
import { amountCell, priceCell, xlsxBlob } from '../../core/output/sheets'
import { differences } from '../../core/records/lists'
import { byId } from '../../core/records/records'
import { type Expense, expAmount, expPaid, expQty, expStatus, expTotals, openExpenses } from '../../core/trade/expenses'
import { spendingIn } from '../../core/trade/turnover'
import { action, onClick, ROW } from '../../core/ui/actions'
import { openDialogs } from '../../core/ui/dialogs'
import { drawFigures } from '../../core/ui/figures'
import { typedNames } from '../../core/ui/forms/options'
import { dashRange } from '../../core/ui/forms/period'
import { inDates } from '../../core/ui/list/filters'
import { list } from '../../core/ui/list/list'
import { drawListTabs, type ListTab, toAddTo } from '../../core/ui/list/tabs'
import { saveFile } from '../../core/ui/output/save'
import { stateColumn } from '../../core/ui/pills'
import { CO, counted, F, money, SET } from '../../core/ui/state'
import { lastMonths, monthEnd, nameOfMonth, today } from '../../core/values/dates'
import { called, isGiven } from '../../core/values/given'
import { type Html, html } from '../../core/values/html'
import { num, sumsBy } from '../../core/values/values'
import { barChart, CAT_COLORS, donut } from '../../printing/charts'
import { SHORTCUTS } from '../../shell/menu/keys.view'
import { fileActs } from '../../shell/menu/listacts.view'
import { NAV, VIEWS } from '../../shell/menu/menu.view'
import { reportAct } from '../../shell/reportlinks.view'
import { delExp, expModal, expPayModal, receiptAction } from './expense.view'

/** Categories have their colours by their place in Settings. */
function colorOf(category: string): string {
  // A category that isn't in Settings gives −1 and takes the last colour. Places beyond the
  // palette start again at its first colour, so a long list of categories shares colours.
  const at = SET().expCats.indexOf(category)
  return CAT_COLORS.at(at < 0 ? -1 : at % CAT_COLORS.length) ?? ''
}

const drawCategory = (name: string) => html`<span class="kind" style="--c: ${colorOf(name)}">${called(name)}</span>`

/**
 * One piece is named without its quantity: three of Diesel and one Wash read "3 × Diesel, Wash".
 */
const whatFor = ({ lines }: Expense) =>
  lines.map(line => (expQty(line) === 1 ? line.desc : `${qfmt(CO(), line.qty)} × ${line.desc}`)).join(', ')

const toAddExpense = () => ({ label: '+ Add expense', keys: 'Alt+E', on: onClick(expModal) })

/**
 * The list takes its rows from the company's expenses, but total and status are worked out when a
 * row is drawn, since they aren't stored with the expense.
 */
const expenses = list<Expense>({
  key: 'expenses',
  title: 'Expenses',
  of: 'expenses',
  rows: () => CO().expenses,
  // The status of an expense depends on its payments, which are kept apart from it. A payment that
  // differs from before therefore leads back to the expense it belongs to.
  *touches({ expenses, payments }, before) {
    for (const { expId } of differences(before.payments, payments)) yield byId(expenses, expId)
  },
  order: () => ({ by: 'date', down: true }),
  hint: 'Search payee, item bought, bill no.',
  columns: [
    { key: 'date', label: 'Date', kind: 'date', value: ({ date }) => date },
    { key: 'number', label: 'No.', kind: 'code', value: ({ number }) => number, extra: true },
    { key: 'payee', label: 'Paid to', value: ({ payee }) => payee, badged: true },
    {
      key: 'category',
      label: 'Category',
      value: ({ category }) => category,
      words: ({ category }) => isGiven(category),
      draw: (_, { category }) => drawCategory(category),
    },
    { key: 'lines', label: 'What was bought', value: whatFor, extra: true },
    { key: 'ref', label: 'Bill no.', value: ({ ref }) => ref, hidden: true },
    {
      key: 'desc',
      label: 'Description',
      // Left empty where it would repeat the column of what was bought. A trip described as
      // "Mileage · Delivery" differs from the text of its line and is shown.
      value: expense => (expense.desc === whatFor(expense) ? '' : expense.desc),
      behind: 'lines',
    },
    { key: 'total', label: 'Total', kind: 'money', value: expense => expTotals(CO(), expense).total, total: true },
    stateColumn(expense => expStatus(CO(), expense)),
  ],
  filters: [
    {
      key: 'category',
      label: 'Category',
      chips: true,
      options: () => [['', 'All categories'], ...typedNames(SET().expCats)],
      draw: drawCategory,
      keeps: chosen => expense => expense.category === chosen,
    },
    ...inDates,
  ],
  actions: [
    {
      key: 'pay',
      label: 'Pay',
      icon: 'banknote',
      on: onClick(expPayModal, ROW),
      // The status is worked out from the payments, so a partly paid or overdue expense can still
      // be paid.
      when: expense => expStatus(CO(), expense) !== 'paid',
    },
    { key: 'edit', label: 'Edit', icon: 'pencil', on: onClick(expModal, ROW) },
    { key: 'copy', label: 'Copy', icon: 'copy', on: onClick(expModal, '', ROW) },
    receiptAction,
    { key: 'del', label: 'Delete', icon: 'trash-2', on: onClick(delExp, ROW) },
  ],
  buttons: ['edit', 'pay', 'copy'],
  open: 'edit',
  summary: found => html`<b>${counted(found.length, 'expense')}</b>`,
  add: toAddExpense,
  empty: 'No expenses yet. Add rent, salaries, bills, fuel and anything else you spend on.',
  files: false,
})

const exportExp = action('exportExp', { right: 'export', view: 'exp' }, async () => {
  // Held for the whole export, so that the rows and their rounding come from one company although
  // the file is written asynchronously.
  const company = CO()
  const round = (amount: number) => amountCell(company, amount)
  // Gives one row for each line of the expense, with the details of the expense repeated in each
  // of them.
  const rowsOf = (expense: Expense) =>
    expense.lines.map((line, at) => {
      const { date, number, payee, category, ref, desc } = expense
      const sums = [
        round(expTotals(company, expense).total),
        round(expPaid(company, expense)),
        expStatus(company, expense),
      ]
      // Total, paid and status stand in the first row of an expense only, so that adding up a
      // column counts them once. With two lines the first row has 14 cells and the second ends
      // after 11.
      return [
        ...[date, number, payee, category, ref, desc, line.desc],
        ...[
          expQty(line),
          priceCell(company, line.price),
          num(line.tax),
          round(expAmount(line) * (1 + num(line.tax) / 100)),
        ],
        ...(at ? [] : sums),
      ]
    })
  // The order has to match the cells in `rowsOf`: seven that describe, four for the line and three
  // for the whole expense.
  const head = [
    ...['Date', 'No.', 'Paid to', 'Category', 'Bill no.', 'Description', 'Item'],
    ...['Qty', 'Price', 'Tax %', 'Line total', 'Expense total', 'Paid', 'Status'],
  ]
  function* rows() {
    yield head
    // Takes all expenses of the company, whatever the list on the screen is filtered by.
    for (const expense of company.expenses) yield* rowsOf(expense)
  }
  await saveFile('expenses.xlsx', await xlsxBlob([['Expenses', rows()]]))
})

/** What was spent in each of the last six months. */
function drawMonths(): Html {
  const company = CO()
  const months = lastMonths(6)
  // Follows the order of `months`, from which the labels are made too, so each bar stands under
  // its own month. A month without spending gives 0 and keeps its place.
  const spent = months.map(first => spendingIn(company, first, monthEnd(first)).reduce((sum, { net }) => sum + net, 0))
  return barChart(company, months.map(nameOfMonth), [{ n: 'Expenses (excl. tax)', v: spent, c: '#db2777' }])
}

/** What was spent in the period of the screen, by category. */
export function drawShares(center = 'Spent'): Html {
  // Also for use outside this screen, with another text in the middle. Amounts are without tax,
  // and spending that has no category is gathered under "Other".
  const company = CO()
  const { from, to } = dashRange()
  const spent = sumsBy(
    spendingIn(company, from, to),
    ({ category }) => category || 'Other',
    ({ net }) => net,
  )
  // Colours go by the place in this result and not by the place in Settings, as they do in
  // `colorOf`.
  const parts = spent.map(([n, v], rank) => ({ n, v, c: CAT_COLORS[rank % CAT_COLORS.length] ?? '' }))
  return donut(company, parts, { label: 'Expenses by category', center })
}

/**
 * A tab that draws itself instead of listing records. It offers the same button for a new expense
 * as the list.
 */
const charts = {
  add: toAddExpense,
  draw: (head: Html) => html`
    <section class="card">
      ${head}
      <div class="in cards tbl">
        <section class="w7"><h2>Last six months</h2>${drawMonths()}</section>
        <section class="w5"><h2>${dashRange().lbl} by category</h2>${drawShares()}</section>
      </div>
    </section>`,
}

/** The parts of the screen. */
export const expenseTabs: ListTab[] = [
  { key: 'all', title: 'Expenses', list: expenses },
  { key: 'charts', title: 'Charts', list: charts },
]

function drawSums(): Html {
  const company = CO()
  const period = dashRange()
  const found = spendingIn(company, period.from, period.to)
  // The total includes tax, which the note below names separately, while the two charts add up net
  // amounts.
  const [total, tax] = [found.reduce((sum, { total }) => sum + total, 0), found.reduce((sum, { tax }) => sum + tax, 0)]
  // Not limited to the period: an expense from long ago counts here until it is paid in full.
  const open = openExpenses(company)
  return drawFigures([
    {
      label: `Spent · ${period.lbl.toLowerCase()}`,
      value: money(total),
      note: `${counted(found.length, 'entry', 'entries')} · tax ${money(tax)}`,
      color: '#db2777',
    },
    {
      label: 'Unpaid expenses',
      value: money(open.reduce((sum, { left }) => sum + left, 0)),
      note: `${qfmt(company, open.length)} not fully paid`,
      color: '#b45309',
    },
  ])
}

/**
 * Adds to lists that are shared with the rest of the program, so it has to run once; a second run
 * would put the menu entry and the shortcut there twice.
 */
export function install() {
  NAV.push({
    k: 'exp',
    n: 'Expenses',
    ic: '↯',
    c: '#db2777',
    f: 'exp',
    sub: 'What you spent, on what, with whom and when',
    // Dates are texts with the year first, so comparing them as text follows the calendar. An
    // expense due today isn't overdue yet, and one without a due date isn't counted.
    count: () => openExpenses(CO()).filter(({ expense: { due } }) => due && due < today()).length,
    counted: 'overdue expenses',
    lists: () => expenseTabs,
  })
  // A function, so the figures and tabs are worked out anew whenever the screen is drawn.
  VIEWS.exp = () => ({
    fill: true,
    acts: [
      toAddTo('exp', expenseTabs),
      reportAct('Expense report', 'expcat'),
      ...fileActs('expenses', onClick(exportExp)),
    ],
    html: html`${drawSums()}${drawListTabs('exp', expenseTabs)}`,
  })
  // `toAddExpense` names the same keys, so the two have to change together.
  SHORTCUTS.push({
    keys: 'Alt+E',
    says: 'new expense',
    // Also over another dialog, which stays as it is.
    when: () => F('exp') && !openDialogs().some(({ key }) => key === 'expense'),
    run: () => expModal(),
  })
}
