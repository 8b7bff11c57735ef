/*
 * Works out what each line of an imported table would write and what is wrong with it, while
 * storing nothing. `checkRows` goes over the lines once to learn the decimal marks and the codes
 * in them, and then gives `checkLines` a factory for the check of a single line. That check lets
 * `readLine` turn cells into values by the kind of their field, notes required fields that are
 * missing, and leaves the rest to `kind.check`, whose refusals `attempt` adds to the same `errs`.
 * The factory's closure carries what earlier rows write, so lines have to be checked in order.
 */
import { Refusal } from '../core/access/access'
import type { Collections, Company } from '../core/company'
import type { Name } from '../core/kinds/collections'
import type { Cell } from '../core/output/sheets'
import { byId } from '../core/records/records'
import { inSteps } from '../core/saving/steps'
import { JV_VER } from '../core/store'
import {
  type DateOrder,
  type DecimalMark,
  faultOf,
  foreignIn,
  inOneLine,
  markIn,
  migDate,
  migNum,
  textOf,
} from './cells'
import { type Check, type Column, type ImportField, type ImportKind, type ImportRow, labelOf, type Value } from './kind'
import type { Line, Table } from './tables'

/**
 * Says what each line does, one after another, and changes nothing. Where somebody changes something meanwhile, it begins
 * anew, with another `checker`.
 */
export async function checkLines<Row>(
  lines: readonly Line[],
  checker: () => (line: Line) => readonly Row[],
  progress?: (done: number, all: number) => void,
): Promise<Row[]> {
  for (;;) {
    // Taken before `checker` runs, so that a change made while the lines are gone through shows as
    // a difference at the end. The import is a live binding, so the second look at `JV_VER` sees
    // the store's present number. On a difference all rows are dropped and the progress starts
    // from 1 again.
    const version = JV_VER
    const check = checker()
    const rows: Row[] = []
    for await (const [at, line] of inSteps(lines.entries())) {
      progress?.(at + 1, lines.length)
      rows.push(...check(line))
    }
    if (version === JV_VER) return rows
  }
}

/** Takes down why a step refuses a row. */
export function attempt({ errs }: { errs: string[] }, step: () => void) {
  try {
    step()
  } catch (error) {
    if (!(error instanceof Refusal)) throw error
    errs.push(error.message)
  }
}

/** Answers the last row before one that was about the same. */
export function rowsBefore() {
  const rows = new Map<string, number>()
  // For rows 2, 5 and 9 about the same thing it answers undefined, 2 and 5, as each call also
  // takes the place of the one before.
  return (about: string, row: number) => {
    const earlier = rows.get(about)
    rows.set(about, row)
    return earlier
  }
}

/** What stands before the decimals in a column. One number alone may not tell, but the others do. */
export type Marks = (place: number) => DecimalMark | undefined

const onlyOne = (marks: Iterable<DecimalMark>) => {
  const [mark, another] = new Set(marks)
  return another ? undefined : mark
}

export async function marksIn(lines: readonly Line[], places: readonly number[]): Promise<Marks> {
  const found = new Map(places.map(place => [place, new Set<DecimalMark>()]))
  for await (const { cells } of inSteps(lines))
    for (const [place, marks] of found) {
      const mark = markIn(cells[place])
      if (mark) marks.add(mark)
    }
  // A column in which no number tells its mark borrows the one that all number columns share.
  // Where one column holds both marks, `ofAll` is undefined too, and `migNum` gets no hint.
  const ofAll = onlyOne([...found.values()].flatMap(marks => [...marks]))
  return place => onlyOne(found.get(place) ?? []) ?? ofAll
}

const MOST_SHOWN = 40
const shown = (cell: Cell) => `(“${inOneLine(textOf(cell)).slice(0, MOST_SHOWN)}”)`

/** Days to pay: "30 days", "Net 30", or nothing for what is due at once. */
const daysIn = (text: string) =>
  Number(/\d+/.exec(text)?.[0] ?? (/receipt|immediate|cash|cod|advance/i.test(text) ? 0 : Number.NaN))

/** What the cells of a row say, and what is wrong with them. */
function readLine(
  company: Company,
  kind: ImportKind,
  columns: readonly Column[],
  { marks, order }: { marks: Marks; order?: DateOrder },
  line: Line,
) {
  const given: Record<string, Value> = {}
  const unread: Record<string, string> = {}
  const errs: string[] = []
  const money = new Map<string, string | undefined>()
  const sideAt = columns.find(({ column }) => column.kind === 'side')?.place ?? -1
  const [side] = textOf(line.cells[sideAt]).toLowerCase()

  function read(field: ImportField, cell: Cell, place: number): Value | undefined {
    const [label, text] = [labelOf(field), textOf(cell)]
    const refuse = (why: string) => {
      // The text isn't empty here, so the entry in `unread` is truthy, and `checkRows` doesn't
      // also call a required field missing.
      errs.push(why)
      unread[field.key] = text.slice(0, MOST_SHOWN)
      return undefined
    }
    if (!text) return
    switch (field.kind) {
      case 'number': {
        const amount = migNum(cell, marks(place))
        if (amount.bad) return refuse(`${label}: not a number ${shown(cell)}`)
        if (field.isPrice && amount.v) money.set(label, amount.cur)
        if (!field.above || amount.empty) return amount.v
        // "Cr" is below zero, unless the column is about what is owed.
        const turned = field.above === 'cr' ? -1 : 1
        const beside = field.sided && side
        // With `above` as 'cr', 500 with a "c" beside it gives -500 * -1 = 500; with 'dr' it gives
        // -500. `Math.abs` keeps an amount that is written below zero already from being turned
        // twice, and `|| 0` makes a plain 0 of -0.
        if (beside === 'c') return -Math.abs(amount.v) * turned || 0
        return amount.v * (amount.sided || beside === 'd' ? turned : 1) || 0
      }
      case 'date': {
        const day = migDate(cell, order)
        return day.bad ? refuse(`${label}: date not understood ${shown(cell)}`) : day.v
      }
      case 'days': {
        const days = daysIn(text)
        return Number.isNaN(days) ? refuse(`${label}: not a number ${shown(cell)}`) : days
      }
      case 'yes':
        return /^(y|yes|1|true)$/i.test(text)
      default: {
        const fault = faultOf({ name: label }, cell)
        return fault ? refuse(fault) : field.kind === 'lines' ? text : inOneLine(text)
      }
    }
  }

  for (const { column, place } of columns) {
    const value = read(column, line.cells[place], place)
    if (value !== undefined) given[column.key] = value
  }
  // The row's currency column speaks only for amounts without a currency in their own cell. It
  // leaves `given` here and comes back only as a foreign currency that the kind allows.
  const named = String(given.cur ?? '')
  delete given.cur
  for (const [label, cur] of money) {
    const foreign = foreignIn(company, cur ?? named)
    if (foreign && kind.anyCurrency) given.cur = foreign
    else if (foreign) errs.push(`${label} is in ${foreign}, not in ${company.settings.currency}`)
  }
  return { given, unread, errs }
}

/** How a file is read, and what is done with records that are there already. */
export interface ImportOptions extends Pick<Check, 'dup' | 'clears'> {
  order?: DateOrder
  progress?: (done: number, all: number) => void
}

/** What each line of a table does. */
export async function checkRows(
  company: Company,
  kind: ImportKind,
  { heads, lines }: Pick<Table, 'heads' | 'lines'>,
  columns: readonly Column[],
  { order, dup, clears, progress }: ImportOptions,
): Promise<ImportRow[]> {
  const numbers = columns.filter(({ column }) => column.kind === 'number').map(({ place }) => place)
  const writing = { marks: await marksIn(lines, numbers), order }
  const fields = columns.map(({ column }) => column)
  const codeAt = columns.find(({ column }) => column.key === 'code')?.place ?? -1
  const codes = new Set(lines.map(({ cells }) => inOneLine(textOf(cells[codeAt]))))
  // “Balance” counts as a figure of today, while “Opening balance” and a bare “Amount” don't. A
  // column without a head counts as well.
  const isToday = ({ place }: Column) => !/open|^amount$/i.test(heads[place] ?? '')
  const today = new Set(columns.filter(isToday).map(({ column }) => column.key))
  // Taken from the kind and not from `columns`, so that a required field without a column in the
  // file is found missing too.
  const required = kind.fields(company).filter(({ required }) => required)

  return checkLines(
    lines,
    () => {
      const before = rowsBefore()
      const written = new Map<string, unknown>()
      const last = <N extends Name>(list: N, id: string | undefined) =>
        (written.get(`${list} ${id}`) ?? byId(company[list] as readonly Collections[N][], id)) as Collections[N]
      const known = new Map<string, string>()
      return line => {
        const { row, sheet } = line
        const found: ImportRow = {
          ...{ id: `${sheet ?? ''} ${row}`, row, sheet, warns: [], writes: [] },
          ...readLine(company, kind, columns, writing, line),
        }
        for (const field of required)
          if (found.given[field.key] === undefined && !found.unread[field.key])
            found.errs.push(`${labelOf(field)} is missing`)
        const check = { dup, clears, fields, today, codes, known, last, before: (about: string) => before(about, row) }
        attempt(found, () => kind.check(company, found, check))
        // A row with errors leaves nothing behind here, so later rows see the record as it was
        // before it.
        if (!found.errs.length) for (const [list, record] of found.writes) written.set(`${list} ${record.id}`, record)
        return [found]
      }
    },
    progress,
  )
}
