import { said } from '../../language/language'
import { html, typed } from '../../values/html'
import { attempt } from '../attempt'
import { wordsOf } from '../state'
import { type Column, isFigure, isName, textFor, wordsIn } from './columns'
import { boldWidthOf, useFont, widthOf } from './letters'
import { stateOf } from './state'
import type { Table } from './table'

const add = (numbers: readonly number[]) => numbers.reduce((sum, number) => sum + number, 0)

/** An IBAN stands whole; what is longer is no code, wherever somebody typed it. */
const MOST = 26
/** Some letters of each name have to stay. With less than this, the table scrolls sideways. */
const LEAST = 9

/** A head above figures that needs more than this takes two lines, and leaves the room to names. */
const HEAD = 10
/** What is more to spare than this for each column stays at the end of the rows: figures stand near their names. */
const SPARE = '14ch'

/** A head has smaller letters. */
function headWidth<Row>(column: Column<Row>): number {
  const label = wordsOf(column.label)
  const head = typeof label === 'string' ? said(label) : label.plain
  const width = 0.95 * boldWidthOf(head)
  if (width <= HEAD || !isFigure(column)) return width
  const halves = [...head.matchAll(/[ -]/g)].map(
    ({ index }) => Math.max(index + 1, head.length - index - 1) / head.length,
  )
  return width * Math.min(1, ...halves)
}

/** A pill has smaller letters and a frame, a kind has a mark before it, and others may be bold. */
function dressed<Row>(column: Column<Row>, row: Row, text: string): number {
  const look = attempt(() => column.draw?.(typed(text), row))?.text ?? ''
  if (look.includes('class="pill')) return (document.dir === 'rtl' ? 0.93 : 0.85) * boldWidthOf(text) + 2.2
  if (look.includes('class="kind')) return widthOf(text) + 2.2
  return look.includes('<b') ? boldWidthOf(text) : widthOf(text)
}

/** What each column needs in `ch` to show its texts whole. Nothing gets narrower while somebody types. */
function widen<Row>(
  { key, columns, rows, sum }: Table<Row>,
  placed: readonly Column<Row>[],
  badges: readonly number[],
) {
  const { widths } = stateOf(key)
  useFont()
  const sums = placed.some(({ total }) => total) ? boldWidthOf(said(placed[0]?.sums ?? 'Total')) : 0
  for (const column of placed) {
    const limit = column.kind === 'code' || column.kind === 'date' ? MOST : Number.POSITIVE_INFINITY
    const isBadged = column === badgedOf(placed)
    const total = column.total ? boldWidthOf(textFor(column, sum(column))) : column === placed[0] ? sums : 0
    let widest = Math.max(widths[column.key] ?? 0, total, headWidth(column))
    for (const [at, row] of rows.entries()) {
      const { text, more } = wordsIn(columns, column, row)
      // What stands behind it has smaller letters. Beside each other, some take a little more than alone.
      const rest = 0.95 * widthOf(more && ` ${more}`) + (isFigure(column) ? 0 : 0.2)
      const badge = isBadged ? (badges[at] ?? 0) : 0
      // Only what may be the widest is looked at closely.
      if (boldWidthOf(text) + 2.2 + rest + badge > widest)
        widest = Math.max(widest, Math.min(dressed(column, row, text) + rest, limit) + badge)
    }
    widths[column.key] = widest
  }
  return widths
}

/** The column in which the badges of a row stand. */
export const badgedOf = <Row>(placed: readonly Column<Row>[]) =>
  placed.find(({ badged }) => badged) ?? placed.find(isName)

/**
 * Numbers, dates and codes get the room that they need. So does each name, as long as there is enough; else the long
 * ones share what the short ones leave. What is to spare parts the columns, so that a figure stands near its name.
 * `badges` tells what those of each row need, `buttons` is in pixels.
 */
export function columnWidths<Row>(
  table: Table<Row>,
  placed: readonly Column<Row>[],
  badges: readonly number[],
  buttons: number,
) {
  const widths = widen(table, placed, badges)
  const need = ({ key }: Column<Row>) => widths[key] ?? 0
  const isAtEdge = (column: Column<Row>) => column === placed[0] || (!buttons && column === placed.at(-1))
  const size = (columns: readonly Column<Row>[], most = Number.POSITIVE_INFINITY) => {
    const letters = add(columns.map(column => Math.min(need(column), most))).toFixed(2)
    return `${letters}ch + ${columns.length} * var(--cell) + ${columns.filter(isAtEdge).length} * var(--brim)`
  }

  const others = placed.filter(column => !isName(column))
  const room = ({ room = 1 }: Column<Row>) => room
  const names = placed.filter(isName).sort((one, other) => need(one) / room(one) - need(other) / room(other))
  const shares = names.map((column, at) => {
    const left = ['var(--room)', ...names.slice(0, at).map((_, before) => `var(--n${before})`)].join(' - ')
    const share = room(column) / add(names.slice(at).map(room))
    // Those behind it need their letters, too.
    const most = `min((${left}) * ${share.toFixed(3)}, ${left} - (${size(names.slice(at + 1), LEAST)}))`
    return `--n${at}: min(${size([column])}, max(${size([column], LEAST)}, ${most}))`
  })
  // Between a text and a figure, the figure has it on its own side.
  const wide = placed.filter((column, at) => !column.control && (isFigure(column) || !isFigure(placed[at + 1] ?? {})))
  const left = `max(0px, var(--room) - (${size(names)}))`
  const spare = `--spare: min(${SPARE}, ${left} / ${wide.length})`
  // The last column has it. Where that has no buttons, its texts stay beside the others.
  const rest = `--rest: ${buttons ? '0px' : `max(0px, ${left} - ${wide.length} * ${SPARE})`}`
  const widthOfColumn = (column: Column<Row>) => {
    const at = names.indexOf(column)
    return `${at < 0 ? size([column]) : `var(--n${at})`}${wide.includes(column) ? ' + var(--spare)' : ''}`
  }
  // The last one gets whatever is left.
  const sized = [...placed.map(widthOfColumn), ...(buttons ? [''] : [])].slice(0, -1)
  const least = `--least: calc(${size(others)} + ${size(names, LEAST)} + ${buttons}px + var(--end))`
  return {
    cols: html`<colgroup>${sized.map(width => html`<col style="width: calc(${width})">`)}<col></colgroup>`,
    style: [least, `--room: (100cqi - var(--end) - (${size(others)} + ${buttons}px))`, spare, rest, ...shares].join(
      '; ',
    ),
  }
}
