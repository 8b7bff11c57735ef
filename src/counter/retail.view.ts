/*
 * Makes the screen for gift cards and loyalty points. A card is sold through a form, and its
 * printable picture opens right after; the list shows what was used and what is left, and a code
 * can be checked above it. The loyalty part lets an Admin change how points are earned and shows
 * the customers with most points. Balances and points come from the functions of the gift card and
 * points modules, so this code only collects input and draws. install puts the screen into the
 * menu.
 */
import { isAdmin, STAND_INS } from '../core/access/access'
import { plain } from '../core/money/money'
import { taxName } from '../core/money/region'
import { byId } from '../core/records/records'
import { action, onClick, onEnter, onInput, ROW, VALUE } from '../core/ui/actions'
import { cancelButton, closeModal, mainButton, openModal, toast } from '../core/ui/dialogs'
import { type Field, form } from '../core/ui/forms/form'
import { standingForm } from '../core/ui/forms/standing'
import { list, toAdd } from '../core/ui/list/list'
import { htmlToPDF } from '../core/ui/output/pdf'
import { preview } from '../core/ui/output/preview'
import { CO, fdate, money, S, SET } from '../core/ui/state'
import { html, typed } from '../core/values/html'
import { accountOptions } from '../finance/payments/payment.view'
import { qrImage } from '../printing/payqr'
import { NAV, VIEWS } from '../shell/menu/menu.view'
import { type GiftCard, type GiftSale, gcBal, gcCheck, gcSell, gcUsed, isCancelled } from './giftcards'
import { ADMIN_POINTS, ALWAYS, type Loyalty, mostPoints, saveLoyalty } from './points'

declare module '../core/ui/state' {
  interface ScreenState {
    /** The code of a gift card that is to be checked. */
    giftCode?: string
  }
}

/**
 * Selling a card needs the right to edit, while looking up, showing and printing need only the
 * right to view. `as const` keeps the names as exact literals instead of plain strings.
 */
const SELLING = { edit: ['pos', 'sales'] } as const
const SEEN = { view: ['pos', 'sales'] } as const

const saleFields: Field<GiftSale>[] = [
  { key: 'amount', label: 'Value', kind: 'money' },
  { key: 'accountId', label: 'Money received in', options: accountOptions },
  { key: 'buyer', label: 'Bought by (optional)' },
  { key: 'expires', label: 'Expires (optional)', kind: 'date' },
  {
    key: 'code',
    label: 'Code (empty = make one)',
    // The payment dialog and the code check also raise what is typed to capitals, so one card is
    // looked up in the same spelling everywhere. Leave one out and a code typed in small letters
    // may no longer match.
    changed(sale) {
      sale.code = sale.code.toUpperCase()
    },
  },
]
const saleForm = form('gc', saleFields)

const about = (tax: string) =>
  `No ${tax} is charged when a gift card is sold for general use; ${tax} is charged on the invoice when it is spent. ` +
  "Check your country's rule for single-purpose vouchers."

const gcSellModal = action('gcSellModal', SELLING, () => {
  const { accounts } = CO()
  // Proposes the first cash account, or the first account of any type where there is no cash. A
  // company without accounts starts with none chosen.
  const accountId = (accounts.find(({ type }) => type === 'cash') ?? accounts[0])?.id ?? ''
  saleForm.start({ amount: '', accountId, buyer: '', expires: '', code: '' })
  openModal('Sell a gift card', () => html`${saleForm.draw()}<p class="muted">${about(taxName(CO()))}</p>`, {
    footer: mainButton('Sell', onClick(gcSellGo)),
  })
})

const gcSellGo = action('gcSellGo', SELLING, () => {
  // Where gcSell throws, the lines below don't run: the dialog stays open with what was typed, and
  // no card is shown.
  const { id, code } = gcSell(CO(), saleForm.read())
  // Closes the form before gcPrint opens the next dialog. In the other order this call would come
  // while the new card is already on the screen.
  closeModal(true)
  toast(`Gift card ${code} sold`, 'ok')
  gcPrint(id)
})

const gcTyped = action('gcTyped', SEEN, (code: string) => {
  // Kept in the screen state, from which the input field is drawn again and gcLookup reads. The
  // lookup gets no code of its own, so it depends on this having run at each input.
  S.giftCode = code.toUpperCase()
})

const gcLookup = action('gcLookup', SEEN, () => {
  // A code that gcCheck refuses ends the action here by its error, so the message below is only
  // for a card that was found.
  const card = gcCheck(CO(), S.giftCode ?? '')
  const until = card.expires && ` · expires ${fdate(card.expires)}`
  toast(`${card.code}: ${plain(CO(), gcBal(CO(), card))} left${until}`, 'ok')
})

function drawCard({ code, amount, expires }: GiftCard) {
  // The picture may be missing; the card then shows its code as text only, which can still be
  // typed at the counter.
  const picture = qrImage(code)
  return html`
    <section class="giftcard">
      <b dir="auto">${SET().name}</b>
      <p>GIFT CARD</p>
      <strong>${SET().currency} ${plain(CO(), amount)}</strong>
      ${picture && html`<img src="${picture}" width="120" height="120" alt="QR code of the gift card">`}
      <code>${code}</code>
      ${expires && html`<span>Valid until ${fdate(expires)}</span>`}
    </section>`
}

const gcPrint = action('gcPrint', SEEN, (id: string) => {
  const card = byId(CO().giftCards, id)
  if (!card) return
  // Preview and PDF both use drawCard, so a change of the card's look reaches both.
  openModal(`Gift card ${card.code}`, () => preview('giftcard', [drawCard(card)], {}), {
    nofocus: true,
    footer: () => html`
      ${cancelButton('Close')}<button class="btn pri" ${onClick(gcPDF, id)}>PDF to print</button>`,
  })
})

/**
 * Adds the right to print to the right to view, which alone is enough to see the card on the
 * screen.
 */
const gcPDF = action('gcPDF', { ...SEEN, right: 'print' }, async (id: string) => {
  const card = byId(CO().giftCards, id)
  if (card) await htmlToPDF(drawCard(card), `gift-card-${card.code}.pdf`)
})

/**
 * Asks only whether the card was cancelled and doesn't look at the expiry date itself. The badge
 * and the print action both follow from it, so they can't disagree.
 */
const isValid = (card: GiftCard) => !isCancelled(CO(), card)

const cards = list<GiftCard>({
  key: 'giftCards',
  title: 'Gift cards',
  heading: true,
  view: ['pos', 'sales'],
  // A function, so the rows are read from the current company whenever the list asks, not once at
  // loading.
  rows: () => CO().giftCards,
  order: () => ({ by: 'date', down: true }),
  columns: [
    { key: 'code', label: 'Code', kind: 'code', value: ({ code }) => code },
    { key: 'date', label: 'Sold', kind: 'date', value: ({ date }) => date },
    { key: 'buyer', label: 'Buyer', value: ({ buyer, custId }) => buyer || byId(CO().customers, custId)?.name },
    { key: 'amount', label: 'Value', kind: 'money', value: ({ amount }) => amount },
    { key: 'used', label: 'Used', kind: 'money', value: card => gcUsed(CO(), card) },
    {
      key: 'balance',
      label: 'Balance',
      kind: 'money',
      // Worked out from the card on each drawing. The summary adds up the same function, so the
      // column and the sum agree.
      value: card => gcBal(CO(), card),
      draw: text => html`<b>${text}</b>`,
    },
    { key: 'expires', label: 'Expires', kind: 'date', value: ({ expires }) => expires },
  ],
  badges: [card => !isValid(card) && html`<span class="pill st-cancelled">Cancelled</span>`],
  actions: [{ key: 'print', label: 'Print', icon: 'printer', on: onClick(gcPrint, ROW), when: isValid }],
  tools: [
    () => html`
      <input id="gcCode" value="${S.giftCode}" placeholder="Check a code" aria-label="Check a code" autocomplete="off"
        ${onInput(gcTyped, VALUE)} ${onEnter(gcLookup)}>
      <button class="btn" ${onClick(gcLookup)}>Check balance</button>`,
  ],
  // Cards with 50 and 20 left give 70. It adds what is left, not the value sold, so a card that is
  // used up adds nothing.
  summary: (_, all) => html`
    Outstanding on all cards: <b>${money(all.reduce((sum, card) => sum + gcBal(CO(), card), 0))}</b>
    (= “Gift cards outstanding” in the books)`,
  add: () => ({ label: '+ Sell a gift card', on: onClick(gcSellModal) }),
  empty: 'No gift cards sold yet',
})

const loyFields: Field<Loyalty>[] = [
  { key: 'on', label: 'Customers earn points on invoices', kind: 'checkbox', width: 'full' },
  { key: 'earnPer', label: '1 point for every (money)', kind: 'number' },
  { key: 'value', label: 'Value of 1 point', kind: 'number' },
  { key: 'min', label: 'Least points used at a time', kind: 'number' },
  { key: 'from', label: 'Count invoices from', kind: 'date' },
]
/**
 * The day that means "from the beginning" is shown as an empty field, and saveLoyalty turns an
 * empty field back into that day. Both sides have to use ALWAYS, or saving unchanged settings
 * would alter them. The spread makes a copy, so the stored settings aren't touched.
 */
const loyForm = standingForm('loy', loyFields, () => {
  const stored = SET().loyalty
  return { ...stored, from: stored.from === ALWAYS ? '' : stored.from }
})

const loySave = action('loySave', { admin: ADMIN_POINTS }, () => {
  saveLoyalty(CO(), loyForm.read())
  // Reads the settings back, because saving may change them: a least number of 99.6 is stored as
  // 100, and a negative one as 0. If saving is refused this isn't reached, and the input stays.
  loyForm.renew()
  toast('Saved', 'ok')
})

function drawLoyalty() {
  // With loyalty off every balance is 0, so the customers needn't be gone through.
  const most = SET().loyalty.on ? mostPoints(CO()) : []
  // Others than an Admin see the same values in a disabled fieldset, without the button. In the
  // example of the text, 100 spent earns 10 points, worth 0.50, which is 0.5%. The bdi element
  // keeps a name written from right to left from mixing up the points beside it.
  return html`
    <section class="card">
      <header><h2>Loyalty points</h2></header>
      <div class="in stack">
        <fieldset ${!isAdmin() && 'disabled'}>${loyForm.draw()}</fieldset>
        ${isAdmin() ? html`<div><button class="btn" ${onClick(loySave)}>Save</button></div>` : html`<p class="muted">${ADMIN_POINTS}</p>`}
        <p class="muted">
          Points are earned on the invoice total of a named customer (not walk-in sales). Used points are a payment; their
          value is booked as “Loyalty points redeemed”. Example: 1 point per 10 and 0.05 a point gives back 0.5%.
        </p>
        ${
          most.length > 0 &&
          html`
            <h2>Most points</h2>
            <p>${most.map(({ name, points }, at) => html`${at > 0 && ' · '}<bdi>${typed(name)}</bdi>: <b>${points}</b>`)}</p>`
        }
      </div>
    </section>`
}

export function install() {
  STAND_INS.retail = ['pos', 'sales']
  NAV.push({
    k: 'retail',
    n: 'Gift cards & loyalty',
    ic: '♥',
    c: '#db2777',
    f: 'retail',
    sub: 'Sell gift cards, check balances, loyalty points settings',
  })
  // Answers a new drawing each time it is called, under the same key as the menu entry above.
  VIEWS.retail = () => ({
    acts: [toAdd(cards)],
    html: html`${cards.draw()}${drawLoyalty()}`,
  })
}
