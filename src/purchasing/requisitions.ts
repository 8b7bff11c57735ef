/*
 * Keeps purchase requisitions and moves them through their states: pending, then approved or
 * rejected, and from approved to ordered. Saving, deciding and ordering each check the user's
 * right first, then the state of the stored record, and only then write the record and its audit
 * line together inside `whole`. The checks read the stored requisition, not what the caller holds,
 * so an outdated screen can't decide twice or change what was already decided. The order and the
 * requisition point at each other through `reqId` and `poId`.
 */
import { currentUser, demand, myName, Refusal } from '../core/access/access'
import { audit } from '../core/audit'
import type { Company } from '../core/company'
import { collection } from '../core/kinds/collections'
import { stored } from '../core/kinds/references'
import { inCoins, plain } from '../core/money/money'
import { byId, put, whole } from '../core/records/records'
import type { Doc } from '../core/trade/documents'
import { addDays, today } from '../core/values/dates'
import { gid, num } from '../core/values/values'
import { opsDoc } from '../documents/once'
import { BUYING, blankWanted, cleanLines, pNo, toOrder, type WantedLine } from './buying'

/** What somebody needs, until an Admin agrees and it is ordered. */
export interface PurchaseRequisition {
  id: string
  /**
   * Empty until `reqSave` stores it for the first time; the dialog tells a new one from a stored
   * one by this.
   */
  number: string
  date: string
  /** Who asks for it. */
  by: string
  /** Department or project. */
  dept: string
  needBy: string
  reason: string
  lines: WantedLine[]
  /** What it will cost, as far as anybody knows. */
  total: number
  status: ReqStatus
  decidedBy?: string
  decidedOn?: string
  /** Why it was rejected. */
  why?: string
  /** The order that was made from it. */
  poId?: string
}

/**
 * Adds the collection to the company's type, so that `company.purchReqs` is known to the compiler.
 * It has no effect at run time; the call of `collection` below does the registering, and both must
 * use the same name.
 */
declare module '../core/company' {
  interface Collections {
    purchReqs: PurchaseRequisition
  }
}
declare module '../core/trade/documents' {
  interface Doc {
    /** The requisition that it was ordered for. */
    reqId?: string
  }
}

collection('purchReqs', {
  one: 'Requisition',
  many: 'Requisitions',
  modules: 'purch',
  unbooked: true,
  apart: true,
  binds: true,
  dates: [],
  lacking: { lines: [] },
})

/**
 * The keys are also the allowed values of `ReqStatus`, so a state added here is at once accepted
 * by the type. The checks below still have to be told what may be done in it.
 */
export const REQ_ST = {
  pending: { label: 'Waiting for approval', color: '#b45309' },
  approved: { label: 'Approved', color: '#15803d' },
  rejected: { label: 'Rejected', color: '#dc2626' },
  ordered: { label: 'Ordered', color: '#2563eb' },
} as const

export type ReqStatus = keyof typeof REQ_ST

/**
 * A draft only, nothing is stored yet. It is wanted in a week unless changed: begun on 28 March,
 * it says 4 April. It starts with one blank line to write in.
 */
export const newReq = (): PurchaseRequisition => ({
  id: `rq${gid()}`,
  number: '',
  date: today(),
  by: currentUser()?.name ?? '',
  dept: '',
  needBy: addDays(today(), 7),
  reason: '',
  lines: [blankWanted()],
  total: 0,
  status: 'pending',
})

/**
 * Guards both editing and deciding. Once approved, the lines must stay as the Admin saw them, so a
 * later change is refused.
 */
function demandPending({ status }: PurchaseRequisition) {
  if (status !== 'pending') throw new Refusal(`This requisition is already ${status}`)
}

/** Stores what somebody asks for. Of a stored one only what he fills in may change. */
export function reqSave(company: Company, draft: PurchaseRequisition): PurchaseRequisition {
  demand(BUYING)
  // This local name hides the imported `stored` within the function. Nothing found means that the
  // draft is new.
  const stored = byId(company.purchReqs, draft.id)
  if (stored) demandPending(stored)
  // The cleaned lines are what gets checked, summed and stored, so a draft with nothing but blank
  // lines is refused.
  const lines = cleanLines(company, draft.lines)
  if (!lines.length) throw new Refusal('Add at least one line with a quantity', { field: 'desc' })
  // Always worked out anew from the lines, whatever total the draft carries: 3 at 12.50 and 2 at 4
  // make 45.50.
  const total = inCoins(
    company,
    lines.reduce((sum, { qty, price }) => sum + num(qty) * num(price), 0),
  )
  return whole(company, () => {
    // For a stored requisition the base is the stored record, so its number, date, asker and
    // status can't be changed through the draft. A new one takes the draft, but its status is
    // forced to pending and its number is drawn here, after all the checks, so a refused draft
    // uses up no number.
    const req = {
      ...(stored ?? { ...draft, status: 'pending' as const, number: pNo(company, 'REQ') }),
      dept: draft.dept.trim(),
      needBy: draft.needBy,
      reason: draft.reason.trim(),
      lines,
      total,
    }
    put(company, 'purchReqs', req)
    audit(company, 'Requisition saved', `${req.number} · ${plain(company, total)}`)
    return req
  })
}

/** Agrees to a requisition, or says why not. */
export function reqDecide(company: Company, id: string, yes: boolean, reason = '') {
  demand({ admin: 'Only an Admin can approve or reject a requisition' })
  const req = stored(company, 'purchReqs', id)
  demandPending(req)
  const why = reason.trim()
  // Checked after trimming, so a reason of spaces alone doesn't count.
  if (!yes && !why) throw new Refusal('Write the reason for rejecting')
  // An approval clears `why`, even if the caller passed a reason along.
  const decided = { decidedBy: myName(), decidedOn: today(), why: yes ? '' : why }
  whole(company, () => {
    put(company, 'purchReqs', { ...req, ...decided, status: yes ? 'approved' : 'rejected' })
    audit(
      company,
      `Requisition ${yes ? 'approved' : 'rejected'}`,
      [req.number, !yes && why].filter(Boolean).join(' · '),
    )
  })
}

/**
 * Tests 'ordered' first to give it its own message; pending and rejected ones share the second.
 */
export function demandApproved({ status }: PurchaseRequisition) {
  if (status === 'ordered') throw new Refusal('A purchase order was already made from this requisition')
  if (status !== 'approved') throw new Refusal('Approve the requisition first')
}

/** Orders what was asked for. */
export function reqToPO(company: Company, id: string, supplierId: string, date = today()): Doc {
  demand(BUYING)
  const req = stored(company, 'purchReqs', id)
  demandApproved(req)
  if (!byId(company.suppliers, supplierId)) throw new Refusal('Choose a supplier', { field: 'supplierId' })
  return whole(company, () => {
    // The key is built from the requisition's id, so a second attempt for the same one gives the
    // same key. The due date is left out altogether when no needed-by date was given.
    const order = opsDoc(company, 'PO', `rq${id}`, {
      partyId: supplierId,
      date,
      reqId: id,
      lines: toOrder(company, req.lines, date),
      notes: [`From requisition ${req.number}`, req.dept].filter(Boolean).join(' · '),
      ...(req.needBy && { due: req.needBy }),
    })
    // The second guard against ordering twice: getting no document back is taken to mean that the
    // order exists already.
    if (!order) throw new Refusal('A purchase order was already made from this requisition')
    // Has to follow the order, as it stores the order's id.
    markOrdered(company, req, order)
    audit(company, 'Purchase order from requisition', `${order.number} ← ${req.number}`)
    return order
  })
}

/**
 * Writes a copy with the new status and the link to the order. It doesn't check the state itself:
 * callers run `demandApproved` first, as `reqToPO` does.
 */
export const markOrdered = (company: Company, req: PurchaseRequisition, { id }: Doc) =>
  put(company, 'purchReqs', { ...req, status: 'ordered', poId: id })
