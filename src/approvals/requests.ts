import { currentUser, demand, isAdmin, myName, Refusal, refusal } from '../core/access/access'
import { despiteLimits, despiteLocks } from '../core/access/lock'
import { audit } from '../core/audit'
import type { Company } from '../core/company'
import { collection, marks, type Name } from '../core/kinds/collections'
import { bookDates } from '../core/kinds/fields'
import { type AnyRecord, recordsOf, stored } from '../core/kinds/references'
import { money } from '../core/money/money'
import { derived, derivedFrom } from '../core/records/derived'
import { byId, put, remove, whole } from '../core/records/records'
import { recordsThat } from '../core/records/those'
import { isNote, typeName } from '../core/trade/doctypes'
import type { Doc } from '../core/trade/documents'
import { releaseExcess } from '../core/trade/onaccount'
import type { Payment } from '../core/trade/payments'
import { demandPosted } from '../core/trade/payments'
import { daysBetween, today, ymd } from '../core/values/dates'
import { num } from '../core/values/values'
import { demandRefundable } from '../documents/refundable'
import { type Approval, type ApprovalActor, apprLog, isOpen, newApproval, sentAgain } from './approval'
import { apprActor, whoMatch } from './approvers'
import { changeDoc, passDoc } from './documents'
import { apprKind, docApprKind } from './kinds'
import { type ApprovalRule, apprRuleFor } from './rules'

/** New records that wait apart from their lists, or something else that is to be done once it is approved. */
export interface ApprovalRequest {
  id: string
  kind: string
  label: string
  recs: { arr: Name; rec: AnyRecord }[]
  approval: Approval
  /** ISO time of the last approval. */
  released?: string
}

declare module '../core/company' {
  interface Collections {
    apprQueue: ApprovalRequest
  }
}

collection('apprQueue', {
  one: 'Approval request',
  many: 'Approval requests',
  modules: 'appr',
  unbooked: true,
  apart: true,
  // Nobody asks for what he couldn't enter.
  dates: ({ recs }) => recs.flatMap(({ arr, rec }) => bookDates(arr, rec)),
  // What may still come into the books needs what it points at.
  binds: ({ approval, recs }) => isOpen(approval) && recs.map(({ rec }) => rec),
  lacking: { label: '', recs: [] },
})
marks('apprQueue', 'approval', 'released')

/** Something with an approval: a document, or a request of the queue. */
export interface ApprovalItem {
  id: string
  kind: string
  label: string
  approval: Approval
  doc?: Doc
  request?: ApprovalRequest
}

const docItem = derivedFrom(
  () => [],
  (company, doc: Doc): ApprovalItem | undefined =>
    doc.approval && {
      id: `d:${doc.id}`,
      kind: docApprKind(doc) ?? 'sale',
      label: `${typeName(company, doc.type)} ${doc.number} · ${doc.partyName}`,
      approval: doc.approval,
      doc,
    },
)

const queueItem = (request: ApprovalRequest): ApprovalItem => ({ ...request, id: `q:${request.id}`, request })

const approvedDocs = recordsThat('docs', ({ approval }) => approval)

/** All that ever had to be approved: documents first. */
export const apprItems = derived((company: Company): readonly ApprovalItem[] => [
  ...approvedDocs(company).flatMap(doc => docItem(company, doc) ?? []),
  ...company.apprQueue.map(queueItem),
])

export function apprFind(company: Company, itemId: string): ApprovalItem | undefined {
  const id = itemId.slice(2)
  if (itemId.startsWith('d:')) {
    const doc = byId(company.docs, id)
    return doc && docItem(company, doc)
  }
  const request = itemId.startsWith('q:') ? byId(company.apprQueue, id) : undefined
  return request && queueItem(request)
}

/** The days whose books change when it is approved. */
export const apprDates = ({ doc, request }: ApprovalItem): readonly string[] =>
  doc ? [doc.date] : request ? bookDates('apprQueue', { ...request }) : []

/** What waits for the signed-in user. */
export const waitingForMe = (company: Company) =>
  apprItems(company).filter(({ approval }) => apprActor(company, approval))

/** Whether the signed-in user may know of it: he made it, he is asked, or he sees such records anyway. */
export const concerns = (company: Company, { kind, approval }: ApprovalItem) =>
  isMaker(approval) || apprActor(company, approval) !== undefined || !refusal({ view: apprKind(kind)?.of ?? 'books' })

export const isMaker = ({ byId: maker }: Approval) => Boolean(maker) && maker === currentUser()?.id

/** What the signed-in user made and somebody rejected. */
export const sentBack = (company: Company) =>
  apprItems(company).filter(({ approval }) => approval.state === 'rejected' && isMaker(approval))

/** Whether the signed-in user may send it again or withdraw it. */
export const mayTakeBack = ({ approval }: ApprovalItem) => isMaker(approval) || isAdmin()

/** Stores what became of a request. */
function keep(company: Company, { doc, request }: ApprovalItem, approval: Approval) {
  if (request) put(company, 'apprQueue', { ...request, approval })
  else if (doc) changeDoc(company, doc, approval)
}

/** Agrees to the next step. Answers whether it was the last one. */
export function approve(company: Company, itemId: string, note = ''): boolean {
  const item = apprFind(company, itemId)
  if (!item) return false
  const { approval, label } = item
  const { steps, step: at } = approval
  const actor = apprActor(company, approval)
  const step = steps[at]
  if (!actor || !step)
    throw new Refusal(isMaker(approval) ? 'You cannot approve your own entry' : 'You are not an approver for this step')
  const got = [...approval.got, ...agreeing(approval, actor)]
  const isDone = step.mode !== 'all' || actor.override || got.length >= step.who.length
  const isLast = isDone && at + 1 >= steps.length
  const logged = apprLog(approval, `Approved – step ${at + 1} of ${steps.length}`, note, actor)
  whole(company, () => {
    if (isLast) release(company, item, { ...logged, step: at + 1, got: [], state: 'approved' })
    else keep(company, item, isDone ? { ...logged, step: at + 1, got: [] } : { ...logged, got })
    audit(company, isLast ? 'Approved' : isDone ? 'Approval step done' : 'Approval recorded', label)
  })
  return isLast
}

/** The place among the approvers of a step that somebody takes. */
function agreeing({ steps, step, got }: Approval, { user, as = user, override }: ApprovalActor): number[] {
  const who = steps[step]?.who ?? []
  return who.flatMap((key, at) => (got.includes(at) || !(override || whoMatch(key, as)) ? [] : at)).slice(0, 1)
}

/** Lets it count, as long as nobody has closed its days. */
function release(company: Company, item: ApprovalItem, approval: Approval) {
  const { request } = item
  if (!request) return keep(company, item, approval)
  despiteLimits(() => putBack(company, request))
  put(company, 'apprQueue', { ...request, approval, released: approval.last })
  apprKind(item.kind)?.release?.(company, request)
}

function putBack(company: Company, { recs }: Pick<ApprovalRequest, 'recs'>) {
  const missing = recs.filter(({ arr, rec }) => !byId(recordsOf(company, arr), rec.id))
  const payments = missing.flatMap(({ arr, rec }) => (arr === 'payments' ? (rec as unknown as Payment) : []))
  for (const payment of payments) demandDue(company, payment)
  for (const { arr, rec } of missing) put(company, arr, rec as never)
  // It may have been paid otherwise meanwhile.
  for (const payment of payments) releaseExcess(company, payment)
}

/** Refuses money for what is gone by now, and to pay back the same twice. */
function demandDue(company: Company, payment: Payment) {
  const { docId, amount } = payment
  const doc = byId(company.docs, docId)
  if (docId && !doc) throw new Refusal('What it pays was deleted. Restore that first, or reject the payment.')
  if (doc) demandPosted(doc)
  if (num(amount) < 0 || (doc && isNote(doc))) demandRefundable(company, payment, Math.abs(num(amount)))
}

/** Approves a document in its list. Where a rule holds it, that is a step like any other. Answers whether it counts now. */
export function approveDoc(company: Company, id: string): boolean {
  demand({ admin: 'Only an Admin can approve' })
  const doc = byId(company.docs, id)
  if (doc?.appr !== 'pending') return false
  if (doc.approval?.state === 'pending') return approve(company, `d:${id}`)
  whole(company, () => {
    passDoc(company, doc, myName())
    audit(company, 'Approved', doc.number)
  })
  return true
}

/** Sends it back to whoever made it. */
export function reject(company: Company, itemId: string, reason: string) {
  const item = apprFind(company, itemId)
  if (!item) return
  const { approval, label } = item
  const actor = apprActor(company, approval)
  if (!actor) throw new Refusal('You are not an approver for this step')
  const why = reason.trim()
  if (why.length < 3) throw new Refusal('Write the reason for rejecting')
  whole(company, () => {
    keep(company, item, { ...apprLog(approval, 'Rejected', why, actor), state: 'rejected' })
    audit(company, 'Rejected', `${label} – ${why}`)
  })
}

/** Begins again with the first step of what was rejected. */
export function resubmit(company: Company, itemId: string) {
  const item = apprFind(company, itemId)
  if (item?.approval.state !== 'rejected') return
  if (!mayTakeBack(item)) throw new Refusal('Only the person who made it (or the Admin) can send it again')
  whole(company, () => {
    const first = { ...item.approval, step: 0, got: [] }
    keep(company, item, { ...apprLog(first, 'Resubmitted'), state: 'pending' })
    audit(company, 'Resubmitted', item.label)
  })
}

/** What the maker of something hears that a rule holds back. */
export const sentTo = ({ name }: ApprovalRule) => `Sent for approval (${name}) – it reaches the books after approval`

/** What a request is about, for the rules and for those who read of it. */
export interface RequestContent extends Pick<ApprovalRequest, 'label' | 'recs'> {
  amount: number
  ref: string
}

/** Takes what its maker has corrected, and judges it anew. Answers what he is told where it has to wait again. */
export function sendCorrected(company: Company, id: string, { amount, ref, ...changes }: RequestContent) {
  const before = stored(company, 'apprQueue', id)
  const { approval, kind } = before
  if (!mayTakeBack(queueItem(before))) throw new Refusal('Only the person who made it (or the Admin) can change it')
  const rule = apprRuleFor(company, kind, amount)
  const store = (approval: Approval, released?: string) =>
    put(company, 'apprQueue', { ...before, ...changes, approval, released })
  return whole(company, () => {
    // It never counted: only the days that it has now may be locked.
    despiteLocks(() => remove(company, 'apprQueue', id))
    if (!rule) {
      putBack(company, changes)
      const passed = apprLog(approval, 'Changed – needs no approval', money(company, amount))
      store({ ...passed, amount, state: 'approved' }, passed.last)
      return undefined
    }
    store(sentAgain(company, approval, newApproval(company, rule, amount, ref)))
    audit(company, 'Sent for approval', changes.label)
    return sentTo(rule)
  })
}

/** What can be withdrawn, or nothing where it is too late. */
export function demandWithdrawable(company: Company, itemId: string): ApprovalItem | undefined {
  const item = apprFind(company, itemId)
  if (!item || !isOpen(item.approval)) return
  if (!mayTakeBack(item)) throw new Refusal('Only the person who made it (or the Admin) can withdraw it')
  return item
}

/** It never comes into the books. */
export function withdraw(company: Company, itemId: string) {
  const item = demandWithdrawable(company, itemId)
  if (!item) return
  whole(company, () => {
    keep(company, item, { ...apprLog(item.approval, 'Withdrawn'), state: 'withdrawn' })
    audit(company, 'Withdrawn', item.label)
  })
}

/** Whether nobody has acted on it for as long as its rule allows: an Admin should look at it. */
export const apprOverdue = ({ state, esc, last }: Approval) =>
  state === 'pending' && esc > 0 && daysBetween(ymd(new Date(last)), today()) >= esc
