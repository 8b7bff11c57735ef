import type { Company } from '../../core/company'
import { byId } from '../../core/records'
import { T } from '../../core/trade/doctypes'
import { type Doc, rate } from '../../core/trade/documents'
import { totalsOf } from '../../core/trade/figures'
import { salesValue, turnover } from '../../core/trade/turnover'
import { groupBy } from '../../core/values'
import type { ReportFilter } from '../filter'
import { amounts, numbers, type Report, texts, totals } from '../report'
import { report } from '../reports'

/** The tax on a sale; below zero it was given back. */
const salesTax = (company: Company, doc: Doc) =>
  (T[doc.type]?.sale ?? 0) * totalsOf(company, doc).tax * rate(company, doc)

function byCustomer(company: Company, filter: ReportFilter): Report {
  const customers = groupBy(turnover(company, filter).sales, ({ partyId, partyName }) => partyId || partyName)
  const rows = [...customers.values()].map(docs => {
    const [{ partyId, partyName } = { partyName: '' }] = docs
    const gross = docs.reduce((sum, doc) => sum + salesValue(company, doc), 0)
    const tax = docs.reduce((sum, doc) => sum + salesTax(company, doc), 0)
    const group = byId(company.customers, partyId)?.group
    return {
      cells: [partyName, group, docs.length, gross - tax, tax, gross],
      link: partyId ? { rep: 'hist', party: partyId } : undefined,
    }
  })
  return {
    title: 'Sales by Customer',
    cols: [...texts('Customer', 'Group'), ...numbers('Docs'), ...amounts('Net', 'Tax', 'Gross sales')],
    rows: rows.sort((a, b) => Number(b.cells[5]) - Number(a.cells[5])),
    foot: totals(rows, [2, 3, 4, 5]),
  }
}

export function install() {
  report({
    key: 'bycust',
    group: 'Sales',
    title: 'Sales by customer',
    description: 'Who buys how much',
    build: byCustomer,
  })
}
