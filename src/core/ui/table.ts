/*
 * Turns a list into the markup of a table, and the actions that find no room in a row into a menu.
 * Heads, rows and sums all go through the columns that `placed` leaves, so that their cells line
 * up. Sort order and open row are read from `stateOf` under the key of the list, the picked row
 * from `S`. Nothing is changed here: clicks and keys are handed to the actions of the list.
 */
import { type Html, html } from '../html'
import { onClick, onDouble, onEnter, ROW } from './actions'
import { attempt } from './attempt'
import { type Column, isFigure, isName, textFor, wordsIn, wordsOf } from './columns'
import { icon } from './icons'
import { listMenu, listOpen, listPick, listSort, stateOf } from './liststate'
import { S } from './state'
import { columnWidths } from './widths'

export interface RowAction<Row> {
  key: string
  label: string
  icon: string
  /** `onClick(…, ROW)` */
  on: Html
  when?: (row: Row) => boolean
}

/** What the table of a list is drawn from. */
export interface Table<Row> {
  /** Of its list. */
  key: string
  /** All that the user may see, also those that stand behind the text of another one. */
  columns: readonly Column<Row>[]
  rows: readonly Row[]
  /** Adds up a column over all rows, drawn or not. */
  sum: (column: Column<Row>) => number
  actions: readonly RowAction<Row>[]
  badges: readonly ((row: Row) => Html | false)[]
}

type Any = { readonly id: string }

/** Buttons that a row shows; the others wait in its menu. */
const BUTTONS = 3

/**
 * A column stands behind another only while that one is there too. Where the user may not see the
 * other one, it gets a place of its own.
 */
const placed = <Row>({ columns }: Table<Row>) =>
  columns.filter(({ behind }) => !columns.some(({ key }) => key === behind))

const lookOf = ({ kind, extra, room }: Pick<Column<never>, 'kind' | 'extra' | 'room'>) =>
  html`class="${isFigure({ kind }) && 'n'}${extra && ' extra'}" colspan="${room}"`

/**
 * The plain text stands where the column has no `draw`, or where that gives nothing.
 */
function drawCell<Row>({ columns }: Table<Row>, column: Column<Row>, row: Row, badges: Html[]): Html {
  const { text, more, whole } = wordsIn(columns, column, row)
  return html`
    <td ${lookOf(column)} ${isName(column) && html`dir="auto" title="${whole}"`}>
      ${attempt(() => column.draw?.(row)) || text} ${badges} ${more && html`<bdi class="muted small">${more}</bdi>`}
    </td>`
}

/**
 * Buttons and menu both cut this list at BUTTONS, so both must take it from here, in the same
 * order. Of five possible actions, three become buttons and two stand in the menu; otherwise one
 * could show twice or nowhere.
 */
const possible = <Row>({ actions }: Table<Row>, row: Row) =>
  actions.filter(({ when }) => !when || attempt(() => when(row)))

export const drawButton = (label: string, name: string, on: Html, isOpen = false) =>
  html`<button class="btn quiet icon ${isOpen && 'open'}" title="${label}" ${on}>${icon(name)}<span class="said">${label}</span></button>`

function drawButtons<Row extends Any>(table: Table<Row>, row: Row): Html {
  const actions = possible(table, row)
  const buttons = actions.slice(0, BUTTONS).map(({ label, icon, on }) => drawButton(label, icon, on))
  if (actions.length > BUTTONS) {
    const isOpen = stateOf(table.key).open === row.id
    buttons.push(drawButton('More actions', 'ellipsis', onClick(listMenu, table.key, ROW), isOpen))
  }
  return html`<td class="rowacts">${buttons}</td>`
}

/**
 * The first row can be reached with Tab even when another is picked, so that the keyboard finds a
 * way in where the picked one isn't among the rows. Badges go to the first name column alone;
 * without such a column they aren't shown.
 */
function drawRow<Row extends Any>(table: Table<Row>, row: Row, isFirst: boolean): Html {
  const { key, badges, actions } = table
  const columns = placed(table)
  const named = columns.find(isName)
  const drawn = badges.map(badge => attempt(() => badge(row)) || html``)
  const isPicked = S.picked?.list === key && S.picked.id === row.id
  return html`
    <tr id="${key}-${row.id}" data-rid="${row.id}" tabindex="${isPicked || isFirst ? 0 : -1}" aria-selected="${String(isPicked)}">
      ${columns.map(column => drawCell(table, column, row, column === named ? drawn : []))}
      ${actions.length > 0 && drawButtons(table, row)}
    </tr>`
}

function drawHead<Row>(table: Table<Row>, column: Column<Row>): Html {
  const { by, down } = stateOf(table.key)
  const order = by === column.key && html`aria-sort="${down ? 'descending' : 'ascending'}"`
  const sort = onClick(listSort, table.key, column.key)
  return html`<th ${lookOf(column)} ${order}><button ${sort}>${wordsOf(column.label)}</button></th>`
}

/**
 * The word Total takes the first cell, unless that column is added up itself.
 */
function drawSums<Row>(table: Table<Row>): Html {
  const cells = placed(table).map((column, at) => {
    const text = column.total ? textFor(column, table.sum(column)) : !at && 'Total'
    return html`<td ${lookOf(column)}>${text}</td>`
  })
  return html`<tfoot><tr>${cells}${table.actions.length > 0 && html`<td class="rowacts"></td>`}</tr></tfoot>`
}

export function drawTable<Row extends Any>(table: Table<Row>): Html {
  const { key, rows, actions } = table
  const columns = placed(table)
  // Room for the head as well, where there is only one button.
  const buttons = actions.length && 24 * Math.min(Math.max(actions.length, 2), BUTTONS + 1) + 16
  // One action gives 24 * 2 + 16 = 64, three give 88, and five stop at four places, 112, the
  // fourth being for the menu's button. Without actions it is 0, and that column is left out.
  const { cols, least } = columnWidths(table, columns, buttons)
  const heads = columns.map(column => drawHead(table, column))
  return html`
    <table class="list" style="${least}">
      ${cols}
      <thead><tr>${heads}${buttons > 0 && html`<th class="rowacts">Actions</th>`}</tr></thead>
      <tbody ${onClick(listPick, key, ROW)} ${onDouble(listOpen, key, ROW)} ${onEnter(listOpen, key, ROW)}>
        ${rows.map((row, at) => drawRow(table, row, !at))}
      </tbody>
      ${rows.length > 1 && columns.some(({ total }) => total) && drawSums(table)}
    </table>`
}

/** The further actions of the row whose button was pressed last: one menu for all rows. */
export function drawMenu<Row extends Any>(table: Table<Row>): Html {
  const { open } = stateOf(table.key)
  const row = table.rows.find(({ id }) => id === open)
  // An open row that is no longer among the rows leaves the menu empty.
  const actions = row ? possible(table, row).slice(BUTTONS) : []
  return html`
    <div class="menu rowmenu" id="${table.key}-menu" data-rid="${open}" popover>
      ${actions.map(({ label, icon: name, on }, at) => html`<button ${!at && 'autofocus'} ${on}>${icon(name)} ${label}</button>`)}
    </div>`
}
