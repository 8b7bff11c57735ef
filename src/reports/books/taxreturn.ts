/*
 * Sets out a company's tax figures for a period as the numbered boxes of a return. `vatFigures`
 * does the reckoning; `taxReturn` gives the deductions their minus sign, adds up boxes 4 and 8 and
 * links those two to where the figures come from. `install` registers the report under `vat`, and
 * `taxReturn` runs when somebody builds it.
 */
import { vatFigures } from '../../books/taxreturn'
import type { Company } from '../../core/company'
import { inEmirates, taxName } from '../../core/money/region'
import { isIndian } from '../../tax/gst'
import type { ReportFilter } from '../filter'
import { amounts, type Report, type ReportRow, toLedger, words } from '../report'
import { report } from '../reports'

function taxReturn(company: Company, filter: ReportFilter): Report {
  const tax = taxName(company)
  // `inTax` and `net` are taken as they come and not worked out again from the rows, so a change
  // in `vatFigures` has to keep them in step with the boxes.
  const { stdSales, zeroSales, outTax, cnNet, cnTax, rcTax, purNet, purTax, prNet, prTax, expNet, expTax, inTax, net } =
    vatFigures(company, filter)
  // Within `row` and `sum`, `tax` is an amount and hides the tax name of the same spelling
  // outside. An undefined `amount` leaves its cell without a figure.
  const row = (box: string, name: string, amount: number | undefined, tax: number): ReportRow => ({
    cells: [box, name, amount, tax],
  })
  /** What the books say, too. */
  const sum = (box: string, name: string, amount: number, tax: number, ledger: string): ReportRow => ({
    ...row(box, name, amount, tax),
    bold: true,
    // India has several such ledgers.
    link: isIndian(company) ? { rep: 'taxsum' } : toLedger(ledger),
  })
  // With sales of 1000 and 200, credit notes of 100, output tax of 50 less 5 and reverse-charge
  // tax of 10, box 4 shows 1100 and 55. Reverse charge adds to the tax but not to the sales.
  return {
    title: `${tax} Return`,
    cols: [...words('Box', 'Description'), ...amounts('Amount (excl. tax)', `${tax} amount`)],
    rows: [
      row('1', 'Standard-rated sales', stdSales, outTax),
      row('2', 'Zero-rated / no-tax sales', zeroSales, 0),
      row('3', 'Less: credit notes (returns)', -cnNet, -cnTax),
      // Nothing was sold there: the company owes the tax in place of its suppliers.
      ...(rcTax ? [row('', `Purchases with reverse-charge ${tax}`, undefined, rcTax)] : []),
      sum('4', `Total sales & output ${tax}`, stdSales + zeroSales - cnNet, outTax - cnTax + rcTax, 'VAT_OUT'),
      row('5', `Purchases (bills) with ${tax}`, purNet, purTax),
      row('6', `Expenses with ${tax}`, expNet, expTax),
      row('7', 'Less: purchase returns', -prNet, -prTax),
      sum('8', `Total recoverable input ${tax}`, purNet + expNet - prNet, inTax, 'VAT_IN'),
      { ...row('9', `NET ${tax.toUpperCase()} PAYABLE / (REFUNDABLE)`, undefined, net), bold: true },
    ],
    note: inEmirates(company)
      ? 'Laid out like the FTA VAT 201 summary (sales, expenses, net due). Check emirate-wise figures before filing on EmaraTax.'
      : undefined,
  }
}

export function install() {
  report({
    key: 'vat',
    group: 'Accounts',
    title: 'Tax return',
    description: company =>
      inEmirates(company)
        ? 'VAT 201 boxes for the FTA return'
        : `${taxName(company)} on sales, purchases and expenses, and what is due`,
    build: taxReturn,
  })
}
