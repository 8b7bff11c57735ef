/*
 * Keeps leases on the balance sheet: the right to use a thing as an asset, the payments to come as
 * a debt. leaseSave and leaseEnd check and store the terms, and leaseSchedule derives each month's
 * payment, interest and depreciation from them. The journal source, leaseState and the forecast
 * all read that schedule, so they agree on the figures. An early end doesn't alter the schedule:
 * its readers stop at the date, and the journal clears what is left.
 */
import type { Cleared } from '../../books/accounting/clearing'
import { credit, debit, type JournalLine, type JournalSource } from '../../books/entries'
import { type ExpectedMoney, expectedMoney } from '../../books/forecast'
import { journalSources } from '../../books/journal'
import { moneyLedger, SYS } from '../../books/ledgers'
import { demand, Refusal } from '../../core/access/access'
import { locked } from '../../core/access/lock'
import { audit } from '../../core/audit'
import type { Company } from '../../core/company'
import { collection, marks, stays, writing } from '../../core/kinds/collections'
import { stored } from '../../core/kinds/references'
import { usualBank } from '../../core/money/accounts'
import { inCoins, money } from '../../core/money/money'
import { derivedFrom } from '../../core/records/derived'
import { thisDay } from '../../core/records/noticed'
import { byId, put, whole } from '../../core/records/records'
import { addMonths, fdate, periodEnd, today } from '../../core/values/dates'
import { type Figure, gid, num } from '../../core/values/values'

/** Something that the company uses for a payment each month. It is an asset for that time, and so are the payments a debt. */
export interface Lease extends Cleared {
  id: string
  created: string
  name: string
  lessor: string
  start: string
  /** Term. */
  months: Figure
  payment: Figure
  /** The rate at which the company borrows, in percent a year. */
  rate: Figure
  /** Costs paid at the start. */
  direct: Figure
  accountId: string
  /** Each month is paid at its start. */
  advance: boolean
  /** The last day, where it ended early. */
  ended?: string
}

declare module '../../core/company' {
  interface Collections {
    leases: Lease
  }
}

collection('leases', {
  one: 'Lease',
  many: 'Leases',
  modules: 'books acc',
  apart: true,
  binds: true,
  dates: ['start'],
})
marks('leases', 'ended', 'cleared', 'clearedIn')

/** What all payments are worth at the start. */
export function leasePV(company: Company, lease: Pick<Lease, 'months' | 'payment' | 'rate' | 'advance'>): number {
  const months = Math.round(num(lease.months))
  const payment = num(lease.payment)
  // From percent a year to a share per month: 12 / 1200 = 0.01.
  const monthly = num(lease.rate) / 1200
  if (months <= 0 || payment <= 0) return 0
  // Without interest the payments are simply added up. The formula below would divide by 0.
  if (monthly <= 0) return inCoins(company, payment * months)
  // The present value of equal payments at each month's end. Two payments of 100 at 12% a year are
  // worth 99.01 + 98.03 = 197.04. Paid at the start of each month, each counts one month less,
  // which gives 199.01.
  const worth = (payment * (1 - (1 + monthly) ** -months)) / monthly
  return inCoins(company, lease.advance ? worth * (1 + monthly) : worth)
}

interface LeaseMonth {
  k: number
  /** Its last day. */
  end: string
  /**
   * The first day of the month if paid in advance, otherwise its last day.
   */
  payDate: string
  pay: number
  int: number
  dep: number
  /** The debt and the value of the asset at its end. */
  bal: number
  nbv: number
}

export interface LeaseSchedule {
  pv: number
  /** What the asset is worth at the start. */
  rou: number
  rows: readonly LeaseMonth[]
}

/** The last month takes what rounding left, so that debt and asset end at 0. */
export const leaseSchedule = derivedFrom(
  () => [],
  (company, lease: Lease): LeaseSchedule => {
    const coins = (x: number) => inCoins(company, x)
    const { start, advance } = lease
    const months = Math.round(num(lease.months))
    const [pay, monthly] = [num(lease.payment), num(lease.rate) / 1200]
    const pv = leasePV(company, lease)
    const rou = coins(pv + num(lease.direct))
    // Both run through the months as the rows are made, so the rows must be built in order.
    let [bal, nbv] = [pv, rou]
    const rows = Array.from({ length: months }, (_, at) => {
      const isLast = at === months - 1
      // The amount that bears interest this month. A payment in advance comes off before interest
      // is counted, one at the end comes off after it.
      const owed = advance ? coins(bal - pay) : bal
      const left = advance ? 0 : pay
      // In the last month interest is whatever brings the debt to 0. For 197.04 over two months at
      // 12%, the first month has 1.97 and leaves 99.01, and the second takes 100 - 99.01 = 0.99.
      const int = coins(isLast ? left - owed : owed * monthly)
      // Equal parts of the starting value, with the last month taking the rest.
      const dep = isLast ? nbv : coins(rou / months)
      bal = coins(owed + int - left)
      nbv = coins(nbv - dep)
      const end = periodEnd(start, at + 1)
      return { k: at + 1, end, payDate: advance ? addMonths(start, at) : end, pay, int, dep, bal, nbv }
    })
    return { pv, rou, rows }
  },
)

/** The last day of a lease. */
export const lastDay = ({ ended, start, months }: Lease) => ended || periodEnd(start, Math.round(num(months)))

/** The debt and the asset at the end of a day, as if the lease went on. */
function reached(company: Company, lease: Lease, day: string) {
  // Walks through payments and month ends apart, as they can fall on different days. With 199.01
  // and 100 paid in advance, the debt is 99.01 after the first payment, though the first row ends
  // at 100.00 with its interest.
  const { pv, rou, rows } = leaseSchedule(company, lease)
  let [liab, nbv] = [pv, rou]
  for (const { payDate, end, pay, int, dep } of rows) {
    if (payDate <= day) liab -= pay
    // Interest and depreciation count once the month is over. There is no share for a month that
    // has begun.
    if (end > day) continue
    liab += int
    nbv -= dep
  }
  return { liab: inCoins(company, liab), nbv: inCoins(company, nbv) }
}

export interface LeaseState {
  liab: number
  nbv: number
  /** What the payments of the next 12 months take off the debt, and the rest of it. */
  cur: number
  non: number
}

export function leaseState(company: Company, lease: Lease, day: string): LeaseState {
  const { start, ended } = lease
  // The day of an early end counts as ended, in line with the journal, which clears the debt on
  // that day.
  if (start > day || (ended && ended <= day)) return { liab: 0, nbv: 0, cur: 0, non: 0 }
  const { liab, nbv } = reached(company, lease, day)
  const year = addMonths(day, 12)
  let paid = 0
  for (const { payDate, end, pay, int } of leaseSchedule(company, lease).rows)
    if (payDate > day && payDate <= year) paid += end <= year ? pay - int : pay
  // Kept between 0 and the whole debt, so that the two parts add up to it. At the start of the
  // two-month example it is 98.03 + 99.01 = 197.04, all of it due within the year.
  const cur = inCoins(company, Math.min(Math.max(paid, 0), liab))
  return { liab, nbv, cur, non: inCoins(company, liab - cur) }
}

export function newLease(company: Company): Lease {
  const accountId = usualBank(company)?.id ?? ''
  const now = today()
  const terms = { start: now, months: 36, payment: '', rate: 6, direct: '', accountId, advance: false }
  return { id: `ls${gid()}`, created: now, name: '', lessor: '', ...terms }
}

/** Stores a lease, or what was changed of one that goes on. */
export function leaseSave(company: Company, draft: Lease, changes: Partial<Lease>) {
  demand(writing('leases'))
  const before = byId(company.leases, draft.id)
  // Its closing entry is worked out from the terms, so changing them later would change what was
  // booked at the end.
  if (before?.ended) throw new Refusal('A lease that ended early stays as it is')
  // Stored values win over the draft, and the changes over both.
  const filled = { ...draft, ...before, ...changes }
  const months = Math.round(num(filled.months))
  const payment = inCoins(company, num(filled.payment))
  const direct = inCoins(company, num(filled.direct))
  const rate = num(filled.rate)
  const name = filled.name.trim()
  if (!name) throw new Refusal('Give the lease a name', { field: 'name' })
  if (!filled.start) throw new Refusal('Give the start date', { field: 'start' })
  if (months <= 0 || months > 600) throw new Refusal('Term: 1 to 600 months', { field: 'months' })
  if (payment <= 0) throw new Refusal('Give the monthly payment', { field: 'payment' })
  // 0 is allowed, and leasePV has its own way for it.
  if (rate < 0 || rate > 60) throw new Refusal('Discount rate: 0 to 60% a year', { field: 'rate' })
  if (!byId(company.accounts, filled.accountId))
    throw new Refusal('Choose the bank / cash account the payments leave from', { field: 'accountId' })
  if (locked(company, filled.start)) throw new Refusal('The start date is in a closed period')
  const lease = { ...filled, name, lessor: filled.lessor.trim(), months, payment, rate, direct }
  whole(company, () => {
    put(company, 'leases', lease)
    audit(company, 'Lease saved', `${name} · liability ${money(company, leasePV(company, lease))}`)
  })
}

/** Ends a lease before its time. What is left of debt and asset goes on that day. */
export function leaseEnd(company: Company, id: string, ended: string) {
  demand(writing('leases'))
  const lease = stored(company, 'leases', id)
  if (lease.ended) throw new Refusal('This lease has ended early already')
  if (!ended || ended < lease.start) throw new Refusal('The end date must be after the start', { field: 'date' })
  if (locked(company, ended)) throw new Refusal('This date is in a closed period')
  // On or after the last day there is nothing left to end early.
  if (ended >= lastDay(lease)) throw new Refusal('The lease already runs out by then')
  whole(company, () => {
    put(company, 'leases', { ...lease, ended })
    audit(company, 'Lease ended early', `${lease.name} · ${fdate(company, ended)}`)
  })
}

const leases: JournalSource = (company, post) => {
  const now = thisDay()
  for (const lease of company.leases) {
    const { id, name, start, ended } = lease
    if (start > now) continue
    // Postings run up to today or to the early end, whichever comes first. An end that lies ahead
    // changes nothing yet.
    const last = ended && ended < now ? ended : now
    const { pv, rou, rows } = leaseSchedule(company, lease)
    const payer = moneyLedger(company, lease.accountId)
    // Payments alone pass a part, their number, which tells them apart from the other entries of
    // the lease.
    const add = (date: string, what: string, lines: JournalLine[], part?: string) =>
      post({ date, ref: 'LEASE', type: 'Lease', narr: `${what} · ${name}`, lines, src: { k: 'lease', id, part } })
    add(start, 'Lease starts', [debit('ROU_ASSET', pv), credit('LEASE_LIAB', pv)])
    // Apart, because only this moves money.
    add(start, 'Lease starts', [debit('ROU_ASSET', rou - pv), credit(payer, rou - pv)])
    for (const { k, payDate, end, pay, int, dep } of rows) {
      // Payment and month end are tested one by one, because a payment in advance is due before
      // its month is over.
      if (payDate <= last) add(payDate, `Lease payment ${k}`, [debit('LEASE_LIAB', pay), credit(payer, pay)], String(k))
      if (end > last) continue
      const interest = [debit('LEASE_INT', int), credit('LEASE_LIAB', int)]
      const use = [debit('ROU_DEPX', dep), credit('ROU_DEP', dep)]
      add(end, `Lease interest and depreciation ${k}`, [...interest, ...use])
    }
    // Goes on just when the early end has been reached. Without one, or with one still ahead, the
    // two differ.
    if (ended !== last) continue
    const { liab, nbv } = reached(company, lease, ended)
    // Takes the debt, the asset and its depreciation off the books. With a debt of 500, a starting
    // value of 1,200 and 450 left of it, the debits are 500 + 750 and the credits 1,200 + 50, so
    // 50 is a gain. If the asset is worth more than the debt, the last credit is below zero, a
    // loss.
    const gone = [debit('LEASE_LIAB', liab), debit('ROU_DEP', rou - nbv), credit('ROU_ASSET', rou)]
    add(ended, 'Lease ended early', [...gone, credit('LEASE_GAIN', liab - nbv)])
  }
}

/** What isn't booked yet: later payments, and what is paid at the start of a lease that begins later. */
const expected = (company: Company, now: string, upto: string): ExpectedMoney[] =>
  company.leases.flatMap(lease => {
    // Without an early end the limit is the end of the forecast, so the last test below changes
    // nothing.
    const { id, name, start, direct, ended = upto } = lease
    const pay = (date: string, what: string, amount: number): ExpectedMoney => ({
      ...{ date, text: `${what} · ${name}`, amount: -amount, link: { of: 'leases', id } },
    })
    const payments = leaseSchedule(company, lease).rows.map(row => pay(row.payDate, `Lease payment ${row.k}`, row.pay))
    // Dates up to now are left out because the journal has them already, and counting them here
    // would take the money twice. Rows without an amount, such as a lease with no costs at the
    // start, are dropped.
    return [pay(start, 'Lease starts', num(direct)), ...payments].filter(
      ({ date, amount }) => amount && date > now && date <= upto && date <= ended,
    )
  })

export function install() {
  Object.assign(SYS, {
    ROU_ASSET: { name: 'Right-of-use assets (leases)', group: 'fixed' },
    ROU_DEP: { name: 'Accumulated depreciation – right-of-use assets', group: 'fixed' },
    LEASE_LIAB: { name: 'Lease liabilities', group: 'loans' },
    LEASE_INT: { name: 'Interest on lease liabilities', group: 'indexp' },
    ROU_DEPX: { name: 'Depreciation – right-of-use assets', group: 'indexp' },
    LEASE_GAIN: { name: 'Gain / loss on ending a lease', group: 'indinc' },
  })
  journalSources.push(leases)
  expectedMoney.push(expected)
  // Deleting would take its entries out of the closed period, while an early end adds entries on a
  // day that is still open.
  stays('leases', (company, { start }) =>
    locked(company, start) ? 'This lease started in a closed period – end it instead of deleting' : undefined,
  )
}
