import { plainLetters, seeker, sortedBy } from '../../records/find'
import { kept } from '../../records/kept'
import { JV_VER } from '../../store'
import { today } from '../../values/dates'
import { addedIn, type Column, soughtIn, valueIn } from './columns'
import type { OpenFilter } from './filters'
import type { ListState } from './state'

/** A row with what was worked out for it: what can be sought in it, or in one column of it, and what is added up. */
interface Entry<Row> {
  row: Row
  texts?: Record<string, string>
  figures?: number[]
}

/** Answers the list that it knows as long as the same records are in it. */
function steady<Row>() {
  let last: readonly Row[] = []
  return (rows: readonly Row[]) => {
    if (rows !== last && (rows.length !== last.length || rows.some((row, i) => row !== last[i]))) last = rows
    return last
  }
}

/** Finds the rows that a list shows, at every key: whatever takes long is done once. */
export function rowFinder<Row>(rows: () => readonly Row[]) {
  const steadyRows = steady<Row>()
  const [listed, ordered, chosen] = [kept<Entry<Row>[]>(), kept<Entry<Row>[]>(), kept<Entry<Row>[]>()]
  const shown = kept<Row[]>()
  let last = { sought: '', only: '', left: [] as Entry<Row>[], hits: [] as Entry<Row>[] }

  function textOf(entry: Entry<Row>, columns: readonly Column<Row>[], only = ''): string {
    entry.texts ??= {}
    entry.texts[only] ??= plainLetters(
      columns
        .filter(({ key, unsought }) => (only ? key === only : !unsought))
        .map(column => soughtIn(column, entry.row))
        .join('\n'),
    )
    return entry.texts[only]
  }

  /** Prepares the search between events, some rows at a time: the first key shouldn't wait for thousands. */
  function prepare(left: Iterable<Entry<Row>>, seen: readonly Column<Row>[], version: number) {
    if (version !== JV_VER) return
    const end = performance.now() + 8
    for (const entry of left) {
      textOf(entry, seen)
      if (performance.now() > end) return void setTimeout(prepare, 4, left, seen, version)
    }
  }

  function seek(left: Entry<Row>[], seen: readonly Column<Row>[], sought: string, only = '') {
    if (!sought.trim()) return left
    // Another letter leaves fewer of those that were found.
    const goesOn = last.left === left && last.only === only && sought.startsWith(last.sought)
    if (!goesOn || sought !== last.sought) {
      const fits = seeker(sought)
      const hits = (goesOn ? last.hits : left).filter(entry => fits(textOf(entry, seen, only)))
      last = { sought, only, left, hits }
    }
    return last.hits
  }

  /** `seen`: the columns that the user may see. What they don't show isn't found either. */
  return function find(seen: readonly Column<Row>[], filters: readonly OpenFilter<Row>[], state: ListState) {
    const all = steadyRows(rows())
    const entries = listed([JV_VER, today(), all, seen.map(({ key }) => key).join()], () => {
      const fresh = all.map(row => ({ row }))
      setTimeout(prepare, 20, fresh.values(), seen, JV_VER)
      return fresh
    })
    const { by, down, sought } = state
    const order = seen.find(({ key }) => key === by)
    const inOrder = ordered([entries, order, down], () =>
      // An invoice without a due date isn't the last to be paid.
      order
        ? sortedBy(entries, ({ row }) => valueIn(order, row) ?? (order.kind === 'date' ? '' : undefined), down)
        : entries,
    )
    const choices = filters.filter(({ chosen }) => chosen)
    const left = chosen([inOrder, choices.map(({ key, chosen }) => [key, chosen]).join()], () => pass(inOrder, choices))
    const hits = seek(left, seen, sought, choices.find(({ key }) => key === 'seekBy')?.chosen)
    const found = pass(
      hits,
      filters.filter(({ options, date }) => !options && !date),
    )

    const summed = seen.filter(({ total }) => total)
    const figuresOf = (entry: Entry<Row>) => {
      entry.figures ??= summed.map(column => addedIn(column, entry.row))
      return entry.figures
    }
    return {
      all,
      // The same list until something changes: what is added up of it can be kept.
      rows: shown([found], () => found.map(({ row }) => row)),
      sum: (column: Column<Row>) =>
        found.reduce((sum, entry) => sum + (figuresOf(entry)[summed.indexOf(column)] ?? 0), 0),
    }
  }
}

function pass<Row>(entries: Entry<Row>[], filters: readonly OpenFilter<Row>[]) {
  if (!filters.length) return entries
  const tests = filters.map(({ keeps, chosen }) => keeps(chosen))
  return entries.filter(({ row }) => tests.every(fits => fits(row)))
}
