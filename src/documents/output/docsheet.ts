import type { Company } from '../../core/company'
import { curDec, moneyRound } from '../../core/money/money'
import type { Cell } from '../../core/output/sheets'
import { byId } from '../../core/records'
import { T, typeName } from '../../core/trade/doctypes'
import { type Doc, docTotals } from '../../core/trade/documents'
import { docStatus, paidFor } from '../../core/trade/payments'
import { num } from '../../core/values'

const HEAD = [
  ...['Number', 'Type', 'Date', 'Due', 'Party', 'TRN', 'Reference', 'Salesperson', 'Currency', 'Rate'],
  ...['Subtotal', 'Discount', 'Tax', 'Shipping', 'Total', 'Paid', 'Balance', 'Status'],
]

/** Documents as the rows of a spreadsheet, with their amounts in their own currency. */
export function docSheet(company: Company, docs: readonly Doc[]): Cell[][] {
  const rowOf = (doc: Doc): Cell[] => {
    const { sub, disc, tax, total } = docTotals(company, doc)
    const paid = paidFor(company, doc)
    const decimals = Math.max(curDec(company, doc.cur), 2)
    const amounts = [sub, disc, tax, num(doc.shipping), total, paid, T[doc.type]?.pay ? total - paid : 0]
    return [
      ...[doc.number, typeName(company, doc.type), doc.date, doc.due, doc.partyName, doc.partyTax, doc.ref],
      byId(company.salespersons, doc.spId)?.name,
      ...[doc.cur, num(doc.rate) || 1],
      ...amounts.map(amount => moneyRound(amount, decimals)),
      docStatus(company, doc),
    ]
  }
  return [HEAD, ...docs.map(rowOf)]
}
