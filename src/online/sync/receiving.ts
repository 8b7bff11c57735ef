import { type Name, TABLES } from '../../core/kinds/collections'
import { type AnyRecord, pointsAt } from '../../core/kinds/references'
import { canon, h53, isSame } from '../../core/values/canon'
import { gid, groupBy } from '../../core/values/values'
import { applyBatch, type NewValue } from './applying'
import { mergedSetting } from './merging'
import { bringBack } from './returning'
import {
  hasLink,
  holdsValues,
  keepState,
  keyOf,
  note,
  type Pending,
  placeOf,
  type SyncConflict,
  syncedAs,
  syncState,
  valueHere,
  type Waiting,
  waitingChanges,
} from './state'

/** A record as the server has it. */
export interface ServerRow {
  c: string
  id: string
  /** Nothing where it is deleted. */
  v: unknown
  ver: number
  ord: number
  by: string
  part?: true
}

/** What a run did besides sending and receiving. */
export interface Outcome {
  undone: number
  why: string
  conflicts: number
}

/** What the server doesn't have of a record yet. Before both have met, that may be all of it. */
function changeOf({ c, id }: ServerRow): Pending | undefined {
  const { change, ver } = syncedAs(c, id)
  const value = valueHere(c, id)
  if (!change) return ver === undefined && value !== undefined ? {} : undefined
  return isSame(change.was, value) ? undefined : change
}

const valueIn = ({ v }: ServerRow) => v ?? undefined
const isOwn = (row: ServerRow, { sent }: Pending) => sent !== undefined && sent === h53(canon(valueIn(row)))

/** What the program makes by itself, such as invoices that are due, it may have made elsewhere, too. */
const isByItself = ({ step, by }: Pending) => step !== undefined && by === undefined

/** The link of a party has nothing to do with what others write about that party meanwhile. */
function isLinkApart(row: ServerRow, { was }: Pending): boolean {
  const [before, mine, theirs] = [was, valueHere(row.c, row.id), valueIn(row)].map(
    party => party && { ...(party as object), portal: undefined },
  )
  return Boolean(hasLink(row.c) && before && mine && theirs) && (isSame(before, mine) || isSame(before, theirs))
}

/** Whether somebody changed a record here that others changed in another way. */
function isContested(row: ServerRow): boolean {
  const change = changeOf(row)
  if (change && isByItself(change) && !isOwn(row, change)) return true
  return (
    Boolean(change) &&
    !holdsValues(row.c) &&
    !isSame(valueHere(row.c, row.id), valueIn(row)) &&
    !isOwn(row, change as Pending) &&
    !isLinkApart(row, change as Pending)
  )
}

const isNew = (row: ServerRow) => {
  const { ver = 0, part } = syncedAs(row.c, row.id)
  return row.ver > ver || (row.ver === ver && part && !row.part)
}

/** What was withheld comes in the version that this computer has, and belongs to what its users changed meanwhile. */
const isRest = ({ c, id, ver }: ServerRow) => ver === syncedAs(c, id).ver

/** Takes in what the server has. Changes that were made here stay, unless others changed the same: then theirs counts. */
export function receive(rows: readonly ServerRow[], outcome: Outcome) {
  const news = rows.filter(isNew)
  for (const row of news) {
    if (isRest(row) || !isContested(row)) continue
    const mine = giveUp(row)
    if (!mine.length) continue
    addConflict(row.by, mine)
    outcome.conflicts++
  }
  const values: NewValue[] = []
  const known = news.map(row => {
    const { c, id, ver, ord, part } = row
    const now = { id, ver, ord, ...(part && { part }) }
    const change = changeOf(row)
    const [mine, theirs] = [valueHere(c, id), valueIn(row)]
    if (isSame(mine, theirs)) return [c, now] as const
    if (change && isOwn(row, change))
      return [c, { ...now, change: { ...change, was: theirs, sent: undefined } }] as const
    if (!change || !(holdsValues(c) || isRest(row) || isLinkApart(row, change))) {
      values.push({ c, id, v: theirs })
      return [c, now] as const
    }
    const { value, clash } = mergedSetting(id, change.was, mine, theirs)
    if (clash && holdsValues(c) && placeOf(c).company !== undefined) {
      addConflict(row.by, [{ c, id, mine }])
      outcome.conflicts++
    }
    values.push({ c, id, v: value })
    return [c, isSame(value, theirs) ? now : { ...now, change: { ...change, was: theirs } }] as const
  })
  const gone = values.flatMap(({ c, id, v }) => (v === undefined ? { c, id, v: valueHere(c, id) } : []))
  applyBatch(values)
  for (const [c, records] of groupBy(known, ([c]) => c))
    note(
      c,
      records.map(([, record]) => record),
    )
  bringBack(gone.filter(({ v }) => v !== undefined))
}

/** All that stands or falls with a change: what was made together with it, and what needs a record that it made. */
function standingWith(first: { c: string; id: string }): Waiting[] {
  const { company } = placeOf(first.c)
  const others = new Set(waitingChanges().filter(({ c }) => placeOf(c).company === company))
  const found: Waiting[] = []
  let wave = [...others].filter(other => keyOf(other) === keyOf(first))
  while (wave.length) {
    found.push(...wave)
    for (const one of wave) others.delete(one)
    const steps = new Set(wave.flatMap(({ change }) => change.step ?? []))
    const made = new Set(wave.flatMap(({ id, change }) => (change.was === undefined ? id : [])))
    const needs = ({ c, id }: Waiting) => {
      const name = placeOf(c).name as Name
      const record = TABLES.includes(name) && (valueHere(c, id) as AnyRecord | undefined)
      return record && pointsAt(name, record, made)
    }
    wave = [...others].filter(other => steps.has(other.change.step ?? '') || (made.size && needs(other)))
  }
  return found
}

/**
 * Puts everything back as the server has it that stands or falls with a change. Answers what somebody meant it to be:
 * nothing where the program made all of it, for it can do so again.
 */
export function giveUp(first: { c: string; id: string }): SyncConflict['rows'] {
  const all = standingWith(first)
  const mine = all.map(({ c, id }) => ({ c, id, mine: valueHere(c, id) }))
  applyBatch(all.map(({ c, id, change }) => ({ c, id, v: change.was })))
  for (const [c, own] of groupBy(all, ({ c }) => c))
    note(
      c,
      own.map(({ id }) => ({ ...syncedAs(c, id), change: undefined })),
    )
  if (!all.length) return [{ ...first, mine: valueHere(first.c, first.id) }]
  return all.every(({ change }) => isByItself(change)) ? [] : mine
}

/** Notes what somebody has to decide. Of one record there is one conflict, about the last change. */
function addConflict(by: string, rows: SyncConflict['rows']) {
  const now = new Set(rows.map(keyOf))
  const others = syncState().conflicts.filter(({ rows }) => !rows.every(row => now.has(keyOf(row))))
  keepState({ conflicts: [...others, { id: gid(), at: new Date().toISOString(), by, rows }] })
}
