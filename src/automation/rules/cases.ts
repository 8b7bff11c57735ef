import type { Company } from '../../core/company'
import { isOwed, money, qfmt } from '../../core/money/money'
import { allBy } from '../../core/records/records'
import { isLow } from '../../core/stock/costing'
import type { Item } from '../../core/stock/items'
import { stockQty } from '../../core/stock/stock'
import { hasPrices, typeName } from '../../core/trade/doctypes'
import { type Doc, live } from '../../core/trade/documents'
import { baseTotalOf, dueDate, openDocs, totalsOf } from '../../core/trade/figures'
import type { Party } from '../../core/trade/parties'
import { daysBetween, fdate, today, ymd } from '../../core/values/dates'
import { num } from '../../core/values/values'
import { partyOf, typedParty } from '../../documents/parties'
import { dueOf } from '../../finance/payments/onaccount'
import { paperName, papersOf } from '../../payroll/papers'
import type { AutomationRule } from './rules'

/** Something that a rule is about. */
export interface AutomationCase {
  /** Tells it from the other cases of its rule. */
  key: string
  /** What there is to say of it. */
  txt: () => string
  /** Who gets the message. */
  party?: Partial<Party> & { phone2?: string }
  /** Whose data it is. */
  partyId?: string
  empId?: string
  item?: Item
  doc?: Doc
}

type Wanted = (key: string) => boolean

interface Trigger {
  label: string
  /** The modules of which one has to be open for whoever reads of its cases. */
  view: readonly string[]
  /** Those with keys that are still wanted: of thousands of documents, most were handled long ago. */
  cases: (company: Company, rule: AutomationRule, isWanted: Wanted) => AutomationCase[]
  /** Whether a document is still a case: else nobody needs its message any more. */
  stands?: (company: Company, doc: Doc) => boolean
}

const caseOf = (company: Company, doc: Doc, txt: () => string): AutomationCase => ({
  key: doc.id,
  txt,
  party: partyOf(company, doc) ?? typedParty(doc),
  partyId: doc.partyId,
  doc,
})

const isDue = (company: Company, doc: Doc) => live(doc) && isOwed(company, dueOf(company, doc), doc.cur)

function overdue(company: Company, { n }: AutomationRule, isWanted: Wanted): AutomationCase[] {
  return openDocs(company).flatMap(doc => {
    const due = ['TI', 'INV'].includes(doc.type) && isWanted(doc.id) && dueDate(company, doc)
    const days = due ? daysBetween(due, today()) : 0
    if (!due || days < num(n) || !isDue(company, doc)) return []
    const { number, partyName, cur } = doc
    return caseOf(
      company,
      doc,
      () => `${number} · ${partyName} · ${money(company, dueOf(company, doc), cur)} overdue ${days} days`,
    )
  })
}

/** Whether a customer hasn't answered a quotation yet. */
const isUnanswered = ({ docs }: Company, doc: Doc) =>
  live(doc) && !['won', 'lost', 'closed', 'converted'].includes(doc.status ?? '') && !allBy(docs, 'from', doc.id).length

function unanswered(company: Company, { n }: AutomationRule, isWanted: Wanted): AutomationCase[] {
  return allBy(company.docs, 'type', 'QT').flatMap(doc => {
    const days = daysBetween(doc.date, today())
    if (days < num(n) || !isWanted(doc.id) || !isUnanswered(company, doc)) return []
    const total = () => money(company, totalsOf(company, doc).total, doc.cur)
    return caseOf(
      company,
      doc,
      () => `Quotation ${doc.number} to ${doc.partyName} (${total()}) – ${days} days, no order yet`,
    )
  })
}

function lowStock(company: Company): AutomationCase[] {
  return company.items.flatMap(item => {
    const { id, name, track, reorder, safety } = item
    if (!track || !(num(reorder) || num(safety))) return []
    const qty = stockQty(company, id)
    if (!isLow(item, qty)) return []
    const level = Math.max(num(reorder), num(safety))
    const txt = () => `${name}: ${qfmt(company, qty)} left (re-order at ${qfmt(company, level)})`
    return { key: id, txt, item }
  })
}

/** Documents from before the rule are no news. */
function bigDocs(company: Company, { n, type, since }: AutomationRule, isWanted: Wanted): AutomationCase[] {
  const start = since ? Date.parse(since) : 0
  const isNew = ({ created, date }: Doc) => (created ? created >= start : !since || date > ymd(start))
  return company.docs
    .filter(
      doc =>
        isNew(doc) &&
        isWanted(doc.id) &&
        (!type || doc.type === type) &&
        hasPrices(doc) &&
        live(doc) &&
        baseTotalOf(company, doc) >= num(n),
    )
    .map(doc =>
      caseOf(company, doc, () => {
        const total = money(company, totalsOf(company, doc).total, doc.cur)
        return `${typeName(company, doc.type)} ${doc.number} · ${doc.partyName} · ${total}`
      }),
    )
}

function expiring(company: Company, { n }: AutomationRule): AutomationCase[] {
  return papersOf(company, today())
    .filter(({ days }) => days <= num(n))
    .map(paper => {
      const { id, employee, expiry, days } = paper
      const left = days < 0 ? 'expired' : `${days} days`
      return {
        // A new date is a new case.
        key: `${id}|${expiry}`,
        txt: () => `${paperName(company, paper)} of ${employee.name} expires ${fdate(company, expiry)} (${left})`,
        party: employee,
        empId: employee.id,
      }
    })
}

/** What a rule waits for. "…" stands for its number. */
export const AU_WHEN = {
  overdue: { label: 'An invoice is overdue by … days', view: ['sales'], cases: overdue, stands: isDue },
  quote: {
    label: 'A quotation is not converted after … days',
    view: ['sales'],
    cases: unanswered,
    stands: isUnanswered,
  },
  lowstock: { label: 'An item is at or below its re-order level', view: ['stock', 'items'], cases: lowStock },
  bigdoc: { label: 'A document over an amount is saved', view: ['sales', 'purch'], cases: bigDocs },
  expiry: { label: 'An employee document expires within … days', view: ['hr'], cases: expiring },
} as const satisfies Record<string, Trigger>

export const triggerOf = ({ when }: Pick<AutomationRule, 'when'>): Trigger | undefined => AU_WHEN[when]

/** The cases of a rule as they are now. What a password keeps to itself, no rule tells. */
export const auEvents = (company: Company, rule: AutomationRule, isWanted: Wanted = () => true): AutomationCase[] =>
  (triggerOf(rule)?.cases(company, rule, isWanted) ?? []).filter(({ key, doc }) => !doc?.pw && isWanted(key))
