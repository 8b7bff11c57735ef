import { myName, Refusal, STAND_INS } from '../core/access/access'
import { audit } from '../core/audit'
import type { Company } from '../core/company'
import { collection } from '../core/kinds/collections'
import { stored } from '../core/kinds/references'
import { filledIn } from '../core/kinds/storing'
import { differences } from '../core/records/lists'
import { allBy, byId, put, whole } from '../core/records/records'
import { recordsThat } from '../core/records/those'
import { feature } from '../core/settings/features'
import { numberAfter } from '../core/trade/numbering'
import { gid } from '../core/values/values'

feature('support', { group: 'Selling', label: 'Support tickets' })

// Whoever sells, or looks after leads, hears what customers need.
STAND_INS.support = ['crm', 'sales']

/** How urgent a ticket is, and within how many hours it should be solved: nights and weekends count. */
export const TK_PRI = {
  low: { name: 'Low', hours: 72 },
  normal: { name: 'Normal', hours: 24 },
  high: { name: 'High', hours: 8 },
  urgent: { name: 'Urgent', hours: 2 },
} as const

export type Priority = keyof typeof TK_PRI

export const TK_ST = {
  open: { name: 'Open', color: '#2563eb' },
  waiting: { name: 'Waiting for customer', color: '#b45309' },
  resolved: { name: 'Resolved', color: '#15803d' },
  closed: { name: 'Closed', color: '#64748b' },
} as const

export type TicketStatus = keyof typeof TK_ST

/** What the customer said, what he was told, and what only the staff reads. */
export type Said = 'in' | 'out' | 'note'

/** What a customer asks for. Times are ISO times. */
export interface SupportTicket {
  id: string
  no: string
  subject: string
  custId: string
  /** Name or phone of who asked. */
  contact: string
  pri: Priority
  /** The name of a user. */
  assignee: string
  cat: string
  itemId: string
  status: TicketStatus
  created: string
  by: string
  /** The oldest first. */
  log: readonly { t: string; by: string; txt: string; kind: Said }[]
  firstReply?: string
  /** When it was solved, or closed without that. */
  resolved?: string
  /** How often. */
  reopened?: number
  /** How happy the customer is, from 1 to 5. */
  csat?: { score: number; comment: string; t: string }
  /** While a new one is being filled in: what the customer said. */
  _desc?: string
}

declare module '../core/company' {
  interface Collections {
    tickets2: SupportTicket
  }
}

collection('tickets2', {
  one: 'Support ticket',
  many: 'Support tickets',
  modules: 'support',
  binds: true,
  unbooked: true,
  dates: [],
  tell: ['subject'],
  fixed: ['no', 'status', 'created', 'by', 'log', 'firstReply', 'resolved', 'reopened', 'csat'],
  lacking: {
    ...{ no: '', subject: '', custId: '', contact: '', pri: 'normal', assignee: '', cat: '', itemId: '' },
    ...{ status: 'open', created: '', log: [] },
  },
})

export const newTicket = (): SupportTicket => ({
  id: `tk${gid()}`,
  no: '',
  subject: '',
  custId: '',
  contact: '',
  pri: 'normal',
  assignee: '',
  cat: '',
  itemId: '',
  status: 'open',
  created: '',
  by: '',
  log: [],
  _desc: '',
})

const now = () => new Date().toISOString()

export const isSolved = ({ status }: Pick<SupportTicket, 'status'>) => status === 'resolved' || status === 'closed'

export const unsolved = recordsThat('tickets2', ticket => !isSolved(ticket))

// Another program, or a newer version, may have written a priority or a status that isn't known here.
export const priorityOf = ({ pri }: SupportTicket) => TK_PRI[pri] ?? { ...TK_PRI.normal, name: pri }
export const statusOf = ({ status }: SupportTicket) => TK_ST[status] ?? { ...TK_ST.open, name: status }

/** By when a ticket should be solved; empty where nobody knows when it came. */
export function tkDue(ticket: SupportTicket): string {
  const due = Date.parse(ticket.created) + priorityOf(ticket).hours * 3_600_000
  return Number.isNaN(due) ? '' : new Date(due).toISOString()
}

/** Whether it took longer than it should, or already does. */
export function tkLate(ticket: SupportTicket): boolean {
  const due = tkDue(ticket)
  return due !== '' && ((isSolved(ticket) && ticket.resolved) || now()) > due
}

/** Who asked: a customer, or somebody who is none yet. */
export const askedBy = ({ customers }: Company, { custId, contact }: SupportTicket) =>
  custId ? (byId(customers, custId)?.name ?? '?') : contact

/** The tickets that look different after a change, though they are the same records. */
export function* touchedTickets({ tickets2, customers }: Company, before: Company) {
  for (const { id } of differences(before.customers, customers)) yield* allBy(tickets2, 'custId', id)
}

/** Stores a new ticket, or what was changed of one. */
export function tkSave(company: Company, draft: SupportTicket, changes: Partial<SupportTicket> = {}): SupportTicket {
  const isNew = !byId(company.tickets2, draft.id)
  const { _desc, ...ticket } = filledIn(company, 'tickets2', draft, changes)
  const { subject, custId, contact } = ticket
  if (!subject) throw new Refusal('Write the subject', { field: 'subject' })
  if (!custId && !contact) throw new Refusal('Choose the customer or write who asked', { field: 'custId' })
  return whole(company, () => {
    if (isNew) {
      const numbers = company.tickets2.map(({ no }) => no)
      const by = myName()
      const t = ticket.created || now()
      const no = numberAfter(company, 'TCK', 'TCK-', numbers, 1001)
      Object.assign(ticket, { no, by, created: t, log: [{ t, by, txt: _desc || subject, kind: 'in' }] })
    }
    put(company, 'tickets2', ticket)
    audit(company, isNew ? 'Ticket opened' : 'Ticket edited', `${ticket.no} · ${subject}`)
    return ticket
  })
}

const logged = ({ log }: SupportTicket, txt: string, kind: Said) => [...log, { t: now(), by: myName(), txt, kind }]

/** Writes down what was said. After a reply, it is the customer's turn. */
export function tkReply(company: Company, id: string, given: string, kind: Said) {
  const ticket = stored(company, 'tickets2', id)
  const { status, firstReply } = ticket
  const txt = given.trim()
  if (!txt) throw new Refusal('Write the message', { field: 'txt' })
  if (status === 'closed') throw new Refusal('This ticket is closed – reopen it first')
  const next = { ...ticket, log: logged(ticket, txt, kind) }
  if (kind === 'out') next.firstReply = firstReply ?? now()
  if (kind === 'out' && status === 'open') next.status = 'waiting'
  if (kind === 'in' && status === 'waiting') next.status = 'open'
  put(company, 'tickets2', next)
}

/** Solves, closes or reopens a ticket. */
export function tkStatus(company: Company, id: string, status: TicketStatus, given = '') {
  const ticket = stored(company, 'tickets2', id)
  if (ticket.status === status) return
  const why = given.trim()
  if (status === 'resolved' && !why)
    throw new Refusal('Write how it was solved in the message box first', { field: 'txt' })
  const { name } = TK_ST[status]
  const { resolved, csat, reopened = 0, ...rest } = ticket
  const outcome = isSolved({ status })
    ? { resolved: resolved ?? now(), reopened, ...(csat && { csat }) }
    : { reopened: reopened + Number(isSolved(ticket)) }
  whole(company, () => {
    const log = logged(ticket, why ? `${name}: ${why}` : name, 'note')
    put(company, 'tickets2', { ...rest, ...outcome, status, log })
    audit(company, status === 'resolved' ? 'Ticket solved' : `Ticket ${name.toLowerCase()}`, ticket.no)
  })
}

/** Notes how happy the customer is. */
export function tkCsat(company: Company, id: string, given: number, comment: string) {
  const ticket = stored(company, 'tickets2', id)
  const score = Math.round(given)
  if (!isSolved(ticket)) throw new Refusal('Rate a ticket after it is resolved')
  if (!(score >= 1 && score <= 5)) throw new Refusal('Score 1 to 5')
  whole(company, () => {
    put(company, 'tickets2', { ...ticket, csat: { score, comment: comment.trim().slice(0, 500), t: now() } })
    audit(company, 'Ticket rated', `${ticket.no} · ${score}/5`)
  })
}
