import { byId } from '../../core/records/records'
import { chequeState } from '../../core/trade/cheques'
import { type Payment, payCash, payDate, payMoved, payOk, purposeOf } from '../../core/trade/payments'
import { action, onClick, ROW } from '../../core/ui/actions'
import { askConfirm } from '../../core/ui/dialogs'
import { list } from '../../core/ui/list/list'
import { stPill } from '../../core/ui/pills'
import { CO, fdate, money, S } from '../../core/ui/state'
import { today } from '../../core/values/dates'
import { BOOK_TABS } from './books.view'
import { bounce, cheques, unbounce } from './cheques'
import { setCleared } from './clearing'

const clearChq = action('clearChq', { edit: 'books' }, (id: string, on: boolean) =>
  setCleared(CO(), '', [[{ src: { k: 'pay', id }, type: '' }, on ? S.recon?.to || today() : '']]),
)

const bounceChq = action('bounce', { edit: 'books' }, async (id: string) => {
  const company = CO()
  const payment = byId(company.payments, id)
  if (!payment) return
  const question =
    'Mark this cheque as bounced? The payment will be reversed and the invoice will show as unpaid again.'
  const about = [payment.chqNo, money(payCash(company, payment)), fdate(payDate(payment))].filter(Boolean).join(' · ')
  if (await askConfirm(question, 'Mark bounced', about)) bounce(company, id)
})

const unbounceChq = action('unbounce', { right: 'editSaved', edit: 'books' }, (id: string) => unbounce(CO(), id))

const about = (payment: Payment) => {
  const { party, number } = purposeOf(CO(), payment)
  return [party, number].filter(Boolean).join(' · ')
}

const table = list<Payment>({
  key: 'cheques',
  title: 'Cheques',
  view: 'books',
  rows: () => cheques(CO()),
  order: () => ({ by: 'date', down: true }),
  columns: [
    { key: 'no', label: 'Cheque no.', kind: 'code', value: ({ chqNo }) => chqNo || '—' },
    { key: 'bank', label: 'Bank', value: ({ bank }) => bank, extra: true },
    { key: 'date', label: 'Cheque date', kind: 'date', value: payDate },
    {
      key: 'way',
      label: 'Direction',
      kind: 'code',
      value: payment => (payMoved(CO(), payment) > 0 ? 'Received' : 'Issued'),
      extra: true,
    },
    { key: 'about', label: 'Party / document', value: about, room: 2 },
    { key: 'amount', label: 'Amount', kind: 'money', value: payment => Math.abs(payCash(CO(), payment)) },
    { key: 'status', label: 'Status', kind: 'code', value: chequeState, draw: stPill },
  ],
  actions: [
    {
      key: 'clear',
      label: 'Cleared',
      icon: 'check',
      on: onClick(clearChq, ROW, true),
      when: payment => payOk(payment) && !payment.cleared,
    },
    {
      key: 'unclear',
      label: 'Unclear',
      icon: 'rotate-ccw',
      on: onClick(clearChq, ROW, false),
      when: payment => payOk(payment) && Boolean(payment.cleared),
    },
    { key: 'bounce', label: 'Bounced', icon: 'ban', on: onClick(bounceChq, ROW), when: payOk },
    {
      key: 'unbounce',
      label: 'Undo',
      icon: 'rotate-ccw',
      on: onClick(unbounceChq, ROW),
      when: payment => !payOk(payment),
    },
  ],
  foot: 'Cheques with a future date count in the bank only from their cheque date. Mark bounced cheques to reverse them.',
  empty: 'No cheques yet. Pick “Cheque” as the method when recording a payment.',
})

export function install() {
  BOOK_TABS.push({ key: 'pdc', title: 'Cheques (PDC)', feature: 'pdc', draw: table.draw, fill: true })
}
