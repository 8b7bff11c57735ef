import type { Company } from '../company'
import { today } from '../values/dates'
import { hasBounced, type Payment, payDate } from './payments'

/** What takes the money of a bounced cheque back is none. */
export const isCheque = ({ chqNo, method, bounceOf }: Payment) => !bounceOf && (Boolean(chqNo) || method === 'Cheque')

/** How far a cheque has come. */
export function chequeState(company: Company, cheque: Payment): 'bounced' | 'cleared' | 'post-dated' | 'deposited' {
  if (hasBounced(company, cheque)) return 'bounced'
  if (cheque.cleared) return 'cleared'
  return payDate(cheque) > today() ? 'post-dated' : 'deposited'
}
