import type { CellStyle, NamedRange, Cell as StyledCell, WriteSheet } from 'hucre'
import { writeXlsx } from 'hucre/xlsx'
import type { Amount, Cell, Sheet, SheetRow } from './sheets'

/** What a cell takes. Excel repairs a file with longer ones, and drops them. */
const LONGEST = 32_767

/** In characters. */
const [NARROWEST, WIDEST, PADDING] = [7, 45, 2]
/** What is wider than an upright page is printed across. */
const UPRIGHT = 100

/** In points. */
const LINE_HEIGHT = 15

const BOLD = { name: 'Calibri', size: 11, bold: true }
const LINE = { bottom: { style: 'thin' } } as const
const LEFT = { horizontal: 'left' } as const
const RIGHT = { horizontal: 'right' } as const
/** Else a text would touch the figure in front of it. */
const BEHIND_FIGURE = { horizontal: 'left', indent: 1 } as const
const DATE = 'yyyy-mm-dd'

export function writeSheets(sheets: readonly Sheet[], first?: WriteSheet): Promise<Uint8Array> {
  const names = sheetNames(sheets)
  const tables = sheets.map((sheet, at) => tableOf(sheet, names[at] ?? ''))
  const heads = first?.freezePane?.rows
  return writeXlsx({
    sheets: [...(first ? [first] : []), ...tables],
    namedRanges: [
      ...(heads ? [printedHeads(first.name, 1, heads)] : []),
      ...sheets.map(([, , { head = 0 } = {}], at) => printedHeads(names[at] ?? '', head + 1)),
    ],
  })
}

/** Rows that stand on every printed page. The name needs quotation marks, or Excel repairs the file. */
const printedHeads = (name: string, from: number, to = from): NamedRange => ({
  name: '_xlnm.Print_Titles',
  range: `'${name.replaceAll("'", "''")}'!$${from}:$${to}`,
  scope: name,
})

function tableOf([, rows, { head = 0, bold = [] } = {}]: Sheet, name: string): WriteSheet {
  const columns = columnsOf(rows, head)
  const lines = rows[head]?.map((cell, at) => linesIn(String(cell ?? ''), columns[at]?.width ?? 0)) ?? []
  const boldRows = new Set([...bold, head])
  const cells = new Map<string, Partial<StyledCell>>()
  for (const [at, row] of rows.entries())
    for (const [place, cell] of row.entries()) {
      const { isFigure, style: { numFmt, alignment } = {} } = columns[place] ?? {}
      const own = formatOf(cell) ?? (typeof cell === 'number' ? undefined : numFmt)
      const isBold = boldRows.has(at)
      if (!isBold && own === numFmt && at >= head) continue
      const style: CellStyle = { numFmt: own, font: isBold ? BOLD : undefined }
      if (at >= head) style.alignment = alignment
      if (at === head)
        Object.assign(style, { border: LINE, alignment: { ...(isFigure ? RIGHT : alignment), wrapText: true } })
      cells.set(`${at},${place}`, { style })
    }
  return {
    name,
    rows: rows.map(row => row.map(fit)),
    columns,
    cells,
    rowDefs: new Map([[head, { height: LINE_HEIGHT * Math.max(1, ...lines) }]]),
    freezePane: { rows: head + 1 },
    pageSetup: {
      paperSize: 'a4',
      orientation: columns.reduce((sum, { width }) => sum + width, 0) > UPRIGHT ? 'landscape' : 'portrait',
      fitToPage: true,
      fitToWidth: 1,
      fitToHeight: 0,
    },
  }
}

const isAmount = (cell: Cell | Amount): cell is Amount => typeof cell === 'object' && cell !== null && 'amount' in cell

/** As many decimals as an amount shows. */
const decimalsOf = ({ amount, decimals }: Amount) =>
  Math.max(decimals, /\.(\d+)$/.exec(String(Number(amount.toFixed(6))))?.[1]?.length ?? 0)

/** How numbers that aren't just numbers are written. */
function formatOf(cell: Cell | Amount): string | undefined {
  if (cell instanceof Date) return DATE
  return isAmount(cell) ? `#,##0.${'0'.repeat(decimalsOf(cell))}`.replace(/\.$/, '') : undefined
}

/** What a cell can hold. */
function fit(cell: Cell | Amount): Exclude<Cell, undefined> {
  if (isAmount(cell)) return cell.amount
  // Text of a wrongly read file may hold these two, and Excel would refuse the whole book.
  if (typeof cell === 'string') return cell.slice(0, LONGEST).replace(/[\uFFFE\uFFFF]/g, '') || null
  // Excel can't open a file with a date that is none.
  return cell instanceof Date && Number.isNaN(cell.getTime()) ? null : (cell ?? null)
}

/** In characters. */
function widthOf(cell: Cell | Amount): number {
  if (cell instanceof Date) return 10
  if (!isAmount(cell)) return String(cell ?? '').length
  const { length } = String(Math.trunc(cell.amount))
  return length + Math.floor((length - 1) / 3) + 1 + decimalsOf(cell)
}

/** The words of a head may stand below each other. */
const headWidth = (head: string) => Math.max(Math.min(head.length, 14), ...head.split(' ').map(({ length }) => length))

function linesIn(head: string, width: number): number {
  let [lines, room] = [0, 0]
  for (const { length } of head.split(' ')) {
    room -= length + 1
    if (room >= 0) continue
    lines++
    room = width - PADDING - length
  }
  return lines
}

/** What the columns of a table need. */
function columnsOf(rows: readonly SheetRow[], headAt: number) {
  const count = rows.reduce((most, { length }) => Math.max(most, length), 0)
  const columns = Array.from({ length: count }, (_, place) => rows.slice(headAt).map(row => row[place]))
  const figures = columns.map(cells => cells.some(cell => typeof cell === 'number' || isAmount(cell)))
  // What stands alone in its row finds room beside it.
  const above = rows.slice(0, headAt).filter(({ length }) => length > 1)
  return columns.map(([head, ...body], place) => {
    const widths = [...above.map(row => row[place]), ...body].map(widthOf)
    const width = PADDING + widths.reduce((most, width) => Math.max(most, width), headWidth(String(head ?? '')))
    // A code that somebody changes in the sheet keeps its zeros, too.
    const numFmt = holdsCodes(body) ? '@' : formatOf(body.find(formatOf))
    const isFigure = figures[place]
    const alignment = isFigure ? undefined : figures[place - 1] ? BEHIND_FIGURE : numFmt === DATE ? LEFT : undefined
    return {
      width: Math.min(Math.max(width, NARROWEST), WIDEST),
      isFigure,
      // Many cells have none, which saves much time.
      style: numFmt || alignment ? { numFmt, alignment } : undefined,
    }
  })
}

/** Whether there are texts that Excel would take for numbers, and no numbers. */
const holdsCodes = (cells: readonly (Cell | Amount)[]) =>
  cells.every(cell => (cell ?? '') === '' || typeof cell === 'string') &&
  cells.some(cell => cell && /^\+?[\d ]+$/.test(String(cell)))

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
