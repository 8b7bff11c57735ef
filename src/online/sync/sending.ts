import { coAllowed, currentUser, mayAll, signedOut } from '../../core/access/access'
import { audit } from '../../core/audit'
import { quietly } from '../../core/saving/cycle'
import { commit, ST } from '../../core/store'
import { canon, h53, isSame } from '../../core/values/canon'
import { groupBy } from '../../core/values/values'
import type { ServerError } from '../link/link'
import { mayWrite } from '../rights/rights'
import { giveUp, type Outcome, receive, type ServerRow } from './receiving'
import {
  type Call,
  forget,
  holdsValues,
  keepState,
  keyOf,
  note,
  type Pending,
  placeOf,
  type Synced,
  syncedAs,
  syncState,
  valueHere,
  type Waiting,
  waitingChanges,
} from './state'

interface PutAnswer {
  ok: { c: string; id: string; ver: number; ord: number }[]
  conflict: ServerRow[]
  denied: { c: string; id: string; why?: string }[]
  /** The last change before these, and the last one now. */
  prev: number
  max: number
}

interface Sent {
  c: string
  id: string
  change: Pending
  v: unknown
  text: string
}

/**
 * The signed-in user sends his own changes. Those of others wait for them, or for an Admin: he might not be allowed to make
 * them. What the program did by itself goes with whoever may do it, and so does the log: each line follows from the one
 * before it, whoever wrote that.
 */
function isSender({ c, id, change }: Waiting): boolean {
  if (mayAll()) return true
  if (signedOut()) return false
  const user = currentUser()
  const isOwn = change.by === user?.id
  if (isOwn && !holdsValues(c)) return true
  return (isOwn || !change.by || placeOf(c).name === 'audit') && mayWrite(user, c, id, valueHere(c, id) ?? change.was)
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
  return inSteps([...left]).filter(step => step.every(isSender))
}

const inSteps = (changes: readonly Waiting[]): Waiting[][] => [
  ...groupBy(changes, one => one.change.step ?? keyOf(one)).values(),
]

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

/** After so many refused calls, it isn't single records that the server can't take. */
const MOST_FAULTS = 10

/** Sends what changed here, a call after the other. What the server can't take keeps nothing else from it. */
export async function put(call: Call, outcome: Outcome) {
  const faults: ServerError[] = []
  async function send(steps: readonly Waiting[][]) {
    for (const changes of calls(steps)) {
      const sent = noteSent(changes)
      const rows = changes.map(({ c, id, v, change: { step } }) => {
        const { ver = null, part } = syncedAs(c, id)
        return { c, id, ...(v === undefined ? { del: true } : { v }), base: ver, step, part }
      })
      try {
        const answer = await call<PutAnswer>('ql_put', { p_rows: rows })
        take(answer, sent, outcome)
        // What the server takes only later is sent with each run: that alone changes nothing here.
        if (answer.ok.length || answer.conflict.length || answer.denied.length) quietly(() => commit({ before: {} }))
      } catch (error) {
        faults.push(error as ServerError)
        if (!(error as ServerError).refused || faults.length === MOST_FAULTS) throw error
        const parts = inSteps([...sent.values()])
        const half = parts.length >> 1
        if (half) for (const some of [parts.slice(0, half), parts.slice(half)]) await send(some)
      }
    }
  }
  await send(stepsToSend())
  if (faults[0]) throw faults[0]
}

function noteSent(changes: readonly Sent[]): Map<string, Sent> {
  const sent = new Map<string, Sent>()
  for (const [c, rows] of groupBy(changes, ({ c }) => c))
    note(
      c,
      rows.map(row => {
        const change = { ...row.change, sent: h53(row.v === undefined ? canon(undefined) : row.text) }
        sent.set(keyOf(row), { ...row, change })
        return { ...syncedAs(c, row.id), change }
      }),
    )
  return sent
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
  // A server that was restored may have less than this computer has seen there.
  for (const { c, id, ver } of conflict)
    if (ver < (syncedAs(c, id).ver ?? 0)) note(c, [{ ...syncedAs(c, id), ver: undefined }])
  receive(conflict, outcome)
  for (const row of denied) {
    const own = syncedAs(row.c, row.id).change && giveUp(row)
    if (!own?.length) continue
    outcome.undone += own.length
    outcome.why = row.why || outcome.why
    const { company = '', name } = placeOf(row.c)
    const log = ST.cos[coAllowed(company) ? company : ''] ?? ST.cos[ST.meta.current]
    if (row.why && log) audit(log, 'Change refused by the server', `${name} ${row.id} · ${row.why}`)
  }
  if (prev <= syncState().after) keepState({ after: Math.max(max, syncState().after) })
}
