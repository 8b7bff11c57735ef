import { currentUser, mayAll, signedOut } from '../../core/access/access'
import { audit } from '../../core/audit'
import { type Name, TABLES } from '../../core/kinds/collections'
import { type AnyRecord, pointsAt } from '../../core/kinds/references'
import { quietly } from '../../core/saving/cycle'
import { setSync, tell } from '../../core/saving/state'
import { CLOUD, type ServerLink } from '../../core/serverlink'
import { commit, ST } from '../../core/store'
import { canon, h53, isSame } from '../../core/values/canon'
import { gid, groupBy } from '../../core/values/values'
import { CS, cloudRPC, cloudSignin, type ServerError, setCloud, setTok } from '../link/link'
import { mayWrite } from '../rights/rights'
import { applyBatch, inServerOrder, type NewValue } from './applying'
import { openConflicts } from './conflicts'
import { mergedSetting } from './merging'
import { bringBack } from './returning'
import {
  COMPANIES,
  forget,
  holdsValues,
  keepState,
  note,
  noteAll,
  type Pending,
  placeOf,
  type SyncConflict,
  type Synced,
  syncedAs,
  syncState,
  valueHere,
  type Waiting,
  waitingChanges,
} from './state'

/** A record as the server has it. */
interface ServerRow {
  c: string
  id: string
  /** Nothing where it is deleted. */
  v: unknown
  ver: number
  ord: number
  by: string
  part?: true
}

interface Page {
  rows: ServerRow[]
  after: number
  more: boolean
}

interface PutAnswer {
  ok: { c: string; id: string; ver: number; ord: number }[]
  conflict: ServerRow[]
  denied: { c: string; id: string; why?: string }[]
  /** The last change before these, and the last one now. */
  prev: number
  max: number
}

/** What a run did besides sending and receiving. */
interface Outcome {
  undone: number
  why: string
  conflicts: number
}

const keyOf = ({ c, id }: { c: string; id: string }) => `${c} ${id}`

// What others changed ------------------------------------------------------------------------------------------------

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

/** Whether somebody changed a record here that others changed in another way. */
function isContested(row: ServerRow): boolean {
  const change = changeOf(row)
  if (change && isByItself(change) && !isOwn(row, change)) return true
  return (
    Boolean(change) &&
    !holdsValues(row.c) &&
    !isSame(valueHere(row.c, row.id), valueIn(row)) &&
    !isOwn(row, change as Pending)
  )
}

const isNew = (row: ServerRow) => {
  const { ver = 0, part } = syncedAs(row.c, row.id)
  return row.ver > ver || (row.ver === ver && part && !row.part)
}

/** What was withheld comes in the version that this computer has, and belongs to what its users changed meanwhile. */
const isRest = ({ c, id, ver }: ServerRow) => ver === syncedAs(c, id).ver

/** Takes in what the server has. Changes that were made here stay, unless others changed the same: then theirs counts. */
function receive(rows: readonly ServerRow[], outcome: Outcome) {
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
    if (!change || !(holdsValues(c) || isRest(row))) {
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
  const others = new Set(
    waitingChanges().filter(({ c }) => placeOf(c).company === company && TABLES.includes(placeOf(c).name as Name)),
  )
  const found: Waiting[] = []
  let wave = [...others].filter(other => keyOf(other) === keyOf(first))
  while (wave.length) {
    found.push(...wave)
    for (const one of wave) others.delete(one)
    const steps = new Set(wave.flatMap(({ change }) => change.step ?? []))
    const made = new Set(wave.flatMap(({ id, change }) => (change.was === undefined ? id : [])))
    const needs = ({ c, id }: Waiting) => {
      const record = valueHere(c, id) as AnyRecord | undefined
      return record !== undefined && pointsAt(placeOf(c).name as Name, record, made)
    }
    wave = [...others].filter(other => steps.has(other.change.step ?? '') || (made.size && needs(other)))
  }
  return found
}

/**
 * Puts everything back as the server has it that stands or falls with a change. Answers what somebody meant it to be:
 * nothing where the program made all of it, for it can do so again.
 */
function giveUp(first: { c: string; id: string }): SyncConflict['rows'] {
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

async function pull(link: ServerLink, outcome: Outcome) {
  async function pages(after: number, args: object, follow: (after: number) => void) {
    for (let more = true; more; ) {
      const page: Page = await cloudRPC(link, 'ql_pull', { p_token: CS.token, p_after: after, ...args })
      receive(page.rows, outcome)
      ;({ after, more } = page)
      follow(after)
      // Whoever is interrupted goes on from here.
      if (page.rows.length) quietly(() => commit({ before: {} }))
    }
  }
  const { met, view } = syncState()
  await pages(syncState().after, {}, after => keepState({ after }))
  // Somebody who may read more signed in: what was withheld comes now, though its turn is over.
  if (met && view !== CS.view) await pages(0, { p_withheld: view }, () => {})
  keepState({ view: CS.view })
  if (met) return
  // Now that all of it is here, what is only here is new.
  const { companies } = ST.meta
  noteMissing(companies)
  keepState({ met: true })
}

function noteMissing(companies: typeof ST.meta.companies) {
  const missing = companies.filter(({ id }) => syncedAs(COMPANIES, id).ver === undefined)
  note(
    COMPANIES,
    missing.map(({ id }) => ({ id, change: {} })),
  )
  for (const { id } of companies) noteAll(id)
}

// What changed here --------------------------------------------------------------------------------------------------

interface Sent {
  c: string
  id: string
  change: Pending
  v: unknown
  text: string
}

/**
 * The signed-in user sends his own changes. Those of others wait for them, or for an Admin: he might not be allowed to make
 * them. What the program did by itself goes with whoever may do it.
 */
function isSender({ c, id, change }: Waiting): boolean {
  if (mayAll()) return true
  if (signedOut()) return false
  const user = currentUser()
  const isOwn = change.by === user?.id
  if (isOwn && !holdsValues(c)) return true
  return (isOwn || !change.by) && mayWrite(user, c, id, valueHere(c, id) ?? change.was)
}

/** What is to be sent, step by step; nothing else may come between the records of one. */
function stepsToSend(): Waiting[][] {
  const all = waitingChanges()
  const isLeft = ({ c, id, change }: Waiting) => {
    const value = valueHere(c, id)
    // Lines of the log that are too old for this computer stay on the server.
    return !isSame(change.was, value) && !(value === undefined && placeOf(c).name === 'audit')
  }
  const left = new Set(all.filter(isLeft))
  for (const [c, done] of groupBy(
    all.filter(change => !left.has(change)),
    ({ c }) => c,
  )) {
    const known = done.map(({ id }) => ({ ...syncedAs(c, id), change: undefined }))
    note(c, known)
    forget(c, new Set(known.flatMap(({ id, ver }) => (ver && placeOf(c).name !== 'audit' ? [] : id))))
  }
  const steps = groupBy(left, change => change.change.step ?? keyOf(change))
  return [...steps.values()].filter(step => step.every(isSender))
}

const MOST_ROWS = 250
const MOST_TEXT = 900_000

/** Cuts what is sent into calls. Each step is read when its turn comes: its user may have gone on meanwhile. */
function* calls(steps: readonly Waiting[][]): Generator<Sent[]> {
  let call: Sent[] = []
  let size = 0
  for (const step of steps) {
    const rows = step.flatMap(({ c, id, change }) => {
      if (syncedAs(c, id).change !== change) return []
      const v = valueHere(c, id)
      return { c, id, change, v, text: v === undefined ? '' : canon(v) }
    })
    // Whatever was changed again belongs to another step now, and the rest goes with the next run.
    if (rows.length < step.length) continue
    const length = rows.reduce((sum, { text }) => sum + 80 + text.length, 0)
    if (call.length && (call.length + rows.length > MOST_ROWS || size + length > MOST_TEXT)) {
      yield call
      call = []
      size = 0
    }
    call.push(...rows)
    size += length
  }
  if (call.length) yield call
}

async function put(link: ServerLink, outcome: Outcome) {
  for (const call of calls(stepsToSend())) {
    const sent = new Map<string, Sent>()
    for (const [c, rows] of groupBy(call, ({ c }) => c))
      note(
        c,
        rows.map(row => {
          const change = { ...row.change, sent: h53(row.v === undefined ? canon(undefined) : row.text) }
          sent.set(keyOf(row), { ...row, change })
          return { ...syncedAs(c, row.id), change }
        }),
      )
    const rows = call.map(({ c, id, v, change: { step } }) => {
      const { ver = null, part } = syncedAs(c, id)
      return { c, id, ...(v === undefined ? { del: true } : { v }), base: ver, step, part }
    })
    take(await cloudRPC<PutAnswer>(link, 'ql_put', { p_token: CS.token, p_rows: rows }), sent, outcome)
    quietly(() => commit({ before: {} }))
  }
}

/** Takes down what became of the changes that were sent. */
function take({ ok, conflict, denied, prev, max }: PutAnswer, sent: ReadonlyMap<string, Sent>, outcome: Outcome) {
  for (const [c, rows] of groupBy(ok, ({ c }) => c)) {
    const known = rows.map(({ id, ver, ord }): Synced => {
      const { change, part } = syncedAs(c, id)
      const own = sent.get(keyOf({ c, id }))
      // What its user changed while the call ran is still to be sent.
      const isDone = !change || change === own?.change
      return { id, ver, ord, part, ...(!isDone && { change: { ...change, was: own?.v, sent: undefined } }) }
    })
    note(c, known)
  }
  for (const { c, id, ver } of conflict) if (!ver) note(c, [{ ...syncedAs(c, id), ver: undefined }])
  receive(conflict, outcome)
  for (const row of denied) {
    const own = syncedAs(row.c, row.id).change && giveUp(row)
    if (!own?.length) continue
    outcome.undone += own.length
    outcome.why = row.why || outcome.why
    const { company = '', name } = placeOf(row.c)
    const log = ST.cos[company] ?? ST.cos[ST.meta.current]
    if (row.why && log) audit(log, 'Change refused by the server', `${name} ${row.id} · ${row.why}`)
  }
  if (prev <= syncState().after) keepState({ after: Math.max(max, syncState().after) })
}

// A run --------------------------------------------------------------------------------------------------------------

const OFFLINE = 'Offline – working on this device, will sync later'

const reasonOf = ({ net, message }: ServerError) => (net ? OFFLINE : `Company server: ${message}`)

/** Signs in with what was typed while the server couldn't be reached. Answers whether there is a token. */
async function signInLater(link: ServerLink): Promise<boolean> {
  const user = currentUser()
  if (!CS.pw || !user) {
    setSync('wait', 'Log in again to sync with the company server')
    return false
  }
  try {
    const { token, view } = await cloudSignin(link, user.name, CS.pw)
    // Somebody else may have signed in meanwhile.
    if (currentUser()?.id !== user.id) return false
    setTok(token, view)
    CS.pw = null
    return true
  } catch (error) {
    setSync('err', reasonOf(error as ServerError))
    return false
  }
}

/**
 * Brings this computer and the company server to the same state: first what others changed, then what changed here.
 * Answers whether it did, and nothing when it didn't begin.
 */
export async function cloudSync(): Promise<boolean | undefined> {
  const link = CLOUD()
  if (!link?.on || CS.busy || !ST) return
  CS.busy = true
  try {
    if (!CS.token && !(await signInLater(link))) return
    setSync('busy', 'Syncing with company server…')
    const outcome: Outcome = { undone: 0, why: '', conflicts: 0 }
    await pull(link, outcome)
    await put(link, outcome)
    setCloud({ ...CLOUD(), lastSync: new Date().toISOString() })
    CS.lastErr = null
    report(outcome)
    tellSynced()
    return true
  } catch (error) {
    CS.lastErr = error as Error
    if ((error as ServerError).auth) setTok(null)
    setSync('err', reasonOf(error as ServerError))
    return false
  } finally {
    CS.busy = false
    inServerOrder()
  }
}

function report({ undone, why, conflicts }: Outcome) {
  const reason = why ? `the server refused them: ${why}` : 'your role is not allowed to make them (the server decides)'
  if (undone) tell(`${undone} change(s) were undone – ${reason}.`, 'bad')
  if (conflicts)
    tell(
      `${conflicts} record(s) were changed on two devices at the same time. Nothing was lost – check Settings → Data → Sync conflicts.`,
      'bad',
    )
}

/** Shows how the last run ended. */
export function tellSynced() {
  const { on, lastSync } = CLOUD() ?? {}
  if (!on || !lastSync || CS.lastErr) return
  const open = openConflicts().length
  if (open) setSync('err', `${open} sync conflict(s) to check`)
  else setSync('ok', `Synced with company server ${new Date(lastSync).toTimeString().slice(0, 5)}`)
}
