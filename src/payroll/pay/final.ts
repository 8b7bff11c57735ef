import type { Company } from '../../core/company'
import { inCoins } from '../../core/money/money'
import { derivedFrom } from '../../core/records/derived'
import { allBy, grouped } from '../../core/records/records'
import type { PayRun, PayRunRow } from '../../core/staff'
import { expTotals } from '../../core/trade/expenses'
import { monthEnd } from '../../core/values/dates'
import { inOrder, num } from '../../core/values/values'

// What is final of somebody's salaries, and what he got of them.

declare module '../../core/staff' {
  interface StaffTransaction {
    /**
     * Of a salary that was paid from the employee's own ledger: how much of it was for something else that he was owed.
     * All the rest is for his salaries, whichever month they belong to. Of what he paid back: how much wasn't salary.
     */
    dues?: number
  }

  interface PayRun {
    /** When it became final, in ISO time. */
    approved?: string
  }

  interface PayRunRow {
    /** What was taken off for single expenses that he pays back, by their ids. It is part of what is recovered. */
    charged?: Readonly<Record<string, number>>
  }
}

/** The months that somebody stands in. */
export const runsWith = grouped(({ rows }: PayRun) => rows.map(({ empId }) => empId))

/** Somebody's salary of a month, once it is final. */
export const finalRow = ({ payruns }: Company, empId: string, month: string): PayRunRow | undefined =>
  allBy(payruns, 'month', month)
    .find(({ status }) => status !== 'draft')
    ?.rows.find(row => row.empId === empId)

export const finalRuns = ({ payruns }: Company, empId: string): PayRun[] =>
  runsWith(payruns, empId)
    .filter(({ status }) => status !== 'draft')
    .sort((a, b) => inOrder(a.month, b.month))

/** Months in the order in which they became final: one that was reopened takes nothing from those behind it. */
const inTurn = (a: PayRun, b: PayRun) => inOrder(a.approved ?? '', b.approved ?? '') || inOrder(a.month, b.month)

/**
 * What somebody got of each month's salary. What was paid from his own ledger settles final months in their turn; more
 * than these was paid ahead.
 */
const salariesPaid = derivedFrom(
  ({ empTx, payruns }, empId: string) => [...allBy(empTx, 'empId', empId), ...runsWith(payruns, empId)],
  (company, empId: string) => {
    const byRun = new Map<string, number>()
    const add = (run: string, amount: number) => byRun.set(run, (byRun.get(run) ?? 0) + amount)
    const alone: { date: string; amount: number }[] = []
    for (const { type, date, amount, payrunId, dues } of allBy(company.empTx, 'empId', empId))
      if (payrunId) add(payrunId, num(amount))
      else if (dues !== undefined && (type === 'salary' || type === 'repay')) {
        const paid = Math.max(0, num(amount) - dues)
        alone.push({ date, amount: type === 'repay' ? -paid : paid })
      }
    let ahead = Math.max(
      0,
      alone.reduce((sum, { amount }) => sum + amount, 0),
    )
    for (const { id, month } of ahead ? finalRuns(company, empId).sort(inTurn) : []) {
      const left = num(finalRow(company, empId, month)?.net) - (byRun.get(id) ?? 0)
      const part = Math.min(ahead, Math.max(0, left))
      if (part) add(id, part)
      ahead -= part
    }
    return { byRun, ahead, alone }
  },
)

/** What somebody got of a month's salary. */
export const paidOf = (company: Company, { id }: PayRun, empId: string): number =>
  salariesPaid(company, empId).byRun.get(id) ?? 0

/** What somebody got by the end of a month for salaries that aren't final yet. */
export function paidAhead(company: Company, empId: string, month: string): number {
  const { ahead, alone } = salariesPaid(company, empId)
  const later = alone.reduce((sum, { date, amount }) => sum + (date > monthEnd(month) ? amount : 0), 0)
  return Math.max(0, ahead - later)
}

/** What somebody hadn't got by the end of a month of the final salaries before it. */
export function unpaidBy(company: Company, empId: string, month: string): number {
  const earned = finalRuns(company, empId).reduce(
    (sum, run) => (run.month < month ? sum + num(finalRow(company, empId, run.month)?.net) : sum),
    0,
  )
  const paid = allBy(company.empTx, 'empId', empId).reduce(
    (sum, { type, date, amount, dues }) =>
      type === 'salary' && date <= monthEnd(month) ? sum + num(amount) - num(dues) : sum,
    0,
  )
  return Math.max(0, earned - paid)
}

/** What is left by the end of a month of the expenses that somebody pays back, by their ids. */
export function openCharges(company: Company, empId: string, month: string): [id: string, left: number][] {
  const due = allBy(company.expenses, 'chargedTo', empId).filter(({ date }) => date <= monthEnd(month))
  if (!due.length) return []
  const rows = finalRuns(company, empId).map(run => finalRow(company, empId, run.month))
  return due.map(expense => {
    const taken = rows.reduce((sum, row) => sum + num(row?.charged?.[expense.id]), 0)
    return [expense.id, Math.max(0, inCoins(company, expTotals(company, expense).total - taken))]
  })
}
