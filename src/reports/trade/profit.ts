import { balances } from '../../books/balances'
import type { Company } from '../../core/company'
import { adjustedValue } from '../../core/stock/costing'
import { kindOfEntry } from '../../core/stock/stock'
import { T } from '../../core/trade/doctypes'
import { expNet } from '../../core/trade/expenses'
import { datedIn, salesNet, turnover } from '../../core/trade/turnover'
import { fdate, monthEnd, monthStart } from '../../core/values/dates'
import type { Period } from '../../core/values/periods'
import { groupBy, num } from '../../core/values/values'
import { TAX_LEDGERS } from '../../tax/gst'
import type { ReportFilter } from '../filter'
import { monthsOf, shortMonth } from '../periods'
import { amounts, type Report, type ReportRow, type RowLink, texts, toLedger } from '../report'
import { report } from '../reports'

const add = (one: readonly number[], other: readonly number[]) => one.map((amount, at) => amount + (other[at] ?? 0))
const minus = (amounts: readonly number[]) => amounts.map(amount => -amount)

/** The part of a month that lies in a period. */
function within({ from, to }: Period, month: string): Period {
  const [first, last] = [monthStart(month), monthEnd(month)]
  return { from: first < from ? from : first, to: last > to ? to : last }
}

/** What was written off. Goods that moved elsewhere, or into others, were not. */
const writtenOff = (company: Company, { from, to }: Period) =>
  datedIn(company.stockAdj, from, to)
    .filter(entry => num(entry.qty) < 0 && !kindOfEntry(entry).value)
    .reduce((sum, entry) => sum - adjustedValue(company, entry), 0)

function profit(company: Company, filter: ReportFilter): Report {
  const { months, note } = monthsOf(filter, [...company.docs, ...company.expenses, ...company.stockAdj])
  const periods = months.map(month => within(filter, month))
  const figures = periods.map(period => turnover(company, period))
  const returns = figures.map(({ sales }) =>
    sales.reduce((sum, doc) => (T[doc.type]?.sale === -1 ? sum - salesNet(company, doc) : sum), 0),
  )
  const net = figures.map(({ net }) => net)
  const cogs = figures.map(({ cogs }) => cogs)
  const gross = add(net, minus(cogs))
  const categories = new Map<string, number[]>()
  for (const [at, { expenses }] of figures.entries())
    for (const [category, spent] of groupBy(expenses, ({ category }) => category || 'Other')) {
      const sums = categories.get(category) ?? months.map(() => 0)
      sums[at] = spent.reduce((sum, expense) => sum + expNet(company, expense), 0)
      categories.set(category, sums)
    }
  const nonStock = figures.map(({ nonStock }) => nonStock)
  const landed = figures.map(({ landed }) => -landed)
  const losses = periods.map(period => writtenOff(company, period))
  const spent = [...categories.values(), nonStock, landed, losses].reduce(add)
  const left = add(gross, minus(spent))

  const row = (name: string, amounts: readonly number[], more?: Partial<ReportRow>): ReportRow => ({
    cells: [name, ...amounts, amounts.reduce((sum, amount) => sum + amount, 0)],
    ...more,
  })
  const bold = true
  return {
    title: 'Profit & Loss',
    cols: [...texts('Account'), ...amounts(...months.map(shortMonth), 'Total')],
    rows: [
      row('Sales (excl. tax)', add(net, returns), { link: { rep: 'sales' } }),
      row('Less: sales returns', minus(returns)),
      row('Net revenue', net, { bold }),
      row('Cost of goods sold', minus(cogs), { link: { rep: 'itemprofit' } }),
      row('Gross profit', gross, { bold }),
      { cells: ['— Expenses —'] },
      ...[...categories]
        .sort(([a], [b]) => a.localeCompare(b))
        .map(([name, sums]) => row(`  ${name}`, minus(sums), { link: toLedger(`X:${name}`) })),
      row('  Non-stock purchases', minus(nonStock)),
      ...(landed.some(Boolean)
        ? [row('  Added to the cost of stock', minus(landed), { link: { rep: 'landrep' } })]
        : []),
      row('  Stock write-offs', minus(losses)),
      row('Total expenses', minus(spent), { bold }),
      row('NET PROFIT / (LOSS)', left, { bold }),
    ],
    chart: {
      labels: months.map(month => shortMonth(month).slice(0, 3)),
      series: [
        { n: 'Revenue', c: '#c2410c', v: net },
        { n: 'Costs & expenses', c: '#e11d48', v: add(spent, cogs) },
        { n: 'Net profit', c: '#15803d', v: left, line: true },
      ],
    },
    note,
  }
}

type Amount = [name: string, amount: number, link: RowLink]

/** What the company owns and owes on a day, in a few words. The ledgers know it for every day. */
function position(company: Company, { to }: ReportFilter): Report {
  const ledgers = balances(company, undefined, to)
  const balance = (...ids: string[]) => ids.reduce((sum, id) => sum + (ledgers.get(id) ?? 0), 0)
  /** What some ledgers hold on one side. */
  const owed = (way: 1 | -1, ...prefixes: string[]) =>
    [...ledgers].reduce(
      (sum, [id, amount]) => (prefixes.some(prefix => id.startsWith(prefix)) ? sum + Math.max(way * amount, 0) : sum),
      0,
    )
  const assets: Amount[] = [
    ...company.accounts.map(({ id, name }): Amount => [name, balance(`A:${id}`), { rep: 'cash', account: id }]),
    ['Customers owe you (receivable)', owed(1, 'C:', 'CASH_CUST'), { rep: 'recv' }],
    ['Stock value (at average cost)', balance('STOCK'), { rep: 'stock' }],
  ]
  const debts: Amount[] = [
    ['You owe suppliers (payable)', owed(-1, 'S:'), { rep: 'payb' }],
    ['Unpaid expenses', -balance('AP_EXP'), toLedger('AP_EXP')],
    ['Tax payable (output − input)', -balance(...TAX_LEDGERS.out, ...TAX_LEDGERS.in, 'TAX_OTH'), { rep: 'vat' }],
  ]
  const sum = (rows: Amount[]) => rows.reduce((total, [, amount]) => total + amount, 0)
  const list = (rows: Amount[]) =>
    rows.map(([name, amount, link]): ReportRow => ({ cells: [`  ${name}`, amount], link }))
  return {
    title: `Financial Position as of ${fdate(company, to)}`,
    cols: [...texts('Item'), ...amounts('Amount')],
    rows: [
      { cells: ['ASSETS'], bold: true },
      ...list(assets),
      { cells: ['Total assets', sum(assets)], bold: true },
      { cells: ['LIABILITIES'], bold: true },
      ...list(debts),
      { cells: ['Total liabilities', sum(debts)], bold: true },
      { cells: ['NET WORTH (assets − liabilities)', sum(assets) - sum(debts)], bold: true },
    ],
    note: 'Simple position from this app’s records. Ask your accountant for a full balance sheet. Cheques count from their own date.',
  }
}

export function install() {
  report({
    key: 'pl',
    group: 'Accounts',
    title: 'Profit & loss (monthly)',
    description: 'Income, cost of goods, expenses and profit by month',
    right: 'cost',
    build: profit,
  })
  report({
    key: 'fin',
    group: 'Accounts',
    title: 'Financial position (quick)',
    description: 'What you own and owe today',
    right: 'cost',
    asOf: true,
    build: position,
  })
}
