import type { Company } from '../../core/company'
import type { Employee } from '../../core/staff'

/** What a law takes of a month's salary, or adds to what it costs. */
export interface StatutoryLine {
  k: string
  name: string
  /** What the rate was applied to: a wage of a month, or the income of a year. */
  base: number
  /** The employee's share. Below zero he gets tax back. */
  emp: number
  /** The employer's. It never lowers the salary. */
  er: number
  kind: 'ss' | 'tax'
}

/** What contributions and taxes of a month follow from. */
export interface MonthPay {
  company: Company
  /** With the salary of the month. */
  employee: Employee
  month: string
  /** What he earned, without what isn't taxed. */
  earned: number
  /** What he contributes for, before any limit: a wage that was agreed for it, or his fixed pay. */
  wage: number
}

/** A contribution in percent of a wage. */
export const share = (k: string, name: string, base: number, emp: number, er: number): StatutoryLine => ({
  k,
  name,
  base,
  kind: 'ss',
  emp: (base * emp) / 100,
  er: (base * er) / 100,
})

export const tax = (k: string, name: string, base: number, emp: number): StatutoryLine => ({
  k,
  name,
  base,
  emp,
  er: 0,
  kind: 'tax',
})

/** What counts in a month, of entries that each count from a month on. Before the first of them, the first one does. */
export function since<Value>(table: readonly (readonly [from: string, value: Value])[], month: string): Value {
  const [first] = table as [readonly [string, Value]]
  return (table.findLast(([from]) => from <= month) ?? first)[1]
}

/** Percent of what lies between the limit before and this one. The last limit is none. */
export type Scale = readonly (readonly [upTo: number, percent: number])[]

export function slabTax(income: number, scale: Scale): number {
  let [tax, from] = [0, 0]
  for (const [upTo, percent] of scale) {
    if (income <= from) break
    tax += ((Math.min(income, upTo) - from) * percent) / 100
    from = upTo
  }
  return tax
}

/** The limit of a scale's last step. */
export const MORE = Number.POSITIVE_INFINITY
