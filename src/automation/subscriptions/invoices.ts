import { Refusal } from '../../core/access/access'
import type { Company } from '../../core/company'
import { moneyRound } from '../../core/money/money'
import { rateOn } from '../../core/money/region'
import { byId } from '../../core/records/records'
import { type Doc, type DocLine, live } from '../../core/trade/documents'
import { lineNet, totalsOf } from '../../core/trade/figures'
import { daysIn, fdate } from '../../core/values/dates'
import { num } from '../../core/values/values'
import { retax } from '../../documents/lines'
import { makeDocument } from '../../documents/making'
import { partySnap } from '../../documents/parties'
import { priceDec } from '../../documents/prices'
import { storeMade } from '../../documents/storing'
import type { SubscriptionPlan } from './plans'
import { cpOn, planOf, type Subscription } from './subscriptions'

// The documents of a subscription: what they say, and what they came to.

/** A line for some days of a plan. */
export const subLine = (
  company: Company,
  plan: SubscriptionPlan,
  line: Partial<DocLine>,
  from: string,
  to: string,
): DocLine => ({
  itemId: plan.itemId || '',
  unit: '',
  disc: 0,
  tax: plan.tax,
  qty: 1,
  ...line,
  desc: `${line.desc || plan.name} · ${fdate(company, from)} – ${fdate(company, to)}`,
  price: moneyRound(num(line.price), priceDec(company)),
})

/** Makes an invoice or a credit note for a subscription, once for each key: also when other computers make it, too. */
export function subDoc(
  company: Company,
  sub: Subscription,
  type: 'TI' | 'CN',
  date: string,
  lines: DocLine[],
  key: string,
): Doc | undefined {
  const id = `sub_${sub.id}_${key}`
  if (byId(company.docs, id) || byId(company.bin, id)) return
  const customer = byId(company.customers, sub.customerId)
  if (!customer) throw new Refusal('Its customer is no longer there')
  const doc: Doc = {
    ...makeDocument(company, type, { ...partySnap(date, customer), date, lines, taxInc: false }),
    id,
    subId: sub.id,
    subKey: key,
    notes: `Subscription · ${planOf(company, sub).name}`,
  }
  // What is credited was taxed already.
  if (type === 'TI') for (const line of doc.lines) line.tax = rateOn(company, line.tax, date)
  // Customers abroad pay no tax, whatever the plan says.
  retax(company, doc, { ...doc, partyId: '' })
  const stored = storeMade(company, doc)
  sub.docs.push(id)
  return stored
}

/** The lines of an invoice, with what the coupon takes off. */
export function cpLines(company: Company, sub: Subscription, lines: DocLine[]): DocLine[] {
  const coupon = cpOn(sub)
  if (!coupon) return lines
  const { code, pct, amt } = coupon
  if (num(pct)) return lines.map(line => ({ ...line, disc: num(pct) }))
  const most = lines.reduce((sum, { qty, price }) => sum + num(qty) * num(price), 0)
  const off = moneyRound(Math.min(num(amt), most), priceDec(company))
  const [{ itemId, tax } = {} as DocLine] = lines
  return off ? [...lines, { itemId, tax, desc: `Coupon ${code}`, unit: '', disc: 0, qty: 1, price: -off }] : lines
}

const netOf = (company: Company, doc: Doc) => totalsOf(company, doc).net

/** What a subscription was invoiced in some days, before tax: all of it, or what counts of each document. */
export const invoiced = (
  company: Company,
  { docs }: Subscription,
  from: string,
  to: string,
  worth: (company: Company, doc: Doc) => number = netOf,
): number =>
  docs.reduce((sum, id) => {
    const doc = byId(company.docs, id)
    if (!doc || !live(doc) || doc.date < from || doc.date > to) return sum
    return sum + (doc.type === 'CN' ? -1 : 1) * worth(company, doc)
  }, 0)

/** What an invoice charges for days: what was used beyond a plan stays paid, whatever becomes of them. */
const forDays = (company: Company, doc: Doc) =>
  doc.lines.reduce((left, line) => left - (line.usedFrom ? lineNet(company, doc, line) : 0), netOf(company, doc))

/** What was invoiced for the last days of the paid period: each document counts for the days that it covers. */
export const paidPart = (company: Company, sub: Subscription, left: number): number => {
  const { billedFrom = '', billedTo = '' } = sub
  const partOf = (company: Company, doc: Doc) => forDays(company, doc) * Math.min(left / daysIn(doc.date, billedTo), 1)
  return invoiced(company, sub, billedFrom, billedTo, partOf)
}
