import { currentUser, demand, Refusal } from '../../core/access/access'
import { audit } from '../../core/audit'
import type { Company } from '../../core/company'
import { collection, writing } from '../../core/kinds/collections'
import { storeRecord } from '../../core/kinds/storing'
import { moneyRound, qfmt } from '../../core/money/money'
import { derived } from '../../core/records/derived'
import { allBy, byId, parted, put, whole } from '../../core/records/records'
import { type Doc, type DocLine, live } from '../../core/trade/documents'
import { today } from '../../core/values/dates'
import { type Figure, gid, inOrder, num } from '../../core/values/values'
import { ncrSave, newNcr } from './ncrs'

/** What is looked at when some items arrive. */
export interface InspectionPlan {
  id: string
  name: string
  checks: readonly string[]
  itemIds: readonly string[]
  /** Earlier bills aren't asked for. */
  from: string
  off: boolean
}

export const IS_ST = { passed: 'Passed', rejected: 'Rejected', accepted: 'Accepted with remarks' } as const

/** What was found when the goods on a line of a bill were looked at. Quantities are in the unit of that line. */
export interface Inspection {
  id: string
  date: string
  docId: string
  docNo: string
  /** Where the line stood then. */
  line: number
  itemId: string
  supplierId: string
  planId: string
  qty: number
  accepted: number
  rejected: number
  results: readonly { t: string; pass: boolean }[]
  note: string
  by: string
  status: keyof typeof IS_ST
  ncrId?: string
}

declare module '../../core/company' {
  interface Collections {
    inspPlans: InspectionPlan
    inspections: Inspection
  }
}

collection('inspPlans', {
  one: 'Inspection plan',
  many: 'Inspection plans',
  modules: 'stock purch',
  unbooked: true,
  dates: [],
  refs: ['planId'],
  lacking: { checks: [], itemIds: [], from: '', off: false },
})

collection('inspections', {
  one: 'Inspection',
  many: 'Inspections',
  modules: 'stock purch',
  unbooked: true,
  binds: true,
  dates: [],
  // What was found stays as it is.
  fixed: [
    ...(['date', 'docId', 'docNo', 'line', 'itemId', 'supplierId', 'planId'] as const),
    ...(['qty', 'accepted', 'rejected', 'results', 'by', 'status', 'ncrId'] as const),
  ],
  called: (_, { docNo }) => docNo,
  lacking: { results: [], note: '', by: '' },
})

export const newPlan = (): InspectionPlan => ({
  ...{ id: `ip${gid()}`, name: '', checks: [], itemIds: [], from: today(), off: false },
})

export const ipSave = (company: Company, draft: InspectionPlan, changes: Partial<InspectionPlan>) =>
  storeRecord(company, 'inspPlans', draft, changes, ({ checks, itemIds }) => {
    if (!checks.length || !itemIds.length)
      throw new Refusal('Give a name, at least one check and one item', { field: checks.length ? 'itemIds' : 'checks' })
  })

/** The checklist for an item: the first one that isn't switched off. */
export const inspPlanFor = ({ inspPlans }: Company, itemId = ''): InspectionPlan | undefined =>
  inspPlans.find(({ off, itemIds }) => !off && itemIds.includes(itemId))

/** Goods on a bill. */
export interface Delivery {
  doc: Doc
  line: DocLine
  /** The place of the line. */
  at: number
}

/** What came on bills, by item. */
const deliveries = parted(
  (doc: Doc): Delivery[] =>
    doc.type === 'PB' && live(doc)
      ? doc.lines.flatMap((line, at) => (line.itemId && num(line.qty) > 0 ? { doc, line, at } : []))
      : [],
  ({ line }) => line.itemId,
)

/**
 * The places of the lines of a bill that were looked at. Somebody may have moved them since: an inspection belongs to its
 * item, and among several lines with that to the one that is most like it was.
 */
function inspectedOn({ inspections }: Company, { id, lines }: Doc): ReadonlySet<number> {
  const found = new Set<number>()
  for (const { itemId, qty, line: place } of allBy(inspections, 'docId', id)) {
    const unlike = (at: number) => (num(lines[at]?.qty) === qty ? 0 : 2) + (at === place ? 0 : 1)
    const [best] = lines
      .flatMap((line, at) => (line.itemId === itemId && !found.has(at) ? at : []))
      .sort((a, b) => unlike(a) - unlike(b))
    if (best !== undefined) found.add(best)
  }
  return found
}

export interface Waiting extends Delivery {
  plan: InspectionPlan
}

/** The goods on bills that wait for somebody to look at them, in the order in which they came. */
export const inspPending = derived((company): readonly Waiting[] => {
  const items = new Set(company.inspPlans.flatMap(({ itemIds }) => itemIds))
  return [...items]
    .flatMap(itemId => {
      const plan = inspPlanFor(company, itemId)
      return plan
        ? deliveries(company.docs, itemId)
            .filter(({ doc, at }) => doc.date >= plan.from && !inspectedOn(company, doc).has(at))
            .map(delivery => ({ ...delivery, plan }))
        : []
    })
    .sort((a, b) => inOrder(a.doc.date, b.doc.date) || inOrder(a.doc.number, b.doc.number) || a.at - b.at)
})

export const itemOn = ({ items }: Company, { itemId, desc }: Pick<DocLine, 'itemId' | 'desc'>) =>
  byId(items, itemId)?.name || desc || '?'

/** What somebody found. */
export interface Finding {
  /** Whether each check of the list was passed. */
  results: readonly boolean[]
  rejected: Figure
  date: string
  note: string
  /** A check failed, and the goods are kept all the same. */
  accept: boolean
}

/** Notes what was found of the goods on a line of a bill. What isn't as it should be is raised with the supplier. */
export function inspSave(company: Company, docId: string, at: number, finding: Finding): Inspection {
  demand(writing('inspections'))
  const doc = byId(company.docs, docId)
  if (!doc) throw new Refusal('Bill not found')
  const line = doc.lines[at]
  if (!line) throw new Refusal('Line not found')
  const plan = inspPlanFor(company, line.itemId)
  if (!plan) throw new Refusal('No inspection checklist for this item')
  if (inspectedOn(company, doc).has(at)) throw new Refusal('Already inspected')
  const { date, accept } = finding
  const note = finding.note.trim()
  const results = plan.checks.map((t, check) => ({ t, pass: finding.results[check] === true }))
  const failed = results.filter(({ pass }) => !pass)
  const [qty, rejected] = [num(line.qty), num(finding.rejected)]
  if (rejected < 0 || rejected > qty)
    throw new Refusal(`Rejected quantity must be between 0 and ${qfmt(company, qty)}`, { field: 'rejected' })
  if (failed.length && !rejected && !accept)
    throw new Refusal('A check failed – enter the rejected quantity, or tick “accept anyway”', { field: 'rejected' })
  const supplierId = doc.partyId ?? ''
  const found: Inspection = {
    ...{ id: `is${gid()}`, date: date || today(), docId, docNo: doc.number, line: at, itemId: line.itemId ?? '' },
    ...{ supplierId, planId: plan.id, qty, accepted: moneyRound(qty - rejected, 4), rejected, results, note },
    by: currentUser()?.name ?? '',
    status: rejected ? 'rejected' : failed.length ? 'accepted' : 'passed',
  }
  return whole(company, () => {
    if (found.status !== 'passed') {
      const missed = failed.map(({ t }) => t).join(', ')
      const what = `Incoming inspection ${doc.number} · ${itemOn(company, line)}${missed && `: ${missed}`}`
      found.ncrId = ncrSave(company, {
        ...newNcr(),
        ...{ supplierId, date: found.date, ref: doc.number, qty: rejected, sev: rejected ? 'major' : 'minor' },
        desc: [what, rejected && `${qfmt(company, rejected)} rejected`, note].filter(Boolean).join(' · '),
      }).id
    }
    put(company, 'inspections', found)
    audit(company, 'Incoming inspection', `${doc.number} · ${found.status}`)
    return found
  })
}
