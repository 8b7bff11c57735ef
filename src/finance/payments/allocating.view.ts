/*
 * Takes one amount from a customer or to a supplier and spreads it over what is open with that
 * party. S.allocating holds the party and the items left out, and the payment form holds the
 * amount and the date; everything else is worked out from these two whenever it is needed. The
 * preview runs the same allocate that payItems uses on saving, so the table shows how the amount
 * will be spread. begin has to run before anything else here, because the helpers refuse without a
 * party.
 */
import { Refusal } from '../../core/access/access'
import { inCoins, isOwed } from '../../core/money/money'
import { postDatedText } from '../../core/trade/cheques'
import { partyList, type Side } from '../../core/trade/doctypes'
import { partyBalance } from '../../core/trade/parties'
import { payCash } from '../../core/trade/payments'
import { action, CHECKED, onChange, onClick, onEnter, ROW } from '../../core/ui/actions'
import { closeModal, mainButton, openModal, toast } from '../../core/ui/dialogs'
import { choose, forgetTyped } from '../../core/ui/forms/choose'
import { goOn } from '../../core/ui/forms/form'
import { demandFilled } from '../../core/ui/forms/input'
import { tPill } from '../../core/ui/pills'
import { CO, fdate, money, S, SET } from '../../core/ui/state'
import { today } from '../../core/values/dates'
import { type Html, html } from '../../core/values/html'
import { num } from '../../core/values/values'
import { allocate, payItems } from './allocating'
import { fromAccount } from './onaccount'
import { itemsOn, type OpenItem, openItems } from './openitems'
import { beginPayment, type PayDraft, payForm, readPayment } from './payment.view'

/**
 * Widens the type of the shared screen state S. The field is optional because it is unset until
 * begin has run.
 */
declare module '../../core/ui/state' {
  interface ScreenState {
    /** The party whose payment is spread over what is open. */
    allocating?: { side: Side; partyId: string; skipped: Set<string> }
  }
}

/**
 * Gives callers a state that is certainly there, and turns its absence into a message for the
 * user.
 */
function allocating() {
  if (!S.allocating) throw new Refusal('Choose who it is for')
  return S.allocating
}

const openNow = () => openItems(CO(), allocating().side, allocating().partyId)
/**
 * What is left out is remembered, not what is ticked, so an item that is new to the list starts
 * out ticked.
 */
const tickedNow = () => openNow().filter(({ id }) => !allocating().skipped.has(id))
/**
 * The flag says whether money already on account is to be used for the ticked items before new
 * money.
 */
const accountNow = (isWanted: boolean) => fromAccount(CO(), allocating(), tickedNow(), isWanted)
/** What is open, for the rates of a day. */
function dueOn({ fromAccount, date }: Pick<PayDraft, 'fromAccount' | 'date'> = payForm.draft()) {
  const items = itemsOn(CO(), accountNow(fromAccount).items, date)
  // Rounded after adding up, so that the sum can be compared with and put into the amount field.
  return inCoins(
    CO(),
    items.reduce((sum, { worth }) => sum + worth, 0),
  )
}

const PARTY_FIELD = 'alP'

/** Begins with all that is open with a party. */
function begin(side: Side, partyId: string) {
  // Comes first because dueOn and accountNow below read the party and the skipped items from here.
  S.allocating = { side, partyId, skipped: new Set() }
  // Text typed for an earlier choice would otherwise stay in the field beside the new party.
  forgetTyped(PARTY_FIELD)
  const called = {
    amount: `Amount received / paid (${SET().currency})`,
    receipt: side === 'c' ? 'Create one Receipt covering these invoices' : undefined,
    // False when nothing on account can be used, so there is no wording to offer.
    account() {
      const { used } = accountNow(true)
      return used > 0 && `Use ${money(used)} on account first`
    },
    due: dueOn,
  }
  // Flag and date are given outright because the form has no draft for this payment yet. Only
  // customers start with the receipt ticked.
  beginPayment(dueOn({ fromAccount: true, date: today() }), undefined, called, { receipt: side === 'c' })
}

/**
 * Starts over on the same side, so what was unticked for the former party is forgotten.
 */
const alParty = action('alParty', {}, (id: string) => begin(allocating().side, id))

const alTick = action('alTick', {}, (id: string, on: boolean) => {
  const draft = payForm.draft()
  // An amount that somebody typed is what was paid.
  const follows = num(draft.amount) === dueOn()
  // The comparison above has to come before this change, as dueOn reads the skipped items. With
  // 100 and 50 open, an amount of 150 follows the untick of the first to 50, while a typed 80
  // matches neither and stays.
  if (on) allocating().skipped.delete(id)
  else allocating().skipped.add(id)
  if (follows) draft.amount = dueOn()
})

const doAlloc = action('doAlloc', { edit: 'pay' }, () => {
  const { side, partyId } = allocating()
  const who = side === 's' ? 'Supplier' : 'Customer'
  const missing = () => (partyId ? undefined : `Choose the ${who.toLowerCase()} first`)
  // Else a name that was only typed would leave the payment with whoever was chosen before.
  demandFilled([{ key: 'partyId', label: who, missing }], { partyId }, () => PARTY_FIELD)
  // Read only once the party is certain, so a missing name is reported before anything else is
  // asked of the form.
  const { entry, options } = readPayment()
  // Throws when, say, the rate of a foreign document is unknown; nothing after it runs then, and
  // the dialog stays open with its entries.
  const { advance, held } = payItems(CO(), { side, partyId }, tickedNow(), entry, options)
  closeModal(true)
  const rest = advance ? ` · ${money(advance)} kept as advance on account` : ''
  // A payment that has to wait is announced with the reason instead of the saved message, and the
  // advance goes unmentioned.
  toast(held ?? `Payment saved${rest}`, 'ok')
})

/**
 * The second figure is what this payment would put on the item; zero is drawn as a dash.
 */
function drawItem(item: OpenItem, paid: number): Html {
  const { id, doc, expense, due, worth } = item
  const isTicked = !allocating().skipped.has(id)
  const { number = '', date } = doc ?? expense ?? {}
  return html`
    <tr id="al-${id}" data-rid="${id}">
      <td><input type="checkbox" id="al-${id}-on" aria-label="${number}" ${isTicked && 'checked'} ${onChange(alTick, ROW, CHECKED)}></td>
      <td><b>${number}</b> ${doc ? tPill(doc.type) : html`<span class="pill">Expense</span>`}</td>
      <td>${fdate(date)}</td>
      <td>${fdate(due)}</td>
      <td class="n">${money(worth)}</td>
      <td class="n">${paid ? money(paid) : '–'}</td>
    </tr>`
}

/**
 * Works out the whole allocation on every drawing and stores nothing: allocate only builds the
 * payments.
 */
function drawAllocation(): Html {
  const { side, partyId } = allocating()
  const balance = (id: string) => money(partyBalance(CO(), side, id))
  const cheques = postDatedText(CO(), side, partyId)
  const draft = payForm.draft()
  // All open items get a row, unticked ones too, so they can be ticked again. Only those that come
  // out of accountNow take part in the allocation below.
  const items = itemsOn(CO(), openNow(), draft.date)
  const account = accountNow(draft.fromAccount)
  const due = itemsOn(CO(), account.items, draft.date)
  const { payments, advance } = allocate(CO(), { side, partyId }, due, draft)
  // Added up per item, as one may be paid twice over: 30 from the account and 70 of new money show
  // as 100.
  const paid = new Map<string, number>()
  for (const payment of [...account.payments, ...payments]) {
    // Has to match the id of the open item, since the rows look up their paid figure by it.
    const id = payment.docId || payment.expId || ''
    paid.set(id, (paid.get(id) ?? 0) + payCash(CO(), payment))
  }
  return html`
    <div class="form">
      <div class="field wide">
        <label for="${PARTY_FIELD}">${side === 's' ? 'Supplier' : 'Customer'}</label>
        <span class="muted">${partyId && html`Balance ${balance(partyId)} ${cheques && `· ${cheques}`}`}</span>
        ${choose({ id: PARTY_FIELD, of: [partyList(side)], chosen: partyId, note: balance, more: onEnter(goOn, 'py-amount') }, alParty)}
      </div>
      ${payForm.draw()}
    </div>
    ${
      items.length
        ? html`
            <p class="muted small">The amount is applied to the oldest documents first. Untick any you want to skip.</p>
            <div class="tbl">
              <table>
                <thead>
                  <tr>
                    <th><span class="said">Pay</span></th><th>Document</th><th>Date</th><th>Due</th>
                    <th class="n">Balance</th><th class="n">Paid now</th>
                  </tr>
                </thead>
                <tbody>${items.map(item => drawItem(item, paid.get(item.id) ?? 0))}</tbody>
              </table>
            </div>`
        : html`<p class="empty">Nothing open for this ${side === 's' ? 'supplier' : 'customer'}</p>`
    }
    ${advance > 0 && html`<p class="note">Kept as advance on account: <b>${money(advance)}</b></p>`}`
}

/** Opens the dialog for a party, or for the first with which something is open. */
function allocModal(side: Side, partyId: string) {
  // A party passed in wins. Otherwise it is the first that owes or is owed, then simply the first,
  // and with no parties at all nobody is chosen and saving is refused.
  const parties = CO()[partyList(side)]
  const first = parties.find(({ id }) => isOwed(CO(), partyBalance(CO(), side, id))) ?? parties[0]
  begin(side, partyId || (first?.id ?? ''))
  openModal(side === 's' ? 'Pay supplier' : 'Receive payment from customer', drawAllocation, {
    wide: true,
    // Whoever came from a party has chosen it.
    start: partyId && 'py-amount',
    footer: mainButton('Save', onClick(doAlloc)),
  })
}

/**
 * Side c is the customer and s the supplier; the rest of the dialog branches on that letter.
 */
export const receiveModal = action('receiveModal', { edit: 'pay' }, (partyId = '') => allocModal('c', partyId))
export const paySuppModal = action('paySuppModal', { edit: 'pay' }, (partyId = '') => allocModal('s', partyId))
