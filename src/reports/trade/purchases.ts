/*
 * Sums up the purchases of a period by supplier, with what was paid and what is still open. The
 * documents come from turnover, are grouped, and end up as one row per supplier, largest total
 * first.
 */
import type { Company } from '../../core/company'
import { byId } from '../../core/records/records'
import { paidAmount, sumOf } from '../../core/trade/figures'
import { purchNet, purchValue, taxIn, turnover } from '../../core/trade/turnover'
import { groupBy } from '../../core/values/values'
import type { ReportFilter } from '../filter'
import { amounts, numbers, type Report, texts, totals } from '../report'
import { report } from '../reports'

function bySupplier(company: Company, filter: ReportFilter): Report {
  // Documents without a supplier's id are grouped by the name written on them.
  const suppliers = groupBy(turnover(company, filter).purchases, ({ partyId, partyName }) => partyId || partyName)
  const rows = [...suppliers.values()]
    .map(docs => {
      // The figures come back in the order of the functions. A total of 1000 with 300 paid leaves
      // a balance of 700.
      const [net = 0, tax = 0, total = 0, settled = 0] = [purchNet, taxIn, purchValue, paidAmount].map(amount =>
        sumOf(company, docs, amount),
      )
      // Without a record there is no statement to open, so the row gets no link.
      const supplier = byId(company.suppliers, docs[0]?.partyId)
      return {
        cells: [docs[0]?.partyName || '(no supplier)', docs.length, net, tax, total, settled, total - settled],
        link: supplier && { rep: 'sstmt', supp: supplier.id },
      }
    })
    .sort((a, b) => Number(b.cells[4]) - Number(a.cells[4]))
  return {
    title: 'Purchases by Supplier',
    cols: [...texts('Supplier'), ...numbers('Bills'), ...amounts('Net', 'Tax', 'Total', 'Paid', 'Balance')],
    rows,
    foot: totals(rows, [1, 2, 3, 4, 5, 6]),
  }
}

export function install() {
  report({
    key: 'purch',
    group: 'Purchases & payables',
    title: 'Purchases by supplier',
    description: 'What was bought from whom, and what is still open of it',
    build: bySupplier,
  })
}
