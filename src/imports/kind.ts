import type { Collections, Company } from '../core/company'
import type { Name } from '../core/kinds/collections'

/** What a column says, and how its cells are read. */
export interface ImportField {
  key: string
  /** The head of its column in the program's own files. */
  name: string
  /** What it is called on the screen, where that says more. */
  label?: string
  required?: true
  /** `days` are days to pay: "Net 30". `side` is "Dr" or "Cr". */
  kind?: 'number' | 'date' | 'days' | 'yes' | 'lines' | 'side' | 'currency'
  /** A number that is money. */
  isPrice?: true
  /** The side on which a balance stands that is above zero, whatever the file calls it. */
  above?: 'dr' | 'cr'
  /** A column "Dr / Cr" is about this one. */
  sided?: true
  /** Other heads that mean the same, whatever stands between their letters. */
  also?: readonly string[]
  exact?: true
}

/** A column that fills a field. */
export interface Column {
  column: ImportField
  place: number
}

export const labelOf = ({ name, label = name }: Pick<ImportField, 'name' | 'label'>) => label

export type Value = string | number | boolean

/** What to do with a row whose record is there already. */
export type Duplicates = 'skip' | 'update' | 'new'

/** A record as a row leaves it. */
export type Written = { [N in Name]: readonly [list: N, record: Collections[N]] }[Name]

/** What a row says and does. */
export interface ImportRow {
  id: string
  /** As numbered in the sheet, which is only named where the file has several. */
  row: number
  sheet?: string
  /** What its cells say, by field; empty ones say nothing. */
  given: Readonly<Record<string, Value>>
  /** Cells that couldn't be read, by field. */
  unread: Readonly<Record<string, string>>
  /** Any of these keeps it out. */
  errs: string[]
  warns: string[]
  /** Nothing where it is left out. */
  act?: 'new' | 'update'
  writes: readonly Written[]
}

/** What the rows of a file have in common. */
export interface Check {
  dup: Duplicates
  /** Whether an empty cell empties the field of a stored record. */
  clears?: boolean
  /** Those that the file has. */
  fields: readonly ImportField[]
  /** The keys of balances of today, as their heads tell: they say nothing of an opening. */
  today: ReadonlySet<string>
  /** The codes in the file. */
  codes: ReadonlySet<string>
  /** The last row before this one that is about the same. */
  before(about: string): number | undefined
  /** Ids of records that rows before have written, by what they are known by. */
  known: Map<string, string>
  /** A record as the rows before leave it. */
  last<N extends Name>(list: N, id: string | undefined): Collections[N] | undefined
}

/** One sort of file: what stands in it, and what its rows do. */
export interface ImportKind {
  name: string
  /** What sheets with such rows are called. */
  sheets: RegExp
  fields(company: Company): readonly ImportField[]
  /** Its records may be in any currency. */
  anyCurrency?: true
  /** Says what a row does, and what speaks against it. */
  check(company: Company, row: ImportRow, check: Check): void
  /** Completes new and changed records right before they are stored. */
  finish?(company: Company, record: Written[1]): void
}
