/*
 * Opens a shift in a company, then sells a gift card for 50 cash.
 */
import type { Company } from '../core/company'
import { gcSell } from './giftcards'
import { openShift } from './shifts'

export default function add(company: Company) {
  openShift(company, 100)
  gcSell(company, { amount: 50, accountId: 'acCash', buyer: 'Amal Haddad', expires: '', code: 'GIFT1' })
}
