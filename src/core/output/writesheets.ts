import type { WriteSheet } from 'hucre'
import { writeXlsx } from 'hucre/xlsx'
import type { Cell, Sheet } from './sheets'

/** What a cell takes. Excel repairs a file with longer ones, and drops them. */
const LONGEST = 32_767

const HEAD_FONT = { name: 'Calibri', size: 11, bold: true }

export function writeSheets(sheets: readonly Sheet[], first?: WriteSheet): Promise<Uint8Array> {
  const names = sheetNames(sheets)
  const tables = sheets.map(([, rows], at) => {
    const head = headOf(rows)
    return {
      name: names[at] ?? '',
      rows: rows.map(row => row.map(fit)),
      columns: columnWidths(rows).map((width, column) => ({
        width,
        // A code that somebody changes in the sheet keeps its zeros, too.
        numFmt: holdsCodes(rows.slice(1).map(row => row[column])) ? '@' : undefined,
      })),
      cells: new Map(head.map((_, column) => [`0,${column}`, { style: { font: HEAD_FONT } }])),
      freezePane: head.length ? { rows: 1 } : undefined,
    }
  })
  const heads = first?.freezePane?.rows
  return writeXlsx({
    sheets: first ? [first, ...tables] : tables,
    // What stays in sight is printed on every page. Its name needs quotation marks, or Excel repairs the file.
    namedRanges: heads
      ? [{ name: '_xlnm.Print_Titles', range: `'${first.name}'!$1:$${heads}`, scope: first.name }]
      : undefined,
  })
}

/** What a cell can hold. */
function fit(cell: Cell): Exclude<Cell, undefined> {
  // Text of a wrongly read file may hold these two, and Excel would refuse the whole book.
  if (typeof cell === 'string') return cell.slice(0, LONGEST).replace(/[\uFFFE\uFFFF]/g, '') || null
  // Excel can't open a file with a date that is none.
  return cell instanceof Date && Number.isNaN(cell.getTime()) ? null : (cell ?? null)
}

/** Whether there are texts that Excel would take for numbers, and no numbers. */
const holdsCodes = (cells: readonly Cell[]) =>
  cells.every(cell => (cell ?? '') === '' || typeof cell === 'string') &&
  cells.some(cell => cell && /^\+?[\d ]+$/.test(String(cell)))

/** The first row, if it is the head of a table and no title above one. */
function headOf(rows: Sheet[1]): readonly Cell[] {
  const [first = [], ...others] = rows
  return others.length && others.every(({ length }) => length <= first.length) ? first : []
}

/** In characters: as wide as the longest text near the top, within reason. */
function columnWidths(rows: Sheet[1]): number[] {
  const widths: number[] = []
  for (const row of rows.slice(0, 200))
    for (const [column, cell] of row.entries()) {
      const { length } = cell instanceof Date ? '2026-01-31' : String(cell ?? '')
      widths[column] = Math.min(Math.max(widths[column] ?? 10, length + 2), 45)
    }
  return widths
}

/** The names as Excel allows them: short, each only once, none empty. */
function sheetNames(sheets: readonly Sheet[]): string[] {
  const names: string[] = []
  const taken = (name: string) => names.some(other => other.toLowerCase() === name.toLowerCase())
  for (const [wanted] of sheets) {
    const name =
      wanted
        .replace(/[\\/?*[\]:]/g, ' ')
        .slice(0, 31)
        .replace(/^'|'$/g, ' ') || 'Sheet'
    let free = name
    for (let count = 2; taken(free); count++) free = `${name.slice(0, 30 - String(count).length)} ${count}`
    names.push(free)
  }
  return names
}
