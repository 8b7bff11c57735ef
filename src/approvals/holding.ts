import { Refusal } from '../core/access/access'
import { audit } from '../core/audit'
import type { Collections, Company } from '../core/company'
import type { Name } from '../core/kinds/collections'
import { bookDates } from '../core/kinds/fields'
import { type AddRecords, addRecords, type NewRecords, waitingLists } from '../core/kinds/newrecords'
import { type AnyRecord, recordsOf } from '../core/kinds/references'
import { derived } from '../core/records/derived'
import { byId, put, remove } from '../core/records/records'
import { numberedLists } from '../core/trade/numbering'
import { fdate } from '../core/values/dates'
import { gid } from '../core/values/values'
import { docFinishers } from '../documents/storing'
import { isOpen, newApproval } from './approval'
import { holdDocument } from './documents'
import { APPR_KINDS, type RequestKind } from './kinds'
import { type ApprovalRequest, type RequestContent, sendCorrected, sentTo } from './requests'
import { type ApprovalRule, apprRuleFor } from './rules'

/** Puts something into the queue, where it waits for the approvers of a rule. */
export function sendForApproval(
  company: Company,
  rule: ApprovalRule,
  { amount, ref, ...request }: Omit<ApprovalRequest, 'id' | 'approval'> & { amount: number; ref: string },
) {
  put(company, 'apprQueue', { ...request, id: `aq${gid()}`, approval: newApproval(company, rule, amount, ref) })
}

/** Payments of what was sold at the counter are in the till. */
const isAtCounter = ({ docs }: Company, { payments = [] }: NewRecords) =>
  payments.length > 0 && payments.every(({ docId }) => byId(docs, docId)?.pos === true)

type Lists = Record<string, readonly AnyRecord[]>

/** All that a save adds, as a request of its kind says it. */
function contentOf(company: Company, kind: RequestKind, records: NewRecords): RequestContent {
  const lists = records as unknown as Lists
  const [first] = lists[kind.list ?? ''] ?? []
  return {
    recs: Object.entries(lists).flatMap(([arr, added]) => added.map(rec => ({ arr: arr as Name, rec }))),
    label: labelFor(company, kind, first as AnyRecord, records),
    ref: String(first?.number || first?.name || ''),
    amount: kind.amount(company, records),
  }
}

/** The open request that holds a record: whoever stores that again has corrected it. */
const requestWith = ({ apprQueue }: Company, name: Name, id?: string) =>
  apprQueue.find(({ approval, recs }) => isOpen(approval) && recs.some(({ arr, rec }) => arr === name && rec.id === id))

/** Keeps new records apart from their lists where a rule asks for it. Answers what their user is told. */
const holdRecords =
  (add: AddRecords): AddRecords =>
  (company, records) => {
    const kind = APPR_KINDS.find(({ list }) => list && records[list]?.length)
    if (!kind?.list || isAtCounter(company, records)) return add(company, records)
    const request = requestWith(company, kind.list, records[kind.list]?.[0]?.id)
    const rule = apprRuleFor(company, kind.key, kind.amount(company, records))
    if (!request && !rule) return add(company, records)
    const content = contentOf(company, kind, records)
    // A receipt is stored already, with its number.
    for (const { arr, rec } of content.recs) if (byId(recordsOf(company, arr), rec.id)) remove(company, arr, rec.id)
    if (request) return sendCorrected(company, request.id, content)
    if (!rule) return
    sendForApproval(company, rule, { kind: kind.key, ...content })
    audit(company, 'Sent for approval', content.label)
    return sentTo(rule)
  }

/** Corrects one record of a request. What was saved with it stays, unless it has to `follow`. */
export function correctWaiting<N extends Name>(
  company: Company,
  name: N,
  record: Collections[N],
  follow = (_: Company, saved: NewRecords) => saved,
) {
  const request = requestWith(company, name, record.id)
  const kind = APPR_KINDS.find(({ key }) => key === request?.kind)
  if (!request || !kind) throw new Refusal('Entry not found')
  const lists: Record<string, AnyRecord[]> = {}
  for (const { arr, rec } of request.recs) {
    lists[arr] ??= []
    lists[arr].push(arr === name && rec.id === record.id ? (record as unknown as AnyRecord) : rec)
  }
  const saved = follow(company, lists as unknown as NewRecords)
  return sendCorrected(company, request.id, contentOf(company, kind, saved))
}

function labelFor(company: Company, { label, list, about }: RequestKind, record: AnyRecord, records: NewRecords) {
  const { number, name, payee, narr, reason } = record
  const [date] = list ? bookDates(list, record) : []
  const what = about ? [about(company, records)] : [number || name, payee || narr || reason]
  return [label.replace(/s$/, ''), ...what, date && fdate(company, date)].filter(Boolean).join(' · ')
}

/** What may still come into its list. */
const waitingIn = <N extends Name>({ apprQueue }: Company, name: N) =>
  apprQueue
    .filter(({ approval }) => isOpen(approval))
    .flatMap(({ recs }) => recs.flatMap(({ arr, rec }) => (arr === name ? (rec as unknown as Collections[N]) : [])))

export function install() {
  docFinishers.push(holdDocument)
  addRecords.wrap(holdRecords)
  waitingLists.push(waitingIn)
  // They keep their numbers while they wait.
  numberedLists.push(derived(({ apprQueue }: Company) => apprQueue.flatMap(({ recs }) => recs.map(({ rec }) => rec))))
}
