/*
 * Builds a monthly profit and loss and a short financial position, both tied to the ledgers. The
 * first takes its details from documents, expenses and stock entries, but cost of goods and net
 * profit from the books, and puts the difference into a row of its own. The second starts with the
 * ledger balances of a day and hands them out to named rows until none is left. In both, what no
 * named row explains still shows up, so the totals agree with the books.
 */
import { balances } from '../../books/balances'
import { bookMonths } from '../../books/journal'
import { CAPITAL, GRP, inProfit, ledgerInfo } from '../../books/ledgers'
import { plFigures } from '../../books/statements'
import type { Company } from '../../core/company'
import { isOwed } from '../../core/money/money'
import { adjustedValue } from '../../core/stock/costing'
import { kindOfEntry } from '../../core/stock/stock'
import { T } from '../../core/trade/doctypes'
import { datedIn, salesNet, turnover } from '../../core/trade/turnover'
import { fdate, monthEnd } from '../../core/values/dates'
import { type Period, within } from '../../core/values/periods'
import { groupBy, num } from '../../core/values/values'
import { TAX_LEDGERS } from '../../tax/gst'
import type { ReportFilter } from '../filter'
import { monthsOf, shortMonth } from '../periods'
import { amounts, type Report, type ReportRow, type RowLink, texts, toLedger } from '../report'
import { report } from '../reports'

/**
 * Adds month by month. The result is as long as the first list, and a month missing in the second
 * counts as 0.
 */
const add = (one: readonly number[], other: readonly number[]) => one.map((amount, at) => amount + (other[at] ?? 0))
const minus = (amounts: readonly number[]) => amounts.map(amount => -amount)

/** What was written off. Goods that moved elsewhere, or into others, were not. */
const writtenOff = (company: Company, { from, to }: Period) =>
  datedIn(company.stockAdj, from, to)
    .filter(entry => num(entry.qty) < 0 && !kindOfEntry(entry).value)
    .reduce((sum, entry) => sum - adjustedValue(company, entry), 0)

/** The days at the end of all months in which something was booked. */
const bookedMonths = (company: Company) => Array.from(bookMonths(company).keys(), month => ({ date: monthEnd(month) }))

/**
 * What documents and expenses tell of each month, and in one row whatever else the books have: salaries, vouchers, goods
 * that were found. So the profit is that of the ledgers.
 */
function profit(company: Company, filter: ReportFilter): Report {
  // From here on the arrays hold one number per month in the order of months. That shared position
  // is what lets add and minus combine them.
  const { months, note } = monthsOf(filter, bookedMonths(company))
  const periods = months.map(month => within(filter, month))
  const figures = periods.map(period => turnover(company, period))
  const booked = periods.map(({ from, to }) => plFigures(company, from, to))
  // Returns lower the net sales, so their sign is turned here. With a return of -100 and net sales
  // of 900, this is 100, and the first row of the report shows 1000.
  const returns = figures.map(({ sales }) =>
    sales.reduce((sum, doc) => (T[doc.type]?.sale === -1 ? sum - salesNet(company, doc) : sum), 0),
  )
  const net = figures.map(({ net }) => net)
  // The cost comes from the ledger COGS, and is 0 for a month without it.
  const cogs = booked.map(({ g }) => g.direxp?.find(({ id }) => id === 'COGS')?.amount ?? 0)
  const gross = add(net, minus(cogs))
  const categories = new Map<string, number[]>()
  for (const [at, { expenses }] of figures.entries())
    for (const [category, spent] of groupBy(expenses, ({ category }) => category || 'Other')) {
      // A category starts with a 0 for each month, so months without such an expense keep their
      // place.
      const sums = categories.get(category) ?? months.map(() => 0)
      sums[at] = spent.reduce((sum, { net }) => sum + net, 0)
      categories.set(category, sums)
    }
  const nonStock = figures.map(({ nonStock }) => nonStock)
  // Negative, because costs that were added to the stock are taken off the expenses again.
  const landed = figures.map(({ landed }) => -landed)
  const losses = periods.map(period => writtenOff(company, period))
  // The profit of the ledgers is given, and the expenses follow from it. A gross profit of 600
  // with 250 left means that 350 was spent.
  const left = booked.map(({ net }) => net)
  const spent = add(gross, minus(left))
  // What the named expenses don't explain. If 350 was spent and categories, non-stock purchases,
  // landed costs and losses make 200 + 50 - 20 + 30 = 260, the other 90 lands here. reduce needs
  // no start value, since three lists are there even without a category.
  const others = add(spent, minus([...categories.values(), nonStock, landed, losses].reduce(add)))

  // Appends the total of the months as the last cell, which matches the column 'Total'.
  const row = (name: string, amounts: readonly number[], more?: Partial<ReportRow>): ReportRow => ({
    cells: [name, ...amounts, amounts.reduce((sum, amount) => sum + amount, 0)],
    words: true,
    ...more,
  })
  /** A row that most companies don't need. */
  const rare = (...[name, amounts, more]: Parameters<typeof row>) =>
    amounts.some(amount => isOwed(company, Math.abs(amount))) ? [row(name, amounts, more)] : []
  const bold = true
  // Costs are turned negative in the rows, so a column can be read downwards: 1000 - 400 = 600,
  // and 600 - 350 = 250. The chart keeps them positive and adds the cost of goods, here 750.
  return {
    title: 'Profit & Loss',
    cols: [...texts('Account'), ...amounts(...months.map(shortMonth), 'Total')],
    rows: [
      row('Sales (excl. tax)', add(net, returns), { link: { rep: 'sales' } }),
      row('Less: sales returns', minus(returns)),
      row('Net revenue', net, { bold }),
      row('Cost of goods sold', minus(cogs), { link: { rep: 'itemprofit' } }),
      row('Gross profit', gross, { bold }),
      { cells: ['— Expenses —'], words: true },
      ...[...categories]
        .sort(([a], [b]) => a.localeCompare(b))
        .map(([name, sums]) => row(`  ${name}`, minus(sums), { words: undefined, link: toLedger(`X:${name}`) })),
      row('  Non-stock purchases', minus(nonStock)),
      ...rare('  Added to the cost of stock', minus(landed), { link: { rep: 'landrep' } }),
      row('  Stock write-offs', minus(losses)),
      ...rare('  Salaries, vouchers & other entries', minus(others), { link: { rep: 'pl_acc', cc: '' } }),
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

/** What belongs to the owners, by nature or by group: all else is owned or owed. */
const isEquity = (group: string) => inProfit(group) || GRP.get(group)?.sec === CAPITAL

/** What the company owns and owes on a day, in a few words. The ledgers know it for every day. */
function position(company: Company, { to }: ReportFilter): Report {
  // A map of its own, because take deletes from it. Ledgers of the owners are left out at the
  // start, which makes the net worth the sum of what remains.
  const left = new Map([...balances(company, undefined, to)].filter(([id]) => !isEquity(ledgerInfo(company, id).group)))
  /** Takes ledgers out, and answers what they hold: altogether, or those with a balance on one side. */
  function take(fits: (id: string) => boolean, side?: 1 | -1): number {
    let sum = 0
    for (const [id, balance] of left) {
      // A balance on the other side stays in the map for a later row. A customer with -50 is no
      // receivable and ends up among the other debts. A balance of 0 fits either side.
      if (!fits(id) || (side && side * balance < 0)) continue
      sum += balance
      // A ledger that was counted is gone, so no later row can count it twice.
      left.delete(id)
    }
    return sum
  }
  const one =
    (...ids: string[]) =>
    (id: string) =>
      ids.includes(id)
  const any = () => true
  // The calls to take run in the order written, so particular rows must come before those that
  // take anything. Accounts are taken without a side: an overdrawn one stays here as a negative
  // asset.
  const assets: Amount[] = [
    ...company.accounts.map(({ id, name }): Amount => [name, take(one(`A:${id}`)), { rep: 'cash', account: id }]),
    ['Customers owe you (receivable)', take(id => id.startsWith('C:') || id === 'CASH_CUST', 1), { rep: 'recv' }],
    ['Stock value (at average cost)', take(one('STOCK')), { rep: 'stock' }],
  ]
  // Debts have negative balances in the ledgers and are turned to read as positive amounts. For
  // tax both directions are summed first: -100 on sales and 40 on purchases leave 60 to pay.
  const debts: Amount[] = [
    ['You owe suppliers (payable)', -take(id => id.startsWith('S:'), -1), { rep: 'payb' }],
    ['Unpaid expenses', -take(one('AP_EXP')), toLedger('AP_EXP')],
    ['Tax payable (output − input)', -take(one(...TAX_LEDGERS.out, ...TAX_LEDGERS.in, 'TAX_OTH')), { rep: 'vat' }],
  ]
  // Such as advances and equipment.
  assets.push(['Other assets', take(any, 1), { rep: 'bs' }])
  // Empties the map: the line before took what was positive or 0, so only negative balances are
  // left.
  debts.push(['Other debts (loans, salaries)', -take(any, -1), { rep: 'bs' }])
  const sum = (rows: Amount[]) => rows.reduce((total, [, amount]) => total + amount, 0)
  const list = (rows: Amount[]) =>
    rows.map(
      ([name, amount, link]): ReportRow => ({
        cells: [`  ${name}`, amount],
        words: 'account' in link ? undefined : true,
        link,
      }),
    )
  return {
    title: `Financial Position as of ${fdate(company, to)}`,
    cols: [{ label: 'Item', whole: 'Particulars' }, ...amounts('Amount')],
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
