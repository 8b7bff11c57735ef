/*
 * Lists everything that waits for approval, from two sources: documents marked as pending, and
 * entries of other kinds that are held as requests. Both become rows with the same six cells, and
 * each row carries its own `isOpen` test, so what a user may open is decided row by row.
 */
import { apprKind } from '../approvals/kinds'
import { type ApprovalItem, apprDates, apprFind, apprItems, concerns } from '../approvals/requests'
import { refusal } from '../core/access/access'
import type { Company } from '../core/company'
import { F } from '../core/settings/features'
import { isSale, typeName } from '../core/trade/doctypes'
import type { Doc } from '../core/trade/documents'
import { baseTotalOf } from '../core/trade/figures'
import { type Payment, purposeOf } from '../core/trade/payments'
import { amounts, codes, dates, type Report, type ReportRow, texts, words } from './report'
import { report } from './reports'

/** A document may also be held because somebody entered it who isn't an Admin: then there is no request. */
function heldDocument(company: Company, doc: Doc): ReportRow {
  const { id, type, number, date, partyName, apprBy } = doc
  const item = apprFind(company, `d:${id}`)
  return {
    cells: [typeName(company, type), number, date, partyName, apprBy, baseTotalOf(company, doc)],
    link: { of: 'docs', id },
    // With a request, it decides whom the document concerns. Without one, the right to view sales
    // or purchases decides, depending on the type of document.
    isOpen: () => (item ? concerns(company, item) : !refusal({ view: isSale(doc) ? 'sales' : 'purch' })),
  }
}

/** What waits apart from its list. */
function heldEntry(company: Company, item: ApprovalItem): ReportRow {
  const { kind, label, approval, request } = item
  const { label: type = '', list } = apprKind(kind) ?? {}
  // A request can hold several records; the one from the kind's own list is the entry itself.
  const entry = request?.recs.find(({ arr }) => arr === list)?.rec
  // A payment's party is worked out from its purpose. Other entries name the payee, or failing
  // that the category, and the label stands in when neither is there.
  const party = kind === 'pay' ? purposeOf(company, entry as unknown as Payment).party : entry?.payee || entry?.category
  return {
    cells: [
      ...[type.replace(/s$/, ''), approval.ref, apprDates(item)[0], String(party || label)],
      ...[approval.by, approval.amount],
    ],
    isOpen: () => concerns(company, item),
  }
}

const pending = (company: Company) => apprItems(company).filter(({ approval }) => approval.state === 'pending')

/**
 * Documents come from the company's own list, so those without a request are included. The
 * approval items add only what has a request.
 */
const waiting = (company: Company): Report => ({
  title: 'Waiting for Approval',
  cols: [...words('Type'), ...codes('Number'), ...dates('Date'), ...texts('Party', 'Entered by'), ...amounts('Amount')],
  rows: [
    ...company.docs.filter(({ appr }) => appr === 'pending').map(doc => heldDocument(company, doc)),
    ...pending(company)
      .filter(({ request }) => request)
      .map(item => heldEntry(company, item)),
  ],
})

export function install() {
  report({
    key: 'pendappr',
    group: 'Compliance & system',
    title: 'Waiting for approval',
    description: 'Documents to approve',
    // Each row is for those whom it concerns.
    view: 'rep',
    // Stays available while something is still pending, even after the feature was switched off
    // and the rules were deleted; otherwise those entries would drop out of sight.
    isFor: company => F(company, 'approve') || company.settings.apprRules.length > 0 || pending(company).length > 0,
    now: true,
    build: waiting,
  })
}
