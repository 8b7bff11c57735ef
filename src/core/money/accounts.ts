import type { Company } from '../company'
import { byId } from '../records'
import type { Figure } from '../values'

declare module '../company' {
  interface Collections {
    accounts: CashAccount
    transfers: MoneyTransfer
  }
}

/** Where the company keeps its money. The first one receives what names no account. */
export interface CashAccount {
  id: string
  name: string
  type: 'cash' | 'bank' | 'wallet'
  /** Account number or IBAN. */
  number: string
  opening: number
}

/** Money moved from one account to another. */
export interface MoneyTransfer {
  id: string
  date: string
  from: string
  to: string
  amount: Figure
  note: string
}

/** The account that money came into or left. What names none counts in the first one; "GIFT" and the like are none. */
export const accountOf = ({ accounts }: Company, id: string | undefined) => (id ? byId(accounts, id) : accounts[0])
