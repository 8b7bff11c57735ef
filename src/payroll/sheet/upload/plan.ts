import type { ReadSheet } from '../../../core/output/sheets'
import type { Employee, PayRunRow } from '../../../core/staff'
import { groupBy, num } from '../../../core/values/values'
import type { PayHead } from '../../pay/components'
import type { Signs } from '../../pay/formula'
import { codeKey } from '../columns'

// What a workbook would change. It is shown first, and changes nothing until the user says so.

export interface PlanRow {
  /** Whoever is new has none yet. */
  empId?: string
  code: string
  name: string
  /** What he gets otherwise than before. */
  fields: Partial<Employee>
  /** By date, as they stand in the sheet. */
  days: Readonly<Record<string, string>>
  /** Of the month, by figure: "fine", "h:gas"; "advDed" for all advances that are taken back. */
  amounts: Readonly<Record<string, number>>
}

/** Something in a row that can't be read, or looks wrong. */
export interface RowFault {
  id: string
  sheet: string
  /** As numbered in the sheet. */
  row: number
  name: string
  why: string
}

/** Notes what can't be read of a row. */
export type Tell = (why: string) => void

export interface UploadPlan {
  month: string
  /** What kind of file it is. */
  found: string
  rows: PlanRow[]
  /** Begins the month's salaries, where nobody has yet. */
  starts?: boolean
  notes: string[]
  /** What concerns more than one row. */
  warnings: string[]
  faults: RowFault[]
  /** Its formula, where that is another. */
  signs?: Signs
  /** All salary components, where the formula has new ones. */
  heads?: readonly PayHead[]
  /** Late days of the month before are paid with the month, from this one on. */
  tailFrom?: number
}

export type SheetCells = ReadSheet[1][number]

export const textIn = (cell: SheetCells[number] | undefined) =>
  (cell instanceof Date ? cell.toISOString().slice(0, 10) : String(cell ?? '')).trim()

export const plainText = (text: string) => text.trim().toUpperCase()
export const isSame = (one: string, other: string) => plainText(one) === plainText(other)

/** A figure of somebody's month, as a plan names it. */
export function figureIn(row: PayRunRow | undefined, key: string): number {
  if (key === 'advDed') return num(row?.advThis) + num(row?.advRec)
  return num(key.startsWith('h:') ? row?.heads?.[key.slice(2)] : row?.[key as keyof PayRunRow])
}

/** Adds what another sheet of the same file says of people. */
export function joinRows(rows: readonly PlanRow[]): PlanRow[] {
  const person = ({ empId, code, name }: PlanRow) => empId ?? `${codeKey(code)} ${name.toUpperCase()}`
  return [...groupBy(rows, person).values()].map(same =>
    // What comes first counts.
    ({
      ...(same[0] as PlanRow),
      fields: Object.assign({}, ...same.map(({ fields }) => fields).reverse()),
      days: Object.assign({}, ...same.map(({ days }) => days).reverse()),
      amounts: Object.assign({}, ...same.map(({ amounts }) => amounts).reverse()),
    }),
  )
}

/** How much a plan would change. */
export const countsOf = ({ rows }: Pick<UploadPlan, 'rows'>) => ({
  added: rows.filter(({ empId }) => !empId).length,
  updated: rows.filter(({ empId, fields }) => empId && Object.keys(fields).length > 0).length,
  days: rows.reduce((sum, { days }) => sum + Object.keys(days).length, 0),
  amounts: rows.reduce((sum, { amounts }) => sum + Object.keys(amounts).length, 0),
})
