import { maker } from '../core/access/access'
import { despiteLimits, despiteLocks } from '../core/access/lock'
import { audit } from '../core/audit'
import type { Company } from '../core/company'
import { isOwed } from '../core/money/money'
import { F, feature } from '../core/settings/features'
import { isPayable } from '../core/trade/doctypes'
import { atCounter, type Doc, docTotals } from '../core/trade/documents'
import { today } from '../core/values/dates'
import { demandParty } from '../documents/changes/cancelling'
import { checkStock, replaceDocument } from '../documents/storing'
import { type Approval, apprLog, isOpen, newApproval, sentAgain } from './approval'
import { apprKind, docApprKind } from './kinds'
import { apprRuleFor } from './rules'

feature('approve', { group: 'System', label: 'Approval before posting (users other than Admin)', off: () => true })

declare module '../core/trade/documents' {
  interface Doc {
    approval?: Approval
    /** Who saved it when it was held. */
    apprBy?: string
    /** Who let it pass, and on which day. */
    apprOk?: string
  }
}

// Documents wait in their own list, with a mark that keeps them out of the books. Only this file writes it.

const MARKS = ['approval', 'appr', 'apprBy', 'apprOk'] as const

/** What a document without tax and discounts would cost less, in percent. */
function discountOf(company: Company, doc: Doc): number {
  const { sub, ldisc, dd } = docTotals(company, doc)
  return sub ? ((ldisc + dd) / sub) * 100 : 0
}

/** Decides whether a document that is being stored has to wait. */
export function holdDocument(company: Company, doc: Doc, previous?: Doc) {
  // No copy, file or earlier version brings an approval of its own.
  for (const mark of MARKS) {
    delete doc[mark]
    if (previous?.[mark] !== undefined) Object.assign(doc, { [mark]: previous[mark] })
  }
  // What was sold at the counter is gone.
  if (atCounter(doc)) return
  const { approval } = doc
  if (doc.draftOnly || doc.status === 'cancelled') {
    if (isOpen(approval)) Object.assign(doc, marked({ ...apprLog(approval, 'Withdrawn'), state: 'withdrawn' }))
    return
  }
  const user = maker()
  const isSimple = F(company, 'approve')
  if (isSimple && user && user.role !== 'Admin' && isPayable(doc))
    Object.assign(doc, { appr: 'pending', apprBy: user.name })

  const kind = docApprKind(doc)
  const amount = (kind && apprKind(kind)?.amount(company, { docs: [doc] })) || 0
  const rule = kind ? apprRuleFor(company, kind, amount, discountOf(company, doc)) : undefined
  if (!rule) {
    if (!approval || approval.state === 'approved') return
    delete doc.approval
    if (!isSimple || doc.appr !== 'pending') delete doc.appr
    return
  }
  if (approval?.state === 'approved' && !isOwed(company, Math.abs(approval.amount - amount))) return
  const first = newApproval(company, rule, amount, doc.number)
  const sent = approval ? sentAgain(company, approval, first) : first
  Object.assign(doc, marked(sent), { apprBy: sent.by })
  audit(company, 'Sent for approval', `${doc.number} · ${rule.name}`)
}

const marked = (approval: Approval) => ({
  approval,
  appr: approval.state === 'pending' ? ('pending' as const) : ('rejected' as const),
})

/** Stores what became of the approval of a document. */
export function changeDoc(company: Company, doc: Doc, approval: Approval) {
  if (approval.state === 'approved') return passDoc(company, { ...doc, approval }, approval.hist.at(-1)?.u)
  const status = approval.state === 'withdrawn' ? 'cancelled' : doc.status
  const changed = { ...doc, ...marked(approval), status }
  demandParty(company, changed, doc)
  // It counts neither before nor after.
  despiteLocks(() => replaceDocument(company, changed, doc))
}

/** Lets a document count, as long as nobody has closed its days. */
export function passDoc(company: Company, held: Doc, by = '') {
  const { appr, ...doc } = { ...held, apprOk: `${by} · ${today()}` }
  checkStock(company, doc, held)
  despiteLimits(() => replaceDocument(company, doc, held))
}
