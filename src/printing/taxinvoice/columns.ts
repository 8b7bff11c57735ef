/*
 * Decides which columns a tax invoice prints, under which heads and with what in their cells.
 * columnsOf starts from the columns already on the paper, renames some and adds its own for line
 * details and tax. gridOf then drops the gaps and, for the full layout alone, applies the
 * company's order and widths. The settings for both are declared and given their first values
 * here.
 */
import { isDate } from '../../core/kinds/fields'
import { curDec, fmtNumber, moneyRound } from '../../core/money/money'
import { docOpt } from '../../core/settings/docoptions'
import { firstSettings } from '../../core/settings/settings'
import { type DocLine, filledLines, lineCalc } from '../../core/trade/documents'
import { fdate, shortDay } from '../../core/values/dates'
import { type Figure, num } from '../../core/values/values'
import type { Column } from '../goods'
import type { Paper } from '../paper'
import { FULL } from '../settings/layouts'

declare module '../../core/settings/settings' {
  interface Settings {
    /** Widths of the columns in millimetres, and their order. */
    ebColW: Record<string, Figure>
    ebColOrder: string[]
  }
}
// Both start empty, so gridOf can read them without checking whether they exist.
firstSettings({ ebColW: {}, ebColOrder: [] })

/** The columns that a company can put in another order, with their names. */
export const EB_COLS = {
  no: '#',
  desc: 'Description',
  ref: 'DO No',
  inf2: 'Info 2',
  inf3: 'Info 3',
  unit: 'Unit',
  price: 'Price',
  qty: 'Qty',
  disc: 'Disc %',
  tot: 'Total',
  taxp: 'Tax %',
  taxa: 'Tax Amount',
  inc: 'Total (inc Tax)',
}

/** All of them, as the company ordered them. */
export function ebColOrder(chosen: readonly string[]): string[] {
  // Unknown keys are dropped, a repeated key keeps its first place, and the columns not chosen
  // follow in their usual order: ['qty', 'zz', 'qty'] gives qty, no, desc, ref and so on, without
  // a second qty.
  const known = Object.keys(EB_COLS)
  return [...new Set([...chosen.filter(key => known.includes(key)), ...known])]
}

/** The columns of a tax invoice, out of those that the checklist leaves on the paper. */
export function gridOf(paper: Paper): Column[] {
  const { company, layout } = paper
  const { settings } = company
  const columns = columnsOf(paper).flatMap(column => column || [])
  if (layout !== FULL) return columns
  // With no order chosen, every place is −1 and the sort, being stable, leaves the columns as they
  // came.
  const order = settings.ebColOrder.length ? ebColOrder(settings.ebColOrder) : []
  const place = ({ key }: Column) => order.indexOf(key)
  // A width that is missing or 0 leaves the column with its own.
  const widthOf = ({ key }: Column) => num(settings.ebColW[key])
  return columns
    .sort((one, other) => place(one) - place(other))
    .map(column => (widthOf(column) > 0 ? { ...column, width: widthOf(column) } : column))
}

/** Units that go without saying. */
const USUAL = ['', 'pcs', 'nos']

function columnsOf({ company, doc, layout, columns }: Paper): (Column | false | undefined)[] {
  const { settings } = company
  const { type, taxInc } = doc
  const lines = filledLines(doc)
  const has = (key: keyof DocLine) => lines.some(line => line[key])
  // Takes a column over only if it is already on the paper, so a column switched off in the
  // checklist stays away. The copy may get another key, as 'item' becomes 'desc', which is the key
  // that order and widths go by.
  const given = (key: string, to = key, label?: string) => {
    const column = columns.find(column => column.key === key)
    return column && { ...column, key: to, label: label ?? column.label }
  }
  // Needs both a label and at least one line with a value, or the column would be empty.
  const text = (key: 'lref' | 'inf2' | 'inf3', to: string, label?: string): Column | false =>
    Boolean(label) &&
    has(key) && { key: to, label: label ?? '', cell: line => line[key], ...(key === 'lref' && { whole: true }) }

  const currency = doc.cur || settings.currency
  const decimals = curDec(company, doc.cur)
  const amount = (key: string, label: string, read: (line: DocLine) => number): Column => ({
    key,
    label,
    n: true,
    cell: line => fmtNumber(company, read(line), decimals),
  })
  // Net and tax are rounded line by line before they are added, so that the last column matches
  // the two printed beside it: with two decimals, 33.33 and 1.67 make 35.00.
  const coins = (value: number) => moneyRound(value, decimals)
  const net = (line: DocLine) => coins(lineCalc(line, taxInc).net)
  // A line of category AE counts no tax here. Its tax column prints 0, its total with tax equals
  // its net, and 'RC' stands in place of the rate.
  const tax = (line: DocLine) => (line.taxCat === 'AE' ? 0 : coins(lineCalc(line, taxInc).tax))
  // The column of the full invoice is narrow.
  const writeDay = (day: string) => (layout === FULL || !isDate(day) ? shortDay(day) : fdate(company, day))
  const isTaxed = docOpt(company, type, 'colTax')

  // The order here is the one printed unless the company has its own. The first column holds the
  // lines' dates once a line has one, otherwise their numbers. Units appear only if some line has
  // one outside USUAL, whatever its case: 'PCS' does not count, 'box' does. Total and tax columns
  // depend on the paper's amount column.
  return [
    has('ldate')
      ? { key: 'no', label: layout === FULL ? '#' : 'Date', whole: true, cell: ({ ldate = '' }) => writeDay(ldate) }
      : given('no', 'no', '#'),
    given('code'),
    given('item', 'desc', 'Description'),
    given('batch'),
    given('wh'),
    text('lref', 'ref', settings.ebLineRefLabel || 'DO No'),
    text('inf2', 'inf2', settings.lineInfo2),
    text('inf3', 'inf3', settings.lineInfo3),
    lines.some(({ unit = '' }) => !USUAL.includes(unit.toLowerCase())) && given('unit', 'unit', 'Unit'),
    given('meas'),
    given('weight'),
    given('price', 'price', `Price${taxInc ? ' inc Tax' : ''} (${currency})`),
    given('qty', 'qty', 'Qty'),
    given('disc', 'disc', 'Disc %'),
    ...(given('amount')
      ? [
          amount('tot', `Total (${currency})`, net),
          isTaxed && {
            key: 'taxp',
            label: 'Tax %',
            n: true as const,
            cell: (line: DocLine) => (line.taxCat === 'AE' ? 'RC' : num(line.tax)),
          },
          isTaxed && amount('taxa', `Tax Amount (${currency})`, tax),
          isTaxed && amount('inc', 'Total (inc Tax)', line => net(line) + tax(line)),
        ]
      : []),
  ]
}
