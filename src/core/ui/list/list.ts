import type { Access } from '../../access/access'
import type { Right } from '../../access/roles'
import type { Company } from '../../company'
import { kindOf, type Name, writing } from '../../kinds/collections'
import { qfmt } from '../../money/money'
import { type Html, html } from '../../values/html'
import { action, byKeys, doClick, mayClick, onClick, onEnd, onInput, onOpen, ROW, VALUE } from '../actions'
import { attempt } from '../attempt'
import { drawCamera } from '../camera'
import { type IconName, icon } from '../icons'
import { CO, wordsOf } from '../state'
import { addedIn, type Column, isFigure, seenColumns } from './columns'
import { printRows, saveSheet } from './files'
import { drawFilter, type Filter, limitsOf, type OpenFilter, openFilters, seekBy } from './filters'
import { readIn } from './letters'
import { rowFinder } from './rows'
import { firstOrders, listClear, listMore, listSeek, type Order, stateOf } from './state'
import { drawMenu, drawTable, isNarrow, type RowAction } from './table'

type Any = { readonly id: string }

type Sight =
  | {
      /** The kind of records that it shows: they get View, Edit and Delete. */
      of: Name
      /** The modules whose users see the list, and may take it away. Without them, the first one of its kind. */
      view?: Access['view']
    }
  | { of?: undefined; view: Access['view'] }

/** Begins a record: what the button says, and `onClick(…)`. */
export interface Adding {
  label: string
  on: Html
  keys?: string
}

export type ListOptions<Row extends Any> = Sight & {
  /** Stands in front of the ids of all that is in the list. */
  key: string
  title: string | (() => string)
  /** Shows the title, where the list isn't all there is on the screen. */
  heading?: true
  rows: () => readonly Row[]
  /** The rows that show something else after a change of other records. Without it, all are looked at again. */
  touches?: (company: Company, before: Company) => Iterable<Row | undefined>
  columns: Column<Row>[]
  /** How it begins, where that isn't in the order of its records. */
  order?: () => Order
  /** What the search box says. */
  hint?: string | (() => string)
  /** Barcodes may be scanned into it. */
  scanned?: true
  actions?: RowAction<Row>[]
  /** The keys of those that stand first, with a button in each row. */
  buttons?: string[]
  /** What the button behind them opens in place of a menu: `onClick(…, ROW)`. */
  more?: Html
  /** The key of what a row does when it is pressed twice, where that isn't its first button. */
  open?: string
  /** States and notes behind the name. */
  badges?: ((row: Row) => Html | false)[]
  /** The colour with which the user marked a row. */
  color?: (row: Row) => string | undefined
  /** They work before anything is counted or added up. */
  filters?: Filter<Row>[]
  /** Stand behind the filters. */
  tools?: (() => Html | false)[]
  /** Stand above the table. */
  bars?: (() => Html | false)[]
  /** Tells beside the search box what there is. */
  summary?: (found: readonly Row[], all: readonly Row[], sum: (column: Column<Row>) => number) => Html
  /** Says below the table how to use it. */
  foot?: string
  /** Makes it longer. Its place is the title band of the screen, whether there is something yet or not. */
  add?: () => Adding
  /** What to do while there is nothing yet. */
  empty: string | (() => string)
  /** What of it may be printed and exported, where that isn't all. */
  taken?: (found: readonly Row[]) => readonly Row[]
  /** `false` where the screen has its own ways to print and to export. */
  files?: false
}

/** What the user sees of a list. */
interface Found<Row> {
  filters: readonly OpenFilter<Row>[]
  all: readonly Row[]
  rows: readonly Row[]
  sum: (column: Column<Row>) => number
}

/** What every list of records offers, unless it has its own under the same key. */
export const recordActions: ((of: Name) => RowAction<Any>)[] = []

/** The main button of a screen's title band. */
export const toAdd = ({ add }: { add?: () => Adding }) => add !== undefined && { ...add(), look: 'pri' as const }

/** More letters than these beside the search box go into two lines. */
const MOST_TOLD = 40

/** The lists under their keys. */
const lists = new Map<
  string,
  { view: Access['view']; excel(): Promise<void>; print(): Promise<unknown>; open(id: string): unknown }
>()

const taking = (right: Right) => (key: string) => ({ right, view: lists.get(key)?.view })
const listExcel = action('listExcel', taking('export'), (key: string) => lists.get(key)?.excel())
export const listPrint = action('listPrint', taking('print'), (key: string) => lists.get(key)?.print())
const listOpen = action('listOpen', {}, (key: string, id: string) => lists.get(key)?.open(id))

/** Records as a table that can be searched, sorted, printed and saved as a spreadsheet. Modules add to its parts. */
export function list<Row extends Any>(options: ListOptions<Row>) {
  const made = { actions: [], badges: [], filters: [], tools: [], bars: [], ...options }
  const { key, title, of, rows, columns, actions, badges, filters, tools, bars } = made
  if (lists.has(key)) throw new Error(`There are two lists "${key}"`)
  if (made.order) firstOrders.set(key, made.order)
  const find = rowFinder(rows, made.touches)

  /** What the user sees of it now. */
  function look() {
    const seen = seenColumns(columns)
    const open = openFilters(key, [...seekBy(seen), ...filters])
    return { columns: seen, filters: open, ...find(seen, open, stateOf(key)) }
  }
  const view = made.view ?? (of && writing(of).edit)
  function take() {
    const found = look()
    const rows = made.taken?.(found.rows) ?? found.rows
    if (rows === found.rows) return found
    const sum = (column: Column<Row>) => rows.reduce((sum, row) => sum + addedIn(column, row), 0)
    return { ...found, rows, sum }
  }
  function print() {
    const found = take()
    return printRows(wordsOf(title), found, limitsOf(found.filters, stateOf(key).sought), drawSummary(found))
  }
  /** Does what a row is there for. Whoever may not do that sees the record. */
  function open(id: string) {
    const row = rows().find(row => row.id === id)
    const all = row ? offered().filter(({ when }) => !when || when(row)) : []
    const first = made.open ? all.find(({ key }) => key === made.open) : all[0]
    const chosen = [first, all.find(({ key }) => key === 'view')].find(action => action && mayClick(action.on, id))
    return chosen && doClick(chosen.on, id)
  }
  lists.set(key, { view, excel: () => saveSheet(wordsOf(title), take()), print, open })

  function offered(): RowAction<Row>[] {
    const standard = of && !kindOf(of).apart ? recordActions.map(make => make(of)) : []
    const added = standard.filter(({ key }) => !actions.some(own => own.key === key))
    // What opens a record comes first: it is also what a double click does.
    const all = [...added.filter(({ key }) => key === 'edit'), ...actions, ...added.filter(({ key }) => key !== 'edit')]
    const { buttons = [] } = made
    return [
      ...buttons.flatMap(key => all.find(action => action.key === key) ?? []),
      ...all.filter(({ key }) => !buttons.includes(key)),
    ]
  }

  const drawSummary = ({ rows, all, sum }: Found<Row>) =>
    all.length > 0 && attempt(() => made.summary?.(rows, all, sum))

  function drawTools(found: Found<Row>): Html {
    const { filters: open, all } = found
    const hint = wordsOf(made.hint ?? 'Search in this list')
    const search = html`
      <input class="search" type="search" id="${key}-seek" value="${stateOf(key).sought}" placeholder="${hint}"
        aria-label="${hint}" ${onInput(listSeek, key, VALUE)}>
      ${made.scanned && drawCamera(`${key}-seek`)}`
    const look = html`class="btn ${isNarrow() && 'icon'}"`
    const called = (name: string, picture: IconName) =>
      isNarrow() ? html`${icon(picture)}<span class="said">${name}</span>` : name
    const files = html`
      <span class="push row">
        <button ${look} title="Excel" ${onClick(listExcel, key)}>${called('Excel', 'download')}</button>
        <button ${look} ${byKeys('Ctrl+P', 'Print')} ${onClick(listPrint, key)}>${called('Print', 'printer')}</button>
      </span>`
    // While there is nothing yet, there is nothing to choose from.
    const shown = open.filter(({ apart }) => !apart && all.length > 0)
    const others = shown.filter(({ chips }) => !chips)
    const isLong = all.length > 1
    const hasFiles = isLong && made.files !== false
    const told = !isNarrow() && drawSummary(found)
    return html`
      <div class="listline">
        ${isLong && search} ${shown.map(filter => drawFilter(key, filter))}
        ${others.length > 1 && html`<button class="btn quiet" ${onClick(listClear, key)}>Clear</button>`}
        ${tools.map(tool => attempt(tool))}
        ${told && html`<span class="muted ${readIn(told).length > MOST_TOLD && 'long'} ${!hasFiles && 'push'}" dir="auto">${told}</span>`}
        ${hasFiles && files}
      </div>
      ${bars.map(bar => attempt(bar))}`
  }

  const drawEmpty = (isSought: boolean): Html => html`
    <div class="empty">
      <p>${isSought ? 'Nothing here matches.' : wordsOf(made.empty)}</p>
      ${isSought && html`<button class="btn" ${onClick(listClear, key)}>Show all</button>`}
    </div>`

  function drawFoot(drawn: number, found: Found<Row>): Html | false {
    const isCut = drawn < found.rows.length
    // Above a narrow list there is only room for what searches and chooses.
    const told = isNarrow() && drawSummary(found)
    const foot = !isNarrow() && made.foot
    const cut = html`
      <span class="push">
        Showing the first <b>${qfmt(CO(), drawn)}</b> of <b>${qfmt(CO(), found.rows.length)}</b>
        <button class="btn low" ${onClick(listMore, key)}>Show more</button>
      </span>`
    return (
      (isCut || Boolean(told) || Boolean(foot)) &&
      html`<div class="listfoot row">${told && html`<span dir="auto">${told}</span>`} <span>${foot}</span> ${isCut && cut}</div>`
    )
  }

  /** `head` stands on top of it, in place of its title. */
  function draw(head?: Html): Html {
    const found = look()
    const { all, rows, sum } = found
    // Columns in which no row says anything would only keep figures far from their names.
    const columns = found.columns.filter(column => isFigure(column) || column.control || found.isWritten(column))
    const drawn = rows.slice(0, stateOf(key).drawn)
    const opens = onOpen(listOpen, key, ROW)
    const table = { ...made, columns, rows: drawn, sum, actions: offered(), badges, open: opens }
    return html`
      <section class="card" id="${key}" aria-label="${wordsOf(title)}">
        ${head ?? (made.heading && html`<header><h2>${wordsOf(title)}</h2></header>`)}
        ${drawTools(found)}
        <div class="tbl" id="${key}-rows" ${drawn.length < rows.length && onEnd(listMore, key)}>
          ${all.length > 0 && drawTable(table)}${!rows.length && drawEmpty(all.length > 0)}
        </div>
        ${drawFoot(drawn.length, found)}
        ${drawMenu(table)}
      </section>`
  }

  return { ...made, draw, found: () => look().rows }
}
