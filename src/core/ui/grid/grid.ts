import { type Html, html } from '../../values/html'
import { toast } from '../dialogs'
import { drawnSteps, perform } from '../page'
import { redraw } from '../redraw'
import { S } from '../state'
import {
  type Chosen,
  drawGrid,
  type Frame,
  frameOf,
  type GridColumn,
  isSameSight,
  reveal,
  type Sight,
  type Spot,
  sightOf,
  spotOf,
  textIn,
} from './table'

export type { GridColumn } from './table'

declare module '../state' {
  interface ScreenState {
    /** What is chosen in each grid. */
    grids?: Record<string, Chosen>
  }
}

/** What was typed for a cell. */
export interface Written<Row> {
  row: Row
  column: string
  text: string
}

/** For grids in which many cells are chosen and changed at once. */
export interface GridBlock<Row> {
  /** One text for all chosen cells, nothing at all, or what was copied elsewhere. */
  write: (cells: readonly Written<Row>[], how: 'fill' | 'clear' | 'paste') => void
  /** What other keys do, as `keysOf` names them. */
  keys: Readonly<Record<string, () => void>>
}

export interface GridOptions<Row> {
  /** Begins the ids of all that is in it. */
  key: string
  name: string
  rows: () => readonly Row[]
  columns: () => readonly GridColumn<Row>[]
  /** Tints a whole row. */
  color?: (row: Row) => string | undefined
  empty: string
  block?: GridBlock<Row>
}

/** What keys and the pointer do in a grid. */
export interface Grid {
  /** Whether many cells can be chosen. */
  isBlock: boolean
  keys: GridBlock<never>['keys']
  /** How many rows are in sight. */
  page: () => number
  scrolled: () => void
  cellAt: (element: Element) => Spot | undefined
  /** Chooses a cell, or all from where the choice began to it. */
  go: (to: Spot, extend?: boolean) => void
  /** Answers whether there was anything further on. */
  move: (down: number, on: number, extend?: boolean) => boolean
  /** Chooses a whole column by its head, or a row by what stays in sight of it. Answers whether this is one of these. */
  line: (head: Spot) => boolean
  /** Opens the cell that has the keys. Without a text, what is typed next takes the place of what it says. */
  open: (text?: string) => void
  /** Leaves the open cell, with what was typed there, and goes on by so many cells. */
  close: (typed?: string, down?: number, on?: number) => void
  /** Gives the keys to the whole grid. */
  focus: () => void
  /** Writes one text into all chosen cells. */
  fill: (text: string) => void
  /** What the chosen cells say, as spreadsheets take it, and what one of them gave. */
  copied: () => string
  paste: (text: string) => void
}

/** By their keys, which the page tells. */
export const grids = new Map<string, Grid>()

/** A sheet of thousands of cells that is typed into. Only those in sight are on the page. */
export function grid<Row extends { readonly id: string }>(options: GridOptions<Row>) {
  const { key, block } = options
  let rows: readonly Row[] = []
  let columns: readonly GridColumn<Row>[] = []
  let sight: Sight | undefined
  let frame: Frame | undefined
  const drawn = new Map<string, Html>()

  const box = () => document.getElementById(`${key}-grid`)
  const within = ({ row, column }: Spot): Spot => ({
    row: Math.max(0, Math.min(row, rows.length - 1)),
    column: Math.max(0, Math.min(column, columns.length - 1)),
  })
  /** Begins with the first cell that can be typed into. Some rows may have gone since. */
  function chosen(): Chosen {
    const first = { row: 0, column: columns.findIndex(({ set }) => set) }
    const { from, at, ...more } = S.grids?.[key] ?? { from: first, at: first }
    return { ...more, from: within(from), at: within(at) }
  }
  function choose(state: Chosen) {
    S.grids = { ...S.grids, [key]: state }
  }

  const sizes = globalThis.ResizeObserver && new ResizeObserver(() => self.scrolled())
  let watched: HTMLElement | undefined

  function show() {
    const element = box()
    if (!element) return
    if (element !== watched) {
      sizes?.disconnect()
      sizes?.observe(element)
      watched = element
      frame = undefined
    }
    frame ??= frameOf(element)
    sight = sightOf(frame, rows.length, columns)
    const id = `${key}-at`
    // The id goes from cell to cell: drawn with them, their rows would be taken for others.
    document.getElementById(id)?.removeAttribute('id')
    redraw(element, drawGrid({ ...options, ...chosen(), rows, columns, drawn }, sight))
    element.querySelector('td.at')?.setAttribute('id', id)
  }
  drawnSteps.push(show)

  /** Scrolls to the cell that has the keys, and draws it. */
  function follow() {
    if (frame && sight && watched) {
      const { top, side } = reveal(frame, sight, chosen().at)
      if (top !== frame.top) watched.scrollTop = top
      if (side !== frame.side) watched.scrollLeft = document.dir === 'rtl' ? -side : side
      frame = { ...frame, top, side }
    }
    show()
  }

  function type(at: Spot, typed: string) {
    const [row, column] = [rows[at.row], columns[at.column]]
    if (!row || !column?.set || typed === textIn(column, row)) return
    try {
      column.set(row, column.check?.(typed, row) ?? typed)
    } catch (error) {
      choose({ ...chosen(), refused: at })
      throw error
    }
  }

  function close(typed?: string, down = 0, on = 0) {
    const { typing, ...state } = chosen()
    if (typing === undefined) return
    const { at } = state
    const next = within({ row: at.row + down, column: at.column + on })
    choose(down || on ? { from: next, at: next } : state)
    // The page is drawn once, with what was typed and where the keys are now.
    if (typed !== undefined) perform(() => type(at, typed))
    if (down || on) follow()
    else show()
  }
  const field = () => document.getElementById(`${key}-open`) as HTMLInputElement | null

  function go(to: Spot, extend = false) {
    close(field()?.value)
    const at = within(to)
    const { from, refused } = chosen()
    choose({ from: extend && block ? from : at, at, refused })
    follow()
  }

  /** The chosen cells. */
  function picked() {
    const { from, at } = chosen()
    const part = <Item>(items: readonly Item[], one: number, other: number) =>
      items.slice(Math.min(one, other), Math.max(one, other) + 1)
    return { rows: part(rows, from.row, at.row), columns: part(columns, from.column, at.column) }
  }

  /** Lays a block of cells over those from the first chosen one on. */
  function laid(lines: readonly string[][]): Written<Row>[] {
    const { from, at } = chosen()
    const [top, side] = [Math.min(from.row, at.row), Math.min(from.column, at.column)]
    return lines.flatMap((texts, down) =>
      texts.flatMap((text, on) => {
        const [row, column] = [rows[top + down], columns[side + on]]
        return row && column ? [{ row, column: column.key, text }] : []
      }),
    )
  }
  function fill(text: string) {
    if (!block) return type(chosen().at, text)
    const { rows, columns } = picked()
    const cells = rows.flatMap(row => columns.map(({ key }) => ({ row, column: key, text })))
    block.write(cells, text.trim() ? 'fill' : 'clear')
  }

  const self: Grid = {
    isBlock: block !== undefined,
    keys: block?.keys ?? {},
    go,
    fill,
    paste(text) {
      const lines = text
        .replace(/\r/g, '')
        .replace(/\n$/, '')
        .split('\n')
        .map(line => line.split('\t'))
      if (!block || (lines.length === 1 && lines[0]?.length === 1)) fill(lines[0]?.[0] ?? '')
      else block.write(laid(lines), 'paste')
    },
    page: () => (frame ? Math.max(1, Math.floor((frame.high - frame.head - frame.foot) / frame.row) - 1) : 1),
    scrolled() {
      if (!watched?.isConnected || !sight) return
      frame = frameOf(watched)
      if (isSameSight(sight, sightOf(frame, rows.length, columns))) return
      const isOpen = field() !== null
      show()
      // An open cell that went out of sight was left.
      if (isOpen && !field()) self.focus()
    },
    cellAt: element => sight && spotOf(element, sight),
    move(down, on, extend) {
      const { row, column } = chosen().at
      go({ row: row + down, column: column + on }, extend)
      const { at } = chosen()
      return at.row !== row || at.column !== column
    },
    line({ row, column }) {
      const first = columns.findIndex(({ set }) => set)
      if (!block || (row >= 0 && !columns[column]?.fixed)) return false
      if (row < 0) choose({ from: within({ row: rows.length, column }), at: within({ row: 0, column }) })
      else choose({ from: within({ row, column: columns.length }), at: within({ row, column: first }) })
      show()
      return true
    },
    open(text) {
      const state = chosen()
      const [row, column] = [rows[state.at.row], columns[state.at.column]]
      if (!row || !column?.set) return
      const why = column.locked?.(row)
      if (why) return toast(why, 'bad')
      choose({ ...state, typing: text ?? textIn(column, row), refused: undefined })
      follow()
      field()?.focus({ preventScroll: true })
      if (text === undefined) field()?.select()
    },
    close,
    focus: () => box()?.querySelector('table')?.focus({ preventScroll: true }),
    copied() {
      const { rows, columns } = picked()
      return rows.map(row => columns.map(column => textIn(column, row)).join('\t')).join('\n')
    },
  }
  grids.set(key, self)

  return {
    picked,
    /** For a button that writes. The keys stay in the grid. */
    fill(text: string) {
      fill(text)
      self.focus()
    },
    /** Stands in a card that fills the window. */
    draw(): Html {
      rows = options.rows()
      columns = options.columns()
      drawn.clear()
      return html`<div class="tbl grid" id="${key}-grid" data-grid="${key}" data-own></div>`
    },
  }
}
