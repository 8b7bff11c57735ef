import { currentUser } from '../core/access/access'
import type { User } from '../core/access/users'
import { audit } from '../core/audit'
import type { Company } from '../core/company'
import type { Name } from '../core/kinds/collections'
import { bookDates } from '../core/kinds/fields'
import { type AddRecords, addRecords, type NewRecords } from '../core/kinds/newrecords'
import { type AnyRecord, recordsOf } from '../core/kinds/references'
import { derived } from '../core/records/derived'
import { byId, put, remove } from '../core/records/records'
import { numberedLists } from '../core/trade/numbering'
import { fdate } from '../core/values/dates'
import { gid } from '../core/values/values'
import { docFinishers } from '../documents/storing'
import { newApproval } from './approval'
import { holdDocument } from './documents'
import { APPR_KINDS, type RequestKind } from './kinds'
import type { ApprovalRequest } from './requests'
import { type ApprovalRule, apprRuleFor } from './rules'

/** Puts something into the queue, where it waits for the approvers of a rule. */
export function sendForApproval(
  company: Company,
  rule: ApprovalRule,
  { amount, ref, ...request }: Omit<ApprovalRequest, 'id' | 'approval'> & { amount: number; ref: string },
  maker: User | null | undefined = currentUser(),
) {
  put(company, 'apprQueue', { ...request, id: `aq${gid()}`, approval: newApproval(company, rule, amount, ref, maker) })
}

/** Payments of what was sold at the counter are in the till. */
const isAtCounter = ({ docs }: Company, { payments = [] }: NewRecords) =>
  payments.length > 0 && payments.every(({ docId }) => byId(docs, docId)?.pos === true)

/** Keeps new records apart from their lists where a rule asks for it. Answers what their user is told. */
const holdRecords =
  (add: AddRecords): AddRecords =>
  (company, records, byItself) => {
    const kind = APPR_KINDS.find(({ list }) => list && records[list]?.length)
    const amount = kind?.amount(company, records) ?? 0
    const maker = byItself ? null : currentUser()
    const rule = kind && !isAtCounter(company, records) ? apprRuleFor(company, kind.key, amount, 0, maker) : undefined
    if (!kind?.list || !rule) return add(company, records, byItself)
    const lists = records as unknown as Record<string, readonly AnyRecord[]>
    const recs = Object.entries(lists).flatMap(([arr, added]) => added.map(rec => ({ arr: arr as Name, rec })))
    const [first] = lists[kind.list] ?? []
    const label = labelFor(company, kind, first as AnyRecord, records)
    const ref = String(first?.number || first?.name || '')
    // A receipt is stored already, with its number.
    for (const { arr, rec } of recs) if (byId(recordsOf(company, arr), rec.id)) remove(company, arr, rec.id)
    sendForApproval(company, rule, { kind: kind.key, label, recs, amount, ref }, maker)
    audit(company, 'Sent for approval', label)
    return `Sent for approval (${rule.name}) – it reaches the books after approval`
  }

function labelFor(company: Company, { label, list, about }: RequestKind, record: AnyRecord, records: NewRecords) {
  const { number, name, payee, narr, reason } = record
  const [date] = list ? bookDates(list, record) : []
  const what = about ? [about(company, records)] : [number || name, payee || narr || reason]
  return [label.replace(/s$/, ''), ...what, date && fdate(company, date)].filter(Boolean).join(' · ')
}

export function install() {
  docFinishers.push(holdDocument)
  addRecords.wrap(holdRecords)
  // They keep their numbers while they wait.
  numberedLists.push(derived(({ apprQueue }: Company) => apprQueue.flatMap(({ recs }) => recs.map(({ rec }) => rec))))
}
