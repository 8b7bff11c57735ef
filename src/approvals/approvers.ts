import { currentUser, Refusal } from '../core/access/access'
import { roleTitle } from '../core/access/roles'
import type { User } from '../core/access/users'
import { audit } from '../core/audit'
import type { Company } from '../core/company'
import { collection } from '../core/kinds/collections'
import { byId, put, remove, whole } from '../core/records/records'
import { ST } from '../core/store'
import { today } from '../core/values/dates'
import type { Approval, ApprovalActor } from './approval'

/** Somebody who is away lets another one approve for him. */
export interface ApprovalDelegation {
  /** The id of the user who is away. */
  id: string
  to: string
  from: string
  /** The last day; empty for no end. */
  until: string
}

declare module '../core/company' {
  interface Collections {
    apprDeleg: ApprovalDelegation
  }
}

collection('apprDeleg', {
  one: 'Delegation',
  many: 'Delegations',
  modules: 'appr',
  unbooked: true,
  apart: true,
  dates: [],
})

/** Whether a user is meant by the key of an approver. */
export const whoMatch = (key: string, { id, role }: User) =>
  key === 'admin' ? role === 'Admin' : key === `role:${role}` || key === `user:${id}`

export function whoLabel(key: string): string {
  if (key === 'admin') return 'Admin'
  if (key.startsWith('role:')) return `any ${roleTitle(key.slice(5))}`
  return byId(ST.meta.users, key.slice(5))?.name ?? '(removed user)'
}

export const apprDeleg = (company: Company, userId: string) => byId(company.apprDeleg, userId)

/** Who may act on a request now. Nobody ever does on his own, in no role. */
export function apprActor(company: Company, approval: Approval, user = currentUser()): ApprovalActor | undefined {
  const step = approval.steps[approval.step]
  if (approval.state !== 'pending' || !step || !user || user.id === approval.byId) return
  const open = step.who.filter((_, at) => step.mode !== 'all' || !approval.got.includes(at))
  const isAsked = (other: User) => open.some(key => whoMatch(key, other))
  if (isAsked(user)) return { user }
  const day = today()
  const as = ST.meta.users.find(other => {
    const given = apprDeleg(company, other.id)
    const isNow = given?.to === user.id && given.from <= day && (!given.until || day <= given.until)
    return isNow && other.id !== approval.byId && isAsked(other)
  })
  if (as) return { user, as }
  if (user.role === 'Admin') return { user, override: true }
}

/** Hands the signed-in user's approvals to somebody else, or takes them back where nobody is named. */
export function delegate(company: Company, { to, from, until }: Omit<ApprovalDelegation, 'id'>) {
  const user = currentUser()
  if (!user) throw new Refusal('Log in first')
  if (to === user.id) throw new Refusal('Choose another person', { field: 'to' })
  const { id, name } = user
  whole(company, () => {
    remove(company, 'apprDeleg', id)
    if (to) put(company, 'apprDeleg', { id, to, from: from || today(), until })
    if (to) audit(company, 'Approvals delegated', `${name} → ${byId(ST.meta.users, to)?.name}`)
    else audit(company, 'Delegation removed', name)
  })
}
