import { Refusal } from '../../core/access/access'
import type { Company } from '../../core/company'
import { inCoins, isOwed, money } from '../../core/money/money'
import { byId, grouped } from '../../core/records/records'
import { feature } from '../../core/settings/features'
import { isSale } from '../../core/trade/doctypes'
import { type Doc, type DocLine, heldAs, lineCalc, rate } from '../../core/trade/documents'
import { openDocs } from '../../core/trade/figures'
import { duesOf } from '../../core/trade/held'
import { daysBetween, today } from '../../core/values/dates'
import { groupBy, num } from '../../core/values/values'
import { billedOn } from '../../documents/billing'
import { blankLine } from '../../documents/lines'
import { makeDocument } from '../../documents/making'
import { partySnap } from '../../documents/parties'
import { dueOf } from '../payments/onaccount'

feature('interest', { group: 'More tools', label: 'Late-payment interest' })

declare module '../../core/trade/documents' {
  interface DocContent {
    /** From older files: the document whose interest all lines charge. */
    intFor?: string
  }
  interface DocLine {
    /** The id of the document whose interest it charges. */
    intFor?: string
  }
}

/** What a customer owes for paying a document late, in the company's currency. */
export interface InterestRow {
  d: Doc
  /** What is still open of it. */
  bal: number
  /** How many days it is late, without those of grace. */
  days: number
  /** The interest that isn't charged yet. */
  int: number
  already: number
}

/** One that has to be approved has charged it already: nobody is asked twice. */
const isCharging = (doc: Doc) => doc.type === 'DBN' && [undefined, 'pending'].includes(heldAs(doc))
const chargedBy = ({ intFor }: Doc, line: DocLine) => line.intFor || intFor
const naming = grouped((doc: Doc) => [...new Set(doc.lines.flatMap(line => chargedBy(doc, line) || []))])
const notesFor = ({ docs }: Company, { id }: Doc) => naming(docs, id).filter(isCharging)

const chargedFor = (company: Company, invoice: Doc) =>
  notesFor(company, invoice).reduce((sum, note) => {
    const lines = note.lines.filter(line => chargedBy(note, line) === invoice.id)
    return sum + lines.reduce((sum, line) => sum + lineCalc(line, note.taxInc).net, 0) * rate(company, note)
  }, 0)

/** Simple interest on what customers should have paid before a day. What they have on account is paid. */
export function interestRows(company: Company, asof = today()): InterestRow[] {
  const { intRate, intGrace } = company.settings.extras
  return openDocs(company)
    .filter(isSale)
    .flatMap(d => {
      // What was held back is due later than the rest.
      const late = duesOf(company, d, dueOf(company, d))
        .map(({ due, amount }) => ({
          bal: amount * rate(company, d),
          days: daysBetween(due || d.date, asof) - num(intGrace),
        }))
        .filter(({ bal, days }) => days > 0 && isOwed(company, bal))
      const [first] = late
      if (!first) return []
      const already = chargedFor(company, d)
      const all = late.reduce((sum, { bal, days }) => sum + (bal * num(intRate) * days) / 36_500, 0)
      const int = Math.max(inCoins(company, all - already), 0)
      return { d, bal: late.reduce((sum, { bal }) => sum + bal, 0), days: first.days, int, already }
    })
}

/** Whoever isn't in the list of customers goes by his name. */
const customerOf = ({ partyId, partyName = '' }: Doc) => partyId || partyName

/** The same by customer. */
export const interestByCustomer = (company: Company) => groupBy(interestRows(company), ({ d }) => customerOf(d))

/**
 * What a note charges next: the days since the last one, and those of notes that don't count any more. So nobody can
 * charge them twice, and no such note comes back.
 */
function daysOn(company: Company, invoice: Doc): string[] {
  const counting = notesFor(company, invoice).map(({ id }) => id)
  const known = [company.docs, company.bin]
    .flatMap((list: readonly Doc[]) => naming(list, invoice.id))
    .flatMap(note => note.lines.filter(line => chargedBy(note, line) === invoice.id))
    .flatMap(({ bills = [] }) => bills)
  const days = new Set([[invoice.id, ...counting.sort()].join(' '), ...known])
  return [...days].filter(each => !billedOn(company, each))
}

/** A debit note over what a customer owes for that, to be looked at and saved. */
export function interestNote(company: Company, customer: string): Doc {
  const rows = (interestByCustomer(company).get(customer) ?? []).filter(({ int }) => int)
  const [first] = rows
  if (!first) throw new Refusal('No interest is left to charge')
  const { partyId, partyName } = first.d
  const party = byId(company.customers, partyId)
  const note = makeDocument(company, 'DBN', {
    ...(party ? partySnap(today(), party) : { partyName }),
    ref: rows.map(({ d }) => d.number).join(', '),
  })
  note.lines = rows.map(({ d, bal, days, int }) => ({
    ...blankLine(company, note),
    desc: `Late-payment interest on ${d.number}`,
    spec: `${money(company, bal)} overdue ${days} days @ ${num(company.settings.extras.intRate)}% p.a.`,
    ...{ unit: '', qty: 1, price: int, disc: 0, tax: 0, taxCat: 'O' },
    intFor: d.id,
    bills: daysOn(company, d),
  }))
  return note
}
