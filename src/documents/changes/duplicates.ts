import type { Company } from '../../core/company'
import { inCoins } from '../../core/money/money'
import { derived } from '../../core/records/derived'
import { allBy } from '../../core/records/records'
import { atCounter, type Doc, docTotals, live } from '../../core/trade/documents'
import { totalsOf } from '../../core/trade/figures'
import { fdate } from '../../core/values/dates'

/**
 * Bills and invoices: who enters one twice pays it twice, or asks for money that isn't owed. Sales at the counter are often
 * alike.
 */
const isAsked = (doc: Doc) => ['PB', 'TI', 'INV'].includes(doc.type) && live(doc) && !atCounter(doc)

/** Documents that repeat the type and the number of an earlier one (`a`): made on two computers, for one. */
export const dupNumbers = derived((company): readonly { a: Doc; b: Doc }[] => {
  const first = new Map<string, Doc>()
  return company.docs.flatMap(doc => {
    const key = `${doc.type} ${doc.number}`
    const a = first.get(key)
    if (!a) first.set(key, doc)
    return a && doc.number ? { a, b: doc } : []
  })
})

/** Tells of another document that says the same. */
export function checkDuplicate(company: Company, doc: Doc): string | undefined {
  if (!isAsked(doc) || !doc.partyName) return
  const ref = doc.ref?.trim()
  const rounded = (amount: number) => inCoins(company, amount, doc.cur)
  const total = rounded(docTotals(company, doc).total)
  const hasRef = (other: Doc) => Boolean(ref) && other.ref?.trim() === ref
  const isAlike = (other: Doc) =>
    other.date === doc.date && other.cur === doc.cur && rounded(totalsOf(company, other).total) === total
  const other = allBy(company.docs, 'partyName', doc.partyName).find(
    one => one.id !== doc.id && one.type === doc.type && isAsked(one) && (hasRef(one) || isAlike(one)),
  )
  if (!other) return
  const what = hasRef(other) ? 'reference' : 'amount and date'
  return `This looks like a duplicate of ${other.number} (${fdate(company, other.date)}, same ${what}). Save anyway?`
}
