/*
 * Turns a document into rows of cells: its details on top, then a heading with one row for each
 * line, then the sums. Lines and sums share the thirteen columns of the heading, so a column added
 * or removed must change in all three places.
 */
import type { Company } from '../../core/company'
import { fdate } from '../../core/dates'
import { curDec, moneyRound } from '../../core/money/money'
import type { Cell, Sheet } from '../../core/output/sheets'
import { L } from '../../core/settings'
import { T, typeName } from '../../core/trade/doctypes'
import { type Doc, docTotals, lineCalc } from '../../core/trade/documents'
import { num } from '../../core/values'

/**
 * Spaces separate the names, so an underscore stands for a space within one: "Disc_%" becomes
 * "Disc %".
 */
const HEAD = '# Description Spec Unit Qty L W H Weight Price Disc_% Tax_% Amount'
  .split(' ')
  .map(name => name.replace('_', ' '))

/** A document as a sheet to go on working with. */
export function sheetOf(company: Company, doc: Doc): Sheet {
  const { name, taxId, trnLabel, taxLabel, currency } = company.settings
  const { type, number, date, due, cur, partyName, partyAddr, lines, taxInc, shipping } = doc
  // Rounds to the decimals of the document's currency: with two, 12.346 becomes 12.35.
  const amount = (value: number) => moneyRound(value, curDec(company, cur))
  const { sub, disc, tax, total } = docTotals(company, doc)
  const sums: [string, number][] = [
    ['Subtotal', amount(sub)],
    ['Discount', amount(disc)],
    [taxLabel || L(company, 'taxTotal') || 'Tax', amount(tax)],
    ['Shipping', num(shipping)],
    ['Total', amount(total)],
  ]
  // Eleven empty cells put the label of a sum under "Tax %" and its value under "Amount".
  const rows: Cell[][] = [
    [name],
    [trnLabel, taxId],
    [typeName(company, type), number],
    ['Date', fdate(company, date), 'Due', fdate(company, due), 'Currency', cur || currency],
    [T[type]?.party === 's' ? 'Supplier' : 'Customer', partyName],
    ['Address', partyAddr],
    [],
    HEAD,
    ...lines.map((line, at) => [
      at + 1,
      ...[line.desc, line.spec, line.unit, num(line.qty), line.l, line.w, line.h, line.weight],
      ...[num(line.price), num(line.disc), num(line.tax), amount(lineCalc(line, taxInc).net)],
    ]),
    [],
    ...sums.map(([label, value]) => [...Array<Cell>(11), label, value]),
  ]
  return [number, rows]
}
