/*
 * Lists the cheques as a tab of the books and lets the user clear them, bounce them or take either
 * back. The actions find the payment by the id of its row and leave the booking to bounce,
 * unbounce and setCleared. Bouncing takes one of two ways: a plain question where the books are
 * open, or a dialog for the day of return where they are locked.
 */
import { byId } from '../../core/records/records'
import { chequeState, chequeWorth, partsOf } from '../../core/trade/cheques'
import { hasBounced, type Payment, payCash, payDate, payMoved, purposeOf } from '../../core/trade/payments'
import { action, onClick, ROW } from '../../core/ui/actions'
import { askConfirm, closeModal, mainButton, openModal } from '../../core/ui/dialogs'
import { form } from '../../core/ui/forms/form'
import { list } from '../../core/ui/list/list'
import { stateColumn } from '../../core/ui/pills'
import { CO, fdate, money, S } from '../../core/ui/state'
import { today } from '../../core/values/dates'
import { html } from '../../core/values/html'
import { BOOK_TABS } from './books.view'
import { bounce, cheques, staysBooked, unbounce } from './cheques'
import { setCleared } from './clearing'

/**
 * Clears on the end of the statement last looked at, or today, but not before the cheque's date:
 * with a statement to 2026-03-31 and a cheque of 2026-04-15, it is 2026-04-15. Sorting as text
 * works because the year comes first.
 */
const clearChq = action('clearChq', { edit: 'books' }, (id: string, on: boolean) => {
  const payment = byId(CO().payments, id)
  if (!payment) return
  // No bank cashes a cheque before its day, whatever statement was looked at last.
  const day = [S.recon?.to || today(), payDate(payment)].sort().at(-1) ?? ''
  // The account can stay empty because the mark of a payment is not kept by account. All parts of
  // the cheque are marked in one call.
  setCleared(
    CO(),
    '',
    partsOf(CO(), payment).map(({ id }) => [{ src: { k: 'pay', id } }, on ? day : '']),
  )
})

const bounceChq = action('bounce', { edit: 'books' }, async (id: string) => {
  const company = CO()
  const payment = byId(company.payments, id)
  if (!payment) return
  const about = [payment.chqNo, money(chequeWorth(company, payment)), fdate(payDate(payment))]
    .filter(Boolean)
    .join(' · ')
  // One part on a locked day is enough to ask for the day of return.
  const kept = partsOf(company, payment).find(part => staysBooked(company, part))
  if (kept) return askDay(kept, about)
  const question =
    'Mark this cheque as bounced? The payment will be reversed and the invoice will show as unpaid again.'
  if (await askConfirm(question, 'Mark bounced', about)) bounce(company, id)
})

const back = form<{ day: string }>('bounced', [{ key: 'day', label: 'Came back on', kind: 'date' }])

/** The books of a cheque's own day are locked: its money is taken back on another. */
function askDay({ id, date }: Payment, about: string) {
  // Sets the day proposed before the form is first drawn.
  back.start({ day: today() })
  const body = () => html`
    <p>The books of ${fdate(date)} are locked and stay as they are. The payment will be reversed on the day on which the cheque came back, and the invoice will show as unpaid again.</p>
    <p class="muted" dir="auto">${about}</p>
    ${back.draw()}`
  openModal('Mark this cheque as bounced', body, { footer: mainButton('Mark bounced', onClick(bounceOn, id)) })
}

/**
 * The dialog closes after the booking. If bounce refuses the day, closeModal is not reached and
 * the user can correct it.
 */
const bounceOn = action('bounceOn', { edit: 'books' }, (id: string) => {
  bounce(CO(), id, back.read().day)
  closeModal(true)
})

const unbounceChq = action('unbounce', { right: 'editSaved', edit: 'books' }, (id: string) => unbounce(CO(), id))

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
      // The sign of the money moved tells the direction, so the amount column can show it without
      // one.
      value: payment => (payMoved(CO(), payment) > 0 ? 'Received' : 'Issued'),
      words: true,
      extra: true,
    },
    { key: 'party', label: 'Party / document', value: payment => purposeOf(CO(), payment).party, room: 2 },
    { key: 'document', label: 'Document', value: payment => purposeOf(CO(), payment).number, behind: 'party' },
    { key: 'amount', label: 'Amount', kind: 'money', value: payment => Math.abs(payCash(CO(), payment)) },
    stateColumn(payment => chequeState(CO(), payment)),
  ],
  actions: [
    {
      key: 'clear',
      label: 'Cleared',
      icon: 'check',
      on: onClick(clearChq, ROW, true),
      // A cheque offers either this or Unclear, depending on its mark, and Bounced beside it. Once
      // bounced, it offers nothing but Undo.
      when: payment => !hasBounced(CO(), payment) && !payment.cleared,
    },
    {
      key: 'unclear',
      label: 'Unclear',
      icon: 'rotate-ccw',
      on: onClick(clearChq, ROW, false),
      when: payment => !hasBounced(CO(), payment) && Boolean(payment.cleared),
    },
    {
      key: 'bounce',
      label: 'Bounced',
      icon: 'ban',
      on: onClick(bounceChq, ROW),
      when: payment => !hasBounced(CO(), payment),
    },
    {
      key: 'unbounce',
      label: 'Undo',
      icon: 'rotate-ccw',
      on: onClick(unbounceChq, ROW),
      when: payment => hasBounced(CO(), payment),
    },
  ],
  foot: 'Cheques with a future date count in the bank only from their cheque date. Mark bounced cheques to reverse them.',
  empty: 'No cheques yet. Pick “Cheque” as the method when recording a payment.',
})

export function install() {
  BOOK_TABS.push({ key: 'pdc', title: 'Cheques (PDC)', feature: 'pdc', draw: table.draw, fill: true })
}
