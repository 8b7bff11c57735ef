import { seeker, sortedBy } from '../find'
import { JV_VER } from '../store'
import { type Column, soughtIn, valueIn } from './columns'
import type { ListState } from './liststate'

export interface Filter<Row> {
  key: string
  label: string
  /** What can be chosen: value and name; the empty value lets everything through. Without options it always holds. */
  options?: () => readonly (readonly [value: string, name: string])[]
  /** Shows the options side by side. */
  chips?: true
  keeps: (row: Row, chosen: string) => boolean
}

/** A row with what was worked out for it: all that can be sought in it, and the figures that are added up. */
interface Entry<Row> {
  row: Row
  text?: string
  figures?: number[]
}

/** Keeps an answer until something that it follows from is another. */
function kept<Answer>() {
  let last: { from: readonly unknown[]; answer: Answer } | undefined
  return (from: readonly unknown[], compute: () => Answer): Answer => {
    if (!last?.from.every((part, i) => part === from[i])) last = { from, answer: compute() }
    return last.answer
  }
}

/** Finds the rows that a list shows, at every key: whatever takes long is done once. */
export function rowFinder<Row>(rows: () => readonly Row[], filters: readonly Filter<Row>[]) {
  const all = kept<Entry<Row>[]>()
  const sorted = kept<Entry<Row>[]>()

  function textOf(entry: Entry<Row>, seen: readonly Column<Row>[]): string {
    entry.text ??= seen
      .map(column => soughtIn(column, entry.row))
      .join('\n')
      .toLowerCase()
    return entry.text
  }

  /** Prepares the search between events, some rows at a time: the first key shouldn't wait for thousands. */
  function prepare(left: Iterable<Entry<Row>>, seen: readonly Column<Row>[], version: number) {
    if (version !== JV_VER) return
    const end = performance.now() + 8
    for (const entry of left) {
      textOf(entry, seen)
      if (performance.now() > end) return void setTimeout(prepare, 20, left, seen, version)
    }
  }

  /** `seen`: the columns that the user may see. What they don't show isn't found either. */
  return function find(seen: readonly Column<Row>[], { sought, by, down, chosen }: ListState) {
    const list = rows()
    const entries = all([JV_VER, list, seen.map(({ key }) => key).join()], () => {
      const fresh = list.map(row => ({ row }))
      setTimeout(prepare, 20, fresh.values(), seen, JV_VER)
      return fresh
    })
    const order = seen.find(({ key }) => key === by)
    const ordered = sorted([entries, order, down], () =>
      order ? sortedBy(entries, ({ row }) => valueIn(order, row), down) : entries,
    )
    const working = filters.filter(({ key, options }) => !options || chosen[key])
    const fits = seeker(sought)
    const found = ordered.filter(
      entry =>
        working.every(({ key, keeps }) => keeps(entry.row, chosen[key] ?? '')) &&
        (!sought || fits(textOf(entry, seen))),
    )

    const summed = seen.filter(({ total }) => total)
    const figuresOf = (entry: Entry<Row>) => {
      entry.figures ??= summed.map(column => Number(valueIn(column, entry.row) ?? 0))
      return entry.figures
    }
    return {
      rows: found.map(({ row }) => row),
      sum: (column: Column<Row>) =>
        found.reduce((sum, entry) => sum + (figuresOf(entry)[summed.indexOf(column)] ?? 0), 0),
    }
  }
}
