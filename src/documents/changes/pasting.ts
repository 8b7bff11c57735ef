import { Refusal } from '../../core/access/access'
import type { Company } from '../../core/company'
import { CURRENCIES, curSym } from '../../core/money/money'
import { allBy } from '../../core/records/records'
import type { Item } from '../../core/stock/items'
import type { Doc, DocLine } from '../../core/trade/documents'
import { num, readNumber } from '../../core/values/values'
import { blankLine, itemToLine } from '../lines'
import { demandPrice, setUnit } from '../prices'
import { append, itemNamed } from './adding'

/** A cell that holds tabs, line breaks or quotes stands in quotes. */
const CELL = /(?:"((?:[^"]|"")*)"(?=[\t\r\n]|$)|([^\t\r\n]*))(\t|\r\n?|\n|$)/gy

/** Rows of cells as a spreadsheet copies them. */
export function copiedRows(text: string): string[][] {
  const rows: string[][] = []
  let row: string[] = []
  for (const [all, quoted, plain, end] of text.matchAll(CELL)) {
    if (!all && !row.length) break
    row.push((quoted?.replaceAll('""', '"') ?? plain ?? '').replace(/\s+/g, ' ').trim())
    if (end === '\t') continue
    rows.push(row)
    row = []
  }
  return rows
}

/** What stands beside the figure of an amount: "Rs." and "Rs" are the same. */
const plainMark = (mark = '') => mark.replace(/[\s.]/g, '')
const MARKS = new Set(['Rs', ...CURRENCIES.flatMap(({ code, sym }) => [code, plainMark(sym)])])

/** A figure, and the mark of a currency beside it. NaN where there is anything else, or nothing. */
function amountIn(cell: string): { value: number; mark?: string } {
  const value = cell ? readNumber(cell) : Number.NaN
  const [figure = ''] = /-?\p{Nd}(.*\p{Nd})?/u.exec(cell) ?? []
  const mark = plainMark(cell.replace(figure, ''))
  return Number.isNaN(value) && figure && MARKS.has(mark) ? { value: readNumber(figure), mark } : { value }
}

const isAmount = (cell = '') => !Number.isNaN(amountIn(cell).value)

function figureIn(cell: string, column: string, row: string): number {
  const value = readNumber(cell)
  if (Number.isNaN(value)) throw new Refusal(`“${cell}” is no number: ${column} of ${row}`)
  return value
}

function priceIn({ settings }: Company, { cur = settings.currency }: Doc, cell: string, row: string): number {
  const { value, mark } = amountIn(cell)
  if (!mark) return figureIn(cell, 'Price', row)
  const own = [cur, curSym(cur), cur === settings.currency ? settings.currencySymbol : cur, cur === 'INR' ? 'Rs' : cur]
  if (!own.some(name => plainMark(name) === mark)) throw new Refusal(`“${cell}” isn’t in ${cur}: Price of ${row}`)
  return value
}

type Column = 'code' | 'name' | 'qty' | 'unit' | 'price'

const HEADS: readonly [Column, RegExp][] = [
  ['code', /^((item|product|part) )?code|^(item|product|part) n(o\b|umber)|^sku$/i],
  ['name', /^(item|product)?( name)?$|description|particulars|details/i],
  ['qty', /^(qty|quantity)\b/i],
  ['unit', /^(unit|uom)$/i],
  ['price', /^((unit|sales?|selling) )?(price|rate)\b/i],
]

/** What each column holds, if a row has heads in place of values. */
function headsIn(row: readonly string[]): (Column | undefined)[] | undefined {
  const free = new Map(HEADS)
  const columns = row.map(cell => {
    const [column] = [...free].find(([, head]) => cell && head.test(cell)) ?? []
    if (column) free.delete(column)
    return column
  })
  return columns.includes('name') && (columns.includes('qty') || columns.includes('price')) ? columns : undefined
}

type Cells = Partial<Record<Column, string>>

const byCode = (company: Company, code: string): Item | undefined =>
  code ? allBy(company.items, 'code', code)[0] : undefined

/** What a row without heads says: description, quantity, unit and price. There may be a code in front, and no unit. */
function cellsOf(company: Company, row: readonly string[]): Cells {
  const [first = '', second = ''] = row
  const hasCode = second && !isAmount(second) && (isAmount(row[2]) || byCode(company, first))
  const [name, qty, unit = '', price] = hasCode ? row.slice(1) : row
  const said = { code: hasCode ? first : '', name, qty }
  return isAmount(unit) ? { ...said, price: unit } : { ...said, unit, price }
}

/** Sums of a pasted table: the document has its own. */
const SUM = /^((grand|sub)[ -]?)?total:?$/i
/** Heads of what a document works out by itself. */
const WORKED_OUT = /^(#|(s|sr|sl)?[. ]*no\b|(line |net )?(amount|total))/i
/** A number that only counts the rows isn't anybody's code. */
const COUNT = /^\d{1,3}\.?$/

/**
 * Writes pasted rows on a document, with heads above them or without. One that can't be read refuses them all, so that
 * nobody has to find out which are there. Answers how many there are, and the heads of columns that were left out.
 */
export function pasteRows(company: Company, doc: Doc, text: string): { count: number; unread: string[] } {
  const lines: DocLine[] = []
  const unread: string[] = []
  let heads: ReturnType<typeof headsIn>
  for (const row of copiedRows(text)) {
    const found = headsIn(row)
    heads = found ?? heads
    if (found) {
      unread.push(...row.filter((head, at) => head && !found[at] && !WORKED_OUT.test(head)))
      continue
    }
    const said: Cells = heads
      ? Object.fromEntries(heads.flatMap((column, at) => (column ? [[column, row[at]]] : [])))
      : cellsOf(company, row)
    const { code = '', name = '', qty, unit, price } = said
    const item = byCode(company, code) ?? itemNamed(company, name) ?? byCode(company, name)
    const desc = [COUNT.test(code) ? '' : code, name].filter(Boolean).join(' ')
    if (!item && (!desc || SUM.test(desc))) continue
    const line = blankLine(company, doc)
    if (qty) line.qty = figureIn(qty, 'Qty', desc)
    if (item) itemToLine(company, doc, line, item)
    else line.desc = desc
    if (unit) setUnit(company, doc, line, unit)
    if (price) {
      const given = priceIn(company, doc, price, desc)
      if (given !== num(line.price)) demandPrice(doc)
      line.price = given
    }
    lines.push(line)
  }
  append(company, doc, lines)
  return { count: lines.length, unread }
}
