/*
 * Shows where goods lie: one report spreads the quantity of each tracked item over the godowns,
 * the other lists batches by how soon they expire. Both read the company afresh when they are
 * built and link their rows to the stock ledger of the item. The first works for a chosen day, the
 * second for today only.
 */
import type { Company } from '../../core/company'
import { stockWorth } from '../../core/stock/costing'
import { batchList, stockByWarehouse } from '../../core/stock/stock'
import { daysBetween, fdate, today } from '../../core/values/dates'
import type { ReportFilter } from '../filter'
import { costs, dates, numbers, type Report, type ReportRow, texts, totals } from '../report'
import { report } from '../reports'

function byGodown(company: Company, { to }: ReportFilter): Report {
  const { items, warehouses } = company
  const rows = items
    .filter(({ track }) => track)
    .map((item): ReportRow => {
      const held = stockByWarehouse(company, item.id, to)
      // Adds up whatever the map holds, not the cells of the row, so the total doesn't depend on
      // which godowns have a column.
      const total = [...held.values()].reduce((sum, qty) => sum + qty, 0)
      return {
        cells: [
          ...[item.name, item.unit, ...warehouses.map(({ id }) => held.get(id) ?? 0)],
          ...[total, stockWorth(company, item.id, to)],
        ],
        link: { rep: 'ledger', item: item.id },
      }
    })
  // Two texts come first, hence `at + 2`. The two empty strings stand for the total and the value:
  // with 3 godowns, the foot sums positions 2 to 6.
  return {
    title: `Stock by Godown as of ${fdate(company, to)}`,
    cols: [...texts('Item', 'Unit'), ...numbers(...warehouses.map(({ name }) => name), 'Total qty'), ...costs('Value')],
    rows,
    foot: totals(
      rows,
      [...warehouses, '', ''].map((_, at) => at + 2),
    ),
  }
}

function batches(company: Company): Report {
  // Taken once, so that all rows count their days from the same date.
  const day = today()
  const rows = company.items
    .filter(({ track, batchTrack }) => track && batchTrack)
    .flatMap(item =>
      company.warehouses.flatMap(({ id, name }) =>
        batchList(company, item.id, id)
          .filter(({ qty }) => qty > 0)
          .map(({ batch, exp, qty }) => ({
            cells: [item.name, name, batch, exp, exp ? daysBetween(day, exp) : undefined, qty],
            link: { rep: 'ledger', item: item.id },
          })),
      ),
    )
  // Reads the days left by position, so it must follow if the cells change. A batch without an
  // expiry date counts as infinitely far off and comes last.
  const left = ({ cells }: ReportRow) => Number(cells[4] ?? Number.POSITIVE_INFINITY)
  // Two batches without a date give Infinity − Infinity, which is NaN; `|| 0` makes them equal, so
  // they keep their order.
  return {
    title: 'Batches & Expiry',
    cols: [...texts('Item', 'Godown', 'Batch'), ...dates('Expiry'), ...numbers('Days left', 'Qty')],
    rows: rows.sort((a, b) => left(a) - left(b) || 0),
  }
}

export function install() {
  report({
    key: 'bywh',
    group: 'Stock',
    title: 'Stock by godown',
    description: 'Where the goods are and what they are worth',
    feature: 'wh',
    asOf: true,
    build: byGodown,
  })
  report({
    key: 'batches',
    group: 'Stock',
    title: 'Batches & expiry',
    description: 'What expires first',
    feature: 'batch',
    now: true,
    build: batches,
  })
}
