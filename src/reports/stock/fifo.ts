/*
 * Values the stock on hand at a day twice, by FIFO and by the method that the books use, and
 * offers the result as a report. Each tracked item with a quantity gives one row, and the sums are
 * taken from these rows. The chosen method changes the books' figures, a column head and the note,
 * but not the layout.
 */
import type { Company } from '../../core/company'
import { costMethod, fifoWorth, stockWorth } from '../../core/stock/costing'
import { stockQty } from '../../core/stock/stock'
import { fdate } from '../../core/values/dates'
import type { ReportFilter } from '../filter'
import { codes, costs, numbers, type Report, sentences, texts, totals } from '../report'
import { report } from '../reports'

/** What the stock would be worth if the oldest goods had always gone first, beside what the books say. */
function valuation(company: Company, { to }: ReportFilter): Report {
  const isFifo = costMethod(company) === 'fifo'
  const rows = company.items.flatMap(({ id, code, name, track }) => {
    const qty = track ? stockQty(company, id, to) : 0
    // Also keeps the unit cost below from dividing by zero. A negative quantity passes and gets a
    // row.
    if (!qty) return []
    // With 8 left, a FIFO value of 56 and 48 in the books, the row shows a unit cost of 7 and a
    // difference of 8.
    const [fifo, books] = [fifoWorth(company, id, to), stockWorth(company, id, to)]
    return { cells: [code, name, qty, fifo / qty, fifo, books, fifo - books], link: { rep: 'ledger', item: id } }
  })
  // The foot adds up positions 4 to 6, the money columns; a sum of quantities or unit costs of
  // different items would mean nothing.
  return {
    title: `Stock value – FIFO and weighted average at ${fdate(company, to)}`,
    cols: [
      ...[...codes('Code'), ...texts('Item'), ...numbers('Qty')],
      ...costs(
        ...['FIFO unit cost', 'FIFO value', isFifo ? 'Books value (FIFO)' : 'Average value (books)', 'Difference'],
      ),
    ],
    rows,
    foot: totals(rows, [4, 5, 6]),
    note: sentences(
      isFifo
        ? 'The books use FIFO (Settings → Lists & stock).'
        : 'The books value stock at weighted average cost (FIFO can be chosen in Settings → Lists & stock).',
      'FIFO assumes the oldest stock is sold first – use it for IFRS / tax comparisons. Godown transfers are ignored; ' +
        'stock with no purchase cost uses the latest known cost.',
    ),
  }
}

export function install() {
  report({
    key: 'fifo',
    group: 'Stock',
    title: 'Stock value – FIFO vs average',
    description: 'Stock valued first-in-first-out next to the books (average)',
    feature: 'stock',
    asOf: true,
    right: 'cost',
    build: valuation,
  })
}
