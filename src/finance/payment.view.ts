/*
 * Records a payment of a single document, and holds the form fields and the start of the form that
 * any such dialog needs. The wording of the open dialog sits in one shared variable that the
 * labels read when drawn, so beginPayment has to run before the form is drawn. payModal checks the
 * document, starts the form with its open balance and opens the dialog; savePay reads the form and
 * hands it to payDocument.
 */
import { html } from '../core/html'
import { curDec, moneyRound } from '../core/money/money'
import { byId } from '../core/records'
import { isSale } from '../core/trade/doctypes'
import { docBalance } from '../core/trade/payments'
import { action, onClick } from '../core/ui/actions'
import { closeModal, mainButton, openModal, toast } from '../core/ui/dialogs'
import { type Field, form } from '../core/ui/form'
import { choicesOf, named } from '../core/ui/options'
import { CO, F, money, SET } from '../core/ui/state'
import { getD, viewing } from '../documents/access.view'
import { demandPosted, METHODS, newEntry, type PayEntry, payDocument } from './payments'

interface PayDraft extends PayEntry {
  /** Whether a Receipt is made over it. */
  receipt: boolean
}

/** What the open dialog calls the amount, and its tick for a Receipt if it has one. */
let words: { amount: string; receipt?: string }

const mayBeCheque = () => F('pdc')

export const accountOptions = () => choicesOf(CO().accounts)

/** The same for every payment, whatever it is for. */
export const payFields: Field<PayDraft>[] = [
  { key: 'amount', label: () => words.amount, kind: 'money' },
  { key: 'date', label: 'Date', kind: 'date' },
  { key: 'method', label: 'Method', options: () => named(METHODS) },
  { key: 'accountId', label: 'Account', options: accountOptions },
  { key: 'note', label: 'Note / transfer ref.', width: 'wide' },
  {
    key: 'chqNo',
    label: 'Cheque no.',
    when: mayBeCheque,
    // A cheque number decides the method, but clearing it again leaves the method at Cheque.
    changed(draft) {
      if (draft.chqNo) draft.method = 'Cheque'
    },
  },
  { key: 'chqDate', label: 'Cheque date (future = post-dated)', kind: 'date', when: mayBeCheque },
  { key: 'bank', label: 'Cheque bank', when: mayBeCheque },
  {
    key: 'receipt',
    label: () => words.receipt ?? '',
    kind: 'checkbox',
    width: 'full',
    // Without words for a receipt there is no tick, and the draft keeps the value it was started
    // with.
    when: () => words.receipt !== undefined,
  },
]
export const payForm = form('py', payFields)

/** Begins a payment of an amount in some currency. */
export function beginPayment(amount: number, cur: string | undefined, called: typeof words, more?: Partial<PayDraft>) {
  // Set before the start, since the labels and the receipt field look here for what they show.
  words = called
  // What the caller passes comes last and so wins over the defaults, including the receipt set to
  // false just before it.
  payForm.start({ ...newEntry(CO(), moneyRound(amount, curDec(CO(), cur))), receipt: false, ...more })
}

/** Who pays a document also sees it. */
export const paying = (id: string) => ({ ...viewing(id), edit: 'pay' })

const savePay = action('savePay', paying, (id: string) => {
  // The tick is split off because it is no part of the entry that becomes a payment.
  const { receipt, ...entry } = payForm.read()
  const doc = getD(id)
  // A refusal is thrown from here, before the dialog closes, so the user keeps what was typed and
  // can correct it.
  const held = payDocument(CO(), doc, entry, receipt)
  closeModal(true)
  toast(held ?? `Payment of ${money(entry.amount, doc.cur)} saved`, 'ok')
})

export const payModal = action('payModal', paying, (id: string) => {
  const doc = getD(id)
  // Refuses before anything opens. payDocument asks the same again on saving, as the document may
  // have changed in between.
  demandPosted(doc)
  beginPayment(docBalance(CO(), doc), doc.cur, {
    amount: `Amount (${doc.cur || SET().currency})`,
    receipt: isSale(doc) ? 'Also create a Receipt document' : undefined,
  })
  const body = () => {
    // Looked up anew for each drawing, so the balance is the current one; the document from the
    // opening serves if it can no longer be found.
    const paid = byId(CO().docs, id) ?? doc
    return html`
      ${payForm.draw()}
      <p class="muted">Balance before this payment: <b>${money(docBalance(CO(), paid), paid.cur)}</b></p>`
  }
  openModal(`${isSale(doc) ? 'Record payment' : 'Pay bill'} · ${doc.number}`, body, {
    footer: mainButton('Save payment', onClick(savePay, id)),
  })
})
