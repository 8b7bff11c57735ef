/*
 * Tells which payments are cheques and how far each has come: a stored status goes first, then the
 * cleared mark, then its date.
 */
import { feature } from '../../core/settings/features'
import { type Payment, payDate } from '../../core/trade/payments'
import { today } from '../../core/values/dates'

feature('pdc', { group: 'Accounts', label: 'Post-dated cheques' })

export const isCheque = ({ chqNo, method }: Payment) => Boolean(chqNo) || method === 'Cheque'

/** How far a cheque has come. */
export function chequeState(cheque: Payment): 'bounced' | 'cleared' | 'post-dated' | 'deposited' {
  if (cheque.status) return cheque.status
  if (cheque.cleared) return 'cleared'
  // A cheque that is dated today is deposited already.
  return payDate(cheque) > today() ? 'post-dated' : 'deposited'
}
