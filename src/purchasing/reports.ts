/*
 * Builds five purchasing reports and registers them under `install`. A builder takes the company
 * and the chosen period, gets its records or ready-made rows, and maps them to cells that stand in
 * the same order as the columns beside them. Two builders share `matchRows`, two read dated
 * collections directly through `datedIn`, and the last takes its figures from `suppLeads`. Nothing
 * here changes the company. Column totals are asked for by cell position, so moving a cell means
 * moving its column and its place in `totals` too.
 */
import type { Company } from '../core/company'
import { byId } from '../core/records/records'
import { datedIn } from '../core/trade/turnover'
import { fdate } from '../core/values/dates'
import type { Period } from '../core/values/periods'
import type { ReportFilter } from '../reports/filter'
import { amounts, codes, costs, dates, numbers, type Report, states, texts, totals } from '../reports/report'
import { report } from '../reports/reports'
import { suppLeads } from './leadtimes'
import { matchRows } from './matching'
import { REQ_ST } from './requisitions'

const during = (company: Company, { from, to }: Period) => `${fdate(company, from)} – ${fdate(company, to)}`

/**
 * The result for each order line, its `st` and the list `iss`, is worked out in `matchRows`; here
 * it is only laid out. The seven cells of the first group and the four of the second answer to the
 * eleven columns. A bill price is shown only where something was billed, so an unbilled line has
 * an empty cell there instead of a misleading price.
 */
function matched(company: Company, filter: ReportFilter): Report {
  const found = matchRows(company, filter.from, filter.to)
  // Counted from the same rows that are shown, so the number in the note can't differ from the
  // table.
  const problems = found.filter(({ st }) => st === 'Problem').length
  return {
    title: `Three-way matching · orders ${during(company, filter)}`,
    cols: [
      ...[
        ...codes('Order'),
        ...dates('Date'),
        ...texts('Supplier', 'Item'),
        ...numbers('Ordered', 'Received', 'Billed'),
      ],
      ...[...amounts('Order price', 'Bill price'), ...states('Result', 'Problems')],
    ],
    rows: found.map(({ order, line, ord, rec, bil, poUnit, bUnit, st, iss }) => ({
      cells: [
        ...[order.number, order.date, order.partyName, line.desc, ord, rec, bil],
        ...[poUnit, bil > 0 ? bUnit : undefined, st, iss.join(' · ')],
      ],
      link: { of: 'docs', id: order.id },
    })),
    note:
      `${problems} line(s) with a problem. Received = goods received notes; billed = purchase bills made from the order. ` +
      `Price tolerance ${company.settings.matchTol}%.`,
  }
}

/**
 * Uses the same rows as the matching report but keeps only billed lines, as there is no bill price
 * to compare before that. The percentage is measured against the order price: ordered at 20 and
 * billed at 21 gives (21 − 20) / 20 = 5.0%. An order price of zero leaves the cell empty, which
 * avoids dividing by it.
 */
function variance(company: Company, filter: ReportFilter): Report {
  const rows = matchRows(company, filter.from, filter.to)
    .filter(({ bil }) => bil > 0)
    .map(({ order, line, bil, poUnit, bUnit, ppv }) => ({
      cells: [
        ...[order.number, order.partyName, line.desc, bil, poUnit, bUnit, ppv],
        poUnit ? `${(((bUnit - poUnit) / poUnit) * 100).toFixed(1)}%` : undefined,
      ],
      link: { of: 'docs' as const, id: order.id },
    }))
  // Position 6 in `foot` is `ppv`, the last amount before the percentage. Quantities and unit
  // prices aren't summed, since adding them across different items would mean nothing.
  return {
    title: `Purchase price variance · orders ${during(company, filter)}`,
    cols: [
      ...[...codes('Order'), ...texts('Supplier', 'Item'), ...numbers('Qty billed')],
      ...[...amounts('Order price', 'Bill price', 'Variance'), ...codes('%')],
    ],
    rows,
    foot: totals(rows, [6]),
    note: 'Variance = (bill price − order price) × quantity billed. Plus = paid more than ordered.',
  }
}

function requested(company: Company, filter: ReportFilter): Report {
  // A status that `REQ_ST` doesn't know gives an empty cell rather than an error, and so does a
  // requisition whose order can't be found among the documents.
  const rows = datedIn(company.purchReqs, filter.from, filter.to).map(req => ({
    cells: [
      ...[req.number, req.date, req.by, req.dept, req.total, REQ_ST[req.status]?.label],
      ...[req.decidedBy, byId(company.docs, req.poId)?.number],
    ],
  }))
  return {
    title: `Purchase requisitions · ${during(company, filter)}`,
    cols: [
      ...[...codes('No.'), ...dates('Date'), ...texts('Asked by', 'Department'), ...amounts('Estimate')],
      ...[...states('Status'), ...texts('Decided by'), ...codes('Order')],
    ],
    rows,
    foot: totals(rows, [4]),
  }
}

function landedCosts(company: Company, filter: ReportFilter): Report {
  // One record can spread its cost over several items, so `flatMap` gives a row for each entry of
  // `alloc` and repeats the date, bill and note. An amount of 90 over 30 pieces shows 3 per unit;
  // a quantity of zero shows 0 instead of dividing by it. An item that is no longer found is named
  // '?', and its amount still counts in the total.
  const rows = datedIn(company.landCosts, filter.from, filter.to).flatMap(({ date, billNo, note, alloc }) =>
    alloc.map(({ itemId, qty, amt }) => ({
      cells: [date, billNo, byId(company.items, itemId)?.name ?? '?', qty, amt, qty ? amt / qty : 0, note],
    })),
  )
  return {
    title: `Landed cost added to stock · ${during(company, filter)}`,
    cols: [
      ...[...dates('Date'), ...codes('Bill'), ...texts('Item'), ...numbers('Qty')],
      ...[...costs('Landed cost', 'Per unit'), ...texts('Note')],
    ],
    rows,
    foot: totals(rows, [4]),
  }
}

/**
 * An `onTime` of undefined stays an empty cell, which keeps it apart from a real 0%. The average
 * is fixed to one decimal as text, so 6.24 days reads 6.2, and its column is therefore one of
 * `codes`, not of `numbers`.
 */
const inTime = (company: Company, filter: ReportFilter): Report => ({
  title: `Supplier lead time · orders ${during(company, filter)}`,
  cols: [
    ...[...texts('Supplier'), ...numbers('Orders received'), ...codes('Average days')],
    ...[...numbers('Fastest', 'Slowest'), ...codes('On time %')],
  ],
  rows: suppLeads(company, filter.from, filter.to).map(({ name, n, avg, min, max, onTime }) => ({
    cells: [name, n, avg.toFixed(1), min, max, onTime === undefined ? undefined : `${Math.round(onTime)}%`],
  })),
  note:
    'Days from the purchase order to the first bill made from it. On time = billed by the order’s delivery / due date. ' +
    'Orders not yet billed are left out.',
})

export function install() {
  // `as const` keeps these as literal types instead of plain strings. The object is spread first
  // in each registration, so that a key written after it wins.
  const purchases = { group: 'Purchases & payables', feature: 'proc', view: 'purch' } as const
  report({
    ...purchases,
    key: 'match3',
    title: 'Three-way matching',
    description: 'Ordered, received and billed per order line, with problems',
    build: matched,
  })
  report({
    ...purchases,
    key: 'ppv',
    title: 'Purchase price variance',
    description: 'Bill price against order price',
    build: variance,
  })
  report({
    ...purchases,
    key: 'reqrep',
    title: 'Purchase requisitions',
    description: 'Requests, approvals and the orders made',
    build: requested,
  })
  // `feature` comes after the spread and so replaces 'proc' with 'ops2' for this report alone.
  report({
    ...purchases,
    key: 'leadtime',
    title: 'Supplier lead time',
    description: 'Days from order to bill per supplier, on-time share',
    feature: 'ops2',
    build: inTime,
  })
  // Doesn't take the shared settings: it stands in the group for stock and asks for the right
  // 'cost', as it shows what items cost.
  report({
    key: 'landrep',
    group: 'Stock',
    title: 'Landed cost added to stock',
    description: 'Freight and duty put into item cost',
    feature: 'proc',
    right: 'cost',
    build: landedCosts,
  })
}
