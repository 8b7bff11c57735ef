import { byId } from '../../core/records/records'
import { isSale, partyList, type Side } from '../../core/trade/doctypes'
import { action, onClick } from '../../core/ui/actions'
import { closeModal, mainButton, openModal, toast } from '../../core/ui/dialogs'
import { CO, money, SET } from '../../core/ui/state'
import { html } from '../../core/values/html'
import { viewing } from '../../documents/access.view'
import { type RefundOf, refundable } from '../../documents/refundable'
import { beginPayment, fxPayBox, payForm, readPayment } from './payment.view'
import { cameBy, refund, refundOf } from './refunds'

/** Opens the dialog that pays money back, or takes it back from a supplier. */
function open(of: RefundOf) {
  const doc = byId(CO().docs, of.docId)
  const side = doc ? (isSale(doc) ? 'c' : 's') : (of.ptype ?? 'c')
  const name = doc?.number ?? byId(CO()[partyList(side)], of.partyId)?.name ?? ''
  const called = side === 'c' ? 'Amount paid back' : 'Amount received back'
  const most = refundable(CO(), of)
  const words = { amount: `${called} (${doc?.cur || SET().currency})`, doc: () => byId(CO().docs, of.docId) }
  beginPayment(most, doc?.cur, words, cameBy(CO(), of))
  const body = () => html`
    ${payForm.draw()}
    ${fxPayBox()}
    <p class="muted">Can be ${side === 'c' ? 'paid' : 'taken'} back: <b>${money(most, doc?.cur)}</b></p>`
  openModal(`Refund · ${name}`, body, {
    footer: mainButton('Save refund', onClick(saveRefund, of.docId ?? '', side, of.partyId ?? '')),
  })
}

const saveRefund = action(
  'saveRefund',
  (docId: string) => ({ ...(docId && viewing(docId)), edit: 'pay' }),
  (docId: string, side: Side, partyId: string) => {
    const { entry, options } = readPayment()
    const held = refund(CO(), docId ? { docId } : { partyId, ptype: side }, entry, options)
    closeModal(true)
    toast(held ?? `Refund of ${money(entry.amount, byId(CO().docs, docId)?.cur)} saved`, 'ok')
  },
)

export const refundDoc = action(
  'refundDoc',
  (id: string) => ({ ...viewing(id), edit: 'pay' }),
  (id: string) => open({ docId: id }),
)

export const refundParty = action('refundParty', { edit: 'pay' }, (side: Side, id: string) =>
  open({ partyId: id, ptype: side }),
)

export const refundPay = action('refundPay', { edit: 'pay' }, (id: string) => {
  const payment = byId(CO().payments, id)
  const of = payment && refundOf(CO(), payment)
  if (of) open(of)
})
