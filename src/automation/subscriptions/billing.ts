import { despiteLimits, locked } from '../../core/access/lock'
import { audit } from '../../core/audit'
import type { Company } from '../../core/company'
import { stored } from '../../core/kinds/references'
import { byId, put, whole } from '../../core/records/records'
import type { Doc } from '../../core/trade/documents'
import { addDays, today } from '../../core/values/dates'
import { num } from '../../core/values/values'
import { restart } from './changes'
import { cpLines, subDoc, subLine } from './invoices'
import { cpOn, note, planOf, type Subscription, subPeriodEnd, subPrice, subQty } from './subscriptions'
import { usageLines } from './usage'

export interface BillRun {
  made: Doc[]
  /** Subscriptions that wait for a closed period. */
  skipped: string[]
}

/** Whether the next period of a subscription begins by a day. */
const hasBegun = ({ status, next }: Subscription, day: string) => status !== 'cancelled' && Boolean(next) && next <= day

/** Whether a subscription has something to invoice by a day. */
export function isDue(sub: Subscription, day: string): boolean {
  const { status, pauseAt, next, cancelAt } = sub
  return hasBegun(sub, day) && status !== 'paused' && !(pauseAt && next >= pauseAt) && !(cancelAt && next > cancelAt)
}

/** Takes a subscription one step on: a change of its state, or one period. Answers whether there is more to do. */
function step(company: Company, sub: Subscription, asOf: string, run: BillRun): boolean {
  if (sub.status === 'trial') {
    sub.status = 'active'
    note(company, sub, sub.next, 'Trial ended')
  }
  const { pauseAt, resumeOn, next, cancelAt } = sub
  if (sub.status !== 'cancelling' && pauseAt && next >= pauseAt) {
    if (sub.status !== 'paused') {
      sub.status = 'paused'
      note(company, sub, pauseAt, 'Paused', 0)
    }
    if (!resumeOn || resumeOn > asOf) return false
    restart(company, sub, resumeOn)
    return true
  }
  if (cancelAt && next > cancelAt) {
    Object.assign(sub, { status: 'cancelled', ended: cancelAt })
    note(company, sub, cancelAt, 'Cancelled (period end)')
    return false
  }
  // Without its plan, nobody knows what it costs.
  if (!byId(company.subPlans, sub.planId)) return false
  if (locked(company, next)) {
    run.skipped.push(sub.id)
    return false
  }
  billPeriod(company, sub, run)
  return true
}

function billPeriod(company: Company, sub: Subscription, run: BillRun) {
  const plan = planOf(company, sub)
  const from = sub.next
  const to = subPeriodEnd(from, plan.period)
  const line = subLine(company, plan, { qty: subQty(sub), price: subPrice(company, sub) }, from, to)
  const coupon = cpOn(sub)
  const lines = [...cpLines(company, sub, [line]), ...usageLines(company, sub)]
  const doc = subDoc(company, sub, 'TI', from, lines, from)
  if (doc) run.made.push(doc)
  if (doc && coupon && num(coupon.periods)) coupon.left--
  if (coupon && !cpOn(sub)) {
    note(company, sub, from, `Coupon ${coupon.code} used up`)
    note(company, sub, addDays(to, 1), '', 'anew')
  }
  Object.assign(sub, { billedFrom: from, billedTo: to, next: addDays(to, 1) })
}

/** Periods of one subscription that are invoiced at a time. The rest follows the next time. */
const MOST = 120

function billOne(company: Company, id: string, asOf: string, run: BillRun) {
  let goesOn = true
  for (let pass = 0; pass < MOST && goesOn; pass++) {
    const stored = byId(company.subs, id)
    if (!stored || !hasBegun(stored, asOf)) return
    goesOn = whole(company, () => {
      const sub = structuredClone(stored)
      const more = despiteLimits(() => step(company, sub, asOf, run))
      // Whoever looks in vain every few hours leaves nothing to save.
      if (JSON.stringify(sub) !== JSON.stringify(stored)) put(company, 'subs', sub)
      return more
    })
  }
}

/** Nothing follows on the last period of one that has ended: what was used beyond the plan there gets its own invoice. */
function billUsage(company: Company, { id, status, usage }: Subscription, date: string, run: BillRun) {
  if (status !== 'cancelled' || !usage || locked(company, date)) return
  const draft = structuredClone(stored(company, 'subs', id))
  const lines = usageLines(company, draft)
  if (!lines.length) return
  whole(company, () => {
    const units = (draft.usageBilled ?? []).reduce((sum, { billed }) => sum + billed, 0)
    const doc = subDoc(company, draft, 'TI', date, lines, `use${units}`)
    if (doc) run.made.push(doc)
    put(company, 'subs', draft)
  })
}

/** Makes all invoices that are due by now, each with the date of its period. One that fails doesn't stop the others. */
export function subBill(company: Company): BillRun {
  const asOf = today()
  const run: BillRun = { made: [], skipped: [] }
  for (const { id } of company.subs) {
    try {
      billOne(company, id, asOf, run)
      billUsage(company, stored(company, 'subs', id), asOf, run)
    } catch (error) {
      console.error(`Subscription ${id}:`, error)
    }
  }
  return run
}

/** The same for whoever has them made, with the line in the audit log. */
export function billNow(company: Company, how = 'made'): BillRun {
  const run = subBill(company)
  if (run.made.length) audit(company, 'Subscription invoices', `${run.made.length} ${how}`)
  return run
}
