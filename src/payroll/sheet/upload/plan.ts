import { refusal } from '../../../core/access/access'
import type { Company } from '../../../core/company'
import type { ReadSheet } from '../../../core/output/sheets'
import { grouped } from '../../../core/records/records'
import type { Employee, PayRunRow } from '../../../core/staff'
import { groupBy, num } from '../../../core/values/values'
import { numberIn } from '../../../imports/importing'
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

export interface UploadPlan {
  month: string
  /** What kind of file it is. */
  found: string
  rows: PlanRow[]
  /** Begins the month's salaries, where nobody has yet. */
  starts?: boolean
  notes: string[]
  warnings: string[]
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

const plainText = (text: string) => text.trim().toUpperCase()
export const isSame = (one: string, other: string) => plainText(one) === plainText(other)

const named = grouped(({ name }: Employee) => [plainText(name)])
const coded = grouped(({ code }: Employee) => [codeKey(code)])

/** Who is meant by a row. Answers nothing, and tells why, where that isn't clear or the user may not add people. */
export function personIn(
  company: Company,
  row: Pick<PlanRow, 'code' | 'name'>,
  twice: ReadonlySet<string>,
  warnings: string[],
): { employee?: Employee } | undefined {
  const [employee, other] = whoIs(company, row, twice)
  const why = other ? `several employees have this ${row.code ? 'code' : 'name'}` : !employee && refusal({ edit: 'hr' })
  if (!why) return { employee }
  warnings.push(`${[row.code, row.name].filter(Boolean).join(' ')} is not loaded: ${why}`)
}

/** Who stands in a row: nobody yet, or several people of whom it can't be told. */
export function whoIs(
  { employees }: Company,
  { code, name }: Pick<PlanRow, 'code' | 'name'>,
  /** Codes that more than one row has: those need the name, too. */
  twice: ReadonlySet<string>,
): readonly Employee[] {
  const key = codeKey(code)
  const sameName = named(employees, plainText(name))
  if (!key) return sameName
  const both = sameName.filter(employee => codeKey(employee.code) === key)
  return both.length || twice.has(key) ? both : coded(employees, key)
}

/** Reads amounts of a row; nothing where there is none, or something else. `titles` are the heads of its columns. */
export const amountReader =
  (row: SheetCells, titles: readonly string[], person: string, warnings: string[]) =>
  (place = -1): number | undefined => {
    const cell = row[place] ?? null
    const text = textIn(cell)
    if (!text || text === '-') return
    const amount = numberIn(cell)
    if (!Number.isNaN(amount)) return amount
    warnings.push(`${person}: “${text.slice(0, 20)}” in ${titles[place]} is no number`)
  }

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
