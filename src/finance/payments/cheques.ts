import type { Company } from '../../core/company'
import { hasBounced, type Payment, payDate } from '../../core/trade/payments'
import { today } from '../../core/values/dates'

/** What takes the money of a bounced cheque back is none. */
export const isCheque = ({ chqNo, method, bounceOf }: Payment) => !bounceOf && (Boolean(chqNo) || method === 'Cheque')

/** How far a cheque has come. */
export function chequeState(company: Company, cheque: Payment): 'bounced' | 'cleared' | 'post-dated' | 'deposited' {
  if (hasBounced(company, cheque)) return 'bounced'
  if (cheque.cleared) return 'cleared'
  return payDate(cheque) > today() ? 'post-dated' : 'deposited'
}
