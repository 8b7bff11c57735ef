/*
 * Feeds production into the shared reports and the search of serial numbers. One report looks back
 * at orders finished within a period, the other values the materials in open orders at a single
 * day. Both turn orders into rows of cells whose positions must match the columns and the foot.
 * Nothing is registered until install runs.
 */
import type { Company } from '../core/company'
import { fdate } from '../core/values/dates'
import { type SerialRow, serialSources } from '../documents/serials'
import type { ReportFilter } from '../reports/filter'
import { codes, costs, dates, numbers, type Report, states, texts, totals } from '../reports/report'
import { report } from '../reports/reports'
import { wipRows } from './entries'
import { itemName, WO_ST, type WorkOrder, woCost, woMade } from './orders/orders'

/** What goods were numbered with as they were finished. */
const madeSerials = (company: Company) =>
  company.workOrders.flatMap(({ id, number, itemId, outputs }) =>
    outputs.flatMap(({ date, serials }) =>
      serials.map((serial): SerialRow => {
        const link = { of: 'workOrders', id } as const
        return {
          serial,
          item: itemName(company, itemId),
          kind: 'Produced',
          number,
          date,
          party: '',
          link,
          view: 'stock',
        }
      }),
    ),
  )

/**
 * Takes a share, not a percentage: 0.125 gives 12.50%.
 */
const percent = (share: number) => `${(share * 100).toFixed(2)}%`
const scrapOf = ({ outputs }: WorkOrder) => outputs.reduce((sum, { scrap }) => sum + scrap, 0)

function performance(company: Company, { from, to }: ReportFilter): Report {
  // Dates are compared as text, which works because they are written year first. An order without
  // a day of completion counts as '' and so falls before any real start date.
  const orders = company.workOrders
    .filter(({ status, done = '' }) => status === 'done' && from <= done && done <= to)
    .sort((a, b) => `${a.done} ${a.number}`.localeCompare(`${b.done} ${b.number}`))
  const rows = orders.map(order => {
    const { number, itemId, qty, due, done = '', std } = order
    // The unit cost can be undefined, and the cells below then leave the difference empty.
    const [good, scrap, cost] = [woMade(order), scrapOf(order), woCost(order)?.unit]
    // With 8 good and 1 scrapped the scrap share is 1 / 9, so 11.11%. A standard of 50 and an
    // actual cost of 55 give a difference of 10.00%. A missing or zero standard gives an empty
    // cell instead of a division by zero.
    return {
      cells: [
        ...[number, itemName(company, itemId), qty, good, scrap, good + scrap ? percent(scrap / (good + scrap)) : ''],
        ...[std?.unit, cost, std?.unit && cost !== undefined ? percent((cost - std.unit) / std.unit) : ''],
        ...[due, done, done <= due ? 'Yes' : 'Late'],
      ],
      link: { of: 'workOrders' as const, id: order.id },
    }
  })
  // The numbers are positions of cells, and the result is read by the same positions. Moving a
  // column means changing both.
  const [, , planned, good, scrap] = totals(rows, [2, 3, 4])
  const made = Number(good) + Number(scrap)
  // The same test as in the rows: an order done on its due day is on time.
  const onTime = orders.filter(({ done = '', due }) => done <= due).length
  // Columns, rows and foot have twelve cells each. The scrap share in the foot comes from the
  // summed quantities, not from an average of the rows, so large orders weigh more. With no orders
  // both shares stay empty.
  return {
    title: `Production performance · ${fdate(company, from)} – ${fdate(company, to)}`,
    cols: [
      ...[...codes('Work order'), ...texts('Item'), ...numbers('Planned', 'Good', 'Scrap'), ...codes('Scrap %')],
      ...[
        ...costs('Standard cost', 'Actual cost'),
        { label: 'Cost difference', kind: 'code' as const, right: 'cost' as const },
      ],
      ...[...dates('Due', 'Done'), ...states('On time')],
    ],
    rows,
    foot: [
      ...['Total', `${orders.length} orders`, planned, good, scrap, made ? percent(Number(scrap) / made) : ''],
      ...['', '', '', '', '', orders.length ? `${Math.round((100 * onTime) / orders.length)}% on time` : ''],
    ],
    note:
      'Standard cost = bill of materials and routing when the order was created. Actual = materials at what they were issued at + ' +
      'work-centre time, shared over the good units.',
  }
}

function inProgress(company: Company, { to }: ReportFilter): Report {
  // A row without an order is value booked to the account by hand. It has nothing to link to, but
  // must stay in for the total to equal the ledger.
  const rows = wipRows(company, to).map(({ order, value }) => ({
    cells: order
      ? [
          ...[order.number, itemName(company, order.itemId), order.qty, WO_ST[order.status]?.label],
          ...[order.started ?? order.created, value],
        ]
      : ['', 'Booked there by hand', undefined, '', '', value],
    ...(order ? { link: { of: 'workOrders' as const, id: order.id } } : { words: true as const }),
  }))
  return {
    title: `Work in progress at ${fdate(company, to)}`,
    cols: [
      ...[...codes('Work order'), ...texts('Item'), ...numbers('Qty'), ...states('Status')],
      ...[...dates('Started'), ...costs('Materials in WIP')],
    ],
    rows,
    foot: totals(rows, [5]),
    note: 'Materials issued to work orders not yet completed, at what they were issued at. Equals the “Work in progress” ledger.',
  }
}

export function install() {
  serialSources.push(madeSerials)
  report({
    key: 'prodperf',
    group: 'Stock',
    title: 'Production performance',
    description: 'Planned vs made, scrap, standard vs actual cost, on time',
    feature: 'mfg',
    build: performance,
  })
  // Here the right to see costs guards the whole report, as its point is a value; the other report
  // asks for it on a column. It is as of a day because its builder reads only the end of the
  // filter.
  report({
    key: 'wip',
    group: 'Stock',
    title: 'Work in progress',
    description: 'Materials sitting in open work orders',
    feature: 'mfg',
    right: 'cost',
    asOf: true,
    build: inProgress,
  })
}
