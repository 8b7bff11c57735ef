import { said, tongue } from '../../language/language'
import { type Html, html, type Typed, typed } from '../../values/html'
import { boldWidthOf, digitWidth, widthOf } from '../list/letters'

/** A column of cells. What has `set` can be typed into. */
export interface GridColumn<Row> {
  key: string
  label: string | Html
  /** Below the label, in small letters. */
  note?: string
  title?: string | Typed
  /** How many letters it has room for. */
  letters: number
  /** Stays in sight while the others scroll: at the edge that they leave it by. */
  fixed?: boolean
  /** Figures stand at the end of their cell, short codes in its middle. */
  stands?: 'end' | 'middle'
  /** Steps back: a day off, or one on which somebody wasn't there yet. */
  dim?: boolean | ((row: Row) => boolean)
  text: (row: Row) => string
  /** Its texts are ours, and are shown and typed in the user's language. All others were typed. */
  words?: true
  /** Where a cell shows more than its text: a link, a box to tick. The space bar presses it. */
  draw?: (text: Typed, row: Row) => Html
  /** Tints the cell and its text. */
  color?: (row: Row) => string | false | undefined
  /** More about a cell, for the pointer. */
  tell?: (row: Row) => string | Typed
  /** Answers what was typed as `set` takes it, or refuses it. */
  check?: (typed: string, row: Row) => string
  set?: (row: Row, text: string) => void
  /** Why nothing can be typed in a cell now. */
  locked?: (row: Row) => string | false | undefined
  /** Below all rows. */
  total?: string | Html
}

/** What a cell says, as the window shows it. */
export const textIn = <Row>({ text, words }: GridColumn<Row>, row: Row) => (words ? said(text(row)) : text(row))

export interface Spot {
  row: number
  column: number
}

/** What is chosen in a grid: all cells from the one where that began to the one that has the keys. */
export interface Chosen {
  from: Spot
  at: Spot
  /** What the cell with the keys began with when it was opened. */
  typing?: string
  /** Where something was typed that means nothing. */
  refused?: Spot
}

/** What a grid is drawn from. */
export interface GridTable<Row> extends Chosen {
  key: string
  name: string
  rows: readonly Row[]
  columns: readonly GridColumn<Row>[]
  color?: (row: Row) => string | undefined
  empty: string
  /** Rows as they were drawn since the data last changed: to move or scroll, only some are drawn anew. */
  drawn: Map<string, Html>
}

/** What is drawn of a grid, in rows and columns, and how large they are. */
export interface Sight {
  height: number
  widths: readonly number[]
  /** Which columns stay in sight. */
  pins: readonly boolean[]
  rows: readonly [first: number, end: number]
  columns: readonly [first: number, end: number]
}

const sum = (numbers: readonly number[]) => numbers.reduce((total, number) => total + number, 0)

/** A part that is seldom left by scrolling: it begins and ends at a multiple of some cells beside those in sight. */
const around = (first: number, end: number, most: number, step: number): [number, number] => [
  Math.max(0, Math.floor(first / step - 0.5) * step),
  Math.min(most, Math.ceil(end / step + 0.5) * step),
]

/** The box of a grid, as it was when it was last scrolled or became another size: to ask for it lays out the page. */
export interface Frame {
  top: number
  side: number
  high: number
  wide: number
  /** Of a row, of the head and of the sums. */
  row: number
  head: number
  foot: number
}

/** A page that isn't laid out has room for some rows. */
export function frameOf(box: HTMLElement): Frame {
  const heightOf = (part: string) => box.querySelector<HTMLElement>(part)?.offsetHeight ?? 0
  return {
    top: box.scrollTop || 0,
    side: Math.abs(box.scrollLeft || 0),
    high: box.clientHeight || 600,
    wide: box.clientWidth || 1200,
    row: Number.parseFloat(getComputedStyle(box).getPropertyValue('--control')) || 30,
    head: heightOf('thead'),
    foot: heightOf('tfoot'),
  }
}

/** How much room is taken by columns that stay in sight, of those from one to another. */
const pinned = ({ widths, pins }: Pick<Sight, 'widths' | 'pins'>, from: number, end = widths.length) =>
  sum(widths.slice(from, end).filter((_, at) => pins[from + at]))

/** What other languages call a column may be longer. A head has two lines of smaller letters, and parts no word. */
function lettersOf({ letters, label, note = '' }: GridColumn<never>): number {
  if (!tongue()) return letters
  const head = typeof label === 'string' ? said(label) : ''
  const words = head.split(' ').map(word => 0.95 * boldWidthOf(word))
  return Math.max(letters, 0.55 * boldWidthOf(head), 0.93 * widthOf(said(note)), ...words)
}

/** Which cells the box of a grid shows. */
export function sightOf(
  { top, side, high, wide, row }: Frame,
  rows: number,
  columns: readonly GridColumn<never>[],
): Sight {
  const digit = digitWidth()
  const widths = columns.map(column => Math.ceil(lettersOf(column) * digit) + (column.stands === 'middle' ? 6 : 13))
  const pins = columns.map(({ fixed }) => fixed === true)
  // In a narrow window they would leave no room for the others.
  while (pinned({ widths, pins }, 0) > wide * 0.6) pins[pins.lastIndexOf(true)] = false
  let edge = 0
  const edges = widths.map(width => (edge += width))
  const first = edges.findIndex((edge, at) => !pins[at] && edge > side + pinned({ widths, pins }, 0, at))
  const last = edges.findIndex(edge => edge >= side + wide)
  return {
    height: row,
    widths,
    pins,
    rows: around(top / row, (top + high) / row, rows, 8),
    columns: around(first < 0 ? columns.length : first, last < 0 ? columns.length : last + 1, columns.length, 4),
  }
}

/** A cell of each row: of a column, or a gap that stands for those that aren't drawn. */
interface Slot {
  place?: number
  width?: number
}

function slotsOf({ widths, pins, columns: [first, end] }: Sight): Slot[] {
  const slots: Slot[] = []
  const within = (place: number, from: number, to: number) => Math.min(Math.max(place, from), to)
  for (let at = 0; at < widths.length; ) {
    const next = pins.indexOf(true, at)
    const stop = next < 0 ? widths.length : next
    const [from, to] = [within(first, at, stop), within(end, at, stop)]
    const drawn = Array.from({ length: to - from }, (_, i) => ({ place: from + i, width: widths[from + i] }))
    if (stop > at) slots.push({ width: sum(widths.slice(at, from)) }, ...drawn, { width: sum(widths.slice(to, stop)) })
    if (next >= 0) slots.push({ place: next, width: widths[next] })
    at = stop + 1
  }
  // What the window has more room for.
  return [...slots, {}]
}

export const isSameSight = (one: Sight, other: Sight) =>
  one.rows.join() === other.rows.join() && one.columns.join() === other.columns.join() && one.height === other.height

/** Where a box has to be scrolled to, as little as it takes to see a cell whole. */
export function reveal(
  { top, side, high, wide, head, foot }: Frame,
  sight: Sight,
  { row, column }: Spot,
): Pick<Frame, 'top' | 'side'> {
  const { height, widths, pins } = sight
  const above = row * height
  const [before, end] = [0, 1].map(more => sum(widths.slice(0, column + more))) as [number, number]
  return {
    top: Math.max(above + height + head + foot - high, Math.min(top, above)),
    side: pins[column]
      ? side
      : Math.max(end + pinned(sight, column) - wide, Math.min(side, before - pinned(sight, 0, column))),
  }
}

/** The cell that an element on the page belongs to. Heads stand above the first row. */
export function spotOf(element: Element, sight: Sight): Spot | undefined {
  const cell = element.closest<HTMLTableCellElement>('.grid :is(td, th):not(.gap)')
  const row = cell?.closest<HTMLTableRowElement>('thead tr, tr[data-rid]')
  if (!cell || !row) return
  const { place: column = 0 } = slotsOf(sight)[cell.cellIndex] ?? {}
  // A gap stands for the rows above.
  return { row: row.dataset.rid === undefined ? -1 : row.sectionRowIndex - 1 + sight.rows[0], column }
}

const isBetween = (at: number, one: number, other: number) => at >= Math.min(one, other) && at <= Math.max(one, other)

const GAP = html`<td class="gap"></td>`

/** Texts that stay in sight tell whose row it is: they are read with each of its cells. */
const namesRow = ({ fixed, stands }: GridColumn<never>) => fixed && !stands

export function drawGrid<Row extends { readonly id: string }>(table: GridTable<Row>, sight: Sight): Html {
  const { key, name, rows, columns, from, at, typing, refused } = table
  const { widths, pins, height } = sight
  const slots = slotsOf(sight)
  const edges = pins.map(
    (isPinned, place) => isPinned && html`inset-inline: ${pinned(sight, 0, place)}px ${pinned(sight, place + 1)}px`,
  )
  const isChosen = (row: number, column: number) =>
    isBetween(row, from.row, at.row) && isBetween(column, from.column, at.column)

  /** What belongs to each column, with gaps where columns aren't drawn. */
  const across = (draw: (column: GridColumn<Row>, place: number, pin: Html | false | undefined) => Html, gap = GAP) =>
    slots.map(({ place }) => (place === undefined ? gap : draw(columns[place] as GridColumn<Row>, place, edges[place])))

  /** What an open cell is called: whose it is, and what. */
  const nameOf = (row: Row, { label, title = typeof label === 'string' ? label : '' }: GridColumn<Row>) =>
    [...columns.filter(namesRow).map(({ text }) => text(row)), title].filter(Boolean).join(' · ')

  function drawCell(row: Row, line: number, column: GridColumn<Row>, place: number, pin: Html | false | undefined) {
    const text = typed(textIn(column, row))
    const color = column.color?.(row)
    const isAt = at.row === line && at.column === place
    const isTyped = column.set && !column.locked?.(row)
    const look = [
      column.stands,
      pin && 'pin',
      (typeof column.dim === 'function' ? column.dim(row) : column.dim) && 'dim',
      !isTyped && 'told',
      isChosen(line, place) && 'on',
      refused?.row === line && refused.column === place && 'refused',
      isAt && 'at',
      isAt && typing !== undefined && 'open',
      color && 'tint',
    ]
    return html`
      <td ${namesRow(column) && html`role="rowheader"`} class="${look.filter(Boolean).join(' ')}" ${(pin || color) && html`style="${pin}; ${color && html`--c: ${color}`}"`}
        title="${column.tell?.(row) ?? (text.plain.length > column.letters && text)}">
        ${isAt && typing !== undefined ? html`<input id="${key}-open" aria-label="${nameOf(row, column)}" value="${typing}" autocomplete="off">` : (column.draw?.(text, row) ?? text)}
      </td>`
  }

  const drawRow = (row: Row, line: number): Html => {
    const color = table.color?.(row)
    return html`
      <tr id="${key}-${row.id}" data-rid="${row.id}" aria-rowindex="${line + 1}" class="${isBetween(line, from.row, at.row) && 'chosen'}" ${color && html`style="--hl: ${color}"`}>
        ${across((column, place, pin) => drawCell(row, line, column, place, pin))}
      </tr>`
  }
  /** What is chosen or typed only concerns its rows. */
  function rowAt(row: Row, line: number): Html {
    const isIn = isBetween(line, from.row, at.row)
    const marks = isIn && [from.column, at.column, at.row === line && typing]
    const name = JSON.stringify([row.id, line, sight.columns, pins, marks, refused?.row === line && refused.column])
    const drawn = table.drawn.get(name) ?? drawRow(row, line)
    table.drawn.set(name, drawn)
    return drawn
  }
  const drawGap = (count: number) => html`<tr class="gap" style="height: ${count * height}px"></tr>`
  const [top, bottom] = sight.rows
  const hasActive = at.row >= top && at.row < bottom && slots.some(({ place }) => place === at.column)
  return html`
    <table role="grid" tabindex="0" aria-label="${name}" aria-rowcount="${rows.length}" aria-colcount="${columns.length}"
      ${hasActive && html`aria-activedescendant="${key}-at"`} style="min-width: ${sum(widths)}px">
      <colgroup>${slots.map(({ width }) => html`<col ${width !== undefined && html`style="width: ${width}px"`}>`)}</colgroup>
      <thead>
        <tr>${across(
          ({ label, note, title, stands, dim }, _, pin) => html`
            <th scope="col" class="${[stands, pin && 'pin', dim === true && 'dim'].filter(Boolean).join(' ')}" style="${pin}" title="${title}">
              ${label}${note && html`<small>${note}</small>`}
            </th>`,
          html`<th class="gap" role="none"></th>`,
        )}</tr>
      </thead>
      <tbody>
        ${drawGap(top)}
        ${rows.slice(top, bottom).map((row, i) => rowAt(row, top + i))}
        ${drawGap(rows.length - bottom)}
      </tbody>
      ${
        rows.length > 0 &&
        columns.some(({ total }) => total !== undefined) &&
        html`
          <tfoot>
            <tr>${across(({ total, stands }, _, pin) => html`<td class="${stands}${pin && ' pin'}" style="${pin}">${total}</td>`)}</tr>
          </tfoot>`
      }
    </table>
    ${!rows.length && html`<p class="empty">${table.empty}</p>`}`
}
