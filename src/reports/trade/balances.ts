import type { Company } from '../../core/company'
import { today } from '../../core/dates'
import { isOwed } from '../../core/money/money'
import { byId } from '../../core/records'
import { openAmount, overdueSales } from '../../core/trade/figures'
import { balanceIn, otherAccount, type PartyAccount, partyAccount, suppBalance } from '../../core/trade/parties'
import { sumsBy } from '../../core/values'
import { amounts, codes, type Report, type ReportRow, texts, totals } from '../report'
import { report } from '../reports'

/** How things stand now, whatever the period. */
function receivables(company: Company): Report {
  const late = new Map(
    sumsBy(
      overdueSales(company, today()),
      ({ partyId }) => byId(company.customers, partyId)?.id ?? '',
      doc => openAmount(company, doc),
    ),
  )
  const row = (account: PartyAccount, name: string, phone = '', party = ''): ReportRow => {
    const { opening, billed, returned, paid } = account
    return {
      cells: [name, phone, opening, billed, returned, paid, late.get(party) ?? 0, balanceIn(account)],
      link: party ? { rep: 'stmt', party } : undefined,
    }
  }
  const rows = [
    ...company.customers.map(({ id, name, phone }) => row(partyAccount(company, 'c', id), name, phone, id)),
    row(otherAccount(company, 'c'), 'Walk-in customers'),
  ]
    .filter(({ cells }) => cells.some(cell => typeof cell === 'number' && cell))
    .sort((a, b) => Number(b.cells[7]) - Number(a.cells[7]))
  return {
    title: 'Customer Balances (Receivable)',
    cols: [
      ...texts('Customer'),
      ...codes('Phone'),
      ...amounts('Opening', 'Invoiced', 'Credit notes', 'Received', 'Overdue', 'Balance'),
    ],
    rows,
    foot: totals(rows, [2, 3, 4, 5, 6, 7]),
  }
}

function payables(company: Company): Report {
  const rows = [
    ...company.suppliers.map(
      ({ id, name, phone, group }): ReportRow => ({
        cells: [name, phone, group, suppBalance(company, id)],
        link: { rep: 'sstmt', supp: id },
      }),
    ),
    { cells: ['Bills and expenses without a supplier', '', '', balanceIn(otherAccount(company, 's'))] },
  ]
    .filter(({ cells }) => isOwed(company, Math.abs(Number(cells[3]))))
    .sort((a, b) => Number(b.cells[3]) - Number(a.cells[3]))
  return {
    title: 'Supplier Balances (Payable)',
    cols: [...texts('Supplier'), ...codes('Phone'), ...texts('Group'), ...amounts('You owe')],
    rows,
    foot: totals(rows, [3]),
  }
}

export function install() {
  report({
    key: 'recv',
    group: 'Receivables',
    title: 'Customer balances',
    description: 'Who owes you how much',
    build: receivables,
  })
  report({
    key: 'payb',
    group: 'Purchases & payables',
    title: 'Supplier balances',
    description: 'Whom you owe how much',
    build: payables,
  })
}
