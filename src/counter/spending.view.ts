/*
 * Lets a user pay an invoice with a gift card, loyalty points or both. A link among the payment
 * links opens a dialog whose form starts with the whole amount due, and saving hands the draft to
 * `payWithCards`, which does the checking and paying.
 */
import { inCoins } from '../core/money/money'
import { docBalance } from '../core/trade/payments'
import { action, onClick } from '../core/ui/actions'
import { closeModal, mainButton, openModal, toast } from '../core/ui/dialogs'
import { type Field, form } from '../core/ui/forms/form'
import { CO, F, money, SET } from '../core/ui/state'
import { html } from '../core/values/html'
import { getD } from '../documents/access.view'
import { payLinks } from '../finance/payments/payment.view'
import { loyBal } from './points'
import { payWithCards, type Spending, takesCards } from './spending'

const PAYING = { edit: ['pos', 'sales'] } as const

/**
 * The customer travels in the draft without a field of its own, because the points field needs it
 * for its label and its condition. The payment itself takes the customer from the document.
 */
interface SpendingDraft extends Spending {
  partyId: string
}
const fields: Field<SpendingDraft>[] = [
  {
    key: 'code',
    label: 'Gift card code',
    next: 'gift',
    changed(draft) {
      draft.code = draft.code.toUpperCase()
    },
  },
  { key: 'gift', label: 'Amount from the gift card', kind: 'money' },
  {
    key: 'points',
    label: () => `Loyalty points (has ${loyBal(CO(), spendingForm.draft().partyId)})`,
    kind: 'number',
    when: ({ partyId }) => SET().loyalty.on && partyId !== '',
  },
]
const spendingForm = form<SpendingDraft>('spend', fields)

const gcPayModal = action('gcPayModal', PAYING, (id: string) => {
  const { number, partyId = '' } = getD(id)
  // A function, so that the sum below the form is worked out again at each drawing.
  const due = () => inCoins(CO(), docBalance(CO(), getD(id)))
  spendingForm.start({ code: '', gift: due(), points: '', partyId })
  openModal(
    `Pay with gift card or points · ${number}`,
    () => html`${spendingForm.draw()}<p class="muted">Still due on this invoice: <b>${money(due())}</b></p>`,
    { footer: mainButton('Record payment', onClick(gcPayGo, id)) },
  )
})

const gcPayGo = action('gcPayGo', PAYING, (id: string) => {
  // A refusal throws here, before any dialog closes, so the input is kept.
  payWithCards(CO(), id, spendingForm.read())
  // The payment that was begun before has another amount now.
  closeModal(true)
  closeModal(true)
  toast('Payment recorded', 'ok')
})

export function install() {
  payLinks.push(
    doc =>
      F('retail') &&
      takesCards(CO(), doc) &&
      html`<p><button class="link" ${onClick(gcPayModal, doc.id)}>Pay with a gift card or loyalty points…</button></p>`,
  )
}
