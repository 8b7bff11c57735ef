/*
 * Lists the payments of a period in one direction, oldest first. One builder serves two reports,
 * and install fixes the direction for each of them. The sign of an amount tells which way the
 * money went.
 */
import type { Company } from '../../core/company'
import { accountOf } from '../../core/money/accounts'
import { purposeOf } from '../../core/trade/payments'
import { inOrder } from '../../core/values/values'
import { moneyMoved } from '../../finance/payments/payments'
import type { ReportFilter } from '../filter'
import { amounts, codes, dates, type Report, type ReportRow, texts, totals, words } from '../report'
import { report } from '../reports'

/** Money that came in (1) or went out (-1). */
function payments(company: Company, filter: ReportFilter, way: 1 | -1): Report {
  // Multiplying by way turns the wanted direction positive: -40 with way -1 gives 40 and stays,
  // while 25 gives -25 and goes. An amount of 0 appears in neither report.
  const rows = moneyMoved(company, filter)
    .filter(({ amount }) => amount * way > 0)
    .sort((a, b) => inOrder(a.payment.date, b.payment.date))
    .map(({ payment, amount }): ReportRow => {
      const { id, date, method, accountId, note } = payment
      const { party, number } = purposeOf(company, payment)
      // A payment whose account isn't found keeps its row, with nothing in that cell.
      const account = accountOf(company, accountId)?.name
      // The same multiplication shows money that went out as a positive amount.
      return { cells: [date, party, number, method, account, note, amount * way], link: { of: 'payments', id } }
    })
  return {
    title: way > 0 ? 'Payments Received' : 'Payments Made',
    cols: [
      ...dates('Date'),
      ...texts(way > 0 ? 'Customer' : 'Paid to'),
      ...codes('Document'),
      ...words('Method'),
      ...texts('Account', 'Note'),
      ...amounts('Amount'),
    ],
    rows,
    foot: totals(rows, [6], 5),
  }
}

export function install() {
  report({
    key: 'payrep',
    group: 'Receivables',
    title: 'Payments received',
    description: 'All money that came in',
    build: (company, filter) => payments(company, filter, 1),
  })
  report({
    key: 'paymade',
    group: 'Purchases & payables',
    title: 'Payments made',
    description: 'All money that went out for bills, expenses and refunds',
    build: (company, filter) => payments(company, filter, -1),
  })
}
