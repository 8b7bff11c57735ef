import { Refusal } from '../../core/access/access'
import { demandOpen } from '../../core/access/lock'
import { audit } from '../../core/audit'
import type { Company } from '../../core/company'
import { whyStays } from '../../core/kinds/collections'
import { addRecords, waitingRecord } from '../../core/kinds/newrecords'
import { inCoins, money } from '../../core/money/money'
import { defaultTaxRate } from '../../core/money/region'
import { allBy, byId, choose, put, remove, whole } from '../../core/records/records'
import { feature } from '../../core/settings/features'
import { type Expense, type ExpenseLine, expTotals } from '../../core/trade/expenses'
import { bumpNumber, nextNumber } from '../../core/trade/numbering'
import { backOnAccount, releaseExcess, wasOnAccount } from '../../core/trade/onaccount'
import type { Payment } from '../../core/trade/payments'
import { addDays, today } from '../../core/values/dates'
import { gid, num } from '../../core/values/values'
import { itemFromAccount, partyWith, payerOf } from '../payments/onaccount'
import { expenseItem } from '../payments/openitems'
import {
  advanceFor,
  excess,
  newEntry,
  type PayEntry,
  type PayOptions,
  payBoth,
  paymentFor,
  storePayments,
} from '../payments/payments'

feature('exp', { group: 'Buying & spending', label: 'Expenses' })

export const blankExpenseLine = (company: Company, date: string): ExpenseLine => ({
  desc: '',
  qty: company.settings.defQtyEmpty ? '' : 1,
  price: 0,
  tax: defaultTaxRate(company, date),
})

const numbered = (company: Company) => ({
  id: `ex${gid()}`,
  number: nextNumber(company, 'EXP', today()),
  date: today(),
})

export const newExpense = (company: Company): Expense => ({
  ...numbered(company),
  category: company.settings.expCats[0] ?? '',
  accountId: company.accounts[0]?.id,
  lines: [{ ...blankExpenseLine(company, today()), qty: 1 }],
})

/** The same spent again today. When it is due follows from its supplier, as for a new one. Nobody pays it back. */
export const copyExpense = (company: Company, { due, chargedTo, vehId, srcHash, ...expense }: Expense): Expense => ({
  ...structuredClone(expense),
  ...numbered(company),
})

/** By when an expense that isn't paid at once has to be. */
export const expenseDue = (company: Company, { date, supplierId }: Expense) =>
  addDays(date || today(), num(byId(company.suppliers, supplierId)?.terms) || 15)

/** The number and due date of a new expense follow its date, unless the user gave it others. */
export function expenseRedated(company: Company, draft: Expense, before: string) {
  if (draft.number === nextNumber(company, 'EXP', before)) draft.number = nextNumber(company, 'EXP', draft.date)
  if (draft.due === expenseDue(company, { ...draft, date: before })) draft.due = expenseDue(company, draft)
}

/** What was paid for an expense alone. Money on account that it used stays with its supplier. */
const paymentsOf = ({ payments }: Company, id: string) =>
  allBy(payments, 'expId', id).filter(payment => !wasOnAccount(payment))

/** Complete an expense right before it is stored, or refuse it. `previous` is the version that it replaces. */
export const expenseFinishers: ((company: Company, expense: Expense, previous?: Expense) => void)[] = []

function finished(company: Company, draft: Expense, previous?: Expense): Expense {
  const expense = { ...draft }
  for (const finish of expenseFinishers) finish(company, expense, previous)
  return expense
}

/** What follows when a stored expense is corrected. */
export const expenseCorrected: ((company: Company, expense: Expense, previous: Expense) => void)[] = []

/**
 * Stores an expense, and the payment of one that is paid at once, with the day on which the bank `cleared` that. Answers
 * what the user is told when it has to wait.
 */
export function storeExpense(company: Company, draft: Expense, paidNow = false, cleared?: string): string | undefined {
  const previous = byId(company.expenses, draft.id)
  const date = draft.date || today()
  // On the day of each payment, the books change with its supplier.
  if (previous && (previous.supplierId || '') !== (draft.supplierId || ''))
    demandOpen(company, ...paymentsOf(company, draft.id).map(payment => payment.date))
  const lines = draft.lines
    .filter(({ desc, price }) => desc?.trim() || num(price))
    .map(line => ({ ...line, qty: line.qty || 1 }))
  if (!lines.length) throw new Refusal('Add what was bought and the price', { field: 'price' })
  const number = draft.number.trim() || nextNumber(company, 'EXP', date)
  if (number !== previous?.number && allBy(company.expenses, 'number', number).length)
    throw new Refusal(`Number ${number} is already used. Change it.`, { field: 'number' })
  const payee = draft.payee?.trim() || byId(company.suppliers, draft.supplierId)?.name || draft.category
  const expense: Expense = { ...draft, number, date, lines, payee, due: draft.due || date }
  return whole(company, () => {
    audit(company, 'Expense saved', expense.number)
    if (previous) {
      const used = allBy(company.payments, 'expId', expense.id).filter(wasOnAccount)
      backOnAccount(company, ...used.filter(({ partyId }) => partyId !== expense.supplierId))
      put(company, 'expenses', finished(company, expense, previous))
      for (const follow of expenseCorrected) follow(company, expense, previous)
      releaseExcess(company, { expId: expense.id })
      return undefined
    }
    if (!waitingRecord(company, 'expenses', expense.id)) bumpNumber(company, 'EXP', date, expense.number)
    return addExpense(company, expense, paidNow ? atOnce(company, expense, cleared) : [])
  })
}

/** Adds an expense, whoever makes it, and what was paid for it. Answers what the user is told when it has to wait. */
export const addExpense = (company: Company, expense: Expense, payments: readonly Payment[]) =>
  addRecords(company, { expenses: [finished(company, expense)], payments })

function atOnce(company: Company, expense: Expense, cleared?: string): Payment[] {
  const amount = inCoins(company, expTotals(company, expense).total)
  const accountId = expense.accountId || company.accounts[0]?.id
  const entry = { ...newEntry(company, amount, accountId), date: expense.date }
  return amount ? [{ ...paymentFor(entry, { expId: expense.id, amount }), ...(cleared && { cleared }) }] : []
}

export function payExpense(company: Company, id: string, entry: PayEntry, options: PayOptions = {}) {
  const expense = byId(company.expenses, id)
  if (!expense) throw new Refusal('Expense not found')
  const account = itemFromAccount(company, expenseItem(company, expense), Boolean(options.fromAccount))
  return payBoth(company, account, entry, () => {
    const payer = payerOf(account.item)
    // What is more than is open stays with a supplier.
    const advance = partyWith(company, payer) ? excess(company, account.item, entry.amount) : 0
    const amount = num(entry.amount) - advance
    const payments = [
      ...(amount ? [paymentFor(entry, { expId: id, amount })] : []),
      ...(advance ? [advanceFor(entry, payer, advance)] : []),
    ]
    return storePayments(company, payments, { action: 'Payment', amount: money(company, entry.amount) })
  })
}

/** Refuses to delete an expense that has to stay, before the user is asked whether he is sure. */
export function demandDeletable(company: Company, expense: Expense) {
  demandOpen(company, expense.date, ...paymentsOf(company, expense.id).map(({ date }) => date))
  const reason = whyStays(company, 'expenses', expense)
  if (reason) throw new Refusal(reason)
}

export function deleteExpense(company: Company, id: string) {
  const expense = byId(company.expenses, id)
  if (!expense) return
  demandDeletable(company, expense)
  whole(company, () => {
    backOnAccount(company, ...allBy(company.payments, 'expId', id).filter(wasOnAccount))
    remove(
      company,
      'payments',
      paymentsOf(company, id).map(payment => payment.id),
    )
    remove(company, 'expenses', id)
    audit(company, 'Expense deleted', expense.number)
  })
}

/** Adds a category that isn't there yet. Answers its name. */
export function addCategory(company: Company, typed: string): string {
  const name = typed.trim()
  const { expCats } = company.settings
  if (name && !expCats.includes(name)) choose(company, { expCats: [...expCats, name] })
  return name
}
