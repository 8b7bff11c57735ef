import { html } from '../../values/html'
import { wordsOf } from '../state'
import { type Column, isFigure, isName, textFor, wordsIn } from './columns'
import { useFont, widthOf } from './letters'
import { stateOf } from './state'
import type { Table } from './table'

const add = (numbers: readonly number[]) => numbers.reduce((sum, number) => sum + number, 0)

/** An IBAN stands whole; what is longer is no code, wherever somebody typed it. */
const MOST = 26
/** Some letters of each name have to stay. With less than this, the table scrolls sideways. */
const LEAST = 9

/** A pill has smaller letters and a frame, a code is bold, and a name has a mark before it. */
const dressed = <Row>(column: Column<Row>, width: number) =>
  column.draw ? Math.max(1.07 * width, (isName(column) ? 1 : 0.97) * width + 2.4) : width

/** What each column needs in `ch` to show its texts whole. Nothing gets narrower while somebody types. */
function widen<Row>(
  { key, columns, rows, sum }: Table<Row>,
  placed: readonly Column<Row>[],
  badges: readonly number[],
) {
  const { widths } = stateOf(key)
  useFont()
  for (const column of placed) {
    const most = column.kind === 'code' || column.kind === 'date' ? MOST : Number.POSITIVE_INFINITY
    const isBadged = column === badgedOf(placed)
    const needs = rows.map((row, at) => {
      const { text, more } = wordsIn(columns, column, row)
      // What stands behind it has smaller letters.
      const width = dressed(column, widthOf(text)) + 0.95 * widthOf(more && ` ${more}`)
      return Math.min(width, most) + (isBadged ? (badges[at] ?? 0) : 0)
    })
    // Bold digits are wider.
    const total = column.total ? 1.1 * widthOf(textFor(column, sum(column))) : 0
    const label = widthOf(wordsOf(column.label))
    widths[column.key] = needs.reduce(
      (one, other) => Math.max(one, other),
      Math.max(widths[column.key] ?? 0, total, label),
    )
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
  const padding = (column: Column<Row>) => (isAtEdge(column) ? 21 : 17)
  const size = (columns: readonly Column<Row>[], most = Number.POSITIVE_INFINITY) =>
    `${add(columns.map(column => Math.min(need(column), most))).toFixed(1)}ch + ${add(columns.map(padding))}px`

  const others = placed.filter(column => !isName(column))
  const room = ({ room = 1 }: Column<Row>) => room
  const names = placed.filter(isName).sort((one, other) => need(one) / room(one) - need(other) / room(other))
  const shares = names.map((column, at) => {
    const left = ['var(--room)', ...names.slice(0, at).map((_, before) => `var(--n${before})`)].join(' - ')
    const share = room(column) / add(names.slice(at).map(room))
    return `--n${at}: min(${size([column])}, max(${size([column], LEAST)}, (${left}) * ${share.toFixed(3)}))`
  })
  // Between a text and a figure, the figure has it on its own side.
  const wide = placed.filter((column, at) => isFigure(column) || !isFigure(placed[at + 1] ?? {}))
  const spare = `--spare: max(0px, var(--room) - (${size(names)})) / ${wide.length}`
  const widthOfColumn = (column: Column<Row>) => {
    const at = names.indexOf(column)
    return `${at < 0 ? size([column]) : `var(--n${at})`}${wide.includes(column) ? ' + var(--spare)' : ''}`
  }
  // The last one gets whatever is left.
  const sized = [...placed.map(widthOfColumn), ...(buttons ? [''] : [])].slice(0, -1)
  const least = `--least: calc(${size(others)} + ${size(names, LEAST)} + ${buttons}px + var(--end))`
  return {
    cols: html`<colgroup>${sized.map(width => html`<col style="width: calc(${width})">`)}<col></colgroup>`,
    style: [least, `--room: (100cqi - var(--end) - (${size(others)} + ${buttons}px))`, spare, ...shares].join('; '),
  }
}
