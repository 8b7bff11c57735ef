import { Refusal } from '../core/access/access'
import type { Company } from '../core/company'
import { kindOf } from '../core/kinds/collections'
import { type Cell, type LongSheet, priceCell, type ReadSheet, type Sheet, type SheetRow } from '../core/output/sheets'
import { num } from '../core/values/values'
import type { SheetColumn, SheetKind, SheetName } from './columns'
import { letters } from './heads'
import { type AnyRow, listKind, seen, sheetKind } from './lists'
import { importRows, isReady } from './running'
import { columnsIn, joined, tablesIn } from './tables'

type Column = SheetColumn<AnyRow>

/** What a record says in a column. */
function cellOf(record: AnyRow, { key, kind }: Column): Cell {
  const value = record[key as keyof AnyRow] as Cell
  if (kind === 'yes') return value ? 'yes' : 'no'
  return (kind === 'number' || kind === 'days') && (value ?? '') !== '' ? num(value) : value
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

/** What a file has for a list. */
export async function listIn(company: Company, name: SheetName, sheets: readonly ReadSheet[]) {
  const kind = listKind(name, kindOf(name).many)
  const tables = await tablesIn(company, kind, sheets)
  const table = await joined(tables.filter(({ on }) => on))
  const columns = columnsIn(company, kind, table.heads)
  if (!columns.some(({ column }) => column.required)) throw new Refusal('The file has no column “Name”')
  const figures = sheetKind(name).figures.map(({ name }) => letters(name))
  const isRead = (head: string, at: number) =>
    !head || columns.some(({ place }) => place === at) || figures.includes(letters(head))
  return {
    ...{ kind, table, columns },
    /** What would be left out, apart from figures that follow from other records. */
    unread: {
      columns: table.heads.filter((head, at) => !isRead(head, at)),
      sheets: tables.filter(({ on }) => !on).map(({ sheet }) => sheet),
    },
  }
}
export type ListFile = Awaited<ReturnType<typeof listIn>>

export interface ListResult {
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

/** Takes over the rows of a list. The same file can be read again after some of its rows were mended. */
export async function importList(
  company: Company,
  name: SheetName,
  { kind, table, columns }: ListFile,
  {
    overwrite,
    file = '',
    progress,
  }: { overwrite: boolean; file?: string; progress?: (done: number, all: number) => void },
): Promise<ListResult> {
  const { rows, ...result } = await importRows(company, { kind, target: name, source: 'ql', file }, table, columns, {
    ...{ dup: overwrite ? 'update' : 'skip', clears: true, progress },
  })
  const left = rows.filter(row => !isReady(row))
  const skipped = [...left.filter(({ errs }) => errs.length), ...left.filter(({ errs }) => !errs.length)]
  return {
    ...result,
    skipped: skipped.map(({ id, row, given, errs, warns }) => ({
      ...{ id, row, name: String(given.name ?? given.code ?? '') },
      why: (errs.length ? errs : warns).join(' · '),
    })),
  }
}
