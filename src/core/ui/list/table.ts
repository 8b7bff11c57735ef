import { type Html, html, isSame, typed } from '../../values/html'
import { mayClick, onClick, onMenu, POINT, ROW } from '../actions'
import { attempt } from '../attempt'
import { farRows } from '../far'
import { type IconName, icon } from '../icons'
import { S, wordsOf } from '../state'
import { windowWidth } from '../width'
import { type Column, isFigure, isName, sumsOf, wordsIn } from './columns'
import { readIn, widthOf } from './letters'
import { firstRows, listMenu, listPick, listSort, pickedIn, stateOf } from './state'
import { badgedOf, columnWidths } from './widths'

export interface RowAction<Row> {
  key: string
  label: string
  /** The same in more words, where there is room for them. */
  full?: string
  icon: IconName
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
  buttons?: readonly string[]
  more?: Html
  /** What a row does when it is pressed twice. */
  open: Html
  badges: readonly ((row: Row) => Html | false)[]
  color?: (row: Row) => string | undefined
}

type Any = { readonly id: string }

/** Where there is little room, names need it more than buttons and some other columns. */
export const isNarrow = () => windowWidth() < 1100 * (Number(document.body.style.zoom) || 1)

const placed = <Row>({ columns }: Table<Row>) =>
  columns.filter(
    ({ behind, hidden, extra }) => !(hidden || (extra && isNarrow()) || columns.some(({ key }) => key === behind)),
  )

const lookOf = ({ kind, muted }: Pick<Column<never>, 'kind' | 'muted'>) =>
  html`class="${isFigure({ kind }) && 'n'}${muted && ' muted'}"`

function drawCell<Row>({ columns }: Table<Row>, column: Column<Row>, row: Row, badges: Html[]): Html {
  const { text, more, whole } = wordsIn(columns, column, row)
  return html`
    <td ${lookOf(column)} ${isName(column) && html`dir="auto"`} title="${(isName(column) || whole.length > 30) && typed(whole)}">
      ${(text && attempt(() => column.draw?.(typed(text), row))) || typed(text)}${badges.map(badge => html` ${badge}`)} ${more && html`<bdi class="muted small">${typed(more)}</bdi>`}
    </td>`
}

const ORDER = ['view', 'edit', '', 'del']

/** One looks for View, Edit and Delete in the same place of every row. */
const inOrder = <Row>(actions: readonly RowAction<Row>[]) => {
  const place = ({ key }: RowAction<Row>) => ORDER.indexOf(ORDER.includes(key) ? key : '')
  return actions.toSorted((one, other) => place(one) - place(other))
}

const possible = <Row extends Any>({ actions }: Table<Row>, row: Row) =>
  actions.filter(({ on, when }) => mayClick(on, row.id) && (!when || attempt(() => when(row))))

export const drawButton = (label: string, name: IconName, on: Html, isOpen = false) =>
  html`<button class="btn quiet icon ${isOpen && 'open'}" title="${label}" ${on}>${icon(name)}<span class="said">${label}</span></button>`

/** "Record payment" and "Pay bill" are one action with two names. */
const doesAs =
  <Row>({ on }: RowAction<Row>) =>
  (other: RowAction<Row>) =>
    isSame(on, other.on)

/** Actions that have a column of their own, so that nobody meets another one in the next row. The others wait in a menu. */
function buttonsOf<Row extends Any>({ key, actions, buttons }: Table<Row>) {
  const had = actions.filter(({ key: action }) => stateOf(key).buttons.has(action))
  const usual = had.filter(action => had.find(doesAs(action)) === action)
  const most = Math.min(isNarrow() ? 3 : 4, buttons?.length ?? 4)
  // One alone takes no more room than the button that leads to it.
  const more = usual.length > most + 1
  const shown = inOrder(more ? usual.slice(0, most) : usual).map(action => actions.filter(doesAs(action)))
  return { shown, more, others: actions.filter(action => !shown.flat().includes(action)) }
}

const GAP = html`<i></i>`

/** A list is one stop for the Tab key: the row that was pressed last, or else the first one. Its buttons follow. */
const [STOP, PASSED] = [html`tabindex="0"`, html`tabindex="-1"`]

/** Draws the buttons of any row. All that is the same for each is made once. `tab` tells whether the Tab key leads to them. */
function buttonDrawer<Row extends Any>(
  { key, more: opens = html`${onClick(listMenu, key, ROW)} aria-haspopup="menu"` }: Table<Row>,
  { shown, more, others }: ReturnType<typeof buttonsOf<Row>>,
  tab: Html,
) {
  const drawn = new Map(
    shown.flat().map(action => [action, drawButton(action.label, action.icon, html`${action.on} ${tab}`)]),
  )
  const [closed, opened] = [false, true].map(isOpen =>
    drawButton('More actions', 'ellipsis', html`${opens} ${tab}`, isOpen),
  )
  const { list, id, point } = S.rowMenu ?? {}
  return (row: Row, actions: readonly RowAction<Row>[]): Html => {
    const buttons = shown.map(same => drawn.get(same.find(action => actions.includes(action)) as never) ?? GAP)
    const isOpen = list === key && id === row.id && !point
    const menu = others.some(action => actions.includes(action)) ? (isOpen ? opened : closed) : GAP
    return html`<td class="rowacts">${buttons}${more && menu}</td>`
  }
}

function drawRow<Row extends Any>(table: Table<Row>, row: Row, tab: Html, cells: Html[], buttons?: Html | false) {
  const id = `${table.key}-${row.id}`
  const mark = table.color && attempt(() => table.color?.(row))
  const isPicked = pickedIn(table.key) === row.id
  return html`
    <tr id="${id}" data-rid="${row.id}" ${tab} aria-selected="${String(isPicked)}"
      ${mark && html`style="--hl: ${mark}"`}>
      ${cells}
      ${buttons}
    </tr>`
}

/** It stays as high as it was, so that nothing moves which somebody looks at. */
function drawFar(key: string, { id: rid }: Any, tab: Html): Html {
  const id = `${key}-${rid}`
  const height = document.getElementById(id)?.offsetHeight
  return html`<tr id="${id}" data-rid="${rid}" ${tab} class="far" ${height && html`style="height: ${height}px"`}></tr>`
}

function drawHead<Row>(table: Table<Row>, column: Column<Row>): Html {
  const { by, down } = stateOf(table.key)
  const order = by === column.key && html`aria-sort="${down ? 'descending' : 'ascending'}"`
  const sort = onClick(listSort, table.key, column.key)
  return html`<th ${lookOf(column)} ${order}><button tabindex="-1" ${sort}>${wordsOf(column.label)}</button></th>`
}

function drawSums<Row extends Any>(table: Table<Row>): Html | false {
  const columns = placed(table)
  const cells = sumsOf(columns, table.sum).map((text, at) => html`<td ${lookOf(columns[at] ?? {})}>${text}</td>`)
  return (
    cells.length > 0 &&
    html`<tfoot><tr>${cells}${buttonsOf(table).shown.length > 0 && html`<td class="rowacts"></td>`}</tr></tfoot>`
  )
}

/** Beside the letters of a badge stand its frame and the gap before it. */
const roomFor = (badge: Html) => (badge.text ? widthOf(readIn(badge)) + 3 : 0)

export function drawTable<Row extends Any>(table: Table<Row>): Html {
  const { key, rows } = table
  const state = stateOf(key)
  if (!state.sought) Object.assign(state, { widths: {}, buttons: new Set() })
  const columns = placed(table)
  const badges = rows.map(row => table.badges.map(badge => attempt(() => badge(row)) || html``))
  const offered = rows.map(row => possible(table, row))
  for (const { key } of offered.flat()) state.buttons.add(key)
  const buttons = buttonsOf(table)
  // Room for the head as well, where there is only one button.
  const room = buttons.shown.length && 24 * Math.max(buttons.shown.length + Number(buttons.more), 2) + 13
  const { cols, style } = columnWidths(
    table,
    columns,
    badges.map(all => all.reduce((sum, badge) => sum + roomFor(badge), 0)),
    room,
  )
  const heads = columns.map(column => drawHead(table, column))
  const named = badgedOf(columns)
  const drawButtons = new Map([STOP, PASSED].map(tab => [tab, buttonDrawer(table, buttons, tab)]))
  const stop = Math.max(
    rows.findIndex(({ id }) => id === pickedIn(key)),
    0,
  )
  const shown = document.getElementById(`${key}-rows`)?.querySelector('table')
  const isFar = farRows(shown, rows.length, firstRows(), stop)
  const drawn = rows.map((row, at) => {
    const tab = at === stop ? STOP : PASSED
    if (isFar(at)) return drawFar(key, row, tab)
    const cells = columns.map(column => drawCell(table, column, row, (column === named && badges[at]) || []))
    return drawRow(table, row, tab, cells, room > 0 && drawButtons.get(tab)?.(row, offered[at] ?? []))
  })
  return html`
    <table class="list" style="${style}">
      ${cols}
      <thead><tr>${heads}${room > 0 && html`<th class="rowacts">Actions</th>`}</tr></thead>
      <tbody ${onClick(listPick, key, ROW)} ${table.open} ${onMenu(listMenu, key, ROW, POINT)}>
        ${drawn}
      </tbody>
      ${rows.length > 1 && drawSums(table)}
    </table>`
}

/** What a row can do besides its buttons, or all of it where the pointer asked: one menu for all rows. */
export function drawMenu<Row extends Any>(table: Table<Row>): Html {
  const { id, point } = (S.rowMenu?.list === table.key && S.rowMenu) || {}
  const row = table.rows.find(row => row.id === id)
  const { others } = buttonsOf(table)
  const actions = row ? inOrder(possible(table, row).filter(action => point || others.includes(action))) : []
  return html`
    ${point && html`<i class="point" style="left: ${point[0]}px; top: ${point[1]}px"></i>`}
    <div class="menu rowmenu" id="${table.key}-menu" data-rid="${id}" popover>
      ${actions.map(({ label, icon: name, on }) => html`<button ${on}>${icon(name)} ${label}</button>`)}
    </div>`
}
