import { Refusal } from '../../core/access/access'
import type { Company } from '../../core/company'
import { readSheets } from '../../core/output/sheets'
import { type DateOrder, orderIn } from '../../imports/cells'
import { checkRows } from '../../imports/checking'
import type { Column, Duplicates, ImportRow } from '../../imports/kind'
import { importRows, isReady } from '../../imports/running'
import { type ChosenTable, columnsIn, joined, type Table, tablesIn } from '../../imports/tables'
import { MIG_T, type MigSource, type MigTarget, migDetect } from './targets'

/** What is brought along from another program, and how its file is read. */
export interface Moving {
  target: MigTarget
  src: MigSource
  dup: Duplicates
  dfmt: DateOrder
  /** Name of the file, once there is one. */
  file?: string
  tables: readonly ChosenTable[]
  /** The sheets that are read, as one. */
  table: Table
  /** The program that seems to have written it. */
  found?: MigSource
  /** The column of each field, by place. */
  map: Readonly<Record<string, number>>
}

export const newMoving = (more: Partial<Moving> = {}): Moving => ({
  ...{ target: 'customers', src: 'auto', dup: 'skip', dfmt: 'dmy', tables: [], map: {} },
  table: { sheet: '', heads: [], lines: [], others: 0 },
  ...more,
})

export const columnsOf = (company: Company, { target, map }: Moving): Column[] =>
  MIG_T[target].fields(company).flatMap(column => {
    const place = map[column.key]
    return place === undefined ? [] : { column, place }
  })

/** So many dates tell in which order they are written. */
const DATES = 1000

/** Takes the chosen sheets, and finds out which of their columns fill which fields. */
export async function migAutoMap(company: Company, moving: Moving, tables: readonly ChosenTable[]): Promise<Moving> {
  const table = await joined(tables.filter(({ on }) => on))
  const columns = columnsIn(company, MIG_T[moving.target], table.heads, true)
  const dates = columns.filter(({ column }) => column.kind === 'date')
  const cells = dates.flatMap(({ place }) => table.lines.slice(0, DATES).map(({ cells }) => cells[place]))
  const { src } = moving
  return {
    ...{ ...moving, tables, table, found: src === 'auto' ? migDetect(table.heads) : src },
    map: Object.fromEntries(columns.map(({ column, place }) => [column.key, place])),
    dfmt: orderIn(cells) === 'mdy' ? 'mdy' : moving.dfmt,
  }
}

export async function migRead(company: Company, moving: Moving, file: File): Promise<Moving> {
  const tables = await tablesIn(company, MIG_T[moving.target], await readSheets(file, 'merged'))
  if (!tables.length) throw new Refusal('There is nothing in this file')
  return { ...(await migAutoMap(company, moving, tables)), file: file.name }
}

type Progress = (done: number, all: number) => void

export function migRows(company: Company, moving: Moving, progress?: Progress): Promise<ImportRow[]> {
  const { target, dup, dfmt: order } = moving
  return checkRows(company, MIG_T[target], moving.table, columnsOf(company, moving), { dup, order, progress })
}

/** Takes over what was checked. */
export async function migGo(company: Company, moving: Moving, progress?: Progress) {
  const { target, src: source, file = '', dup, dfmt: order } = moving
  const about = { kind: MIG_T[target], target, source, file }
  const result = await importRows(company, about, moving.table, columnsOf(company, moving), { dup, order, progress })
  if (!result.rows.some(isReady) && result.rows.every(({ errs }) => errs.length))
    throw new Refusal('No row can be imported – fix the errors first')
  return result
}
