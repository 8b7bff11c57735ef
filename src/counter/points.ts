import { PAID_BY, SYS } from '../books/ledgers'
import { demand, Refusal } from '../core/access/access'
import { audit } from '../core/audit'
import type { Company } from '../core/company'
import { inCoins } from '../core/money/money'
import { derived } from '../core/records/derived'
import { allBy, put, whole } from '../core/records/records'
import { changeSettings } from '../core/settings/changesettings'
import { firstSettings } from '../core/settings/settings'
import { inTurnover } from '../core/trade/documents'
import { baseTotalOf } from '../core/trade/figures'
import { type Payment, payChecks, payOk } from '../core/trade/payments'
import { today } from '../core/values/dates'
import { type Figure, firstBy, gid, num } from '../core/values/values'

/** How customers earn points, and what they are worth. */
export interface Loyalty {
  on: boolean
  /** One point for every this much of an invoice. */
  earnPer: Figure
  /** Of one point. */
  value: Figure
  /** The least that is used at a time. */
  min: Figure
  /** Invoices from this day on earn points. */
  from: string
}

export const ALWAYS = '2000-01-01'

declare module '../core/settings/settings' {
  interface Settings {
    loyalty: Loyalty
  }
}
firstSettings({ loyalty: { on: false, earnPer: 10, value: 0.05, min: 100, from: ALWAYS } })

declare module '../core/trade/payments' {
  interface Payment {
    /** Points paid: how many, and whose. */
    loyalty?: 1
    points?: number
    partyCid?: string
  }
}

const LOYALTY = 'LOYALTY'

export const ADMIN_POINTS = 'Only an Admin can change this'

/** Changes how points are earned, and what they are worth. */
export function saveLoyalty(company: Company, { on, earnPer, value, min, from }: Loyalty) {
  demand({ admin: ADMIN_POINTS })
  if (!(num(earnPer) > 0 && num(value) > 0)) throw new Refusal('Give both numbers', { field: 'earnPer' })
  const changed = { on, earnPer, value, min: Math.max(0, Math.round(num(min))), from: from || ALWAYS }
  whole(company, () => {
    changeSettings(company, { loyalty: changed })
    audit(company, 'Loyalty settings', JSON.stringify(changed))
  })
}

/** Binary fractions take no point away: 0.3 is three times 0.1. */
const timesIn = (amount: number, part: number) => Math.floor(amount / part + 1e-9)

/** The points that a customer has earned, each invoice by itself; up to the end of a day, where one is given. */
export function loyEarned(company: Company, customerId: string, asOf?: string): number {
  const { on, earnPer, from } = company.settings.loyalty
  if (!on || !customerId) return 0
  let points = 0
  for (const doc of allBy(company.docs, 'partyId', customerId)) {
    const { type, date } = doc
    if ((type !== 'TI' && type !== 'INV') || !inTurnover(doc) || date < from || (asOf && date > asOf)) continue
    points += timesIn(baseTotalOf(company, doc), Math.max(0.01, num(earnPer)))
  }
  return points
}

export const loyUsed = ({ payments }: Company, customerId: string, asOf?: string): number =>
  allBy(payments, 'partyCid', customerId).reduce(
    (sum, payment) => sum + (payOk(payment) && (!asOf || payment.date <= asOf) ? num(payment.points) : 0),
    0,
  )

export const loyBal = (company: Company, customerId: string): number =>
  Math.max(0, loyEarned(company, customerId) - loyUsed(company, customerId))

export const worthOf = (company: Company, points: number) =>
  inCoins(company, points * num(company.settings.loyalty.value))

/** The customers with most points. */
export const mostPoints = derived((company: Company) =>
  firstBy(
    company.customers.flatMap(({ id, name }) => {
      const points = loyBal(company, id)
      return points ? [{ name, points }] : []
    }),
    10,
    (a, b) => b.points - a.points,
  ),
)

/** Refuses points that a customer can't use. */
export function demandPoints(company: Company, customerId: string | undefined, points: number) {
  const { on, min } = company.settings.loyalty
  if (!on) throw new Refusal('Loyalty points are switched off')
  if (!customerId) throw new Refusal('Choose the customer to use points')
  const balance = loyBal(company, customerId)
  if (points > balance) throw new Refusal(`The customer has only ${balance} points`)
  if (points < num(min)) throw new Refusal(`At least ${num(min)} points must be used at a time`)
}

/** Pays a document with points of a customer. Nothing where there are none to use. */
export function loyPay(
  company: Company,
  docId: string,
  customerId: string | undefined,
  given: number,
  date = today(),
): Payment | undefined {
  const points = Math.floor(given)
  if (points <= 0) return
  demandPoints(company, customerId, points)
  const payment: Payment = {
    id: `pm${gid()}`,
    docId,
    date,
    amount: worthOf(company, points),
    method: 'Loyalty points',
    accountId: LOYALTY,
    loyalty: 1,
    points,
    partyCid: customerId,
    note: `${points} points`,
  }
  put(company, 'payments', payment)
  return payment
}

/** What points paid follows from how many there were; and meanwhile they may have paid something else. */
function demandEarned(company: Company, { loyalty: isPoints, partyCid = '', amount }: Payment, before?: Payment) {
  if (!isPoints) return
  if (before && num(amount) !== num(before.amount))
    throw new Refusal('The amount follows from the points. Delete this payment and use other points instead.')
  const missing = loyUsed(company, partyCid) - loyEarned(company, partyCid)
  if (!before && company.settings.loyalty.on && missing > 0)
    throw new Refusal(`The customer has ${missing} points too few: they have paid something else meanwhile`)
}

export function install() {
  SYS.LOYAL_EXP = { name: 'Loyalty points redeemed', group: 'indexp' }
  PAID_BY[LOYALTY] = 'LOYAL_EXP'
  payChecks.push(demandEarned)
}
