/*
 * Runs the payment dialog of the counter, from the chosen method to the stored sale. One draft
 * tender is shared by the fields, the banknote buttons and the drawn body, and a change of card
 * code, gift amount or points fits the remaining sum into it anew. posPay has to start that draft
 * before the dialog draws it. posComplete then reads it, hands it to completeSale, and only after
 * that closes the dialog and empties the cart. The sums shown here only guide the cashier:
 * completeSale works them out again from the cart and the tender.
 */
import { inCoins, plain } from '../core/money/money'
import { action, onClick } from '../core/ui/actions'
import { reason } from '../core/ui/attempt'
import { closeModal, mainButton, openModal, toast } from '../core/ui/dialogs'
import { type Field, form } from '../core/ui/forms/form'
import { perform } from '../core/ui/page'
import { CO, F, money, SET } from '../core/ui/state'
import { type Html, html } from '../core/values/html'
import { num } from '../core/values/values'
import { newSale, posTotals } from './cart'
import { gcBal, gcCheck } from './giftcards'
import { loyBal } from './points'
import { posReceipt } from './receipt.view'
import { completeSale, type PosMethod, type Tender } from './selling'
import { prepaid } from './spending'
import { till } from './till.view'

const coins = (amount: number) => inCoins(CO(), amount)
const total = () => posTotals(CO(), till()).total

/** What a gift card and points would pay, and what the cashier should know of the card. */
function cards(tender: Tender): { worth: number; note?: Html } {
  if (!tender.code.trim()) return prepaid(CO(), tender)
  try {
    const note = html`Gift card balance ${plain(CO(), gcBal(CO(), gcCheck(CO(), tender.code)))}`
    return { ...prepaid(CO(), tender), note }
  } catch (error) {
    // The code is dropped in a copy, for this calculation only. The tender keeps what was typed,
    // so the cashier can correct it while the reason stands where the balance would be.
    return { ...prepaid(CO(), { ...tender, code: '' }), note: html`<span class="bad">${reason(error)}</span>` }
  }
}

/**
 * Stops at zero: a total of 80 with 30 prepaid leaves 50, and with 100 prepaid it leaves 0, not
 * -20.
 */
const restOf = (tender: Tender) => coins(Math.max(0, total() - cards(tender).worth))

/** What is left after card and points is to be paid now. */
function fitRest(tender: Tender) {
  // Overwrites amounts that were typed before, since they belonged to another rest. With 50 left,
  // given and card become 50 and cash 0, so a split starts with everything on the card.
  const rest = restOf(tender)
  Object.assign(tender, { given: rest, cash: 0, card: rest })
}

const fields: Field<Tender>[] = [
  {
    key: 'code',
    label: 'Gift card code (optional)',
    part: 'prepaid',
    next: 'gift',
    changed(tender) {
      tender.code = tender.code.toUpperCase()
      try {
        const balance = gcBal(CO(), gcCheck(CO(), tender.code))
        // Fills the amount only where none stands yet, so a sum typed by the cashier stays. A
        // balance of 50 on a total of 30 offers 30; a balance of 20 offers 20.
        if (!num(tender.gift)) tender.gift = Math.min(balance, total())
      } catch {
        // What is wrong with it stands below the fields.
      }
      // Runs after a failed lookup too, because a wrong code in place of a good one makes the rest
      // grow again.
      fitRest(tender)
    },
  },
  { key: 'gift', label: 'Use from gift card', kind: 'money', part: 'prepaid', changed: fitRest },
  {
    key: 'points',
    label: () => `Loyalty points to use (has ${loyBal(CO(), till().cust)})`,
    kind: 'number',
    part: 'prepaid',
    changed: fitRest,
    when: () => SET().loyalty.on && till().cust !== '',
  },
  { key: 'given', label: 'Cash given by customer', kind: 'money', when: ({ method }) => method === 'Cash' },
  { key: 'approval', label: 'Card approval code (optional)', when: ({ method }) => method === 'Card' },
  {
    key: 'cash',
    label: 'Cash',
    kind: 'money',
    when: ({ method }) => method === 'Split',
    changed(tender) {
      // The card takes what cash leaves: of 50, cash 20 gives card 30. Cash 60 gives card 0, and
      // completeSale then refuses the pair because it doesn't add up to 50.
      tender.card = Math.max(0, coins(restOf(tender) - num(tender.cash)))
    },
  },
  { key: 'card', label: 'Card', kind: 'money', when: ({ method }) => method === 'Split' },
]
const tenderForm = form('pay', fields)

const NOTES = [5, 10, 20, 50, 100, 200, 500]

const posGiven = action('posGiven', { edit: 'pos' }, (amount: number) => {
  // Replaces the amount and doesn't add to it: 50 tapped twice is still 50.
  tenderForm.draft().given = amount
  // Enter goes on, and opens no keyboard on a touch screen.
  document.querySelector<HTMLElement>('dialog footer .btn.pri')?.focus()
})

function drawPrepaid(tender: Tender): Html {
  const { worth, note } = cards(tender)
  const left = worth > 0 && html`Left to pay by cash / card: <b>${plain(CO(), restOf(tender))}</b>`
  return html`
    ${tenderForm.draw('prepaid')}
    <p class="muted" role="status">${note}${note && left && ' · '}${left}</p>`
}

function drawBody(): Html {
  const tender = tenderForm.draft()
  const rest = restOf(tender)
  // Negative while the cash is too little; it is then marked as bad here, and completeSale refuses
  // the sale.
  const change = coins(num(tender.given) - rest)
  return html`
    ${tender.method === 'Card' && html`<p class="due">Charge <b>${money(rest)}</b> on the card machine, then confirm.</p>`}
    ${tenderForm.draw()}
    ${
      tender.method === 'Cash' &&
      html`
        <div class="notes">
          ${NOTES.map(note => html`<button class="btn" ${onClick(posGiven, note)}>${note}</button>`)}
        </div>
        <p class="due">Change: <b class="${change < 0 && 'bad'}">${money(change)}</b></p>`
    }
    ${F('retail') && drawPrepaid(tender)}`
}

export const posPay = action('posPay', { edit: 'pos' }, (method: PosMethod) => {
  const rest = total()
  const none = { approval: '', code: '', gift: '', points: '' }
  tenderForm.start({ method, given: rest, cash: 0, card: rest, ...none })
  const start = { Cash: 'given', Card: 'approval', Split: 'cash' }[method]
  // The title keeps the full total from the moment of opening, while the body works out what card
  // and points leave to pay.
  openModal(`Take payment · ${money(rest)}`, drawBody, {
    start: tenderForm.idOf(start),
    footer: mainButton('Complete sale', onClick(posComplete)),
  })
})

const posComplete = action('posComplete', { edit: 'pos' }, () => {
  const tender = tenderForm.read()
  // A refusal is thrown here, before the lines below, so the dialog and the cart stay as they
  // were.
  const { doc, change } = completeSale(CO(), till(), tender)
  closeModal(true)
  Object.assign(till(), newSale())
  toast(`Sale ${doc.number} done${change ? ` · change ${money(change)}` : ''}`, 'ok')
  // Only a cash payment has an amount handed over. For the others 0 goes on, and the receipt shows
  // no cash given and no change.
  const given = tender.method === 'Cash' ? num(tender.given) : 0
  // The next customer doesn't wait for the printer.
  if (SET().pos.autoPrint) perform(() => posReceipt(doc.id, given))
})
