import { collection } from '../kinds/collections'
import type { Figure } from '../values/values'

/** A ledger of the company's own. */
export interface UserLedger {
  /** "L:" and an id. */
  id: string
  name: string
  /** Account group. */
  group: string
  /** Above zero it is a debit. */
  opening: Figure
  note: string
  /** Its own number in the chart of accounts, where it doesn't follow from its place. */
  code?: string
}

collection('ledgers', {
  one: 'Ledger',
  many: 'Ledgers',
  modules: 'books acc',
  fixed: ['group'],
})

/** An entry in the books, written by hand. */
export interface Voucher {
  id: string
  /** Journal, payment, receipt or contra. */
  type: 'JV' | 'PAY' | 'RCV' | 'CON'
  number: string
  date: string
  /** Narration. */
  narr: string
  cc: string
  lines: VoucherLine[]
  /** Kept as a note, never posted. */
  memo?: boolean
  /** The day on which the books take it back. */
  revDate?: string
  /** It sold a gift card, and is worth what that was sold for. */
  giftSale?: 1
}

collection('vouchers', {
  one: 'Voucher',
  many: 'Vouchers',
  modules: 'books acc',
  apart: true,
  binds: voucher => !voucher.memo && voucher,
  dates: ['date', 'revDate'],
  labels: { acc: 'Ledger', dr: 'Debit', cr: 'Credit', cc: 'Cost centre', narr: 'Narration' },
  lacking: { lines: [] },
})

export interface VoucherLine {
  /** Id of a ledger. */
  acc: string
  dr: Figure
  cr: Figure
}
