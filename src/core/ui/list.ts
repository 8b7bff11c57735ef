import type { Right } from '../access/roles'
import { kindOf, type Name } from '../collections'
import { type Html, html } from '../html'
import { qfmt } from '../money/money'
import { action, onChange, onClick, onEnd, onInput, VALUE } from './actions'
import { attempt } from './attempt'
import { type Column, seenColumns, wordsOf } from './columns'
import { printRows, saveSheet } from './listfiles'
import { listClear, listFilter, listMore, listSeek, stateOf } from './liststate'
import { type Filter, rowFinder } from './rows'
import { CO } from './state'
import { drawMenu, drawTable, type RowAction } from './table'

type Any = { readonly id: string }

export interface ListOptions<Row extends Any> {
  /** Stands in front of the ids of all that is in the list. */
  key: string
  title: string
  /** Shows the title, where the list isn't all there is on the screen. */
  heading?: true
  /** The kind of records that it shows: they get View, Edit and Delete. */
  of?: Name
  /** Has to answer the same list until something changes, or every key in the search box costs a new preparation. */
  rows: () => readonly Row[]
  columns: Column<Row>[]
  /** What the search box says. */
  hint?: string | (() => string)
  /** The first one also opens a row that is pressed twice. */
  actions?: RowAction<Row>[]
  /** States and notes behind the name. */
  badges?: ((row: Row) => Html | false)[]
  /** They work before anything is counted or added up. */
  filters?: Filter<Row>[]
  /** Stand above the table. */
  bars?: (() => Html | false)[]
  /** Tells beside the search box what there is. */
  summary?: (found: readonly Row[], all: readonly Row[]) => Html
  /** What to do while there is nothing yet. */
  empty: string
}

/** What every list of records offers, unless it has its own under the same key. */
export const recordActions: ((of: Name) => RowAction<Any>)[] = []

/** The lists under their keys. */
const lists = new Map<string, { of?: Name; excel(): Promise<void>; print(): Promise<unknown> }>()

/** Who may take a list away: whoever may also see its records. */
const taking = (right: Right) => (key: string) => {
  const of = lists.get(key)?.of
  return { right, view: of && kindOf(of).modules.split(' ') }
}
const listExcel = action('listExcel', taking('export'), (key: string) => lists.get(key)?.excel())
const listPrint = action('listPrint', taking('print'), (key: string) => lists.get(key)?.print())

/** Records as a table that can be searched, sorted, printed and saved as a spreadsheet. Modules add to its parts. */
export function list<Row extends Any>(options: ListOptions<Row>) {
  const made = { actions: [], badges: [], filters: [], bars: [], ...options }
  const { key, title, of, rows, columns, actions, badges, filters, bars } = made
  const find = rowFinder(rows, filters)

  function foundIn<Result>(use: (title: string, seen: readonly Column<Row>[], rows: readonly Row[]) => Result) {
    const seen = seenColumns(columns)
    return use(title, seen, find(seen, stateOf(key)).rows)
  }
  lists.set(key, { of, excel: () => foundIn(saveSheet), print: () => foundIn(printRows) })

  function offered(): RowAction<Row>[] {
    const standard = of && !kindOf(of).apart ? recordActions.map(make => make(of)) : []
    return [...actions, ...standard.filter(({ key }) => !actions.some(own => own.key === key))]
  }

  function drawFilter({ key: filter, label, options, chips }: Filter<Row>): Html | undefined {
    const chosen = stateOf(key).chosen[filter] ?? ''
    const choices = options?.()
    if (!choices) return
    if (chips)
      return html`
        <div class="listline" role="group" aria-label="${label}">
          ${choices.map(([value, name]) => html`<button class="chip" aria-pressed="${String(value === chosen)}" ${onClick(listFilter, key, filter, value)}>${name}</button>`)}
        </div>`
    return html`
      <select id="${key}-${filter}" aria-label="${label}" ${onChange(listFilter, key, filter, VALUE)}>
        ${choices.map(([value, name]) => html`<option value="${value}" ${value === chosen && 'selected'}>${name}</option>`)}
      </select>`
  }

  function drawTools(found: readonly Row[], all: readonly Row[]): Html {
    const hint = wordsOf(made.hint ?? 'Search in this list')
    const search = html`
      <input class="search" type="search" id="${key}-seek" value="${stateOf(key).sought}" placeholder="${hint}"
        aria-label="${hint}" ${onInput(listSeek, key, VALUE)}>`
    const files = html`
      <span class="push row">
        <button class="btn" ${onClick(listExcel, key)}>Excel</button>
        <button class="btn" ${onClick(listPrint, key)}>Print</button>
      </span>`
    const isLong = all.length > 1
    return html`
      ${filters.filter(({ chips }) => chips).map(drawFilter)}
      <div class="listline">
        ${isLong && search} ${filters.filter(({ chips }) => !chips).map(drawFilter)}
        <span class="muted" dir="auto">${attempt(() => made.summary?.(found, all))}</span>
        ${isLong && files}
      </div>
      ${bars.map(bar => attempt(bar))}`
  }

  const drawEmpty = (isSought: boolean) => html`
    <div class="empty">
      <p>${isSought ? 'Nothing here matches.' : made.empty}</p>
      ${isSought && html`<button class="btn" ${onClick(listClear, key)}>Show all</button>`}
    </div>`

  const drawMore = (drawn: number, found: number) => html`
    <p class="listfoot">
      Showing the first <b>${drawn}</b> of <b>${qfmt(CO(), found)}</b>
      <button class="btn low" ${onClick(listMore, key)}>Show more</button>
    </p>`

  function draw(): Html {
    const state = stateOf(key)
    const seen = seenColumns(columns)
    const all = rows()
    const { rows: found, sum } = find(seen, state)
    const drawn = found.slice(0, state.drawn)
    const table = { key, columns: seen, rows: drawn, sum, actions: offered(), badges }
    const isMore = drawn.length < found.length
    return html`
      <section class="card" id="${key}" aria-label="${title}">
        ${made.heading && html`<header><h3>${title}</h3></header>`}
        ${drawTools(found, all)}
        <div class="tbl" id="${key}-rows" ${isMore && onEnd(listMore, key)}>
          ${drawTable(table)}${!found.length && drawEmpty(all.length > 0)}
        </div>
        ${isMore && drawMore(drawn.length, found.length)}
        ${drawMenu(table)}
      </section>`
  }

  return { ...made, draw }
}
