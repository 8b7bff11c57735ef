import { today } from '../values/dates'
import { type Payment, payDate } from './payments'

export const isCheque = ({ chqNo, method }: Payment) => Boolean(chqNo) || method === 'Cheque'

/** How far a cheque has come. */
export function chequeState(cheque: Payment): 'bounced' | 'cleared' | 'post-dated' | 'deposited' {
  if (cheque.status) return cheque.status
  if (cheque.cleared) return 'cleared'
  return payDate(cheque) > today() ? 'post-dated' : 'deposited'
}
