import type { Company } from '../core/company'
import type { RowLink } from '../reports/report'

/** Money that will come in or go out, and that no entry in the books has moved yet. */
export interface ExpectedMoney {
  /** When it is due. What is late is expected today. */
  date: string
  /** "Pay EMI 3 · Delivery van" */
  text: string
  /** In the company's currency. Below zero it goes out. */
  amount: number
  /** What a click on it opens. */
  link?: RowLink
}

/**
 * Tell what money is due by a day, all that is late included. What is booked for a later day, such as a post-dated
 * cheque, isn't told here: it is found in the ledgers of the accounts.
 */
export const expectedMoney: ((company: Company, today: string, upto: string) => readonly ExpectedMoney[])[] = []
