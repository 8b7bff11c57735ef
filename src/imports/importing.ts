import { type Access, Refusal, refusal } from '../core/access/access'
import { audit } from '../core/audit'
import type { Collections, Company } from '../core/company'
import { kindOf } from '../core/kinds/collections'
import type { Cell, Sheet } from '../core/output/sheets'
import { put, whole } from '../core/records'
import { inSteps } from '../core/saving/steps'
import { num, readNumber } from '../core/values'
import { IMPORT_COLS, type SheetColumn, type SheetKind, type SheetName } from './columns'

type AnyRow = Collections[SheetName]
const sheetKind = (name: SheetName) => IMPORT_COLS[name] as unknown as SheetKind<AnyRow>
const seen = <Column extends { access?: Access }>(columns: readonly Column[]) =>
  columns.filter(({ access }) => !refusal(access ?? {}))

/** All records of a kind as a sheet that can be imported again. */
export function sheetOf(company: Company, name: SheetName): Sheet {
  const columns = seen(sheetKind(name).columns)
  const figures = seen(sheetKind(name).figures)
  const cellIn = (row: AnyRow, { key, kind }: SheetColumn<AnyRow>): Cell => {
    const value = row[key as keyof AnyRow] as Cell
    if (kind === 'yes') return value ? 'yes' : 'no'
    return kind === 'number' ? num(value) : value
  }
  const records: readonly AnyRow[] = company[name]
  return [
    kindOf(name).many,
    [
      [...columns, ...figures].map(({ name }) => name),
      ...records.map(row => [
        ...columns.map(column => cellIn(row, column)),
        ...figures.map(({ value }) => value(company, row)),
      ]),
    ],
  ]
}

export const exampleOf = (name: SheetName): Sheet => {
  const { columns, example } = sheetKind(name)
  return [name, [columns.map(({ name }) => name), example]]
}

export interface ImportResult {
  added: number
  updated: number
  /** Rows that were left out, as numbered in the sheet, and why. */
  skipped: { row: number; why: string }[]
}

const letters = (text: unknown) =>
  String(text ?? '')
    .toLowerCase()
    .replace(/[^a-z]/g, '')

const textOf = (cell: Cell) => (cell instanceof Date ? cell.toISOString().slice(0, 10) : String(cell ?? '').trim())

/** Reads a cell as what its column holds. */
function read(company: Company, { name, kind, empty }: SheetColumn<AnyRow>, cell: Cell): string | number | boolean {
  const text = textOf(cell)
  if (!text && empty) return empty(company)
  if (kind === 'yes') return /^(y|yes|1|true)$/i.test(text)
  if (kind !== 'number') return text
  const value = typeof cell === 'number' ? cell : readNumber(text)
  if (Number.isNaN(value)) throw new Refusal(`${name} “${text}” is no number`)
  return value
}

/** What the rows of a sheet say, each with its number there; only of the columns that the sheet has. */
interface GivenRow {
  row: number
  given: Partial<AnyRow>
}

/**
 * Takes over the rows of a sheet. What has the same code as a record, or the same name where there is none, is that
 * record: so a file can be read again after some of its rows were mended.
 */
export async function importRows(
  company: Company,
  name: SheetName,
  [head = [], ...rows]: Sheet[1],
  { overwrite, progress }: { overwrite: boolean; progress?: (done: number, all: number) => void },
): Promise<ImportResult> {
  const heads = head.map(letters)
  const places = seen(sheetKind(name).columns).flatMap(column => {
    const at = [column.name, column.also ?? column.name].map(wanted => heads.indexOf(letters(wanted)))
    const place = at.find(place => place >= 0)
    return place === undefined ? [] : [{ column, place }]
  })
  if (!places.some(({ column }) => column.key === 'name'))
    throw new Refusal('The first row has no column “Name” – it must hold the headers')

  const result: ImportResult = { added: 0, updated: 0, skipped: [] }
  const found: GivenRow[] = []
  for await (const [at, cells] of inSteps(rows.entries())) {
    progress?.(at + 1, rows.length)
    const row = at + 2
    if (!cells.some(cell => textOf(cell))) continue
    try {
      const given = Object.fromEntries(
        places.map(({ column, place }) => [column.key, read(company, column, cells[place])]),
      ) as Partial<AnyRow>
      if (!given.name) throw new Refusal('No name')
      found.push({ row, given })
    } catch (error) {
      if (!(error instanceof Refusal)) throw error
      result.skipped.push({ row, why: error.message })
    }
  }
  whole(company, () => takeOver(company, name, found, overwrite, result))
  result.skipped.sort((a, b) => a.row - b.row)
  return result
}

/** Records by code and by name. Of several, the first counts. */
function knownOf(records: readonly AnyRow[]) {
  const known = new Map<string, AnyRow>()
  const add = (record: AnyRow) => {
    if (record.code) known.set(`code ${record.code}`, record)
    known.set(`name ${record.name}`, record)
  }
  for (const record of records.toReversed()) add(record)
  return { add, find: ({ code, name }: Partial<AnyRow>) => known.get(code ? `code ${code}` : `name ${name}`) }
}

function takeOver(company: Company, name: SheetName, rows: GivenRow[], overwrite: boolean, result: ImportResult) {
  const { blank, completed } = sheetKind(name)
  const known = knownOf(company[name])
  const changed = new Map<string, AnyRow>()
  for (const { row, given } of rows) {
    const stored = known.find(given)
    if (stored && !overwrite) {
      result.skipped.push({ row, why: `${given.code || given.name} is already there` })
      continue
    }
    const record = { ...(stored ?? blank(company)), ...given, ...completed?.(company, given, stored) } as AnyRow
    known.add(record)
    changed.set(record.id, record)
    if (stored) result.updated++
    else result.added++
  }
  put(company, name, ...([...changed.values()] as never[]))
  audit(company, `Imported ${name}`, `${result.added} added, ${result.updated} updated`)
}
