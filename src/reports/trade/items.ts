/*
 * Reports what was sold by item, what the items earned, and what one customer bought. The first
 * two start from `soldItems` and get an extra row for what no item accounts for, which brings
 * sales in line with the turnover and costs in line with the account `COGS`. Charts and feet pick
 * cells by their column number, so moving a column means changing those numbers, too.
 */
import { balances } from '../../books/balances'
import { goodsCosts } from '../../books/goods'
import type { Company } from '../../core/company'
import { isOwed } from '../../core/money/money'
import { allBy, byId } from '../../core/records/records'
import { T } from '../../core/trade/doctypes'
import { inTurnover, rate } from '../../core/trade/documents'
import { lineNet } from '../../core/trade/figures'
import { turnover } from '../../core/trade/turnover'
import { inOrder, num } from '../../core/values/values'
import { soldItems } from '../../documents/bestsellers'
import { CUSTOMER, type ReportFilter } from '../filter'
import { inRange } from '../periods'
import { amounts, codes, dates, hint, numbers, type Report, type ReportRow, texts, toLedger, totals } from '../report'
import { report } from '../reports'

/**
 * Sales may come without an item, and their rows then have no link.
 */
const toItem = (id: string | undefined): ReportRow['link'] => (id ? { of: 'items', id } : undefined)

/** The ten best. There is only room for the beginning of their names. */
const labelsOf = (rows: readonly ReportRow[]) => rows.slice(0, 10).map(({ cells: [name] }) => String(name).slice(0, 9))
/**
 * Cut to the same ten rows as `labelsOf`, so that each value stands at its name.
 */
const valuesIn = (rows: readonly ReportRow[], column: number) =>
  rows.slice(0, 10).map(({ cells }) => Number(cells[column]))

function byItem(company: Company, filter: ReportFilter): Report {
  const sold = soldItems(company, filter)
  // The average price is the value by quantity, 300 for 4 giving 75. A quantity of 0 would divide
  // by zero and shows 0 instead.
  const rows = sold.map(
    ({ itemId, name, unit, qty, docs, value }): ReportRow => ({
      cells: [name, unit, qty, docs, qty ? value / qty : 0, value],
      link: toItem(itemId),
    }),
  )
  // Built before the row for shipping is added, which keeps shipping out of the bars.
  const chart = {
    labels: labelsOf(rows),
    series: [{ n: 'Sales', c: '#15803d', v: valuesIn(rows, 5) }],
    named: true as const,
  }
  // With it, the items make up the sales that all other reports tell.
  const shipping = turnover(company, filter).net - sold.reduce((sum, { value }) => sum + value, 0)
  // Adding decimals can leave a tiny rest, as 0.1 + 0.2 − 0.3 does. The limit keeps such a rest
  // from showing up as shipping.
  if (Math.abs(shipping) > 1e-6) rows.push({ cells: ['Shipping', '', undefined, undefined, undefined, shipping] })
  return {
    title: 'Sales by Item',
    cols: [...texts('Item', 'Unit'), ...numbers('Qty sold', 'Docs'), ...amounts('Avg price', 'Sales (excl. tax)')],
    rows,
    foot: totals(rows, [2, 5]),
    chart: sold.length ? chart : undefined,
  }
}

/** What items earned. All costs together are those in the books, also where somebody else than an item caused them. */
function profitByItem(company: Company, filter: ReportFilter): Report {
  const costs = goodsCosts(company, filter)
  const sold = new Map(soldItems(company, filter).map(item => [item.itemId, item]))
  // Takes in items that were sold and items that only caused costs. The set keeps an item that is
  // in both maps from being listed twice.
  const earned = [...new Set([...sold.keys(), ...costs.keys()])].flatMap(id => {
    const item = byId(company.items, id)
    const { name = item?.name, qty = 0, value = 0 } = sold.get(id) ?? {}
    const cost = costs.get(id ?? '') ?? 0
    // A sold item stays even if it cost nothing, an unsold one only if its cost is worth showing.
    // If the item's record isn't found there is no row, and its cost ends up in `others`.
    return item && (sold.has(id) || isOwed(company, Math.abs(cost)))
      ? { id, name, qty, value, cost, profit: value - cost }
      : []
  })
  const rows = earned
    .sort((a, b) => b.profit - a.profit)
    .map(({ id, name, qty, value, cost, profit }): ReportRow => {
      // Sales of 200 at a cost of 150 leave a profit of 50 and a margin of "25.0%". Without sales
      // nothing is divided: the margin is 0, which the cell shows as empty.
      const margin = value && `${((profit / value) * 100).toFixed(1)}%`
      return { cells: [name, qty, value, cost, profit, margin || ''], link: toItem(id) }
    })
  // What the books hold as cost beyond the items above. With 1000 in `COGS` and 940 on items, 60
  // is left, and it lowers the profit by as much.
  const others =
    (balances(company, filter.from, filter.to).get('COGS') ?? 0) - earned.reduce((sum, { cost }) => sum + cost, 0)
  const chart = {
    labels: labelsOf(rows),
    series: [
      { n: 'Sales', c: '#0e7490', v: valuesIn(rows, 2) },
      { n: 'Profit', c: '#15803d', v: valuesIn(rows, 4) },
    ],
    named: true as const,
  }
  // Added after sorting and after the chart's values were taken, so this row stays last and out of
  // the bars.
  if (isOwed(company, Math.abs(others)))
    rows.push({
      cells: ['Booked without an item', undefined, undefined, others, -others, ''],
      words: true,
      link: toLedger('COGS'),
    })
  return {
    title: 'Item Profitability',
    cols: [...texts('Item'), ...numbers('Qty sold'), ...amounts('Sales', 'Cost', 'Profit'), ...texts('Margin')],
    rows,
    foot: totals(rows, [2, 3, 4]),
    chart: earned.length ? chart : undefined,
  }
}

/** Everything that a customer bought. */
function history(company: Company, filter: ReportFilter): Report {
  const customer = byId(company.customers, filter.party)
  if (!customer) return hint('Add a customer first')
  // Only types whose `sale` is exactly 1 count. A type that `T` doesn't know is left out as well.
  const rows = allBy(company.docs, 'partyId', customer.id)
    .filter(doc => T[doc.type]?.sale === 1 && inTurnover(doc) && inRange(doc.date, filter))
    .sort((a, b) => inOrder(a.date, b.date))
    .flatMap(doc =>
      doc.lines.map((line): ReportRow => {
        const { desc, itemId, qty, unit, price } = line
        // The text on the line goes before the item's present name, so a renamed item still reads
        // as it did on the document.
        const name = desc || byId(company.items, itemId)?.name
        const amount = lineNet(company, doc, line)
        // The price is multiplied by the document's rate: 100 at a rate of 3.5 shows as 350.
        return {
          cells: [doc.date, doc.number, name, num(qty), unit, num(price) * rate(company, doc), amount],
          link: { of: 'docs', id: doc.id },
        }
      }),
    )
  return {
    title: `Purchase History – ${customer.name}`,
    cols: [
      ...dates('Date'),
      ...codes('Document'),
      ...texts('Item'),
      ...numbers('Qty'),
      ...texts('Unit'),
      ...amounts('Price', 'Amount'),
    ],
    rows,
    foot: totals(rows, [3, 6], 2),
  }
}

export function install() {
  report({
    key: 'itemsales',
    group: 'Sales',
    title: 'Sales by item',
    description: 'What sells best',
    build: byItem,
  })
  // Unlike the other two reports, this one asks for the right `cost`, as it shows what goods cost.
  report({
    key: 'itemprofit',
    group: 'Stock',
    title: 'Item profitability',
    description: 'What each item earned',
    right: 'cost',
    build: profitByItem,
  })
  report({
    key: 'hist',
    group: 'Sales',
    title: 'Customer purchase history',
    description: 'Everything that a customer bought',
    picks: [CUSTOMER],
    build: history,
  })
}
