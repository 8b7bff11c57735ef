import { currentUser, maker } from '../core/access/access'
import type { User } from '../core/access/users'
import type { Company } from '../core/company'
import { money } from '../core/money/money'
import type { ApprovalRule, ApprovalStep } from './rules'

/** How far something has come that waits for approval. */
export interface Approval {
  /** Id and name of the rule that asks for it. */
  rid: string
  name: string
  /** As they were in the rule at that time. */
  steps: ApprovalStep[]
  esc: number
  /** The step that is next, from 0. */
  step: number
  /** Who has agreed to it, by their places among its approvers. */
  got: number[]
  state: 'pending' | 'approved' | 'rejected' | 'withdrawn'
  /** In the company's currency. */
  amount: number
  ref: string
  /** Who made it: name and id, or nothing where nobody was signed in. */
  by: string
  byId: string
  /** ISO times of the first and the latest line. */
  at: string
  last: string
  hist: ApprovalLine[]
}

export interface ApprovalLine {
  at: string
  /** Who it was. */
  u: string
  act: string
  note: string
  /** From 1. */
  step?: number
}

/** Who acts on a request: for himself, for somebody who is away, or as the Admin whom nobody had to ask. */
export interface ApprovalActor {
  user: User
  as?: User
  override?: true
}

/** Whether it may still come into the books. */
export const isOpen = (approval?: Approval): approval is Approval =>
  approval?.state === 'pending' || approval?.state === 'rejected'

/** Sends something for approval. */
export function newApproval(
  company: Company,
  { id, name, steps, esc }: ApprovalRule,
  amount: number,
  ref: string,
): Approval {
  const at = new Date().toISOString()
  const { name: by = '', id: byId = '' } = maker() ?? {}
  const sent = { at, u: by, act: 'Sent for approval', note: `${name} · ${money(company, amount)}` }
  const start = { step: 0, got: [], state: 'pending' } as const
  return {
    rid: id,
    name,
    steps: structuredClone(steps),
    esc,
    ...start,
    got: [],
    amount,
    ref,
    by,
    byId,
    at,
    last: at,
    hist: [sent],
  }
}

/** What was changed is judged anew, and goes on with the history that it had. */
export function sentAgain(company: Company, before: Approval, sent: Approval): Approval {
  const act = before.state === 'rejected' ? 'Changed and resubmitted' : 'Changed – approval restarted'
  const { hist } = apprLog({ ...before, step: 0 }, act, money(company, sent.amount))
  return { ...sent, hist }
}

/** The same with another line in its history. */
export function apprLog(approval: Approval, act: string, note = '', actor?: ApprovalActor): Approval {
  const at = new Date().toISOString()
  const how = actor?.as ? ` (for ${actor.as.name})` : actor?.override ? ' (Admin override)' : ''
  const line = { at, u: currentUser()?.name ?? '', act: act + how, note, step: approval.step + 1 }
  return { ...approval, last: at, hist: [...approval.hist, line] }
}
