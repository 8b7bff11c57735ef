/*
 * Lists net and tax for each tax code found in a period, with the difference between sales and
 * purchases at the foot. `taxSummary` finds the rows; `summary` fits them to the company, since in
 * India a B2B / B2C column and one column for each part of GST are added. Cells, headings and foot
 * are built apart, so they have to agree in number and order.
 */
import type { Company } from '../../core/company'
import { taxName } from '../../core/money/region'
import { fdate } from '../../core/values/dates'
import { GST_PARTS, isIndian } from '../../tax/gst'
import { taxSummary } from '../../tax/taxsummary'
import type { ReportFilter } from '../filter'
import { amounts, codes, type Report, type ReportRow, words } from '../report'
import { report } from '../reports'

function summary(company: Company, filter: ReportFilter): Report {
  const split = isIndian(company)
  // Empty outside India, so the part columns vanish from rows, headings and foot together.
  const parts = split ? GST_PARTS : []
  // Kept as found, because `due` needs the side and the raw amounts, which the cells no longer
  // name.
  const found = taxSummary(company, filter)
  const rows = found.map(
    ({ side, code, name, b2, net, tax, parts: own }): ReportRow => ({
      cells: [side, code, name, ...(split ? [b2] : []), net, tax, ...parts.map(part => own[part] ?? 0)],
    }),
  )
  /** Of sales, less that of purchases. */
  const due = (amount: (row: (typeof found)[number]) => number) =>
    found.reduce((sum, row) => sum + (row.side === 'Sales' ? amount(row) : -amount(row)), 0)
  // The foot fills up with undefined so that its first sum stands under Tax: five cells come
  // before it, or six with the B2B / B2C column. Sales tax of 50 and purchase tax of 20 give 30; a
  // negative sum means that purchases carried more.
  return {
    title: `${taxName(company)} summary by tax code · ${fdate(company, filter.from)} – ${fdate(company, filter.to)}`,
    cols: [
      ...words('Side'),
      ...codes('Tax code'),
      ...words('Description', ...(split ? ['B2B / B2C'] : [])),
      ...amounts('Taxable value', 'Tax', ...parts),
    ],
    rows,
    foot: [
      ...[undefined, undefined, 'Net tax payable', ...(split ? [undefined] : []), undefined],
      due(({ tax }) => tax),
      ...parts.map(part => due(({ parts }) => parts[part] ?? 0)),
    ],
    note: split
      ? 'Sales minus purchases per tax code, split into CGST / SGST / UTGST / IGST by place of supply; B2B = customer has a GSTIN. This is a working summary, not a GSTR filing.'
      : 'Sales minus purchases per tax code. Use it to check your return; it is not a filing.',
  }
}

export function install() {
  report({
    key: 'taxsum',
    group: 'Compliance & system',
    title: 'Tax summary by tax code',
    description: company =>
      `Taxable value and tax per tax code${isIndian(company) ? ' (CGST / SGST / IGST split)' : ''}`,
    build: summary,
  })
}
