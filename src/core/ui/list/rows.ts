import { currentUser } from '../../access/access'
import type { Company } from '../../company'
import { tongue } from '../../language/language'
import { isPrepared } from '../../records/ahead'
import { keeper, same } from '../../records/derived'
import { plainLetters, seeker, sortedBy, standing } from '../../records/find'
import { kept } from '../../records/kept'
import { differences, FEW, refiled } from '../../records/lists'
import { today } from '../../values/dates'
import { CO } from '../state'
import { addedIn, type Column, soughtIn, textIn, valueIn } from './columns'
import type { OpenFilter } from './filters'
import type { ListState } from './state'

// A list of thousands answers every key at once, because nothing is worked out twice. Each record has an entry, which
// keeps the texts in which it is sought and the figures that are added up. All entries are put in order, those that don't
// fit a filter are left out, then those that don't hold what was typed; each of these steps keeps its answer. After a
// change, `keeper` (records/derived.ts) tells which records may say something else: it noted all that was read for them,
// settings too. They get new entries, and each step takes only these out of its answer and puts them where they belong
// now. Where nobody can name the records, all entries are made anew.

/** A row with what was worked out for it: what can be sought in it, or in one column of it, and what is added up. */
interface Entry<Row> {
  row: Row
  texts?: Record<string, string>
  figures?: Record<string, number>
}

/** Entries in their order. After a small change, also what became of those before: only that has to be looked at. */
interface Step<Row> {
  entries: readonly Entry<Row>[]
  change?: { since: readonly Entry<Row>[]; gone: readonly Entry<Row>[]; came: readonly Entry<Row>[] }
}

/** Whether one entry belongs behind another one. */
type IsBehind<Row> = (other: Entry<Row>, entry: Entry<Row>) => boolean

const placeIn = <Row>(all: readonly Row[], { row }: Entry<Row>) => all.lastIndexOf(row)

function goOn<Row>(
  since: readonly Entry<Row>[],
  gone: readonly Entry<Row>[],
  came: readonly Entry<Row>[],
  isBehind: IsBehind<Row>,
): Step<Row> {
  return { entries: refiled(since, gone, came, isBehind), change: { since, gone, came } }
}

/** Sorts entries, or leaves some of them, and keeps the answer while `key` stays the same. */
function sieve<Row>() {
  let last: { from: Step<Row>; key: readonly unknown[]; to: Step<Row> } | undefined
  return (
    from: Step<Row>,
    key: readonly unknown[],
    sift: (entries: readonly Entry<Row>[]) => readonly Entry<Row>[],
    isBehind: IsBehind<Row>,
  ): Step<Row> => {
    const before = last?.key.every((part, i) => part === key[i]) ? last : undefined
    if (before?.from === from) return before.to
    const { entries, change } = from
    const to =
      change && change.since === before?.from.entries
        ? goOn(before.to.entries, change.gone, sift(change.came), isBehind)
        : { entries: sift(entries) }
    last = { from, key, to }
    return to
  }
}

/** What all values of a list follow from besides the data: who looks, at what, and when. */
const keyOf = (seen: readonly Column<never>[]): unknown[] => [
  ...[CO(), currentUser(), today(), tongue(), seen.map(({ key }) => key).join()],
]

/**
 * Finds the rows that a list shows, at every key: whatever takes long is done once. `touches` names rows that look
 * different after a change, though they are the same records: see `keeper`.
 */
export function rowFinder<Row>(
  rows: () => readonly Row[],
  touches: (company: Company, before: Company) => Iterable<Row | undefined> = () => [],
) {
  const [ordered, chosen, sought] = [sieve<Row>(), sieve<Row>(), sieve<Row>()]
  const shown = kept<{ rows: Row[]; sums: Record<string, number> }>()
  /** All rows as they were last, and what their values follow from. */
  let known: {
    key: unknown[]
    all: readonly Row[]
    step: Step<Row>
    values: ReturnType<typeof keeper<Row | undefined>>
  }
  /** The last entry that says something in each column. Where none does, those that were asked. */
  const told = new Map<string, { entries: readonly Entry<Row>[]; by?: Entry<Row> }>()
  let last = { typed: '', only: '', left: [] as readonly Entry<Row>[], hits: [] as readonly Entry<Row>[] }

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
  function prepare(left: Iterable<Entry<Row>>, seen: readonly Column<Row>[], values: typeof known.values) {
    if (values !== known.values || !same(known.key, keyOf(seen))) return
    // Figures that the user sees come first.
    if (!isPrepared(CO())) return void setTimeout(prepare, 50, left, seen, values)
    const end = performance.now() + 8
    values.note(() => {
      for (const entry of left) {
        textOf(entry, seen)
        if (performance.now() > end) return void setTimeout(prepare, 4, left, seen, values)
      }
    })
  }

  /** All rows, with what is still true of what was worked out for them. */
  function listed(all: readonly Row[], seen: readonly Column<Row>[]): typeof known {
    const key = keyOf(seen)
    const touched = known && same(known.key, key) && known.values.touched()
    const changed = touched && [...differences(known.all, all), ...touched]
    if (!changed || changed.length > FEW) {
      const entries = all.map(row => ({ row }))
      const values = keeper(CO(), touches)
      setTimeout(prepare, 20, entries.values(), seen, values)
      return { key, all, step: { entries }, values }
    }
    if (!changed.length) return known
    const others = [...new Set(changed)] as Row[]
    const gone = others.flatMap(row => known.step.entries[known.all.lastIndexOf(row)] ?? [])
    const came = others.filter(row => all.includes(row)).map(row => ({ row }))
    const step = goOn(known.step.entries, gone, came, (other, entry) => placeIn(all, other) > placeIn(all, entry))
    return { ...known, all, step }
  }

  /** Whether any row says something in a column. Where none did, only those are asked that came since. */
  function isWritten(column: Column<Row>): boolean {
    const { entries, change } = known.step
    const before = told.get(column.key)
    if (before?.by ? entries.lastIndexOf(before.by) >= 0 : before?.entries === entries) return before?.by !== undefined
    const asked = before && !before.by && change?.since === before.entries ? change.came : entries
    // Of old records there is the least to say: what had to be paid was paid long ago.
    const by = known.values.note(() => asked.findLast(({ row }) => textIn(column, row)))
    told.set(column.key, { entries, by })
    return by !== undefined
  }

  function seek(left: readonly Entry<Row>[], seen: readonly Column<Row>[], typed: string, only = '') {
    if (!typed.trim()) return left
    const fits = seeker(typed)
    // Another letter leaves fewer of those that were found.
    const goesOn = last.left === left && last.only === only && typed.startsWith(last.typed)
    const hits = (goesOn ? last.hits : left).filter(entry => fits(textOf(entry, seen, only)))
    last = { typed, only, left, hits }
    return hits
  }

  /** `seen`: the columns that the user may see. What they don't show isn't found either. */
  return function find(seen: readonly Column<Row>[], filters: readonly OpenFilter<Row>[], state: ListState) {
    known = listed(rows(), seen)
    const { all, step, values } = known
    const { by, down, sought: typed } = state
    const order = seen.find(({ key }) => key === by)
    // An invoice without a due date isn't the last to be paid.
    const sortValue = ({ row }: Entry<Row>) =>
      order && (valueIn(order, row) ?? (order.kind === 'date' ? '' : undefined))
    const isBehind: IsBehind<Row> = (other, entry) =>
      (standing(sortValue(other), sortValue(entry), down) ||
        (placeIn(all, other) - placeIn(all, entry)) * (order && down ? -1 : 1)) > 0
    const choices = filters.filter(({ chosen }) => chosen)
    const only = choices.find(({ key }) => key === 'seekBy')?.chosen

    const found = values.note(() => {
      const inOrder = ordered(step, [order, down], rows => (order ? sortedBy(rows, sortValue, down) : rows), isBehind)
      const choice = choices.map(({ key, chosen }) => [key, chosen]).join()
      const left = chosen(inOrder, [choice], rows => pass(rows, choices), isBehind)
      const hits = sought(left, [typed, only], rows => seek(rows, seen, typed, only), isBehind)
      return pass(
        hits.entries,
        filters.filter(({ options, date }) => !options && !date),
      )
    })

    const figureOf = (column: Column<Row>, entry: Entry<Row>) => {
      entry.figures ??= {}
      entry.figures[column.key] ??= addedIn(column, entry.row)
      return entry.figures[column.key] as number
    }
    const { rows: left, sums } = shown([found], () => ({ rows: found.map(({ row }) => row), sums: {} }))
    return {
      all,
      rows: left,
      isWritten,
      sum(column: Column<Row>) {
        sums[column.key] ??= values.note(() => found.reduce((sum, entry) => sum + figureOf(column, entry), 0))
        return sums[column.key] as number
      },
    }
  }
}

function pass<Row>(entries: readonly Entry<Row>[], filters: readonly OpenFilter<Row>[]) {
  if (!filters.length) return entries
  const tests = filters.map(({ keeps, chosen }) => keeps(chosen))
  return entries.filter(({ row }) => tests.every(fits => fits(row)))
}
