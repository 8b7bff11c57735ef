/*
 * Turns the opening figures stored on accounts, items, parties, employees and ledgers into journal
 * entries dated OPENING. Each has a counter line on OPEN_EQ, so every entry adds up to zero.
 */
import { openingValue } from '../core/stock/items'
import { num } from '../core/values/values'
import { debit, type JournalSource, OPENING } from './entries'

/** What was there before the first record. */
export const openings: JournalSource = (company, post) => {
  const open = (ledger: string, name: string, amount: number, what = 'balance') =>
    post({
      date: OPENING,
      ref: 'OB',
      type: 'Opening',
      narr: `Opening ${what} · ${name}`,
      lines: [debit(ledger, amount), debit('OPEN_EQ', -amount)],
    })
  const { accounts, items, customers, suppliers, employees, ledgers } = company
  for (const { id, name, opening } of accounts) open(`A:${id}`, name, num(opening))
  for (const item of items) open('STOCK', item.name, openingValue(item), 'stock')
  for (const { id, name, openBal } of customers) open(`C:${id}`, name, num(openBal))
  // What is owed to others is stored as a positive number but belongs on the credit side: 500
  // becomes -500 here and +500 on OPEN_EQ.
  for (const { id, name, openBal } of suppliers) open(`S:${id}`, name, -num(openBal))
  for (const { id, name, openBal } of employees) open(`E:${id}`, name, -num(openBal))
  for (const { id, name, opening } of ledgers) open(id, name, num(opening))
}
