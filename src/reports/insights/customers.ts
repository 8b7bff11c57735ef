/*
 * Works out what each customer brought in over a period and lays it out as a report. `custProfit`
 * takes net sales from the turnover and costs from the stock value of documents, two separate
 * lookups keyed by party id, and joins them per customer. `byCustomer` turns the result into rows,
 * then sets the sum of those costs against the `COGS` account and shows the difference as a row of
 * its own before the totals are taken. `install` hands the report to the registry.
 */
import { balances } from '../../books/balances'
import type { Company } from '../../core/company'
import { isOwed } from '../../core/money/money'
import { byId } from '../../core/records/records'
import { stockValue } from '../../core/stock/docvalue'
import { T } from '../../core/trade/doctypes'
import { sumOf } from '../../core/trade/figures'
import { custBalance } from '../../core/trade/parties'
import { datedIn, salesNet, turnover } from '../../core/trade/turnover'
import type { Period } from '../../core/values/periods'
import { groupBy } from '../../core/values/values'
import type { ReportFilter } from '../filter'
import { during } from '../periods'
import {
  amounts,
  numbers,
  percent,
  percents,
  type Report,
  type ReportColumn,
  type ReportRow,
  texts,
  toLedger,
  totals,
} from '../report'
import { report } from '../reports'

export interface CustomerProfitRow {
  /** None for sales without a customer. */
  id: string
  name: string
  sales: number
  cogs: number
  /** Invoices. */
  docs: number
  gp: number
  margin: number
}

/** What the goods cost that left with documents to each customer, or came back, as it is booked. */
function costsOf(company: Company, { from, to }: Period): ReadonlyMap<string, number> {
  const costs = new Map<string, number>()
  for (const { id, type, partyId = '' } of datedIn(company.docs, from, to)) {
    // The sign is turned, so a stock value of -80 is a cost of 80; +30 for goods that came back
    // then brings the customer down to 50. A type whose party isn't `c` gives 0 and leaves no key
    // in the map.
    const cost = T[type]?.party === 'c' ? -stockValue(company, id) : 0
    if (cost) costs.set(partyId, (costs.get(partyId) ?? 0) + cost)
  }
  return costs
}

/**
 * A gross profit of 50 on sales of 200 is 25 percent. Without sales it is 0 rather than a division
 * by zero.
 */
const marginOf = (gp: number, sales: number) => (sales ? (100 * gp) / sales : 0)

/** What was earned by each customer, the most first. */
export function custProfit(company: Company, period: Period): CustomerProfitRow[] {
  const sold = groupBy(turnover(company, period).sales, ({ partyId = '' }) => partyId)
  const costs = costsOf(company, period)
  // Either side can lack a customer: goods may leave in one period and be invoiced in another. The
  // set joins the keys of both, so nobody is lost or listed twice.
  return [...new Set([...sold.keys(), ...costs.keys()])]
    .map(id => {
      const docs = sold.get(id) ?? []
      const [sales, cogs] = [sumOf(company, docs, salesNet), costs.get(id) ?? 0]
      const gp = sales - cogs
      // `||` lets an empty name fall through to that on the first document. The count takes just
      // types whose `sale` is 1, while `sales` adds up all the documents of the group.
      return {
        ...{ id, name: byId(company.customers, id)?.name || docs[0]?.partyName || '(cash sale)' },
        ...{ sales, cogs, docs: docs.filter(({ type }) => T[type]?.sale === 1).length },
        ...{ gp, margin: marginOf(gp, sales) },
      }
    })
    .filter(({ id, cogs }) => sold.has(id) || isOwed(company, Math.abs(cogs)))
    .sort((a, b) => b.gp - a.gp)
}

const BALANCE: ReportColumn = { label: 'Balance now', kind: 'money', view: 'cust' }

function byCustomer(company: Company, filter: ReportFilter): Report {
  const earned = custProfit(company, filter)
  const rows = earned.map(({ id, name, docs, sales, cogs, gp, margin }): ReportRow => {
    // A party that is no longer on record, or none, has no statement to open, and its balance is
    // shown as 0.
    const isKnown = byId(company.customers, id) !== undefined
    return {
      cells: [name, docs, sales, cogs, gp, percent(margin), isKnown ? custBalance(company, id) : 0],
      link: isKnown ? { rep: 'stmt', party: id } : undefined,
    }
  })
  // With them, all costs together are those in the books.
  const others =
    (balances(company, filter.from, filter.to).get('COGS') ?? 0) - earned.reduce((sum, { cogs }) => sum + cogs, 0)
  // With 1,000 in the books and 940 among the customers, a row of 60 is added, which lowers gross
  // profit by 60.
  if (isOwed(company, Math.abs(others)))
    rows.push({
      cells: ['Booked without a customer', undefined, undefined, others, -others],
      words: true,
      link: toLedger('COGS'),
    })
  // Taken after the extra row is in, so that it counts. The margin below comes from these totals,
  // not from the margins of the rows: 20 on 100 and 10 on 900 make 3 percent.
  const foot = totals(rows, [1, 2, 3, 4])
  return {
    title: `Customer profitability · ${during(company, filter)}`,
    cols: [
      ...[...texts('Customer'), ...numbers('Invoices'), ...amounts('Sales (net)', 'Cost of goods', 'Gross profit')],
      ...[...percents('Margin'), BALANCE],
    ],
    rows,
    foot: rows.length ? [...foot, percent(marginOf(Number(foot[4]), Number(foot[2])))] : undefined,
    note: `Sales net of tax, discounts and credit notes, in ${company.settings.currency}. Expenses are not shared out per customer.`,
  }
}

export function install() {
  report({
    key: 'custprof',
    group: 'Sales',
    title: 'Customer profitability',
    description: 'Sales, cost and margin per customer',
    right: 'cost',
    build: byCustomer,
  })
}
