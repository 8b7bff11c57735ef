import type { Company } from '../core/company'
import type { Cell, ReadSheet } from '../core/output/sheets'
import { inSteps } from '../core/saving/steps'
import { textOf } from './cells'
import { letters, placesOf } from './heads'
import type { Column, ImportKind } from './kind'

/** A row below the heads. */
export interface Line {
  /** As a spreadsheet program numbers it. */
  row: number
  cells: readonly Cell[]
  /** Where it came from, if several were put together. */
  sheet?: string
}

/** What a sheet holds. */
export interface Table {
  sheet: string
  heads: readonly string[]
  lines: readonly Line[]
  /** Rows that only head others or add them up, and so aren't among the lines. */
  others: number
}

/** So far down the heads may stand: above them, reports tell of the firm and the period. */
const HEAD_ROWS = 30

/** How rows begin that add up others. "Total Tools LLC" is a customer. */
const SUM = /^((grand|sub|page|report|net)[ -]?)?totals?( (for|of)\b.*|:.*)?$|^(المجموع|ال?[إا]جمالي)( الكلي)?:?$/i

/** The column of what the rows stand under, in reports that don't repeat it: a customer above his invoices. */
export const TITLE = 'Title above'

const isName = (cell: Cell) => typeof cell === 'string' && cell.trim() !== '' && !/^[\d.,\s-]+$/.test(cell)

type Known = (heads: readonly string[]) => number

/** So many rows heads may take together: "Closing balance" stands above "Debit" and "Credit". */
const HIGHEST = 3

/** The heads in a row, and those above it where it has none or says the same several times. */
function headsAt(rows: readonly (readonly Cell[])[], at: number, knownIn: Known): string[] {
  const own = (rows[at] ?? []).map(textOf)
  const groups = (rows[at - 1] ?? []).map(textOf)
  const isGrouped = groups.filter(Boolean).length > 1
  return own.map((text, column) => {
    const above = rows.slice(Math.max(0, at - HIGHEST + 1), at).map(row => textOf(row[column]))
    if (!text) return above.findLast(text => text && knownIn([text])) ?? ''
    const isRepeated = isGrouped && own.indexOf(text) !== own.lastIndexOf(text)
    return isRepeated ? `${groups.slice(0, column + 1).findLast(Boolean) ?? ''} ${text}`.trim() : text
  })
}

/** The row with the most heads that are known. Where none is, the first one that could hold names. */
function headIn(rows: readonly (readonly Cell[])[], knownIn: Known): number {
  const counts = rows.slice(0, HEAD_ROWS).map((_, at) => knownIn(headsAt(rows, at, knownIn)))
  const most = Math.max(0, ...counts)
  return most ? counts.indexOf(most) : rows.findIndex(row => row.filter(isName).length > 1)
}

/**
 * The table in a sheet. `knownIn` counts the heads that mean something, and `least` tells how many cells a row needs to say
 * something.
 */
export async function tableIn([sheet, rows]: ReadSheet, knownIn: Known, least = 1): Promise<Table> {
  const at = Math.max(0, headIn(rows, knownIn))
  const heads = headsAt(rows, at, knownIn)
  const titles = new Set<string>()
  const lines: Line[] = []
  let [others, title] = [0, '']
  for await (const [below, cells] of inSteps(rows.slice(at + 1).entries())) {
    const texts = cells.map(textOf)
    const first = texts.find(Boolean)
    // Long reports have their heads on every page.
    if (!first || texts.every((text, column) => text === (heads[column] ?? ''))) continue
    const isTitle = texts.filter(Boolean).length < least
    // What stands under a title is added up below: "Total Retail" ends what "Retail" began.
    const isSum = SUM.test(first) || titles.has(first.toLowerCase())
    if (isTitle && !isSum) {
      title = first
      titles.add(`total ${first}`.toLowerCase())
    }
    if (isTitle || isSum) others++
    else lines.push({ row: at + below + 2, cells: title ? [...heads.map((_, place) => cells[place]), title] : cells })
  }
  return { sheet, heads: title ? [...heads, TITLE] : heads, lines, others }
}

/** Several tables as one. Their columns may stand in another order. */
export async function joined(tables: readonly Table[]): Promise<Table> {
  const [first, second] = tables
  if (!first) return { sheet: '', heads: [], lines: [], others: 0 }
  if (!second) return first
  const heads = [...new Set(tables.flatMap(table => table.heads.filter(Boolean)))]
  const lines: Line[] = []
  for (const table of tables) {
    const places = heads.map(head => table.heads.indexOf(head))
    for await (const { row, cells } of inSteps(table.lines))
      lines.push({ row, cells: places.map(place => cells[place]), sheet: table.sheet })
  }
  const others = tables.reduce((sum, table) => sum + table.others, 0)
  return { sheet: tables.map(({ sheet }) => sheet).join(', '), heads, lines, others }
}

/** The columns that fill fields. */
export function columnsIn(company: Company, kind: ImportKind, heads: readonly string[], isNear = false): Column[] {
  // "Price AED" is the price.
  const currency = new RegExp(`(?<=.)${letters(company.settings.currency)}$`)
  const plain = heads.map(head => letters(head).replace(currency, ''))
  // Beside what the stock is worth, a rate is what it cost.
  const isWorth = plain.includes('value')
  const meant = plain.map(head => (isWorth && head === 'rate' ? 'cost' : head))
  return placesOf(kind.fields(company), meant, isNear)
}

/** A sheet of a file, and whether it is read. */
export interface ChosenTable extends Table {
  on: boolean
}

/** What sheets are called that hold something in particular. */
const TOPIC =
  /customer|client|debtor|supplier|vendor|creditor|item|product|inventory|stock|ledger|account|invoice|bill/i

/** The tables of a file. Those are read that have what is needed, but not those that are called after something else. */
export async function tablesIn(
  company: Company,
  kind: ImportKind,
  sheets: readonly ReadSheet[],
): Promise<ChosenTable[]> {
  const required = kind.fields(company).filter(({ required }) => required)
  const known = (heads: readonly string[]) => columnsIn(company, kind, heads).length
  const least = Math.min(required.length, 2)
  const read = await Promise.all(sheets.map(sheet => tableIn(sheet, known, least)))
  const tables = read.filter(({ lines }) => lines.length)
  const rankOf = ({ sheet, heads }: Table) => {
    const found = columnsIn(company, kind, heads, true).filter(({ column }) => column.required).length
    const named = kind.sheets.test(sheet) ? 2 : TOPIC.test(sheet) ? 0 : 1
    return found === required.length ? 1 + named : 0
  }
  const best = Math.max(...tables.map(rankOf))
  return tables.map((table, at) => ({ ...table, on: best ? rankOf(table) === best : !at }))
}
