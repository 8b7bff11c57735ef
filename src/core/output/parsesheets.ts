import { unzipSync } from 'fflate'
import { EncryptedFileError, fromHtml, parseCsv, read, readXlsx, type Sheet } from 'hucre'
import { Refusal } from '../access/access'
import { decode, isWorkbook, startsWith, ZIP } from './bytes'
import type { Cell, ReadSheet } from './sheets'

const MOST_UNPACKED = 100 * 1024 * 1024
/** As many as Excel takes. */
const MOST_ROWS = 1_048_576
const MOST_COLUMNS = 16_384
/** Of all sheets together. One stray cell at the right edge makes every row of its sheet as long. */
const MOST_CELLS = 20_000_000

/** Reads a file of which nothing is known. */
export async function parseSheets(bytes: Uint8Array, merged?: 'merged'): Promise<ReadSheet[]> {
  const sheets = isWorkbook(bytes) ? await readBook(bytes, merged ? mergedRows : shownRows) : [readText(bytes)]
  if (cellsIn(sheets) > MOST_CELLS) throw new Refusal('This file has too many cells – split it into smaller files')
  // The page gets them at once.
  if (sheets.some(({ rows }) => rows.length > MOST_ROWS || rows.some(({ length }) => length > MOST_COLUMNS)))
    throw new Refusal('This file has more rows or columns than a sheet can hold')
  return sheets.map(({ name, rows }) => [name, rows.slice(0, rows.findLastIndex(row => row.some(isFilled)) + 1)])
}

/** What is worked out in the sheets of a workbook that was read before. Other files have no formulas. */
export async function parseFormulas(bytes: Uint8Array): Promise<ReadSheet[]> {
  const formulas = ({ rows, cells }: Sheet) =>
    rows.map((row, at) => row.map((_, column) => cells?.get(`${at},${column}`)?.formula ?? null))
  const sheets = startsWith(bytes, ZIP) ? await readXlsxSheets(bytes, formulas) : []
  return sheets.map(({ name, rows }) => [name, rows])
}

type Rows = Pick<Sheet, 'name' | 'rows'>

const cellsIn = (sheets: readonly Rows[]) =>
  sheets.reduce((sum, { rows }) => rows.reduce((cells, { length }) => cells + length, sum), 0)

async function readBook(bytes: Uint8Array, rowsOf: typeof shownRows) {
  try {
    if (!startsWith(bytes, ZIP)) return (await read(bytes)).sheets.map(sheet => ({ ...sheet, rows: rowsOf(sheet) }))
    // A few kilobytes can unpack to more than the computer holds. What lies about its size is refused on the way.
    if (unpackedSize(bytes) > MOST_UNPACKED)
      throw new Refusal('This file unpacks to more than 100 MB – split it into smaller files')
    return await readXlsxSheets(bytes, rowsOf)
  } catch (error) {
    if (error instanceof Refusal) throw error
    if (error instanceof EncryptedFileError)
      throw new Refusal('This file is damaged or protected by a password – save it without one first')
    throw new Refusal('Could not read that file', { cause: error })
  }
}

/** So many sheets the window can hold, however large they are. */
const AT_ONCE = 4

/** Reads a few sheets at a time: all of a crafted file together take more memory than there is. */
async function readXlsxSheets(bytes: Uint8Array, rowsOf: typeof shownRows) {
  const sheets: Rows[] = []
  let count = 0
  do {
    const from = sheets.length
    const isNext = (_: unknown, at: number) => {
      count = at + 1
      return at >= from && at < from + AT_ONCE
    }
    const read = await readXlsx(bytes, { readStyles: true, sheets: isNext })
    sheets.push(...read.sheets.map(sheet => ({ name: sheet.name, rows: rowsOf(sheet) })))
  } while (sheets.length < count && cellsIn(sheets) <= MOST_CELLS)
  return sheets
}

function shownRows({ rows, cells }: Sheet): Sheet['rows'] {
  for (const [place, { value, style }] of cells ?? []) {
    const [row = 0, column = 0] = place.split(',').map(Number)
    if (typeof value === 'number' && rows[row]) rows[row][column] = asShown(value, style?.numFmt)
  }
  return rows
}

/** An amount counts only once: only texts stand for all rows that they are merged over. */
function mergedRows(sheet: Sheet): Sheet['rows'] {
  const rows = shownRows(sheet)
  for (const { startRow, startCol, endRow } of sheet.merges ?? []) {
    const text = rows[startRow]?.[startCol]
    if (typeof text === 'string') for (const row of rows.slice(startRow + 1, endRow + 1)) row[startCol] = text
  }
  return rows
}

/** Some numbers are meant as they are shown: the code 00042, and 5%, which is stored as 0.05. */
function asShown(value: number, format = ''): string | number {
  if (/^0{2,30}$/.test(format)) return String(value).padStart(format.length, '0')
  return /^[0#.,]+%$/.test(format) ? `${Number((value * 100).toPrecision(15))}%` : value
}

const isFilled = (cell: Cell) => String(cell ?? '').trim() !== ''

function unpackedSize(zip: Uint8Array): number {
  let size = 0
  unzipSync(zip, {
    filter({ originalSize }) {
      size += originalSize
      return false
    },
  })
  return size
}

function readText(bytes: Uint8Array) {
  const text = decode(bytes)
  if (text.includes('\0')) throw new Refusal('This file is no spreadsheet')
  // Some banks send a web page and call it xls.
  if (/^\s*</.test(text)) return fromHtml(text)
  // Excel's own way to name the delimiter.
  const [line = '', delimiter = delimiterIn(text)] = /^sep=(.)\r?\n/i.exec(text) ?? []
  const rows = parseCsv(text.slice(line.length), { delimiter })
  // It would take all that follows into one cell.
  if (String(rows.at(-1)?.at(-1)).includes('\n') && !/"\s*$/.test(text))
    throw new Refusal(`A quotation mark in row ${rows.length} isn’t closed`)
  return { name: 'Sheet1', rows }
}

/** Where semicolons or tabs part the first row, commas stand before decimals. Else the whole list tells. */
function delimiterIn(text: string): string | undefined {
  const [first = ''] = text
    .trimStart()
    .slice(0, 10_000)
    .replace(/"[^"]*"/g, '')
    .split('\n', 1)
  const count = (mark: string) => first.split(mark).length
  return [';', '\t'].find(mark => count(mark) > count(','))
}
