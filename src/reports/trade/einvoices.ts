/*
 * Lists the live e-invoices of a period and tells which of them `peppolCheck` still finds problems
 * in. The check runs each time the report is built, so a corrected document shows as ready the
 * next time.
 */
import type { Company } from '../../core/company'
import { typeName } from '../../core/trade/doctypes'
import { live } from '../../core/trade/documents'
import { datedIn } from '../../core/trade/turnover'
import { isEinvoice, peppolCheck } from '../../tax/einvoices/checks'
import type { ReportFilter } from '../filter'
import { codes, dates, type Report, type ReportRow, texts, words } from '../report'
import { report } from '../reports'

function readiness(company: Company, { from, to }: ReportFilter): Report {
  const rows = datedIn(company.docs, from, to)
    .filter(doc => isEinvoice(doc) && live(doc))
    .map((doc): ReportRow => {
      // Five problems give "Fix 5", but only the first two are spelled out in the last column.
      const problems = peppolCheck(company, doc)
      // The XML column comes from a mark stored on the document and not from the check, so
      // "Exported" can stand beside "Fix 1".
      return {
        cells: [
          ...[doc.date, doc.number, typeName(company, doc.type), doc.partyName],
          problems.length ? `Fix ${problems.length}` : 'Ready',
          doc.einv?.exported ? 'Exported' : '',
          problems.slice(0, 2).join('; '),
        ],
        link: { of: 'docs', id: doc.id },
      }
    })
  return {
    title: 'Peppol PINT-AE Readiness',
    cols: [
      ...dates('Date'),
      ...codes('Number'),
      ...words('Type'),
      ...texts('Buyer'),
      ...words('Status', 'XML', 'First issues'),
    ],
    rows,
  }
}

export function install() {
  report({
    key: 'peppolready',
    group: 'Compliance & system',
    title: 'Peppol e-invoice readiness',
    description: 'Missing e-invoice data',
    feature: 'peppol',
    build: readiness,
  })
}
