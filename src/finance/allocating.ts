import type { Company } from '../core/company'
import { curDec, isForeign, isOwed, money, moneyRound } from '../core/money/money'
import { allBy } from '../core/records'
import { type Side, T } from '../core/trade/doctypes'
import { type Doc, rate } from '../core/trade/documents'
import { type Expense, expBalance } from '../core/trade/expenses'
import { balanceOf, isOpen } from '../core/trade/figures'
import type { Payment } from '../core/trade/payments'
import { inOrder, num } from '../core/values'
import { demandPayable, type PayEntry, paymentFor, storePayments } from './payments'

/** Something that a party, or the company, still has to pay. */
export interface OpenItem {
  id: string
  doc?: Doc
  expense?: Expense
  /** In its own currency. */
  balance: number
  /** In the company's currency, in whole coins. */
  worth: number
}

/** What is open with a party, in the order in which it is paid. */
export function openItems(company: Company, side: Side, partyId: string): OpenItem[] {
  const worth = (amount: number) => moneyRound(amount, curDec(company))
  const docs = allBy(company.docs, 'partyId', partyId)
    .filter(doc => T[doc.type]?.party === side && isOpen(company, doc))
    .sort((a, b) => inOrder(a.date, b.date))
    .map((doc): OpenItem => {
      const balance = balanceOf(company, doc)
      return { id: doc.id, doc, balance, worth: worth(balance * rate(company, doc)) }
    })
  if (side === 'c') return docs
  const expenses = allBy(company.expenses, 'supplierId', partyId).flatMap((expense): OpenItem[] => {
    const balance = expBalance(company, expense)
    return isOwed(company, balance) ? [{ id: expense.id, expense, balance, worth: worth(balance) }] : []
  })
  return [...docs, ...expenses]
}

/**
 * Spreads an amount in the company's currency over open items, one after another. What is left stays with the party as
 * an advance.
 */
export function allocate(
  company: Company,
  { side, partyId }: { side: Side; partyId: string },
  items: readonly OpenItem[],
  entry: PayEntry,
): { payments: Payment[]; advance: number } {
  let left = num(entry.amount)
  const payments: Payment[] = []
  for (const item of items) {
    if (!isOwed(company, left)) break
    const isAll = !isOwed(company, item.worth - left)
    const part = isAll ? item.worth : left
    const purpose = payOff(company, item, part, isAll)
    // What is less than the smallest foreign coin pays nothing.
    if (!purpose.amount) continue
    payments.push(paymentFor(entry, purpose))
    left -= part
  }
  if (!isOwed(company, left)) return { payments, advance: 0 }
  const advance = moneyRound(left, curDec(company))
  const note = [entry.note.trim(), 'Advance / on account'].filter(Boolean).join(' · ')
  payments.push(paymentFor({ ...entry, note }, { partyId, ptype: side, amount: advance }))
  return { payments, advance }
}

/** The part of an amount that pays an item, in its currency. */
function payOff(company: Company, { doc, expense, balance }: OpenItem, part: number, isAll: boolean) {
  const cur = doc?.cur
  const amount = moneyRound(isAll ? balance : part / (doc ? rate(company, doc) : 1), curDec(company, cur))
  // What rounding takes from a foreign amount, or adds to it, is no money: exactly the part has moved.
  return { docId: doc?.id, expId: expense?.id, amount, ...(isForeign(company, cur) && { rate: part / amount }) }
}

/** Stores one amount that pays several items. Answers what stayed as an advance, and why it has to wait if it does. */
export function payItems(
  company: Company,
  party: { side: Side; partyId: string },
  items: readonly OpenItem[],
  entry: PayEntry,
  receipt = false,
): { advance: number; held?: string } {
  demandPayable(company, entry)
  const { payments, advance } = allocate(company, party, items, entry)
  const action = party.side === 's' ? 'Supplier paid' : 'Payment received'
  const held = storePayments(company, payments, { action, amount: money(company, entry.amount), receipt })
  return { advance, held }
}
