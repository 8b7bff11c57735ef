/*
 * Works out what was bought from each supplier in a period, what went back, and how promptly the
 * bills were paid. suppPerf groups the purchases by supplier and asks paying about the payments of
 * the bills. bySupplier turns the result into a report and adds the balance and any columns that
 * were put into supplierColumns.
 */
import type { Company } from '../../core/company'
import { allBy, byId } from '../../core/records/records'
import { T } from '../../core/trade/doctypes'
import type { Doc } from '../../core/trade/documents'
import { sumOf } from '../../core/trade/figures'
import { suppBalance } from '../../core/trade/parties'
import { hasBounced, payBase } from '../../core/trade/payments'
import { purchNet, turnover } from '../../core/trade/turnover'
import { daysBetween } from '../../core/values/dates'
import type { Period } from '../../core/values/periods'
import { groupBy } from '../../core/values/values'
import { isMoney } from '../../finance/payments/payments'
import type { ReportFilter } from '../filter'
import { during } from '../periods'
import {
  amounts,
  type Cell,
  numbers,
  percent,
  percents,
  type Report,
  type ReportColumn,
  texts,
  totals,
} from '../report'
import { report } from '../reports'

export interface SupplierPerformanceRow {
  id: string
  name: string
  bills: number
  /** Of bills, and of returns, before tax. */
  value: number
  ret: number
  /**
   * Returns as a share of bills: 500 of 4000 is 12.5. It is 0 when the bills come to nothing, so
   * there is no division by zero.
   */
  retPct: number
  /** How long it takes to pay them, and how much of it is paid in time, by amount; nothing while nothing is. */
  days?: number
  onTimePct?: number
}

/** What else is known of suppliers in a period, by their ids; nothing where the company doesn't note it. */
export const supplierColumns: {
  /**
   * The function of runs once for each report, and what it returns runs once for each supplier.
   * Undefined leaves out the whole column, heading included.
   */
  column: ReportColumn
  of(company: Company, period: Period): ((id: string) => Cell) | undefined
}[] = []

/** How bills were paid with money. A return that was taken off paid nothing in time, nor late. */
function paying(company: Company, bills: readonly Doc[]): Pick<SupplierPerformanceRow, 'days' | 'onTimePct'> {
  let [paid, days, onTime] = [0, 0, 0]
  // The bills set the period, not the payments, so money paid after its end still counts for a
  // bill dated within it.
  for (const { id, date, due } of bills)
    for (const payment of allBy(company.payments, 'docId', id)) {
      // Leaves out what was settled without money, entries that record a bounce, and payments that
      // bounced.
      if (!isMoney(payment) || payment.bounceOf || hasBounced(company, payment)) continue
      const amount = payBase(company, payment)
      paid += amount
      // Each day counts by the amount paid: 300 after 10 days and 100 after 40 add up to 7000,
      // which over 400 is 17.5. Money paid before the bill's date counts as 0 days, so that
      // advances don't hide late payments.
      days += amount * Math.max(0, daysBetween(date, payment.date))
      // A bill without a due date is due on its own date. The dates are text with the year first,
      // so comparing them as text follows the calendar.
      if (payment.date <= (due || date)) onTime += amount
    }
  return paid > 0 ? { days: days / paid, onTimePct: (100 * onTime) / paid } : {}
}

/** What was bought from each supplier, the most first, and how it was paid. */
export const suppPerf = (company: Company, period: Period): SupplierPerformanceRow[] =>
  [...groupBy(turnover(company, period).purchases, ({ partyId = '' }) => partyId)]
    .map(([id, docs]) => {
      const bills = docs.filter(({ type }) => T[type]?.buy === 1)
      const value = sumOf(company, bills, purchNet)
      // The sum over all documents already has returns taken off, so the difference is the returns
      // as a positive amount: 4000 - 3500 = 500.
      const ret = value - sumOf(company, docs, purchNet)
      return {
        ...{ id, name: byId(company.suppliers, id)?.name ?? '(unknown)', bills: bills.length, value, ret },
        ...{ retPct: value ? (100 * ret) / value : 0, ...paying(company, bills) },
      }
    })
    .sort((a, b) => b.value - a.value)

/**
 * No date is passed to suppBalance, so this doesn't follow the period of the report.
 */
const BALANCE: ReportColumn = { label: 'Balance now', kind: 'money', view: 'supp' }

function bySupplier(company: Company, filter: ReportFilter): Report {
  const more = supplierColumns.flatMap(({ column, of }) => {
    const cell = of(company, filter)
    return cell ? { column, cell } : []
  })
  // Without payments days stays undefined, and the cell is empty rather than 0.
  const rows = suppPerf(company, filter).map(({ id, name, bills, value, ret, retPct, days, onTimePct }) => {
    // Purchases may name no supplier, or one that is not on record. They keep their row so the
    // totals stay complete, but get a balance of 0 and no link to a statement.
    const isKnown = byId(company.suppliers, id) !== undefined
    return {
      cells: [
        ...[name, bills, value, ret, percent(retPct), days && Math.round(days), onTimePct && Math.round(onTimePct)],
        ...[isKnown ? suppBalance(company, id) : 0, ...more.map(({ cell }) => cell(id))],
      ],
      link: isKnown ? { rep: 'sstmt', supp: id } : undefined,
    }
  })
  // The columns must follow the order of the cells above, and the extra ones come last in both.
  // The footer adds up positions 1 to 3, bills, purchases and returns, as percentages and averages
  // can't be added.
  return {
    title: `Supplier performance · ${during(company, filter)}`,
    cols: [
      ...[
        ...texts('Supplier'),
        ...numbers('Bills'),
        ...amounts('Purchases (net)', 'Returns'),
        ...percents('Returns %'),
      ],
      ...[...numbers('Avg days to pay'), ...percents('Paid on time'), BALANCE, ...more.map(({ column }) => column)],
    ],
    rows,
    foot: totals(rows, [1, 2, 3]),
    note: 'Bills dated in the period. Days to pay and on-time share are weighted by amount, from payments linked to those bills (bounced cheques ignored).',
  }
}

export function install() {
  report({
    key: 'suppperf',
    group: 'Purchases & payables',
    title: 'Supplier performance',
    description: 'Purchases, returns and how fast you pay each supplier',
    build: bySupplier,
  })
}
