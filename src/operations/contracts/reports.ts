import type { Company } from '../../core/company'
import { byId } from '../../core/records/records'
import { fdate } from '../../core/values/dates'
import { num } from '../../core/values/values'
import type { ReportFilter } from '../../reports/filter'
import { amounts, codes, type Report, texts, totals } from '../../reports/report'
import { report } from '../../reports/reports'
import { pbBilled, pbHeld } from './progress'
import { subconClaimed, subconHeld, subconWithheld } from './subcontracts'

function subcontracts(company: Company): Report {
  const rows = company.subcons.map(contract => {
    const [withheld, held] = [subconWithheld(company, contract), subconHeld(company, contract)]
    const supplier = byId(company.suppliers, contract.supplierId)?.name ?? '?'
    const { title, value } = contract
    return {
      cells: [title, supplier, num(value), subconClaimed(company, contract), withheld, withheld - held, held],
    }
  })
  return {
    title: 'Subcontracts & retention',
    cols: [
      ...texts('Subcontract', 'Subcontractor'),
      ...amounts('Value', 'Claimed', 'Retention withheld', 'Released', 'Held now'),
    ],
    rows,
    foot: totals(rows, [2, 3, 4, 5, 6]),
    note: '“Held now” equals the Retention payable ledger.',
  }
}

function contracts(company: Company, { to }: ReportFilter): Report {
  const rows = company.progBills.map(contract => {
    const { title, customerId, value } = contract
    const billed = pbBilled(company, contract, to)
    const share = num(value) ? (billed / num(value)) * 100 : 0
    const customer = byId(company.customers, customerId)?.name ?? '?'
    return {
      cells: [
        ...[title, customer, num(value), billed, `${share.toFixed(1)}%`, num(value) - billed],
        pbHeld(company, contract, to),
      ],
    }
  })
  return {
    title: `Progress billing & retention at ${fdate(company, to)}`,
    cols: [
      ...texts('Contract', 'Customer'),
      ...amounts('Contract value', 'Certified & invoiced'),
      ...codes('% complete'),
      ...amounts('Left to bill', 'Retention held'),
    ],
    rows,
    foot: totals(rows, [2, 3, 5, 6]),
    note: 'Retention held equals the “Retention receivable” account. Amounts without tax.',
  }
}

export function install() {
  report({
    key: 'retention',
    group: 'Purchases & payables',
    title: 'Subcontracts & retention',
    description: 'Subcontracts, what was claimed of them, and retention held',
    feature: 'ops2',
    now: true,
    view: 'purch',
    build: subcontracts,
  })
  report({
    key: 'progbill',
    group: 'Receivables',
    title: 'Progress billing & retention',
    description: 'Contracts, % complete, left to bill and retention held',
    feature: 'ops2',
    asOf: true,
    view: 'sales',
    build: contracts,
  })
}
