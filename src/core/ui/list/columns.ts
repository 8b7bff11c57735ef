import { type Access, refusal } from '../../access/access'
import { said, spoken } from '../../language/language'
import { plain, qfmt } from '../../money/money'
import { dialled } from '../../records/find'
import type { Html } from '../../values/html'
import { num } from '../../values/values'
import type { Called } from '../forms/options'
import { CO, fdate } from '../state'

export interface Column<Row> {
  key: string
  label: string | (() => Called)
  /** What is searched, sorted, added up and written to files. In place of a figure, `false` means that there is none. */
  value: (row: Row) => string | number | boolean | null | undefined
  /** A name is cut where there is no room; everything else shows whole. It is a name if nothing is said. */
  kind?: 'name' | 'code' | 'number' | 'money' | 'date'
  /** What people read, where the value alone doesn't say it: "12 boxes". */
  text?: (row: Row) => string
  /** Its texts are ours, such as states and kinds, and are shown in the user's language. All others were typed. */
  words?: true | ((row: Row) => boolean)
  /** Dresses the text up: as a pill, in a colour. */
  draw?: (text: Html, row: Row) => Html
  /** Steps back behind the others. */
  muted?: true
  /** The badges of a row stand here. Where none says so, the first name has them. */
  badged?: true
  /** How many times the room of other names it takes. */
  room?: number
  /** Stands in small letters behind the text of another column. In files it is a column of its own. */
  behind?: string
  /** Lets the search be limited to this column, under this name. */
  seekBy?: string
  /** The search passes it by: it follows from many other records, and nobody looks for it. */
  unsought?: true
  /** Only sought, and written to spreadsheets. */
  hidden?: true
  /** Holds something to press, which means nothing on paper or in a file. */
  control?: true
  /** Left out where the window is narrow. */
  extra?: true
  /** Whether the list shows the sum of all its rows. */
  total?: true
  /** The amount that is added up, where that isn't the value itself: what a quantity is worth. */
  worth?: (row: Row) => number
  /** What the first column says in the line of sums, where that isn't "Total". */
  sums?: string
  access?: Access
  when?: () => boolean
}

/** The columns that the user may see in this company. */
export const seenColumns = <Row>(columns: readonly Column<Row>[]) =>
  columns.filter(({ access, when }) => !refusal(access ?? {}) && when?.() !== false)

export const isName = ({ kind = 'name' }: Pick<Column<never>, 'kind'>) => kind === 'name'
export const isFigure = ({ kind }: Pick<Column<never>, 'kind'>) => kind === 'number' || kind === 'money'

/** What a row has in a column: a number where one belongs, else a text; nothing where it has none. */
export function valueIn<Row>(column: Column<Row>, row: Row): string | number | undefined {
  const value = column.value(row)
  if (value == null || value === '') return
  if (isFigure(column)) return value === false ? undefined : num(value)
  return typeof value === 'boolean' ? (value ? 'Yes' : 'No') : String(value)
}

/** What a row adds to the sum of its column. */
export const addedIn = <Row>(column: Column<Row>, row: Row) => column.worth?.(row) ?? Number(valueIn(column, row) ?? 0)

/** The same as people read it. */
export function textFor({ kind }: Pick<Column<never>, 'kind'>, value: string | number | undefined): string {
  if (value === undefined) return ''
  if (kind === 'money') return plain(CO(), value)
  if (kind === 'number') return qfmt(CO(), value)
  return kind === 'date' ? fdate(value) : String(value)
}

/** The line below a list in which its columns are added up; nothing where none is. */
export const sumsOf = <Row>(columns: readonly Column<Row>[], sum: (column: Column<Row>) => number): string[] =>
  columns.some(({ total }) => total)
    ? columns.map((column, at) =>
        column.total
          ? textFor(column.worth ? { kind: 'money' } : column, sum(column))
          : at
            ? ''
            : (column.sums ?? 'Total'),
      )
    : []

export const textIn = <Row>(column: Column<Row>, row: Row) =>
  column.text?.(row) ?? textFor(column, valueIn(column, row))

/** The ways in which somebody may type a value to find it: 1200 also for 1,200.00. */
export function soughtIn<Row>(column: Column<Row>, row: Row): string {
  const value = valueIn(column, row)
  const written = column.text?.(row) ?? textFor(column, value)
  // Whoever reads Arabic seeks in Arabic, or types what he knows from papers.
  const text = isOurs(column, row) ? spoken(written).join(' ') : written
  if (typeof value === 'number') return `${text} ${value.toFixed(2)}`
  if (column.kind === 'code') return dialled(text)
  return column.kind === 'date' ? `${text} ${value}` : text
}

function isOurs<Row>({ words, kind, value }: Column<Row>, row: Row): boolean {
  if (typeof words === 'function') return words(row)
  return words || kind === 'date' || typeof value(row) === 'boolean'
}

/** The same as the window shows it. */
function shownIn<Row>(column: Column<Row>, row: Row): string {
  const text = textIn(column, row)
  return isOurs(column, row) ? said(text) : text
}

/** What a cell shows, with what stands in small letters behind it. */
export function wordsIn<Row>(columns: readonly Column<Row>[], column: Column<Row>, row: Row) {
  const text = shownIn(column, row)
  const notes = columns.filter(({ behind }) => behind === column.key).map(other => shownIn(other, row))
  // A unit says nothing without its quantity.
  const more = text || isName(column) ? notes.filter(Boolean).join(' · ') : ''
  return { text, more, whole: more ? `${text} ${more}` : text }
}
