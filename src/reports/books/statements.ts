/*
 * Turns the ledger balances into the profit and loss, the balance sheet and a set of ratios. The
 * amounts per group come from plFigures for a range and from bsFigures for a day; the code here
 * orders them into sections and links each ledger to its statement. The balance sheet adds the
 * profit to the liabilities side and reports whether both sides agree. The ratios combine both
 * sources, so they mix balances at the end of the range with sales and costs over it.
 */
import { OPENING } from '../../books/entries'
import { journal } from '../../books/journal'
import { GROUPS, inProfit, ledgerInfo } from '../../books/ledgers'
import { bsFigures, type LedgerAmount, plFigures } from '../../books/statements'
import type { Company } from '../../core/company'
import { halfCoin, inCoins, money, moneyRound } from '../../core/money/money'
import { daysBetween, fdate } from '../../core/values/dates'
import { given } from '../../core/values/given'
import { COST_CENTRE, ofCentre, type ReportFilter } from '../filter'
import { amounts, type Cell, ledgerNames, numbers, type Report, type ReportRow, toLedger, words } from '../report'
import { OF_LEDGERS, report } from '../reports'

const head = (...cells: Cell[]): ReportRow => ({ cells, bold: true })

const ledgerRow = (indent: string, { id, name, amount }: LedgerAmount): ReportRow => ({
  cells: [indent + name, amount],
  link: toLedger(id),
})

function profitAndLoss(company: Company, { from, to, cc }: ReportFilter): Report {
  const { g, gross, net } = plFigures(company, from, to, cc)
  // Groups appear in the order they are named, with the largest amount first inside each. A group
  // without ledgers gives no rows. The sort works on a copy and leaves the figures as they were.
  const ledgers = (...groups: string[]) =>
    groups.flatMap(group =>
      (g[group] ?? []).toSorted((a, b) => b.amount - a.amount).map(ledger => ledgerRow('   ', ledger)),
    )
  return {
    title: `Profit & Loss${ofCentre(cc)}`,
    cols: [...ledgerNames(company, 'Account'), ...amounts('Amount')],
    rows: [
      head('INCOME'),
      ...ledgers('sales', 'dirinc'),
      head('DIRECT COSTS'),
      ...ledgers('purch', 'direxp'),
      head('GROSS PROFIT', gross),
      head('OTHER INCOME'),
      ...ledgers('indinc'),
      head('EXPENSES'),
      ...ledgers('indexp'),
      head(net < 0 ? 'NET LOSS' : 'NET PROFIT', net),
    ],
  }
}

/** The day of the first entry that earned or cost something. */
const firstProfit = (company: Company) =>
  journal(company).find(({ lines }) => lines.some(({ a }) => inProfit(ledgerInfo(company, a).group)))?.date

function balanceSheet(company: Company, { to }: ReportFilter): Report {
  const { g, tot, assets, liab, pl, diff } = bsFigures(company, to)
  const sections = (nature: string) => {
    // A group with no ledgers in the figures is skipped, and a section heading is drawn just for
    // sections that still have a group.
    const groups = GROUPS.filter(({ id, nat }) => nat === nature && g[id])
    // A set keeps the order of first appearance, so sections follow the order of GROUPS. Inside a
    // group, ledgers are sorted by size without the sign, which keeps a large negative balance
    // near the top.
    return [...new Set(groups.map(({ sec }) => sec))].flatMap(section => [
      head(section),
      ...groups
        .filter(({ sec }) => sec === section)
        .flatMap(({ id, n }) => [
          { cells: [`  ${n}`, undefined, tot(id)] },
          ...(g[id] ?? [])
            .toSorted((a, b) => Math.abs(b.amount) - Math.abs(a.amount))
            .map(ledger => ledgerRow('      ', ledger)),
        ]),
    ])
  }
  // Sums of fractions may differ by a trace, so a gap below half a coin still counts as balanced.
  // From half a coin on, the note tells the difference.
  const isEven = Math.abs(diff) < halfCoin(company)
  return {
    title: `Balance Sheet as of ${fdate(company, to)}`,
    cols: [...ledgerNames(company, 'Particulars'), ...amounts('Ledger', 'Total')],
    rows: [
      head('ASSETS'),
      ...sections('A'),
      head('TOTAL ASSETS', undefined, assets),
      head('LIABILITIES & EQUITY'),
      ...sections('L'),
      {
        cells: [`  ${given('Profit & loss (retained + this period)')}`, undefined, pl],
        link: { rep: 'pl_acc', from: firstProfit(company), cc: '' },
      },
      head('TOTAL LIABILITIES & EQUITY', undefined, liab + pl),
    ],
    note: isEven ? 'Balanced ✓ Assets = Liabilities + Equity' : `Out of balance by ${money(company, diff)}`,
  }
}

function ratios(company: Company, { from, to }: ReportFilter): Report {
  const { tot, pl } = bsFigures(company, to)
  const profit = plFigures(company, from, to)
  // Adds up the groups of one section by its exact name. A name that matches no section gives 0
  // rather than an error.
  const section = (name: string) => GROUPS.reduce((sum, { id, sec }) => (sec === name ? sum + tot(id) : sum), 0)
  const [assets, liabilities] = [section('Current assets'), section('Current liabilities')]
  const sales = profit.tot('sales')
  // Cost of sales is direct expenses plus purchases. It is the base for both payable days and
  // stock days.
  const costOfSales = profit.tot('direxp') + profit.tot('purch')
  // Before the first entry, nobody owed anything.
  const first = journal(company).find(({ date }) => date > OPENING)?.date ?? from
  // Both ends count, so 1 to 31 January is 31 days. If the first entry is of 11 January, it is 21,
  // as the empty days before it would stretch the day ratios. At least one day is kept.
  const days = Math.max(1, daysBetween(first > from ? first : from, to) + 1)
  // A zero base gives 0 instead of infinity. With 5000 owed by customers, sales of 20000 and 31
  // days, the result is 5000 / 20000 * 31 = 7.75 days.
  const part = (amount: number, whole: number, times = 1) => (whole ? moneyRound((amount / whole) * times) : 0)
  // Working capital is the one plain amount among ratios, so it is rounded to coins and carries
  // the currency as its note. Equity includes the profit up to the end date, not just that of the
  // range.
  const rows: [name: string, value: number, note: string][] = [
    ['Current ratio (current assets ÷ current liabilities)', part(assets, liabilities), '2.0 or more is comfortable'],
    ['Quick ratio (without stock)', part(assets - tot('stock'), liabilities), '1.0 or more'],
    ['Gross margin %', part(profit.gross, sales, 100), 'per cent'],
    ['Net margin %', part(profit.net, sales, 100), 'per cent'],
    ['Receivable days (how long customers take to pay)', part(tot('debtors'), sales, days), 'days'],
    ['Payable days', part(tot('creditors'), costOfSales, days), 'days'],
    ['Stock days', part(tot('stock'), costOfSales, days), 'days'],
    ['Working capital', inCoins(company, assets - liabilities), company.settings.currency],
    ['Return on equity %', part(profit.net, tot('capital') + tot('reserves') + pl, 100), 'per cent'],
  ]
  return {
    title: 'Ratio Analysis',
    // Days and per cent have decimals also where money has none.
    cols: [...words('Ratio'), ...numbers('Value'), ...words('Note')],
    rows: rows.map(cells => ({ cells })),
  }
}

export function install() {
  const common = { group: 'Accounts', feature: 'acct', right: 'cost' } as const
  report({
    ...common,
    key: 'pl_acc',
    title: 'Profit & loss (ledgers)',
    description: 'Income, costs and profit from the books',
    picks: [COST_CENTRE],
    build: profitAndLoss,
  })
  // The later spread wins where both set the same field, so settings in OF_LEDGERS take precedence
  // over the common ones.
  report({
    ...common,
    ...OF_LEDGERS,
    key: 'bs',
    title: 'Balance sheet',
    description: 'What the company owns and owes',
    asOf: true,
    build: balanceSheet,
  })
  report({
    ...common,
    key: 'ratios',
    title: 'Ratio analysis',
    description: 'Liquidity, margins and how fast money comes in',
    build: ratios,
  })
}
