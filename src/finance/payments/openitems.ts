import type { Company } from '../../core/company'
import { inCoins, isOwed } from '../../core/money/money'
import { fxRateOn } from '../../core/money/rates'
import { allBy } from '../../core/records/records'
import { type Side, T } from '../../core/trade/doctypes'
import { type Doc, rate } from '../../core/trade/documents'
import { type Expense, expBalance } from '../../core/trade/expenses'
import { openDocs } from '../../core/trade/figures'
import { duesOf } from '../../core/trade/held'
import { docOwed } from '../../core/trade/payments'
import { inOrder } from '../../core/values/values'

/** Something that a party, or the company, still has to pay. */
export interface OpenItem {
  id: string
  doc?: Doc
  expense?: Expense
  /** When it has to be paid. */
  due: string
  /** In its own currency, without what is held back. */
  balance: number
  /** What one unit of its currency is worth. */
  rate: number
  /** In the company's currency, in whole coins. */
  worth: number
}

const worthOf = (company: Company, balance: number, rate: number) => inCoins(company, balance * rate)

/** The same item when some of it is paid. */
export const withBalance = (company: Company, item: OpenItem, balance: number): OpenItem => ({
  ...item,
  balance,
  worth: worthOf(company, balance, item.rate),
})

/** The same items for the rates of a day. Where the table has none, that of the document stays. */
export const itemsOn = (company: Company, items: readonly OpenItem[], date: string) =>
  items.map(item => {
    const found = fxRateOn(company, item.doc?.cur, date)
    return found ? withBalance(company, { ...item, rate: found.rate }, item.balance) : item
  })

export function docItem(company: Company, doc: Doc): OpenItem {
  const balance = docOwed(company, doc)
  const own = rate(company, doc)
  const due = duesOf(company, doc, balance)[0]?.due || doc.date
  return { id: doc.id, doc, due, balance, rate: own, worth: worthOf(company, balance, own) }
}

export function expenseItem(company: Company, expense: Expense): OpenItem {
  const balance = expBalance(company, expense)
  return {
    id: expense.id,
    expense,
    due: expense.due || expense.date,
    balance,
    rate: 1,
    worth: worthOf(company, balance, 1),
  }
}

/** What is open with a party, in the order in which it is paid. */
export function openItems(company: Company, side: Side, partyId: string): OpenItem[] {
  const docs = allBy(openDocs(company), 'partyId', partyId)
    .filter(({ type }) => T[type]?.party === side)
    .sort((a, b) => inOrder(a.date, b.date))
    .map(doc => docItem(company, doc))
  if (side === 'c') return docs
  const expenses = allBy(company.expenses, 'supplierId', partyId).map(expense => expenseItem(company, expense))
  return [...docs, ...expenses.filter(({ balance }) => isOwed(company, balance))]
}
