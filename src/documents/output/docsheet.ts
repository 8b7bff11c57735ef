/*
 * Turns documents into spreadsheet rows: `docRows` gives one row per document, `docSheet` a whole
 * sheet for one with its lines and sums. Both take their sums from `docTotals` and pass them
 * through `amountOf`, so amounts stay in the document's currency and are never multiplied by its
 * rate. Headings and cells are matched by position alone.
 */
import type { Company } from '../../core/company'
import { moneyRound } from '../../core/money/money'
import { taxNoName } from '../../core/money/region'
import { type Amount, type Cell, priceCell, type Sheet, type SheetRow } from '../../core/output/sheets'
import { byId } from '../../core/records/records'
import { isPayable, isSale, typeName } from '../../core/trade/doctypes'
import { type Doc, docTotals, lineCalc } from '../../core/trade/documents'
import { docOwed, docStatus, paidFor } from '../../core/trade/payments'
import { fdate } from '../../core/values/dates'
import { num } from '../../core/values/values'
import { priceDec } from '../prices'
import { L } from '../settings/labels'

/**
 * These 18 headings must keep the order of the cells in `rowOf`; a column added to one needs its
 * place in the other.
 */
const headOf = (company: Company) => [
  ...['Number', 'Type', 'Date', 'Due', 'Party', taxNoName(company), 'Reference', 'Salesperson', 'Currency', 'Rate'],
  ...['Subtotal', 'Discount', 'Tax', 'Shipping', 'Total', 'Paid', 'Balance', 'Status'],
]

/**
 * Rounds to the decimals of the document's currency and hands them on with the number, so that the
 * cell can be shown alike. In dinars (KWD) a tax of 0.135 keeps its three places.
 */
function amountOf(company: Company, { cur }: Doc, value: number): Amount {
  const decimals = priceDec(company, cur)
  return { amount: moneyRound(value, decimals), decimals }
}

/** Documents as the rows of a spreadsheet, with their amounts in their own currency. */
export function* docRows(company: Company, docs: readonly Doc[]): Generator<SheetRow> {
  const rowOf = (doc: Doc): SheetRow => {
    const { sub, disc, tax, total } = docTotals(company, doc)
    const paid = paidFor(company, doc)
    // What isn't payable, such as a delivery note, has a balance of 0 whatever its total.
    const amounts = [sub, disc, tax, num(doc.shipping), total, paid, isPayable(doc) ? docOwed(company, doc) : 0]
    return [
      ...[doc.number, typeName(company, doc.type), doc.date, doc.due, doc.partyName, doc.partyTax, doc.ref],
      byId(company.salespersons, doc.spId)?.name,
      ...[doc.cur, num(doc.rate) || 1],
      ...amounts.map(amount => amountOf(company, doc, amount)),
      docStatus(company, doc),
    ]
  }
  // The heading comes even when there are no documents. Each further row is worked out only when
  // the reader asks for it.
  yield headOf(company)
  for (const doc of docs) yield rowOf(doc)
}

/**
 * Thirteen columns. The sums below the lines count on this: 11 empty cells put their labels under
 * "Tax %" and their values under "Amount".
 */
const LINE_HEAD = [
  ...['#', 'Description', 'Spec', 'Unit', 'Qty', 'L', 'W', 'H', 'Weight'],
  ...['Price', 'Disc %', 'Tax %', 'Amount'],
]

/** One document with its lines, to go on working with. */
export function docSheet(company: Company, doc: Doc): Sheet {
  const { name, taxId, trnLabel, taxLabel, currency } = company.settings
  const { type, number, date, due, cur, partyName, partyAddr, lines, taxInc, shipping } = doc
  const amount = (value: number) => amountOf(company, doc, value)
  const { sub, disc, tax, total } = docTotals(company, doc)
  const sums: [string, Amount][] = [
    ['Subtotal', amount(sub)],
    ['Discount', amount(disc)],
    [taxLabel || L(company, 'taxTotal') || 'Tax', amount(tax)],
    ['Shipping', priceCell(company, shipping, cur)],
    ['Total', amount(total)],
  ]
  // The empty row at the end parts this block from the lines and counts in its length, which
  // `head` uses as the index of the heading row.
  const above: Cell[][] = [
    [name],
    [trnLabel, taxId],
    [typeName(company, type), number],
    ['Date', fdate(company, date), 'Due', fdate(company, due), 'Currency', cur || currency],
    [isSale(doc) ? 'Customer' : 'Supplier', partyName],
    ['Address', partyAddr],
    [],
  ]
  // A line shows its price as typed but its amount after discount and without tax, so the amounts
  // add up to the subtotal less the discount, even where prices include tax.
  const rows: SheetRow[] = [
    ...above,
    LINE_HEAD,
    ...lines.map((line, at) => [
      at + 1,
      ...[line.desc, line.spec, line.unit, num(line.qty), line.l, line.w, line.h, line.weight],
      ...[priceCell(company, line.price, cur), num(line.disc), num(line.tax), amount(lineCalc(line, taxInc).net)],
    ]),
    [],
    ...sums.map(([label, value]) => [...Array<Cell>(11), label, value]),
  ]
  // The number names the sheet. Bold are the company's name, the row with type and number, and the
  // total, which has to stay last.
  return [number, rows, { head: above.length, bold: [0, 2, rows.length - 1] }]
}
