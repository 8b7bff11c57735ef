import { newTask } from '../../calendar/tasks'
import { byItself } from '../../core/access/access'
import { despiteLocks } from '../../core/access/lock'
import { audit } from '../../core/audit'
import type { Company } from '../../core/company'
import { money } from '../../core/money/money'
import { byId, put, whole } from '../../core/records/records'
import { tell } from '../../core/saving/state'
import { type Call, keepState, syncState } from '../sync/state'
import { partyBehind } from './links'
import { shared } from './snapshot'

declare module '../../core/store' {
  interface SyncState {
    /** Messages that this computer has: the server is told once the others have them, too. */
    readonly taken?: readonly number[]
  }
}

interface Message {
  id: number
  kind: string
  party_id: string
  what: string
  body: { doc?: string; number?: string; total?: number; text?: string }
  at: string
}

const LONGEST = 1500

/** Notes that a customer accepted a quotation of his. Answers what there is to know about it. */
function accept(company: Company, partyId: string, { body, at }: Message): string {
  const note = 'From the customer portal'
  const doc = byId(company.docs, body.doc)
  if (doc?.type !== 'QT' || doc.partyId !== partyId || doc.acceptedAt) return note
  const now = shared(company, doc).total
  const { total = now } = body
  if (total !== now)
    return `The quotation was changed meanwhile. The customer accepted a total of ${money(company, total)}.`
  const isDone = doc.status === 'converted' || doc.status === 'cancelled'
  const status = isDone ? doc.status : 'accepted'
  // It still says what was offered on its day.
  despiteLocks(() => put(company, 'docs', { ...doc, status, acceptedAt: at, acceptedVia: 'portal' }))
  return note
}

/** Makes a message something to do. Answers whether it is here now. */
function take(message: Message): boolean {
  const { id, kind, party_id, what, body, at } = message
  const { company, id: partyId, party } = partyBehind(kind, party_id)
  if (!company) return false
  // One that comes again, here or elsewhere, is the same.
  const taskId = `tk${Date.parse(at).toString(36)}${id}`
  if (byId(company.tasks, taskId)) return true
  const who = party?.name ?? partyId
  byItself(() =>
    whole(company, () => {
      if (what === 'accept') {
        const note = accept(company, partyId, message)
        const task = newTask(`${who} accepted quotation ${body.number}`)
        put(company, 'tasks', { ...task, id: taskId, pri: 'high', note })
        audit(company, 'Quotation accepted on portal', `${who} · ${body.number}`)
      } else {
        const note = String(body.text ?? '').slice(0, LONGEST)
        put(company, 'tasks', { ...newTask(`Message from ${who}`), id: taskId, note })
        audit(company, 'Portal message', who)
      }
    }),
  )
  return true
}

/** Takes in what customers and suppliers sent. One message that fails is left for later, and keeps no other back. */
export async function readInbox(call: Call) {
  const before = syncState().taken ?? []
  const messages = await call<Message[]>('ql_party_inbox', { p_done: before })
  const taken = messages.filter(message => {
    try {
      return take(message)
    } catch (error) {
      console.warn('Portal message:', error)
      return false
    }
  })
  if (before.length || taken.length) keepState({ taken: taken.map(({ id }) => id) })
  if (taken.length) tell(`${taken.length} new message(s) from the portal – see To-do`, 'ok')
}
