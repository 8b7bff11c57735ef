/*
 * Spreads unpaid amounts over columns by their age as of one day. One builder serves customers and
 * suppliers: `install` passes it the side and the end of the filter's period, `aged` works out the
 * sums of each party, and the builder sorts, links, totals and charts them.
 */
import type { Company } from '../../core/company'
import type { Side } from '../../core/trade/doctypes'
import { fdate } from '../../core/values/dates'
import { aged } from '../../finance/payments/dues'
import type { ReportFilter } from '../filter'
import { amounts, type Report, texts, totals } from '../report'
import { report } from '../reports'
import { balanceNote } from './balances'

function ageing(company: Company, side: Side, day: string): Report {
  // The largest balance comes first. A row without a party gets no link, as there is no statement
  // to open for it.
  const rows = aged(company, side, day)
    .sort((a, b) => b.balance - a.balance)
    .map(({ party, name, ages, rest, balance }) => ({
      cells: [name, ...ages, rest, balance],
      link: party && (side === 'c' ? { rep: 'stmt', party: party.id } : { rep: 'sstmt', supp: party.id }),
    }))
  // Column 0 is the name, 1 to 5 are the ages, 6 is what is not applied and 7 is the total.
  const foot = totals(rows, [1, 2, 3, 4, 5, 6, 7])
  const isCustomer = side === 'c'
  // The chart draws the ages only: `slice(1, 6)` takes columns 1 to 5 of the foot.
  return {
    title: `${isCustomer ? 'Receivable' : 'Payable'} Aging as of ${fdate(company, day)}`,
    cols: [
      ...texts(isCustomer ? 'Customer' : 'Supplier / payee'),
      ...amounts('Not due', '1–30 days', '31–60 days', '61–90 days', '90+ days', 'Not applied', 'Total'),
    ],
    rows,
    foot,
    chart: rows.length
      ? {
          labels: ['Not due', '1–30', '31–60', '61–90', '90+'],
          series: [{ n: 'Amount', c: isCustomer ? '#e11d48' : '#7c3aed', v: foot.slice(1, 6).map(Number) }],
        }
      : undefined,
    note: balanceNote(company, side, rows, day),
  }
}

export function install() {
  report({
    key: 'aging',
    group: 'Receivables',
    title: 'Receivable aging',
    description: 'How long invoices are unpaid',
    asOf: true,
    build: (company, { to }: ReportFilter) => ageing(company, 'c', to),
  })
  report({
    key: 'paging',
    group: 'Purchases & payables',
    title: 'Payable aging',
    description: 'How long bills are unpaid',
    asOf: true,
    build: (company, { to }: ReportFilter) => ageing(company, 's', to),
  })
}
