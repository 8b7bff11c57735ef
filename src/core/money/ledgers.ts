declare module '../company' {
  interface Collections {
    ledgers: UserLedger
    vouchers: Voucher
  }
}

/** A ledger of the company's own. */
export interface UserLedger {
  /** "L:" and an id. */
  id: string
  name: string
  /** Account group. */
  group: string
  /** Above zero it is a debit. */
  opening: number
  note: string
}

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
}

export interface VoucherLine {
  /** Id of a ledger. */
  acc: string
  dr: number
  cr: number
}
