import { type Html, html } from '../../html'
import { wordsOf } from '../state'
import { type Column, isFigure, isName, textFor, wordsIn } from './columns'
import { stateOf } from './state'
import type { Table } from './table'

/** Widths of letters in `ch`, the width of a digit. */
const LETTERS = new Map<string, number>()
for (const [width, letters] of [
  [0.55, " .,:;'|!()-/Iijlftr"],
  [1.25, 'ABCDEFGHKLNOPQRSTUVXYZ&+'],
  [1.65, 'MWmw@%▲'],
] as const)
  for (const letter of letters) LETTERS.set(letter, width)

/** The room that a text takes at most. */
const widthOf = (text: string) => [...text].reduce((width, letter) => width + (LETTERS.get(letter) ?? 1.05), 0)

const add = (numbers: readonly number[]) => numbers.reduce((sum, number) => sum + number, 0)

/** An IBAN stands whole; what is longer is no code, wherever somebody typed it. */
const MOST = 26

/** What the columns need in `ch` to show their texts whole. Nothing gets narrower while somebody types. */
function widen<Row>({ key, columns, rows, sum }: Table<Row>, placed: readonly Column<Row>[]) {
  const { widths } = stateOf(key)
  for (const column of placed) {
    const most = isFigure(column) ? Number.POSITIVE_INFINITY : MOST
    const texts = [`${wordsOf(column.label)} ▲`, ...rows.map(row => wordsIn(columns, column, row).whole)]
    // Bold digits are wider.
    const total = column.total ? 1.12 * widthOf(textFor(column, sum(column))) : 0
    widths[column.key] = Math.max(widths[column.key] ?? 0, total, ...texts.map(text => Math.min(widthOf(text), most)))
  }
  return widths
}

/** Numbers, dates and codes get the room that they need, names share the rest. */
export function columnWidths<Row>(table: Table<Row>, placed: readonly Column<Row>[], buttons: number) {
  const widths = widen(
    table,
    placed.filter(column => !isName(column)),
  )
  // Dressed up, or with a mark behind it, a text takes a little more.
  const padding = (column: Column<Row>) =>
    (column === placed[0] ? 20 : 16) + (column.draw ? 16 : 0) + (column.badged && table.badges.length ? 16 : 0)
  const draw = (column: Column<Row>): Html => {
    const look = column.extra && html`class="extra"`
    return isName(column)
      ? html`<col ${look} span="${column.room ?? 1}">`
      : html`<col ${look} style="width: calc(${widths[column.key]?.toFixed(1)}ch + ${padding(column)}px)">`
  }
  /** With less than this, the table scrolls sideways: some letters of each name have to stay. */
  const least = (columns: readonly Column<Row>[]) => {
    const rooms = columns.filter(isName).map(({ room = 1 }) => room)
    const others = columns.filter(column => !isName(column))
    const letters = add(others.map(({ key }) => widths[key] ?? 0)) + (add(rooms) * 8) / Math.min(...rooms, 8)
    return `calc(${Math.ceil(letters)}ch + ${add(others.map(padding)) + buttons}px)`
  }
  return {
    cols: html`<colgroup>${placed.map(draw)}${buttons > 0 && html`<col style="width: ${buttons}px">`}</colgroup>`,
    least: `--least: ${least(placed)}; --narrow: ${least(placed.filter(({ extra }) => !extra))}`,
  }
}
