/*
 * Sums up the sales of a period by time, by customer and by salesperson. The three builders start
 * from the sales that turnover finds and differ in how they group them. The summary also sets the
 * money received beside the sales, which comes from the payments and not from the documents. So a
 * period can show money without a sale, or the reverse.
 */
import type { Company } from '../../core/company'
import { byId } from '../../core/records/records'
import { isSale } from '../../core/trade/doctypes'
import { paidAmount, sumOf } from '../../core/trade/figures'
import type { Payment } from '../../core/trade/payments'
import { salesNet, salesValue, taxIn, turnover } from '../../core/trade/turnover'
import { given } from '../../core/values/given'
import { groupBy, num } from '../../core/values/values'
import { moneyMoved } from '../../finance/payments/payments'
import type { ReportFilter } from '../filter'
import { periodKey, periodLabel } from '../periods'
import { amounts, numbers, type Report, texts, totals, words } from '../report'
import { report } from '../reports'

const isFromCustomer = ({ docs }: Company, { docId, partyId, ptype }: Payment) => {
  // The document decides if there is one. Otherwise the payment must name a party that isn't a
  // supplier, so money without either isn't counted as received from customers.
  const doc = byId(docs, docId)
  return doc ? isSale(doc) : Boolean(partyId) && ptype !== 's'
}

function sales(company: Company, filter: ReportFilter): Report {
  // Sales and payments get their keys from the same function, otherwise they wouldn't meet in one
  // row.
  const keyOf = ({ date }: { date: string }) => periodKey(date, filter.grp)
  const sold = groupBy(turnover(company, filter).sales, keyOf)
  // Only money that came in counts. Refunds aren't subtracted.
  const received = groupBy(
    moneyMoved(company, filter).filter(({ payment, amount }) => amount > 0 && isFromCustomer(company, payment)),
    ({ payment }) => keyOf(payment),
  )
  // Takes the keys of both groups, so a period with payments alone has a row with 0 documents.
  const periods = [...new Set([...sold.keys(), ...received.keys()])].sort()
  const rows = periods.map(key => {
    const docs = sold.get(key) ?? []
    const money = received.get(key)?.reduce((sum, { amount }) => sum + amount, 0) ?? 0
    const [net, tax, gross] = [salesNet, taxIn, salesValue].map(amount => sumOf(company, docs, amount))
    return { cells: [periodLabel(company, key, filter.grp), docs.length, net, tax, gross, money] }
  })
  // Reads the chart's values back from the finished rows, so they match the table. The positions 4
  // and 5 below are gross sales and money received.
  const column = (at: number) => rows.map(({ cells }) => Number(cells[at]))
  return {
    title: 'Sales Summary',
    cols: [...words('Period'), ...numbers('Docs'), ...amounts('Net sales', 'Tax', 'Gross sales', 'Received')],
    rows,
    foot: totals(rows, [1, 2, 3, 4, 5]),
    chart: rows.length
      ? {
          labels: periods.map(key =>
            filter.grp === 'month' || filter.grp === 'year' ? periodLabel(company, key, filter.grp) : key.slice(5),
          ),
          series: [
            { n: 'Sales', c: '#c2410c', v: column(4) },
            { n: 'Received', c: '#15803d', v: column(5) },
          ],
        }
      : undefined,
  }
}

function byCustomer(company: Company, filter: ReportFilter): Report {
  // Sales without a customer's id are grouped by name. Those with neither share one row, which is
  // shown as walk-in customers.
  const customers = groupBy(turnover(company, filter).sales, ({ partyId, partyName }) => partyId || partyName)
  const rows = [...customers.values()].map(docs => {
    const [{ partyId, partyName } = { partyName: '' }] = docs
    const [net, tax, gross] = [salesNet, taxIn, salesValue].map(amount => sumOf(company, docs, amount))
    const customer = byId(company.customers, partyId)
    return {
      cells: [partyName || given('Walk-in customers'), customer?.group, docs.length, net, tax, gross],
      link: customer && { rep: 'hist', party: customer.id },
    }
  })
  return {
    title: 'Sales by Customer',
    cols: [...texts('Customer', 'Group'), ...numbers('Docs'), ...amounts('Net', 'Tax', 'Gross sales')],
    rows: rows.sort((a, b) => Number(b.cells[5]) - Number(a.cells[5])),
    foot: totals(rows, [2, 3, 4, 5]),
  }
}

function bySalesperson(company: Company, filter: ReportFilter): Report {
  // Looks the person up instead of trusting the id, so sales of somebody no longer on record fall
  // under the empty key too.
  const sold = groupBy(turnover(company, filter).sales, ({ spId }) => byId(company.salespersons, spId)?.id ?? '')
  // The extra entry with the empty id collects those sales, and the totals stay complete.
  const people = [...company.salespersons, { id: '', name: given('(No salesperson)'), commission: 0 }]
  // A person without sales stays in the list if a commission rate is set, and is dropped if it is
  // 0%.
  const rows = people
    .map(({ id, name, commission }) => {
      const docs = sold.get(id) ?? []
      const value = sumOf(company, docs, salesValue)
      const collected = sumOf(company, docs, paidAmount)
      const share = num(commission)
      // The commission is worked out from the sales and not from what was collected: 2000 at 5%
      // gives 100.
      return { cells: [name, docs.length, value, collected, `${share}%`, (value * share) / 100] }
    })
    .filter(({ cells: [, docs, , , share] }) => docs || share !== '0%')
  return {
    title: 'Salesperson Performance',
    cols: [
      ...texts('Salesperson'),
      ...numbers('Docs'),
      ...amounts('Sales', 'Collected'),
      ...texts('Commission rate'),
      ...amounts('Commission'),
    ],
    rows,
    foot: totals(rows, [1, 2, 3, 5]),
  }
}

/**
 * Only the summary is grouped, as it alone reads grp from the filter.
 */
export function install() {
  report({
    key: 'sales',
    group: 'Sales',
    title: 'Sales summary',
    description: 'Sales, tax and money received by month',
    grouped: true,
    build: sales,
  })
  report({
    key: 'bycust',
    group: 'Sales',
    title: 'Sales by customer',
    description: 'Who buys how much',
    build: byCustomer,
  })
  report({
    key: 'spperf',
    group: 'Sales',
    title: 'Salesperson performance',
    description: 'What each one sold, collected and earned',
    build: bySalesperson,
  })
}
