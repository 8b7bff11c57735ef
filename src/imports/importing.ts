import { type Access, Refusal, refusal } from '../core/access/access'
import { audit } from '../core/audit'
import type { Collections, Company } from '../core/company'
import { kindOf } from '../core/kinds/collections'
import { addRecords, waitingOf } from '../core/kinds/newrecords'
import { type Cell, type LongSheet, priceCell, type Sheet, type SheetRow } from '../core/output/sheets'
import { byId, grouped, put, whole } from '../core/records/records'
import { inSteps } from '../core/saving/steps'
import { likely, num, readNumber } from '../core/values/values'
import { IMPORT_COLS, type SheetColumn, type SheetKind, type SheetName } from './columns'
import { letters, placesOf } from './heads'

type AnyRow = Collections[SheetName]
/** What a file holds. */
type Cells = readonly Cell[]
type Column = SheetColumn<AnyRow>
const sheetKind = (name: SheetName) => IMPORT_COLS[name] as unknown as SheetKind<AnyRow>
const seen = <Column extends { access?: Access }>(columns: readonly Column[]) =>
  columns.filter(({ access }) => !refusal(access ?? {}))

/** What a record says in a column. */
function cellOf(record: AnyRow, { key, kind }: Column): Cell {
  const value = record[key as keyof AnyRow] as Cell
  if (kind === 'yes') return value ? 'yes' : 'no'
  return kind === 'number' && (value ?? '') !== '' ? num(value) : value
}

/** All records of a kind as a sheet that can be imported again, with what follows from other records. */
export const sheetOf = (company: Company, name: SheetName): LongSheet => [
  kindOf(name).many,
  sheetRows(company, name, seen(sheetKind(name).figures)),
]

export function* sheetRows(
  company: Company,
  name: SheetName,
  figures: SheetKind<AnyRow>['figures'] = [],
): Generator<SheetRow> {
  const columns = seen(sheetKind(name).columns)
  const records: readonly AnyRow[] = company[name]
  const written = (record: AnyRow, column: Column) => {
    const cell = cellOf(record, column)
    return column.isPrice && typeof cell === 'number' ? priceCell(company, cell) : cell
  }
  yield [...columns, ...figures].map(({ name }) => name)
  for (const record of records)
    yield [...columns.map(column => written(record, column)), ...figures.map(({ value }) => value(company, record))]
}

/** The names of the columns that the user may fill. */
export const columnsOf = (name: SheetName) => seen(sheetKind(name).columns).map(({ name }) => name)

export const exampleOf = (name: SheetName): Sheet => {
  const { columns, example } = sheetKind(name)
  return [name, [columns.map(({ name }) => name), example]]
}

export interface ImportResult {
  added: number
  updated: number
  /** Those that have to be mended come first. */
  skipped: SkippedRow[]
  /** What the user is told where new ones have to wait. */
  held?: string
}

export interface SkippedRow {
  id: string
  /** As numbered in the sheet. */
  row: number
  name: string
  why: string
}

/** As many as `put` takes. */
const MOST_ROWS = 100_000

/** What a cell takes: Excel cuts off the rest. */
const LONGEST = 32_767

export const textOf = (cell: Cell) =>
  cell instanceof Date ? (cell.toJSON() ?? '').slice(0, 10) : String(cell ?? '').trim()

export const inOneLine = (text: unknown) =>
  String(text ?? '')
    .split('\n')
    .map(line => line.trim())
    .filter(Boolean)
    .join(' ')

/** Also amounts as sheets show them: "AED 12.50", "-₹ 1,200", "5%", and "-" for nothing. */
export function numberIn(cell: Cell): number {
  if (typeof cell === 'number') return likely(cell)
  const text = textOf(cell).replace(/(?<=^-?)([A-Z]{3}|Rs\.?)(?=[\s\d])|\p{Sc}|%$|^-$/gu, '')
  return text.length < 40 ? readNumber(text) : Number.NaN
}

/** Why a cell can't be taken over. */
export function faultOf({ name, kind }: Pick<Column, 'name' | 'kind'>, cell: Cell): string | false {
  const text = textOf(cell)
  if (text.length >= LONGEST) return `${name} is too long`
  if (/^#(N\/A|[A-Z/0]+[!?])$/.test(text)) return `${name} holds the error ${text}`
  if (kind === 'number') return Number.isNaN(numberIn(cell)) && `${name} “${text.slice(0, 40)}” is no number`
  // Sheets keep 15 digits of a number.
  const isCut = typeof cell === 'number' && Math.abs(cell) >= 1e15
  return (
    (isCut || /^\d([.,]\d+)?E\+\d+$/.test(text)) &&
    `${name} “${text}” lost its digits – make its column a text in Excel`
  )
}

function read(company: Company, { kind, empty }: Column, cell: Cell): string | number | boolean {
  const text = textOf(cell)
  if (!text && empty) return empty(company)
  if (kind === 'yes') return /^(y|yes|1|true)$/i.test(text)
  if (kind === 'number') return numberIn(cell)
  return kind === 'lines' ? text : inOneLine(text)
}

/** Where a sheet has the columns that the user may fill. */
function placesIn(company: Company, name: SheetName, row: Cells = []) {
  // "Price AED" is the price.
  const currency = new RegExp(`(?<=.)${letters(company.settings.currency)}$`)
  return placesOf(
    seen(sheetKind(name).columns),
    row.map(head => letters(head).replace(currency, '')),
  )
}

/** The same for the first row, which has to hold the heads. */
function headedPlaces(company: Company, name: SheetName, rows: readonly Cells[]) {
  const isHead = (row: Cells) => placesIn(company, name, row).some(({ column }) => column.key === 'name')
  const at = rows.slice(0, 20).findIndex(isHead)
  if (!at) return placesIn(company, name, rows[0])
  throw new Refusal(
    at > 0
      ? `The headers are in row ${at + 1}, but must be in the first – delete what stands above them`
      : 'The first row has no column “Name” – it must hold the headers',
  )
}

/** The heads of columns that would be left out, apart from figures that follow from other records. */
export function unreadIn(company: Company, name: SheetName, rows: readonly Cells[]): string[] {
  const places = headedPlaces(company, name, rows)
  const figures = sheetKind(name).figures.map(({ name }) => letters(name))
  return (rows[0] ?? []).flatMap((head, at) => {
    const isRead = places.some(({ place }) => place === at) || figures.includes(letters(head))
    return isRead ? [] : textOf(head) || []
  })
}

/** What a row of the sheet says, only of the columns that the sheet has. */
interface GivenRow {
  row: number
  given: Partial<AnyRow>
}

/** Takes over the rows of a sheet. The same sheet can be read again after some of its rows were mended. */
export async function importRows(
  company: Company,
  name: SheetName,
  rows: readonly Cells[],
  { overwrite, progress }: { overwrite: boolean; progress?: (done: number, all: number) => void },
): Promise<ImportResult> {
  const places = headedPlaces(company, name, rows)
  const faulty: SkippedRow[] = []
  const found: GivenRow[] = []
  for await (const [at, cells] of inSteps(rows.entries())) {
    progress?.(at, rows.length - 1)
    if (!at || !cells.some(textOf)) continue
    const given = Object.fromEntries(
      places.map(({ column, place }) => [column.key, read(company, column, cells[place])]),
    ) as Partial<AnyRow>
    // A record that is known by its name keeps its code.
    if (!given.code) delete given.code
    const faults = places.map(({ column, place }) => faultOf(column, cells[place])).filter(Boolean)
    if (!given.name) faults.unshift('No name')
    if (faults.length) faulty.push(skipped({ row: at + 1, given }, faults.join(' · ')))
    else found.push({ row: at + 1, given })
    if (found.length > MOST_ROWS)
      throw new Refusal('This file has more than 100,000 rows – split it into smaller files')
  }
  const columns = places.map(({ column }) => column)
  for (;;) {
    const stored = company[name]
    const result: ImportResult = { added: 0, updated: 0, skipped: [...faulty] }
    const records = await takeOver(company, name, columns, found, overwrite, result)
    // Somebody changed others meanwhile.
    if (company[name] !== stored) continue
    const isNew = ({ id }: AnyRow) => !byId<AnyRow>(stored, id)
    if (records.length)
      whole(company, () => {
        put(company, name, records.filter(record => !isNew(record)) as never[])
        result.held = addRecords(company, { [name]: records.filter(isNew) })
        audit(company, `Imported ${name}`, `${result.added} added, ${result.updated} updated`)
      })
    return result
  }
}

const skipped = ({ row, given }: GivenRow, why: string): SkippedRow => ({
  id: String(row),
  row,
  name: given.name || given.code || '',
  why,
})

const keysOf = ({ code, name }: AnyRow) => [`code ${inOneLine(code)}`, `name ${inOneLine(name)}`]
const knownAs = grouped<AnyRow>(keysOf)

/** The records that follow from the rows: new ones, and others that they change. */
async function takeOver(
  company: Company,
  name: SheetName,
  columns: Column[],
  rows: GivenRow[],
  overwrite: boolean,
  result: ImportResult,
): Promise<AnyRow[]> {
  const { blank, completed, finish } = sheetKind(name)
  const changed = new Map<string, AnyRow>()
  const added = new Map<string, AnyRow>()
  const rowsNamed = new Map<string, number>()
  const waiting: readonly AnyRow[] = waitingOf(company, name)
  for await (const { row, given } of inSteps(rows)) {
    // What has no code is known by its name. Two rows with one name are two records.
    const key = given.code ? `code ${given.code}` : `name ${given.name}`
    const before = rowsNamed.get(key) ?? 0
    rowsNamed.set(key, before + 1)
    const stored = knownAs(company[name], key)
    const isNew = given.code ? !stored.length : before >= stored.length
    const known = isNew ? [added.get(key) ?? []].flat() : stored
    if (!known.length && knownAs(waiting, key).length) {
      result.skipped.push(skipped({ row, given }, `${given.code || given.name} waits for approval`))
      continue
    }
    if (known.length && !overwrite) {
      result.skipped.push(skipped({ row, given }, `${given.code || given.name} is already there`))
      continue
    }
    const [found, another] = known.length > 1 ? known.filter(({ name }) => inOneLine(name) === given.name) : known
    if (another || (known.length && !found)) {
      result.skipped.push(skipped({ row, given }, `Several ${name} have the ${key}`))
      continue
    }
    const last = found && (changed.get(found.id) ?? found)
    const changes = last ? changesOf(company, columns, last, given) : given
    const record = { ...(last ?? blank(company)), ...changes } as AnyRow
    Object.assign(record, completed?.(changes, record))
    if (Object.keys(changes).length) changed.set(record.id, record)
    if (found) result.updated++
    else {
      result.added++
      if (given.code) added.set(key, record)
    }
  }
  const records = [...changed.values()]
  if (finish) for await (const record of inSteps(records)) finish(company, record)
  return records
}

/** What a row says otherwise than the record: a file that was exported changes nothing. */
const changesOf = (company: Company, columns: Column[], record: AnyRow, given: Partial<AnyRow>) =>
  Object.fromEntries(
    columns
      .filter(
        column =>
          column.key in given && read(company, column, cellOf(record, column)) !== given[column.key as keyof AnyRow],
      )
      .map(({ key }) => [key, given[key as keyof AnyRow]]),
  ) as Partial<AnyRow>
