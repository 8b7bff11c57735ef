import type { Company } from '../company'
import { collection, stays } from '../kinds/collections'
import { allBy, byId } from '../records/records'
import { given } from '../values/given'
import { type Figure, num } from '../values/values'

/** Where the company keeps its money. The first one receives what names no account. */
export interface CashAccount {
  id: string
  name: string
  type: 'cash' | 'bank' | 'wallet'
  /** Account number or IBAN. */
  number: string
  opening: number
}

collection('accounts', {
  one: 'Account',
  many: 'Accounts',
  modules: 'acc',
  refs: ['accountId'],
  ledger: 'A:',
  tell: ['number'],
  // Its takings go where they usually would.
  without({ settings: { pos } }, id) {
    const kept = (account: string) => (account === id ? '' : account)
    return { pos: { ...pos, cashAcc: kept(pos.cashAcc), cardAcc: kept(pos.cardAcc) } }
  },
  first: [
    { id: 'acCash', name: given('Cash in hand'), type: 'cash', number: '', opening: 0 },
    { id: 'acBank', name: given('Main bank account'), type: 'bank', number: '', opening: 0 },
  ],
})
stays('accounts', ({ accounts: [first, second], payments, empTx, bin }, { id, opening }) => {
  if (!second) return 'Keep at least one account'
  if (allBy(payments, 'accountId', id).length) return 'This account has payments. Move them first.'
  if (num(opening)) return 'This account has an opening balance. Set it to 0 first.'
  // Restored, they would bring back money that is nowhere.
  if (bin.some(({ _payments }) => _payments.some(payment => 'accountId' in payment && payment.accountId === id)))
    return 'Documents in the recycle bin have payments in this account. Delete them for good first.'
  // Money that names no account counts in the first one, and would move to the next.
  const counts = payments.some(({ accountId, cnApp }) => !accountId && !cnApp) || empTx.some(tx => tx.accountId === '')
  if (id === first?.id && counts) return 'This account has payments. Move them first.'
})

/** The account from which larger sums are usually paid. */
export const usualBank = ({ accounts }: Company) => accounts.find(({ type }) => type === 'bank') ?? accounts[0]

/** Money moved from one account to another. */
export interface MoneyTransfer {
  id: string
  date: string
  from: string
  to: string
  amount: Figure
  note: string
}

collection('transfers', {
  one: 'Transfer',
  many: 'Transfers',
  modules: 'acc stock',
  apart: true,
  binds: true,
  dates: ['date'],
})

/** The account that money came into or left. What names none counts in the first one; "GIFT" and the like are none. */
export const accountOf = ({ accounts }: Company, id: string | undefined) => (id ? byId(accounts, id) : accounts[0])
