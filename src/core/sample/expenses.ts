/*
 * Turns compact rows of costs into numbered expenses and the payments that settle them.
 * `runningCosts` merges the fixed rows, the regular ones and the caller's, sorts them by day and
 * makes an expense of each, plus a payment if the row is marked as paid. Numbers are drawn one by
 * one from the caller's series, so the work has to go in date order.
 */
import type { Company } from '../company'
import { byId } from '../records/records'
import { type Expense, expTotals } from '../trade/expenses'
import type { Payment } from '../trade/payments'
import { addDays, today } from '../values/dates'
import { r2 } from '../values/values'
import { type Numbers, OFFICE } from './books'

/** The day counts from today; the lines name what was bought. */
export type Cost = [
  ...[day: number, category: string, supplierId: string, desc: string],
  ...[lines: Record<string, [qty: number, price: number]>, accountId: string, paid: boolean],
]

const COSTS: Cost[] = [
  [-60, 'Fuel & transport', '', 'Petrosanda fuel', { 'Diesel, litres': [220, 3.1] }, 'acCash', true],
  [-40, 'Telephone & internet', '', 'Telvarro office line', { 'Phone and internet': [1, 620] }, 'acBank', true],
  [-18, 'Office supplies', 'su0', 'Desk supplies', { Markers: [20, 6], 'Extension leads': [2, 45] }, 'acCash', true],
  [-10, 'Repairs & maintenance', '', 'Coolmarra service', { 'Air conditioner repair': [1, 480] }, 'acCash', true],
  [-4, 'Marketing & ads', '', 'Signwadi leaflets', { 'Leaflets, 5,000': [1, 900] }, 'acBank', false],
]

/**
 * Must stay a single word, as the payee of a rent expense is the first word of its description.
 */
export const LANDLORD = 'Baytarro'

const UNTAXED = ['Rent', 'Salaries & wages']

/** Electricity each month, and rent each quarter. */
function regularCosts(): Cost[] {
  const costs: Cost[] = []
  // Month 11 gives day -333, month 1 gives day -33. Rent falls in months 11, 8, 5 and 2, one day
  // later; the bill comes four days later, its price sinking from 1023 to 893.
  for (let month = 11; month >= 1; month--) {
    const day = -30 * month - 3
    const price = 880 + 13 * month
    if (month % 3 === 2)
      costs.push([day + 1, 'Rent', '', `${LANDLORD} rent`, { 'Quarterly rent': [1, 15000] }, 'acBank', true])
    costs.push([day + 4, 'Electricity & water', 'su2', 'Monthly bill', { Usage: [1, price] }, 'acBank', true])
  }
  return costs
}

/** A year of expenses and what was paid for them. */
export function runningCosts(company: Company, number: Numbers, more: readonly Cost[]) {
  const expenses: Expense[] = []
  const payments: Payment[] = []
  // Sorted before anything is numbered, so that ids and numbers rise with the date. The spread
  // makes a new array, and `COSTS` keeps its order.
  const costs = [...COSTS, ...regularCosts(), ...more].sort(([a], [b]) => a - b)
  for (const [i, [day, category, supplierId, desc, lines, accountId, paid]] of costs.entries()) {
    const date = addDays(today(), day)
    const tax = UNTAXED.includes(category) ? 0 : 5
    // Where no supplier is found, the payee is the first word of `desc`: `Petrosanda fuel` gives
    // `Petrosanda`.
    const expense: Expense = {
      id: `ex${i}`,
      number: number('EXP', date),
      date,
      due: addDays(date, 15),
      category,
      supplierId,
      desc,
      payee: byId(company.suppliers, supplierId)?.name ?? desc.split(' ')[0],
      ref: '',
      accountId,
      lines: Object.entries(lines).map(([desc, [qty, price]]) => ({ desc, qty, price, tax })),
      cc: OFFICE,
      notes: '',
      receipt: '',
    }
    expenses.push(expense)
    // Both ids use the row's place, so an unpaid row leaves a gap in the `pe` ids.
    if (!paid) continue
    payments.push({
      id: `pe${i}`,
      expId: expense.id,
      date,
      amount: r2(expTotals(company, expense).total),
      accountId,
      note: '',
      method: accountId === 'acCash' ? 'Cash' : 'Bank Transfer',
    })
  }
  return { expenses, payments }
}
